/*
 * Reads the present stock of one product or variant for a signed-in user. The permission check
 * yields the store, `validateStockTarget` finds and judges the item, and its nested product and
 * variant are flattened into ids and names.
 */
import { requireAuth } from "../../access/session/session.ts";
import { type StockTarget, validateStockTarget } from "./stock-target.ts";

export interface StockSnapshot
  extends Pick<
    StockTarget,
    | "stockQuantity"
    | "lowStockThreshold"
    | "stockTrackingMode"
    | "stockStatus"
    | "isLowStock"
    | "isOutOfStock"
    | "active"
  > {
  productId: string;
  variantId: string | null;
  productName: string;
  variantName: string | null;
}

export function getProductStock(token: string, productId: string, variantId: string | null = null): StockSnapshot {
  const { storeId } = requireAuth(token, "stock.read");
  return getCurrentStock({ storeId, productId, variantId });
}

/** Inactive products and variants too. */
function getCurrentStock(choice: { storeId: string; productId: string; variantId?: string | null }): StockSnapshot {
  // `displayName` is taken out by name because everything left in `stock` is passed on to the
  // caller.
  const { product, variant, displayName: _, ...stock } = validateStockTarget({ ...choice, allowInactive: true });
  return {
    productId: product.id,
    variantId: variant?.id ?? null,
    productName: product.name,
    variantName: variant?.name ?? null,
    ...stock,
  };
}
