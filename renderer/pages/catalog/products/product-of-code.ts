/*
 * Finds the single product meant by a code, looking through its own SKU and barcode and those of
 * its variants.
 */
import { findByCode } from "../../../../shared/catalog/codes.ts";
import type { ProductDetail } from "../records.ts";

export const codesOf = ({ sku, barcode }: { sku: string | null; barcode: string | null }) => [sku, barcode];

/** The product that a typed or scanned code stands for. */
export function exactProductMatch(products: readonly ProductDetail[], query: string): ProductDetail | undefined {
  // A variant's code yields the product that holds it.
  const { found, isUnclear } = findByCode(products, query, (product) =>
    [product, ...product.variants].flatMap(codesOf),
  );
  return isUnclear ? undefined : found[0];
}
