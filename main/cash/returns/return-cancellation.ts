// A cancelled return takes its goods off the shelf again and undoes the customer's accounts. It records no money:
// its refund rows stay, and its cash stops counting against the drawer of the day on which it was made.
import { z } from "zod";
import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuthToChange, type SessionContext } from "../../access/session/session.ts";
import { createMovementInTransaction } from "../../catalog/stock/stock-ledger.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { idSchema, optionalText, requiredText } from "../../runtime/schemas.ts";
import { reverseCustomerReturnAdjustments } from "../../sales/customers/account-movements.ts";
import { accountRefunds } from "./refunds.ts";
import { type Approver, approveReturn } from "./return-approval.ts";
import { loadReturn, mapReturnDetail, type ReturnDetail, type StoredReturn } from "./return-detail.ts";
import { recalculateSaleRefundStatus } from "./returnable-sale.ts";

const cancelSchema = z.object({
  id: idSchema,
  reason: requiredText("La raison", 300),
  managerUsername: optionalText(80),
  managerPin: optionalText(120),
});
export type ReturnCancellationInput = z.input<typeof cancelSchema>;

export async function cancelReturn(token: string, input: ReturnCancellationInput): Promise<ReturnDetail> {
  const session = requireAuthToChange(token, "returns.cancel", "returns.read");
  const { id, reason, ...credentials } = cancelSchema.parse(input);
  loadCancellableReturn(session.storeId, id);
  const approver = await approveReturn(session, credentials, "return.cancel");
  // Read again: it may have been cancelled while the PIN was checked.
  transaction(() => recordCancellation(session, loadCancellableReturn(session.storeId, id), reason, approver));
  return mapReturnDetail(loadReturn(session.storeId, id));
}

function loadCancellableReturn(storeId: string, id: string): StoredReturn {
  const stored = loadReturn(storeId, id);
  if (stored.status === "CANCELLED") throw new AppError("RETURN_ALREADY_CANCELLED", "Ce retour est déjà annulé.");
  return stored;
}

/** Call it inside a transaction. */
export function recordCancellation(
  session: SessionContext,
  stored: StoredReturn,
  reason: string,
  approver: Approver,
): void {
  const { storeId, userId } = session;
  const { id: returnId, reference: returnReference, saleId, customerId } = stored;
  const reversedStockMovements = stored.items
    .filter(({ restockable }) => restockable)
    .flatMap((item) => takeOffShelf(session, stored, item, reason) ?? []);
  const amounts = accountRefunds(stored.refunds);
  if (customerId) {
    reverseCustomerReturnAdjustments(
      { customerId, returnId, returnReference, createdById: userId, ...amounts },
      session,
    );
  }
  getDatabaseClient().updateOne("SaleReturn", { id: returnId }, { status: "CANCELLED" });
  recalculateSaleRefundStatus(storeId, saleId);
  writeAuditLog({
    storeId,
    userId,
    action: "RETURN_CANCELLED",
    entityType: "SaleReturn",
    entityId: returnId,
    before: { status: stored.status },
    after: { status: "CANCELLED" },
    metadata: {
      returnId,
      returnReference,
      saleId,
      saleReference: stored.sale.reference,
      cashSessionId: stored.cashSessionId,
      reason,
      reversedStockMovements,
      customerAdjustmentsReversed: amounts,
      managerApprovedBy: approver,
    },
  });
}

/**
 * Returns the movement as the audit log describes it. Two workstations can cancel the same return, but the goods leave the
 * shelf once: null if the other's movement has arrived before its cancellation.
 */
function takeOffShelf(session: SessionContext, stored: StoredReturn, item: Row<"ReturnItem">, reason: string) {
  const { id: returnItemId, returnId, saleItemId, productId, variantId } = item;
  const movementId = `return-cancel:${returnItemId}`;
  if (getDatabaseClient().count("StockMovement", { id: movementId }) > 0) return null;
  const quantity = -item.quantity;
  const { id, previousStock, newStock } = createMovementInTransaction({
    movementId,
    storeId: session.storeId,
    productId,
    variantId,
    type: "OUT",
    quantityChange: quantity,
    reason: `Annulation retour ${stored.reference}: ${reason}`,
    reference: stored.reference,
    sourceType: "RETURN",
    sourceId: returnId,
    saleId: stored.saleId,
    saleItemId,
    returnId,
    returnItemId,
    createdById: session.userId,
  });
  return { movementId: id, returnItemId, productId, variantId, quantity, previousStock, newStock };
}
