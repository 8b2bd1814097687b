import type { ProductDetail } from "../records.ts";

/** The product that a typed or scanned code stands for. */
export function exactProductMatch(products: readonly ProductDetail[], query: string): ProductDetail | undefined {
  const code = query.trim().toLowerCase();
  if (!code) return undefined;
  return products.find((product) =>
    [product, ...product.variants].some(({ sku, barcode }) =>
      [sku, barcode].some((own) => own?.toLowerCase() === code),
    ),
  );
}
