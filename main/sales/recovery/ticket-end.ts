// The two ways in which a cashier ends a ticket's record.

import { runDraftOperation } from "./locks.ts";
import { logRecovery } from "./log.ts";
import { reconcileRecord } from "./reconciliation.ts";
import type { CartRecoveryRecord } from "./record.ts";
import {
  alreadyCompleted,
  invalidState,
  loadOwnedRecord,
  loadOwnedRevision,
  requireCashier,
  type TransitionInput,
  transitionInputSchema,
} from "./record-checks.ts";
import { defaultStore } from "./record-store.ts";
import { auditRemovedPayments } from "./removed-payments.ts";

/**
 * The loaded record serves to check the owner and the state and to fill the log, while the removal
 * names the revision that the caller saw. Any state but COMPLETED is refused, since such a ticket
 * may have no sale yet.
 */
export async function acknowledgeCompletedCartRecovery(token: string, input: TransitionInput): Promise<{ ok: true }> {
  const session = requireCashier(token);
  const { draftId, expectedRevision } = transitionInputSchema.parse(input);
  const record = await loadOwnedRecord(session, draftId);
  if (record.state !== "COMPLETED") throw invalidState("Cette reprise n’est pas complétée.");
  await defaultStore.remove(draftId, expectedRevision);
  logRecovery("acknowledged", "A completed cart recovery was acknowledged.", { record });
  return { ok: true };
}

export async function discardCartRecovery(token: string, input: TransitionInput): Promise<{ ok: true }> {
  const session = requireCashier(token);
  const ticket = transitionInputSchema.parse(input);
  // Waits for a running submission, whose sale may be just about to commit.
  return runDraftOperation(ticket.draftId, async () => {
    const record = await loadOwnedRevision(session, ticket);
    // The payments of a completed ticket belong to a sale, so they must not be logged as removed.
    // Its record ends through `acknowledgeCompletedCartRecovery`.
    if (record.state === "COMPLETED") throw alreadyCompleted("Utilisez la confirmation de vente enregistrée.");
    if (record.state === "SUBMITTING") await discardSubmission(record);
    else {
      // Written before the removal, because the draft is the source of the amounts. With 5000
      // cents received in cash and nothing kept, the entry says 5000 - 0 = 5000.
      auditRemovedPayments(record);
      await defaultStore.remove(record.draftId, record.revision);
    }
    logRecovery("discarded", "A cart recovery was explicitly discarded.", { record });
    return { ok: true };
  });
}

async function discardSubmission(record: CartRecoveryRecord): Promise<void> {
  // A sale may have been committed without the record knowing it. Then the discard stops here,
  // with no audit entry and nothing archived.
  const { state } = await reconcileRecord(record);
  if (state === "COMPLETED") throw alreadyCompleted("Cette vente est déjà enregistrée.");
  auditRemovedPayments(record);
  await defaultStore.archive(record.draftId, record.revision, "SUBMISSION_DISCARDED");
}
