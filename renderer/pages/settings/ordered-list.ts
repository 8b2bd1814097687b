// Lists whose order the user decides: payment methods, networks, pages.

/** An item that is switched on goes to the end. */
export function toggled<Item>(items: readonly Item[], item: Item, isOn: boolean): Item[] {
  return isOn ? [...new Set([...items, item])] : items.filter((other) => other !== item);
}

export type Direction = -1 | 1;

/** Swaps the item with its neighbour. At an end of the list nothing moves. */
export function moved<Item>(items: readonly Item[], item: Item, direction: Direction): Item[] {
  const index = items.indexOf(item);
  const neighbour = index < 0 ? undefined : items[index + direction];
  return neighbour === undefined ? [...items] : items.with(index, neighbour).with(index + direction, item);
}
