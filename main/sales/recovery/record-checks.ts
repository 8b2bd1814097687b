// A record belongs to the user who saved it and is bound to a cash day. This is what every recovery request checks.
import { z } from "zod";
import type { CartRecoveryRecordView } from "../../../shared/sales/cart-recovery.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { findActiveRegister, findOpenCashSession } from "../../cash/sessions/open-session.ts";
import { AppError } from "../../runtime/errors.ts";
import { fingerprintSensitiveValue } from "../../runtime/technical-log.ts";
import { ensureRecoveryAvailable } from "./locks.ts";
import { type CartRecoveryRecord, revisionSchema, suspendedRecoveryExpiresAt } from "./record.ts";
import { defaultStore, findRecord, recoveryNotFound, revisionConflict } from "./record-store.ts";

/**
 * Strict, so a request with an extra member is refused. A revision is a whole number from 1 up.
 */
export const transitionInputSchema = z.strictObject({ draftId: z.guid(), expectedRevision: revisionSchema });
export type TransitionInput = z.input<typeof transitionInputSchema>;

/**
 * The restore lock comes first: while it is held, a request fails before its token is looked at.
 */
export function requireCashier(token: string): SessionContext {
  ensureRecoveryAvailable();
  return requireAuth(token, "sales.create");
}

/**
 * Store and user both have to match. The register and the cash day play no part here; isBoundTo
 * compares those.
 */
export const isOwnedBy = (record: CartRecoveryRecord, { storeId, userId }: SessionContext): boolean =>
  record.storeId === storeId && record.userId === userId;

/** Somebody else's ticket is answered like a missing one. */
export function assertRecordContext(record: CartRecoveryRecord, session: SessionContext): void {
  if (!isOwnedBy(record, session)) throw recoveryNotFound();
}

/**
 * The read waits its turn in the store's queue, so it sees what earlier operations wrote. The
 * result is a snapshot: a later change still has to pass its revision to the store, which compares
 * it again.
 */
export async function loadOwnedRecord(session: SessionContext, draftId: string): Promise<CartRecoveryRecord> {
  const record = findRecord((await defaultStore.readAll()).records, draftId);
  assertRecordContext(record, session);
  return record;
}

export async function loadOwnedRevision(
  session: SessionContext,
  { draftId, expectedRevision }: { draftId: string; expectedRevision?: number | null },
): Promise<CartRecoveryRecord> {
  // Ownership is settled before the revision, so another user gets "not found" and not a conflict
  // that would confirm the ticket exists.
  const record = await loadOwnedRecord(session, draftId);
  // A null or undefined revision equals no number and ends as a conflict too.
  if (record.revision !== expectedRevision) throw revisionConflict();
  return record;
}

export interface RegisterContext {
  registerId: string;
  /** Null while no cash day is open. */
  cashSessionId: string | null;
}

/** The register and the cash day that a sale would be recorded on now. */
export function currentRegisterContext(storeId: string): RegisterContext {
  const register = findActiveRegister(storeId);
  if (!register) throw sessionClosed("Aucune caisse active ne permet la reprise de ce panier.");
  // A missing register is an error, but a register without an open day is a normal answer with
  // null, which the caller can judge.
  return { registerId: register.id, cashSessionId: findOpenCashSession(storeId, register.id)?.id ?? null };
}

/**
 * The refusal is the message for a closed day only; a missing register keeps its own. The returned
 * cash day is never null.
 */
export function requireOpenRegisterContext(storeId: string, refusal: string) {
  const { registerId, cashSessionId } = currentRegisterContext(storeId);
  if (!cashSessionId) throw sessionClosed(refusal);
  return { registerId, cashSessionId };
}

/**
 * A record always names a cash day, so a context without an open one matches no record.
 */
export const isBoundTo = (record: CartRecoveryRecord, context: RegisterContext): boolean =>
  record.registerId === context.registerId && record.cashSessionId === context.cashSessionId;

/**
 * The same register is not enough: a ticket saved on one cash day is refused once the register has
 * moved on to the next.
 */
export function assertOpenRecordSession(record: CartRecoveryRecord, context: RegisterContext): void {
  if (!isBoundTo(record, context)) throw sessionClosed("La session de caisse de ce panier est fermée.");
}

const sessionClosed = (message: string) => new AppError("RECOVERY_SESSION_CLOSED", message);
export const invalidState = (message: string): AppError => new AppError("RECOVERY_STATE_INVALID", message);
export const alreadyCompleted = (message: string): AppError => new AppError("RECOVERY_ALREADY_COMPLETED", message);

/**
 * Members are copied by name, so the request hash, the frozen sale, the sale's total and date, and
 * the quarantine reason stay out of the view. The expiry is computed, not copied: it is null
 * unless the ticket is suspended and unpaid.
 */
export const toRecordView = (record: CartRecoveryRecord): CartRecoveryRecordView => ({
  schemaVersion: record.schemaVersion,
  draftId: record.draftId,
  revision: record.revision,
  state: record.state,
  storeId: record.storeId,
  registerId: record.registerId,
  cashSessionId: record.cashSessionId,
  userId: record.userId,
  createdAt: record.createdAt,
  updatedAt: record.updatedAt,
  expiresAt: suspendedRecoveryExpiresAt(record),
  draft: record.draft,
  clientRequestId: record.clientRequestId,
  requestFingerprint: fingerprintSensitiveValue(record.clientRequestId),
  saleId: record.saleId,
  saleReference: record.saleReference,
});
