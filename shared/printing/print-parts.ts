/** As many coupons as one document holds. */
export const couponsPerJob = 100;

/** Cuts a long print job into parts of at most `size` entries, which are printed one after the other. */
export const partsOf = <Item>(items: readonly Item[], size: number): Item[][] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, index) => items.slice(index * size, (index + 1) * size));
