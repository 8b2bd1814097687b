// What the service answers about the catalog.
import type { service } from "../../shell/service.ts";

type Service = typeof service;

export type ProductPage = Awaited<ReturnType<Service["products"]["listPage"]>>;
export type ProductDetail = ProductPage["items"][number];
export type ProductVariantDetail = ProductDetail["variants"][number];
export type CategoryRow = Awaited<ReturnType<Service["categories"]["list"]>>[number];
export type SupplierDetail = Awaited<ReturnType<Service["suppliers"]["list"]>>["items"][number];
export type StockMovement = Awaited<ReturnType<Service["stock"]["getMovements"]>>["items"][number];
export type TaxCategoryOption = Awaited<ReturnType<Service["taxes"]["getProductTaxCategoryOptions"]>>[number];

/** What `products.save` takes. */
export type ProductSaveInput = Parameters<Service["products"]["save"]>[0]["product"];
export type VariantSaveInput = NonNullable<ProductSaveInput["variants"]>[number];
