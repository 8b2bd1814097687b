// How a line or a movement names what was sold, returned or moved.
import { getDatabaseClient } from "../../database/client.ts";
import { requiredIdIfGiven, requiredMappedId } from "../identity/dependencies.ts";
import type { ReceivedRow } from "./received-event.ts";

export const isServiceItem = (productId: string): boolean =>
  getDatabaseClient().count("Product", { id: productId, kind: "SERVICE" }) > 0;

/** `serviceRefusal` is thrown for a service, where only goods can stand. */
export function itemOf(row: ReceivedRow, storeId: string, serviceRefusal?: () => Error) {
  const productId = requiredMappedId("Product", row.productId, { storeId });
  if (serviceRefusal && isServiceItem(productId)) throw serviceRefusal();
  return { productId, variantId: requiredIdIfGiven("ProductVariant", row.variantId, { storeId, productId }) };
}
