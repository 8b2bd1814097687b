import { compareNames } from "../../shared/name-order.ts";

interface Named {
  productId: string;
  productName: string;
  variantName: string | null;
}

/** Sorts by product name, then by variant name. A product comes before its variants, and no other product between. */
export const byName = (a: Named, b: Named): number =>
  compareNames(a.productName, b.productName) ||
  compareIds(a.productId, b.productId) ||
  compareNames(a.variantName ?? "", b.variantName ?? "");

const compareIds = (one: string, other: string) => (one < other ? -1 : Number(one > other));
