// What the service answers about the catalog.
import type { service } from "../../shell/service.ts";

type Service = typeof service;

export type ProductPage = Awaited<ReturnType<Service["products"]["listPage"]>>;
export type ProductDetail = ProductPage["items"][number];
export type ProductVariantDetail = ProductDetail["variants"][number];
export type CategoryRow = Awaited<ReturnType<Service["categories"]["list"]>>[number];
export type SupplierDetail = Awaited<ReturnType<Service["suppliers"]["list"]>>["items"][number];
export type TaxCategoryOption = Awaited<ReturnType<Service["taxes"]["getProductTaxCategoryOptions"]>>[number];

/** What `products.save` takes. */
export type ProductSaveInput = Parameters<Service["products"]["save"]>[0]["product"];
export type VariantSaveInput = NonNullable<ProductSaveInput["variants"]>[number];

/** What the product's history shows of a line of the stock journal. */
export interface StockMovement {
  id: string;
  type: string;
  reason: string;
  createdAt: string;
  userName: string;
  /** Signed: what came in is positive. */
  quantity: number;
  previousStock: number | null;
  newStock: number | null;
}
