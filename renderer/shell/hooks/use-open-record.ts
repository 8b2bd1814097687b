import { useCallback, useState } from "react";
import { isSameValue } from "../same-value.ts";

export interface SearchedList<Opened = { id: string }> {
  items: readonly { id: string }[];
  /** Those of them whose whole name is the typed text. */
  named?: readonly Opened[];
  isLoading: boolean;
}

/**
 * What is open beside a list. It stays until somebody opens another one, types the whole name of another one, or sets a
 * search that doesn't find it: then `next` opens, such as the first that was found.
 * `search` is what was last asked for, the typed text first. The shorter its texts are, the more they find: empty ones find
 * all, on whatever page.
 */
export function useOpenRecord<Opened extends { id: string }>(
  { items, named = [], isLoading }: SearchedList<Opened>,
  search: readonly string[],
  next?: Opened,
  first?: Opened,
) {
  const [opened, setOpened] = useState(first);
  const [last, setLast] = useState({ opened, search, isTyped: false });
  const isAmong = (found: SearchedList["items"]) => found.some(({ id }) => id === opened?.id);
  // The same name can be typed again: then only the texts before its last key differ.
  const isTyped = last.isTyped || search[0] !== last.search[0];
  const isOtherNamed = named.length > 0 && !isAmong(named) && isTyped;
  const isFound = isAmong(items) || search.every((text, index) => last.search[index]?.startsWith(text));
  // The answer to what was asked for before the press opens nothing.
  if (opened !== last.opened) setLast({ opened, search, isTyped: false });
  else if (isLoading && isTyped !== last.isTyped) setLast({ ...last, isTyped });
  else if (!isLoading && (opened ? isOtherNamed || !isFound : next)) setOpened(named[0] ?? next);
  else if (!isLoading && (isTyped || !isSameValue(search, last.search))) setLast({ opened, search, isTyped: false });
  /** For a press, and for what was saved, unless another one was opened since the save began. */
  const open = useCallback((one: Opened) => setOpened((now) => (now === opened ? one : now)), [opened]);
  return [opened, open] as const;
}
