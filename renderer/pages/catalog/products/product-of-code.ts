import type { ProductDetail } from "../records.ts";

/** Whether a typed or scanned text is one of these codes. */
export function hasCode({ sku, barcode }: { sku: string | null; barcode: string | null }, text: string): boolean {
  const code = text.trim().toLowerCase();
  return code !== "" && [sku, barcode].some((own) => own?.toLowerCase() === code);
}

/** The product that a typed or scanned code stands for. */
export const exactProductMatch = (products: readonly ProductDetail[], query: string): ProductDetail | undefined =>
  products.find((product) => [product, ...product.variants].some((one) => hasCode(one, query)));
