import { searchFor } from "../../../shared/searchable.ts";
import type { ProductDetail, ProductVariantDetail } from "./records.ts";

/** The service answers a search with whole products. This tells which of their variants it has found. */
export const isVariantFound = (product: ProductDetail, variant: ProductVariantDetail, query: string): boolean =>
  searchFor(query)(`${product.name} ${variant.name}`, product.sku, product.barcode, variant.sku, variant.barcode);
