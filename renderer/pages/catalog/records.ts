// What the service answers about the catalog.
import type { PayloadOf, ReplyOf } from "../../shell/service.ts";

/**
 * Derived from the reply, so a change to the service's answer shows up as type errors where it
 * matters. `[number]` picks the type of one row.
 */
export type ProductDetail = ReplyOf<"products:listPage">["items"][number];
export type ProductVariantDetail = ProductDetail["variants"][number];
export type CategoryRow = ReplyOf<"categories:list">[number];
export type SupplierDetail = ReplyOf<"suppliers:list">["items"][number];
export type StockMovement = ReplyOf<"stock:getMovements">["items"][number];
export type TaxCategoryOption = ReplyOf<"taxes:getProductTaxCategoryOptions">[number];

export type ProductSaveInput = PayloadOf<"products:save">["product"];
/**
 * `variants` may be absent, so that case is removed before indexing.
 */
export type VariantSaveInput = NonNullable<ProductSaveInput["variants"]>[number];
