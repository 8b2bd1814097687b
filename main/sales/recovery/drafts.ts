// The ticket before it is submitted: saved at every change, put aside and taken up again.
import { z } from "zod";
import {
  type CartRecoveryRecordView,
  maxSuspensionMinutes,
  minSuspensionMinutes,
  nextLocalMidnight,
} from "../../../shared/sales/cart-recovery.ts";
import { cartRecoveryDraftInputSchema } from "../../../shared/sales/cart-recovery-draft.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { now } from "../../runtime/clock.ts";
import { newCorrelationId } from "../../runtime/correlation.ts";
import { AppError } from "../../runtime/errors.ts";
import { logRecovery, refusalCode } from "./log.ts";
import {
  type CartRecoveryRecord,
  createEmptyRecoveryRecord,
  isActive,
  isSuspensionExpired,
  revisionSchema,
} from "./record.ts";
import {
  assertRecordContext,
  invalidState,
  isOwnedBy,
  loadOwnedRevision,
  requireCashier,
  requireOpenRegisterContext,
  type TransitionInput,
  toRecordView,
  transitionInputSchema,
} from "./record-checks.ts";
import { defaultStore, revisionConflict } from "./record-store.ts";
import { auditRemovedPayments } from "./removed-payments.ts";

/**
 * The first save has no ticket to name, so both fields may be missing. For an existing ticket
 * updateDraft still insists on the revision.
 */
const saveDraftInputSchema = z.strictObject({
  draftId: z.guid().nullish(),
  expectedRevision: revisionSchema.nullish(),
  draft: cartRecoveryDraftInputSchema,
});
type SaveDraftInput = z.input<typeof saveDraftInputSchema>;

/**
 * Either a duration is given or the end of the day is chosen. The literal true and false let the
 * type tell the two apart, so durationMinutes is known to be there once untilEndOfDay is ruled
 * out.
 */
const suspendInputSchema = z.union([
  transitionInputSchema.extend({
    durationMinutes: z.int().min(minSuspensionMinutes).max(maxSuspensionMinutes),
    untilEndOfDay: z.literal(false).optional(),
  }),
  transitionInputSchema.extend({ untilEndOfDay: z.literal(true) }),
]);
type SuspendInput = z.input<typeof suspendInputSchema>;

/** A ticket without lines is not kept: its record is removed and the reply is null. */
export async function saveCartRecoveryDraft(
  token: string,
  input: SaveDraftInput,
): Promise<CartRecoveryRecordView | null> {
  const session = requireCashier(token);
  const { draftId, expectedRevision, draft } = saveDraftInputSchema.parse(input);
  // This comes before the look at the lines, so even a save that empties the ticket is refused
  // while the cash day is closed.
  const register = requireOpenRegisterContext(session.storeId, "Ouvrez la caisse avant de sauvegarder un panier.");
  // An empty ticket that was never saved leaves nothing to remove, and nothing is written or
  // logged for it.
  if (draft.items.length === 0) return draftId ? removeEmptyTicket(session, { draftId, expectedRevision }) : null;

  // Made once for each save, so that its start and its end or failure can be matched in the log.
  const details = { correlationId: newCorrelationId(), itemCount: draft.items.length };
  logRecovery("save_started", "Cart recovery persistence started.", details);
  try {
    // Only a new ticket is checked against the active ones of its cashier. An update would meet
    // the very ticket that it changes.
    const record = draftId
      ? await updateDraft(session, register, { draftId, expectedRevision, draft })
      : await defaultStore.create(createEmptyRecoveryRecord(session, register, draft), (records) =>
          assertNoActiveRecord(records, session, "Un autre panier de reprise est déjà actif."),
        );
    logRecovery("save_completed", "Cart recovery persistence completed.", { ...details, record });
    return toRecordView(record);
  } catch (error) {
    // The fallback code is for the log alone. The caller gets the original error.
    const code = refusalCode(error) ?? "RECOVERY_PERSISTENCE_REQUIRED";
    logRecovery("save_failed", "Cart recovery persistence failed.", { ...details, error, code });
    throw error;
  }
}

async function removeEmptyTicket(
  session: SessionContext,
  ticket: { draftId: string; expectedRevision?: number | null },
): Promise<CartRecoveryRecordView | null> {
  // Ownership and revision are settled before the state is looked at, so another cashier's ticket
  // is neither returned nor removed.
  const record = await loadOwnedRevision(session, ticket);
  // The till empties its ticket after a sale, and that autosave must not lose the record of the sale.
  if (record.state === "SUBMITTING" || record.state === "COMPLETED") return toRecordView(record);
  // Its money may still be on the screen, for another article. If it is given back instead, no request tells of it.
  auditRemovedPayments(record);
  // Names the revision that was just loaded, the one whose payments have been audited.
  await defaultStore.remove(record.draftId, record.revision);
  logRecovery("discarded", "An empty cart recovery was removed.", { record });
  return null;
}

