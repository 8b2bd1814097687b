// A cash operation as screens and the audit log see it.
import { getDatabaseClient } from "../../database/client.ts";
import { is, newestFirst } from "../../database/layer/index.ts";
import { signedImpactCents } from "../sessions/cash-summary.ts";

/**
 * mapCashOperation reads the session and the names from these relations, so each query whose rows
 * go to it must include them.
 */
const cashOperationInclude = { cashSession: true, createdBy: true, approvedBy: true, cancelledBy: true } as const;
const listed = { with: cashOperationInclude, orderBy: newestFirst } as const;

/**
 * May find nothing, and its callers test for that. loadCashOperation is for ids known to exist,
 * such as a row just written.
 */
export const findCashOperation = (id: string) =>
  getDatabaseClient().one("CashOperation", { id }, { with: cashOperationInclude });

export const loadCashOperation = (id: string): StoredCashOperation =>
  getDatabaseClient().get("CashOperation", { id }, { with: cashOperationInclude });

/**
 * Rows come back newest first, whatever the order of the ids.
 */
export const loadCashOperations = (ids: readonly string[]): StoredCashOperation[] =>
  getDatabaseClient().many("CashOperation", { id: is({ in: ids }) }, listed);

export const loadSessionOperations = (cashSessionId: string): StoredCashOperation[] =>
  getDatabaseClient().many("CashOperation", { cashSessionId }, listed);

/**
 * A row together with its relations, derived from the query above, so a change to the included
 * relations shows up in this type.
 */
export type StoredCashOperation = NonNullable<ReturnType<typeof findCashOperation>>;
/**
 * Follows whatever mapCashOperation returns; a field removed there also breaks
 * operationAuditPayload when it reads it.
 */
export type CashOperationView = ReturnType<typeof mapCashOperation>;

/**
 * Flattens the relations into plain fields. The stored amount has no sign; the signed one is
 * worked out here from type and direction, so a withdrawal of 10000 shows -10000. Approver and
 * canceller may be absent and then have a null name, while a creator is always expected.
 */
export const mapCashOperation = (operation: StoredCashOperation) => ({
  id: operation.id,
  cashSessionId: operation.cashSessionId,
  cashSessionReference: operation.cashSession.reference,
  cashSessionStatus: operation.cashSession.status,
  type: operation.type,
  direction: operation.direction,
  amountCents: operation.amountCents,
  signedAmountCents: signedImpactCents(operation.type, operation.amountCents, operation.direction),
  reason: operation.reason,
  note: operation.note,
  status: operation.status,
  createdByUserId: operation.createdByUserId,
  createdByName: operation.createdBy.fullName,
  approvedByUserId: operation.approvedByUserId,
  approvedByName: operation.approvedBy?.fullName ?? null,
  cancelledAt: operation.cancelledAt,
  cancelledByUserId: operation.cancelledByUserId,
  cancelledByName: operation.cancelledBy?.fullName ?? null,
  cancellationReason: operation.cancellationReason,
  createdAt: operation.createdAt,
  updatedAt: operation.updatedAt,
});

/**
 * Made from the view and not from the row, so the signed amount is in it. People appear by id
 * only, and the session's status is left out, as it describes the day and not the operation.
 */
export const operationAuditPayload = (operation: CashOperationView) => ({
  operationId: operation.id,
  cashSessionId: operation.cashSessionId,
  cashSessionReference: operation.cashSessionReference,
  type: operation.type,
  direction: operation.direction,
  amountCents: operation.amountCents,
  signedAmountCents: operation.signedAmountCents,
  reason: operation.reason,
  note: operation.note,
  status: operation.status,
  createdByUserId: operation.createdByUserId,
  approvedByUserId: operation.approvedByUserId,
  cancelledAt: operation.cancelledAt,
  cancelledByUserId: operation.cancelledByUserId,
  cancellationReason: operation.cancellationReason,
});
