/*
 * Cancels a cash operation once a manager's PIN has been checked, and logs its state before and
 * after. Input, session permission and PIN are checked first, outside the transaction. The row is
 * then loaded and tested, updated, read back and audited inside one transaction. The row itself
 * holds who cancelled, when and why, while the approving manager's id goes into the audit metadata
 * alone.
 */
import { writeAuditLog } from "../../access/audit/audit.ts";
import { verifyManagerPin } from "../../access/session/manager-approval.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { type CashOperationCancellation, cancelCashOperationSchema } from "./operation-payloads.ts";
import {
  type CashOperationView,
  findCashOperation,
  loadCashOperation,
  mapCashOperation,
  operationAuditPayload,
} from "./operation-record.ts";

const action = "cash_operation.cancelled";

/** Takes an operation out of the totals of its cash day, which must still be open. The row stays. */
export async function cancelCashOperation(token: string, input: CashOperationCancellation): Promise<CashOperationView> {
  const { operationId, reason, managerUsername, managerPin } = cancelCashOperationSchema.parse(input);
  const session = requireAuth(token, "cash_operations.cancel");
  const { storeId, userId } = session;
  const { approverUserId } = await verifyManagerPin(session, {
    username: managerUsername,
    pin: managerPin,
    requiredPermission: "cash_operations.cancel",
    action,
  });
  // The state of the row is tested in here, after the wait for the PIN, because another request
  // may have cancelled it or closed the day meanwhile.
  return transaction(() => {
    const before = loadCancellableOperation(storeId, operationId);
    getDatabaseClient().updateOne(
      "CashOperation",
      { id: operationId },
      { status: "CANCELLED", cancelledAt: now(), cancelledByUserId: userId, cancellationReason: reason },
    );
    // Read back with its relations, so that the audit entry and the reply show the stored row,
    // including the name of who cancelled.
    const after = mapCashOperation(loadCashOperation(operationId));
    const { cashSessionId, type, direction, amountCents } = after;
    writeAuditLog({
      storeId,
      userId,
      action,
      entityType: "CashOperation",
      entityId: operationId,
      before: operationAuditPayload(before),
      after: operationAuditPayload(after),
      metadata: {
        operationId,
        cashSessionId,
        type,
        direction,
        amountCents,
        cancellationReason: reason,
        cancelledBy: userId,
        managerApproverId: approverUserId,
        approvalMode: "MANAGER_PIN",
      },
    });
    return after;
  });
}

function loadCancellableOperation(storeId: string, id: string): CashOperationView {
  const operation = findCashOperation(id);
  // A missing row gives undefined here, which differs from the store id too, so an unknown id and
  // another store's operation get the same answer.
  if (operation?.cashSession.storeId !== storeId) throw new AppError("NOT_FOUND", "Opération caisse introuvable.");
  if (operation.status === "CANCELLED") {
    throw new AppError("CASH_OPERATION_ALREADY_CANCELLED", "Cette opération caisse est déjà annulée.");
  }
  if (operation.cashSession.status !== "OPEN") {
    throw new AppError("CASH_SESSION_CLOSED", "Impossible d’annuler une opération sur une session de caisse fermée.");
  }
  return mapCashOperation(operation);
}
