// Products, variants and services, as received rows name them.
import { getDatabaseClient } from "../../database/client.ts";
import { requiredIdIfGiven, requiredMappedId } from "../identity/dependencies.ts";
import type { ReceivedRow } from "./received-event.ts";

export type ItemTable = "Product" | "ProductVariant";

/** What a service holds in the fields that only goods use. */
export const withoutGoods = { purchasePriceCents: 0, lowStockThreshold: 0, hasVariants: false, stockQuantity: 0 };

export const isServiceItem = (productId: string): boolean =>
  getDatabaseClient().count("Product", { id: productId, kind: "SERVICE" }) > 0;

/** `serviceRefusal` is thrown for a service, where only goods can stand. */
export function itemOf(row: ReceivedRow, storeId: string, serviceRefusal?: () => Error) {
  const productId = requiredMappedId("Product", row.productId, { storeId });
  if (serviceRefusal && isServiceItem(productId)) throw serviceRefusal();
  return { productId, variantId: requiredIdIfGiven("ProductVariant", row.variantId, { storeId, productId }) };
}
