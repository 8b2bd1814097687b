// Records a cash operation in the open cash day. A request with a client request id is recorded once, however often
// it is sent: a withdrawal whose reply was lost must not take the cash twice.
import type { Row } from "../../../schema/tables.ts";
import { type CashOperationType, cashOperationRules } from "../../../shared/cash/cash-operations.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import {
  IDEMPOTENCY_REQUEST_HASH_METADATA_KEY,
  loadIdempotencyRequestHash,
} from "../../access/audit/stored-request-hash.ts";
import { forbidden } from "../../access/identity.ts";
import { verifyManagerPin } from "../../access/session/manager-approval.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { assertIdempotencyRequestMatches, runIdempotentlyInProcess } from "../../runtime/idempotency.ts";
import { idempotencyRequestHash } from "../../runtime/request-hash.ts";
import { calculateCashSummary, expectedCashFromSummary } from "../sessions/cash-summary.ts";
import { requireCashDay } from "../sessions/open-session.ts";
import { type CashOperationInput, type CashOperationRequest, parseCashOperation } from "./operation-payloads.ts";
import {
  type CashOperationView,
  findCashOperation,
  loadCashOperation,
  mapCashOperation,
  operationAuditPayload,
} from "./operation-record.ts";

/** What tells a repeated request from a new one. */
interface RequestIdentity {
  /**
   * Used as the id of the stored row, so a repeated request finds the operation by its primary
   * key.
   */
  operationId: string;
  /**
   * Stands for the content of the request. The manager's name and PIN are left out, so sending
   * again without them still matches.
   */
  requestHash: string;
}

/**
 * Parses, checks the permission, then records. With an identity, the work runs under its operation
 * id and hash, so two equal requests in flight at once end in one operation. Without one, each
 * call records a new operation; parseCashOperation lets no withdrawal come this far without a
 * client request id.
 */
export async function createCashOperation(token: string, input: CashOperationInput): Promise<CashOperationView> {
  // The form comes first here, since the permission depends on the type.
  const request = parseCashOperation(input);
  const session = requireAuth(token, cashOperationRules[request.type].permission);
  const identity = identifyRequest(session, request);
  const record = () => recordOnce(session, request, identity);
  if (!identity) return record();
  return runIdempotentlyInProcess("cash-operation", identity.operationId, identity.requestHash, record);
}

function identifyRequest({ storeId, userId }: SessionContext, request: CashOperationRequest): RequestIdentity | null {
  // Values that were not sent are hashed as null.
  const { clientRequestId, cashSessionId = null, expectedCashCents = null } = request;
  if (clientRequestId === undefined) return null;
  const { type, direction, amountCents, reason, note } = request;
  // The store and the user are part of the id: the same client request id sent by a colleague
  // gives another operation. The content is hashed apart from it, so a reused id with a changed
  // amount or note is found and then refused, not recorded as new.
  return {
    operationId: `cash-op-${idempotencyRequestHash({ clientRequestId, storeId, userId })}`,
    requestHash: idempotencyRequestHash({
      amountCents,
      cashSessionId,
      direction,
      expectedCashCents,
      note,
      reason,
      type,
    }),
  };
}

async function recordOnce(session: SessionContext, request: CashOperationRequest, identity: RequestIdentity | null) {
  // Gives null when there is no identity, and the code below then goes on to approve and insert.
  const findReplay = () => identity && findRecordedOperation(session, identity);
  // A replay needs no manager: the approval was given the first time.
  const recorded = findReplay();
  if (recorded) return recorded;
  // Awaited before the transaction opens, so a refused PIN ends the request with nothing written.
  const approvedByUserId = await approve(session, request);
  // Look again: the operation may have arrived while the PIN was compared.
  return transaction(() => findReplay() ?? insertOperation(session, request, identity, approvedByUserId));
}

/**
 * Returns the operation as it stands now, or null when the id is new. A replay after a
 * cancellation therefore gets the cancelled operation back and takes no cash again.
 */
function findRecordedOperation(
  { storeId, userId }: SessionContext,
  { operationId, requestHash }: RequestIdentity,
): CashOperationView | null {
  const operation = findCashOperation(operationId);
  if (!operation) return null;
  if (operation.cashSession.storeId !== storeId || operation.createdByUserId !== userId) {
    throw forbidden("Cette opération appartient à un autre utilisateur.");
  }
  // Taken from the stored type, not from the request: the hash was logged under that action, and a
  // reused id may come with another type.
  const action = auditAction(operation.type);
  const storedHash = loadIdempotencyRequestHash({
    storeId,
    action,
    entityType: "CashOperation",
    entityId: operationId,
  });
  // The hash is kept in the audit entry. Without it nobody can tell a repeat from a different
  // request under the same id, so this neither returns the row nor inserts another.
  if (!storedHash) {
    throw new AppError(
      "CASH_OPERATION_REPLAY_UNAVAILABLE",
      "Cette opération existe déjà. Vérifiez son historique avant toute nouvelle saisie.",
    );
  }
  assertIdempotencyRequestMatches(storedHash, requestHash);
  return mapCashOperation(operation);
}

