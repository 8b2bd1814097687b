import { searchable } from "../../../shared/searchable.ts";
import type { ProductDetail, ProductVariantDetail } from "./records.ts";

/** The service answers a search with whole products. This tells which of their variants it has found. */
export function isVariantFound(product: ProductDetail, variant: ProductVariantDetail, query: string): boolean {
  const texts = [`${product.name} ${variant.name}`, variant.sku, variant.barcode, product.sku, product.barcode];
  return searchable(texts.join("\n")).includes(searchable(query));
}
