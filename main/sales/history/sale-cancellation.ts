// A cancelled sale gives its goods back to the stock. Its payments and a redeemed code stay as they are.

import { isAccountPaymentMethod } from "../../../shared/sales/payments.ts";
import type { SaleDetail } from "../../../shared/sales/sale-detail.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth } from "../../access/session/session.ts";
import { increaseStockForReturn } from "../../catalog/stock/stock-ledger.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { idSchema, requiredText } from "../../runtime/schemas.ts";
import { saleCancellationMovementId, saleCancellationReason } from "../../sync/sale-cancellation.ts";
import { loadSaleById, mapSale, type StoredSale } from "./sale-records.ts";

const reasonSchema = requiredText("La raison", 300);

export function cancelSale(token: string, saleId: string, reasonText: string): SaleDetail {
  const { storeId, userId } = requireAuth(token, "sales.cancel");
  const id = idSchema.parse(saleId);
  const reason = reasonSchema.parse(reasonText);
  // Checking, restocking, the new status and the audit entry succeed or fail together. The sale is
  // loaded inside, so the check applies to the same state that is then changed.
  transaction(() => {
    const sale = loadSaleById(id, storeId);
    assertCancellable(sale);
    restock(sale, reason, userId);
    getDatabaseClient().updateOne("Sale", { id }, { status: "CANCELLED" });
    writeAuditLog({
      storeId,
      userId,
      action: "sales.cancelled",
      entityType: "Sale",
      entityId: id,
      before: { status: sale.status },
      after: { status: "CANCELLED" },
      metadata: { saleReference: sale.reference, reason },
    });
  });
  // Read again, because the sale loaded above still has its old status.
  return mapSale(loadSaleById(id, storeId));
}

/**
 * Refunded sales are refused even when only part came back: `restock` returns the full quantity of
 * each item and would count those goods twice.
 */
function assertCancellable({ status, payments }: StoredSale): void {
  if (status === "CANCELLED" || status === "REFUNDED" || status === "PARTIALLY_REFUNDED") {
    throw new AppError("SALE_LOCKED", "Cette vente ne peut plus être annulée.");
  }
  // One such payment is enough, even beside cash, since cancelling does not touch the customer's
  // account.
  if (payments.some(({ method }) => isAccountPaymentMethod(method))) {
    throw new AppError(
      "SALE_ACCOUNT_REVERSAL_REQUIRED",
      "Cette vente utilise du crédit client ou de la fidélité. Une régularisation dédiée est nécessaire avant annulation.",
    );
  }
}

function restock({ id: saleId, storeId, reference, items }: StoredSale, reason: string, userId: string): void {
  const db = getDatabaseClient();
  // An empty external id falls back to the local one too, which `??` would not do.
  const storeIdentity = db.get("Store", { id: storeId }).cloudExternalId || storeId;
  for (const { id: saleItemId, productId, variantId, quantity } of items) {
    // Services keep no stock, so they get no movement.
    if (db.get("Product", { id: productId }).kind === "SERVICE") continue;
    // The same store, sale and item give the same id on every attempt, which is what lets the
    // check below recognise goods already returned.
    const movementId = saleCancellationMovementId(storeIdentity, saleId, saleItemId);
    // Another workstation has cancelled the sale too, and its goods arrived before its cancellation.
    if (db.count("StockMovement", { id: movementId }) > 0) continue;
    // Gives back the whole quantity sold, which is right only because `assertCancellable` has
    // refused sales with refunds.
    increaseStockForReturn({
      movementId,
      storeId,
      productId,
      variantId,
      quantity,
      reason: saleCancellationReason(reference, reason),
      reference,
      saleId,
      saleItemId,
      createdById: userId,
    });
  }
}
