import type { Row } from "../../schema/tables.ts";

export interface ShopSize {
  products: number;
  suppliers: number;
  purchases: number;
  customers: number;
  /** Rows of the stock ledger from before the first sale. */
  movements: number;
  sales: number;
  /** The number of days that the sales span, ending today. */
  days: number;
}

/** The shop that is being filled. */
export interface Filling {
  size: ShopSize;
  store: Row<"Store">;
  register: Row<"Register">;
  /** The user recorded on sales, orders and stock counts. */
  user: Row<"User">;
  random: Random;
}

/** Seeded random numbers: the same seed fills the same shop, so that screenshots can be compared. */
export class Random {
  #state: number;
  constructor(seed: number) {
    this.#state = seed;
  }
  /** At least 0, below 1. */
  next(): number {
    this.#state = (this.#state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), 1 | this.#state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }
  between(first: number, last: number): number {
    return first + Math.floor(this.next() * (last - first + 1));
  }
  happens(share: number): boolean {
    return this.next() < share;
  }
  of<T>(items: readonly T[]): T {
    const item = items[Math.floor(this.next() * items.length)];
    if (item === undefined) throw new Error("Nothing to choose from");
    return item;
  }
}

/** Spreads times evenly between two moments. */
export const spread = (from: Date, to: Date, count: number) => (index: number) =>
  new Date(from.getTime() + ((to.getTime() - from.getTime()) * index) / count);