/** The id of the approving manager; null for a type that needs none. */
async function approve(session: SessionContext, { type, managerUsername, managerPin }: CashOperationRequest) {
  // The approver needs the same permission as the user who records this type.
  const { permission, needsApproval } = cashOperationRules[type];
  if (!needsApproval) return null;
  const { approverUserId } = await verifyManagerPin(session, {
    username: managerUsername,
    pin: managerPin,
    requiredPermission: permission,
    action: auditAction(type),
  });
  return approverUserId;
}

/**
 * Runs inside the caller's transaction, so the day and balance checks, the row and its audit entry
 * belong together. The audit entry must not be dropped: findRecordedOperation reads the request
 * hash from its metadata.
 */
function insertOperation(
  { storeId, userId }: SessionContext,
  request: CashOperationRequest,
  identity: RequestIdentity | null,
  approvedByUserId: string | null,
): CashOperationView {
  // Looked up here and not before the PIN check, since the day may have been closed or replaced
  // during that wait.
  const cashSession = requireCashDay(storeId, "Aucune session de caisse ouverte pour enregistrer cette opération.");
  const { type, direction, amountCents, reason, note, clientRequestId } = request;
  // False for the other types; spreading false into the metadata below adds nothing.
  const balance = type === "WITHDRAWAL" && checkWithdrawal(cashSession, request);
  const fields = { cashSessionId: cashSession.id, type, direction, amountCents, reason, note, approvedByUserId };
  // The id is undefined when the request has no identity, so the code below goes on with the id
  // that the insert returns.
  const row = { id: identity?.operationId, ...fields, createdByUserId: userId };
  const operation = mapCashOperation(loadCashOperation(getDatabaseClient().insert("CashOperation", row).id));
  writeAuditLog({
    storeId,
    userId,
    action: auditAction(type),
    entityType: "CashOperation",
    entityId: operation.id,
    after: operationAuditPayload(operation),
    metadata: {
      operationId: operation.id,
      ...fields,
      createdBy: userId,
      approvalMode: approvedByUserId && "MANAGER_PIN",
      ...(identity && { clientRequestId, [IDEMPOTENCY_REQUEST_HASH_METADATA_KEY]: identity.requestHash }),
      ...balance,
    },
  });
  return operation;
}

/** A withdrawal goes through only for the cash day and the balance that the user confirmed. */
function checkWithdrawal(cashSession: Row<"CashSession">, request: CashOperationRequest) {
  // Compared first, since the confirmed balance means nothing for another cash day.
  if (cashSession.id !== request.cashSessionId) {
    throw new AppError("CASH_SESSION_CHANGED", "La session de caisse a changé. Vérifiez à nouveau le retrait.");
  }
  const expectedCashBeforeCents = expectedCashFromSummary(cashSession, calculateCashSummary(cashSession.id));
  // Taking all of it is allowed: with 10000 expected, 10000 passes and leaves 0, while 10001 is
  // refused. This comes before the comparison below, so 10001 confirmed against a stale 20000 is
  // reported as insufficient cash.
  if (request.amountCents > expectedCashBeforeCents) {
    throw new AppError("CASH_OPERATION_INSUFFICIENT_CASH", "Le retrait dépasse les espèces attendues dans la caisse.");
  }
  // Keeps two withdrawals from relying on one balance. If both confirmed 10000 and the first took
  // 500, the second finds 9500 and must be confirmed again.
  if (request.expectedCashCents !== expectedCashBeforeCents) {
    throw new AppError(
      "CASH_OPERATION_BALANCE_CHANGED",
      "Le solde de caisse a changé. Vérifiez les montants avant de confirmer à nouveau.",
    );
  }
  return { expectedCashBeforeCents, expectedCashAfterCents: expectedCashBeforeCents - request.amountCents };
}

/**
 * Shared by the audit entry, the PIN check and the replay lookup. If the names written and looked
 * up differ, stored hashes are no longer found and replays are refused.
 */
const auditAction = (type: CashOperationType) =>
  type === "CORRECTION" ? "cash_operation.correction_created" : "cash_operation.created";