/** The ticket moves to the cash day that is open now. */
async function updateDraft(
  session: SessionContext,
  register: Pick<CartRecoveryRecord, "registerId" | "cashSessionId">,
  { draftId, expectedRevision, draft }: SaveDraftInput & { draftId: string },
): Promise<CartRecoveryRecord> {
  // Ownership is checked first, then the state, then the revision. A save without a revision is
  // refused as a conflict, since it can't show which version of the ticket it started from. The 0
  // given to the store below only fills the place of the missing number.
  const check = (record: CartRecoveryRecord) => {
    assertRecordContext(record, session);
    if (record.state !== "DRAFT") throw invalidState("Ce panier n’est plus modifiable.");
    if (!expectedRevision) throw revisionConflict("La révision attendue est obligatoire.");
  };
  // The payments are compared with those of the record that the store hands over, before the new
  // draft replaces them. Afterwards the removed ones could no longer be told. An audit for the
  // final payments alone would miss what was taken back on the way.
  const replaceDraft = (record: CartRecoveryRecord) => {
    auditRemovedPayments(record, draft.payments);
    return { draft, ...register };
  };
  return defaultStore.update(draftId, expectedRevision ?? 0, replaceDraft, check);
}

/**
 * No open cash day is asked for, so a ticket can still be put aside after closing. Its lines,
 * payments and register context stay as they are.
 */
export async function suspendCartRecovery(token: string, input: SuspendInput): Promise<CartRecoveryRecordView> {
  const session = requireCashier(token);
  const suspension = suspendInputSchema.parse(input);
  // The clock is read once, so the time of the change and the end of the suspension are measured
  // from the same moment.
  const at = now();
  // Minutes become milliseconds: 30 minutes are 1,800,000 ms, so a ticket put aside at 10:00 ends
  // at 10:30.
  const endsAt = suspension.untilEndOfDay
    ? nextLocalMidnight(at)
    : new Date(at.getTime() + suspension.durationMinutes * 60_000);
  const check = (record: CartRecoveryRecord) => {
    assertRecordContext(record, session);
    if (record.state !== "DRAFT") throw invalidState("Seul un panier actif peut être suspendu.");
  };
  const record = await defaultStore.update(
    suspension.draftId,
    suspension.expectedRevision,
    () => ({ state: "SUSPENDED", updatedAt: at.toISOString(), expiresAt: endsAt.toISOString() }),
    check,
  );
  logRecovery("suspended", "A cart recovery was suspended.", { record });
  return toRecordView(record);
}

/** The ticket moves to the cash day that is open now. */
export async function restoreSuspendedCartRecovery(
  token: string,
  input: TransitionInput,
): Promise<CartRecoveryRecordView> {
  const session = requireCashier(token);
  const { draftId, expectedRevision } = transitionInputSchema.parse(input);
  // The cash day is looked up before the update, so without an open one the ticket stays suspended
  // and unchanged.
  const register = requireOpenRegisterContext(session.storeId, "Ouvrez la caisse avant de reprendre ce panier.");
  // The state and the expiry are tested in the function that makes the change, next to the search
  // for another active ticket, which needs the records that the store passes in there. Only
  // ownership is left to the last argument.
  const record = await defaultStore.update(
    draftId,
    expectedRevision,
    (current, records) => {
      if (current.state !== "SUSPENDED") throw invalidState("Ce ticket n’est pas suspendu.");
      // An expired ticket is refused here but not removed, so it can still be listed and
      // discarded.
      if (isSuspensionExpired(current)) throw new AppError("RECOVERY_EXPIRED", "Ce panier suspendu a expiré.");
      // Without this a cashier could have two active tickets at once, and the next listing would
      // move one of them into quarantine.
      assertNoActiveRecord(records, session, "Un panier actif existe déjà.");
      // The end of the suspension is cleared, because a ticket in DRAFT doesn't expire by it.
      return { state: "DRAFT", ...register, expiresAt: null };
    },
    (current) => assertRecordContext(current, session),
  );
  logRecovery("restored", "A suspended cart recovery was restored.", { record });
  return toRecordView(record);
}

/**
 * Only tickets owned by this session count, so another cashier's active ticket doesn't stand in
 * the way. The error code is the same for a new ticket and a restored one, and the refusal tells
 * the cashier which it was.
 */
function assertNoActiveRecord(records: readonly CartRecoveryRecord[], session: SessionContext, refusal: string): void {
  if (records.some((record) => isOwnedBy(record, session) && isActive(record))) {
    throw new AppError("RECOVERY_ACTIVE_DRAFT_EXISTS", refusal);
  }
}
