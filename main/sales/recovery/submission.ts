// Turns a saved ticket into exactly one sale. The intent is on disk before the database is touched, so that after a
// crash the sale can be looked up by its key, or be sent again with the same key and the same content.
import { z } from "zod";
import type { CartRecoveryRecordView, SubmittedSaleResult } from "../../../shared/sales/cart-recovery.ts";
import {
  type RecoveredSaleInput,
  recoveredSaleInputSchema,
  saleInputFromDraft,
} from "../../../shared/sales/cart-recovery-draft.ts";
import type { SaleDetail } from "../../../shared/sales/sale-detail.ts";
import { createSale } from "../checkout/create-sale.ts";
import { saleRequestHash } from "../checkout/sale-input.ts";
import { runDraftOperation } from "./locks.ts";
import { logRecovery, refusalCode } from "./log.ts";
import {
  completeIfSold,
  findSaleForRecord,
  markCompleted,
  payloadMismatch,
  reconcileRecord,
  verifyFoundSale,
} from "./reconciliation.ts";
import { type CartRecoveryRecord, createEmptyRecoveryRecord, withoutSubmission } from "./record.ts";
import {
  alreadyCompleted,
  assertOpenRecordSession,
  currentRegisterContext,
  invalidState,
  loadOwnedRecord,
  loadOwnedRevision,
  requireCashier,
  requireOpenRegisterContext,
  type TransitionInput,
  toRecordView,
  transitionInputSchema,
} from "./record-checks.ts";
import { defaultStore, revisionConflict } from "./record-store.ts";

const submitInputSchema = transitionInputSchema.extend({ sale: recoveredSaleInputSchema });
type SubmitInput = z.input<typeof submitInputSchema>;

/**
 * The checks that need no ticket come first. The rest runs inside the draft's operation, in a
 * fixed order: check the saved ticket, write the SUBMITTING record, create the sale, mark the
 * record completed.
 */
export async function submitRecoveredSale(token: string, input: SubmitInput): Promise<SubmittedSaleResult> {
  const session = requireCashier(token);
  const { sale, ...ticket } = submitInputSchema.parse(input);
  const { clientRequestId } = sale;
  // The key is what a later lookup or retry relies on, so one that is no GUID is refused before
  // any record is loaded or written.
  if (!z.guid().safeParse(clientRequestId).success) {
    throw payloadMismatch("La clé de soumission de reprise est invalide.");
  }
  return runDraftOperation(ticket.draftId, async () => {
    // Read inside the operation, so that the checks below and the update see the same revision of
    // the ticket.
    const record = await loadOwnedRevision(session, ticket);
    // A ticket that is already SUBMITTING must go through `retryRecoveredSale`, which sends the
    // frozen sale and takes no new content.
    if (record.state !== "DRAFT") throw invalidState("Ce panier ne peut pas être soumis dans son état actuel.");
    const register = requireOpenRegisterContext(session.storeId, "La session de caisse de ce panier est fermée.");
    const requestHash = saleRequestHash(sale);
    // Both hashes are made with the same key, so a difference can come only from the content. A
    // line added on screen but not yet saved gives another hash, and nothing is written.
    if (requestHash !== saleRequestHash(saleInputFromDraft(record.draft, clientRequestId))) {
      throw payloadMismatch(
        "La vente ne correspond plus au panier sauvegardé. Sauvegardez le panier avant de réessayer.",
      );
    }
    // One update sets the state, key, hash and frozen sale together, so a SUBMITTING record holds
    // what a retry has to send. The spread register ties the ticket to the session that is open
    // now, which may not be the one it was saved in.
    const submitting = await defaultStore.update(record.draftId, record.revision, () => ({
      state: "SUBMITTING",
      ...register,
      clientRequestId,
      requestHash,
      frozenSale: sale,
    }));
    logRecovery("submitting", "A recovered sale intent was persisted before sale creation.", { record: submitting });
    // Takes `submitting` and not `record`, because the next update of the ticket must name the
    // revision that was just written.
    return finishRecoveredSale(token, submitting, sale);
  });
}

/** Sends the frozen sale again. A sale that is already committed is read back, even after its cash day has closed. */
export async function retryRecoveredSale(token: string, input: TransitionInput): Promise<SubmittedSaleResult> {
  const session = requireCashier(token);
  const ticket = transitionInputSchema.parse(input);
  return runDraftOperation(ticket.draftId, async () => {
    // The sale may have been committed before a crash. The checks below therefore use the
    // reconciled state and not the one that was loaded.
    const record = await reconcileRecord(await loadOwnedRevision(session, ticket));
    const { frozenSale, state } = record;
    if (!frozenSale) throw invalidState("Aucune soumission figée à réessayer.");
    // Must stay before the session check, which is meant for sales that are still to be made. The
    // frozen sale carries its old key, so this call reads the committed sale back.
    if (state === "COMPLETED") return { recovery: toRecordView(record), sale: createSale(token, frozenSale) };
    if (state !== "SUBMITTING") throw invalidState("Cette vente ne peut pas être réessayée.");
    // Once the session of the record is closed, the way on is `resumeRecoveredSaleForEdit`, which
    // copies the ticket to the open one.
    assertOpenRecordSession(record, currentRegisterContext(session.storeId));
    return finishRecoveredSale(token, record, frozenSale);
  });
}

/**
 * Shared by the first submission and the retry, and run inside the draft's operation with a record
 * that is SUBMITTING. It returns only after the record is marked completed; if no sale can be
 * confirmed, the caller gets the error of the first `createSale`.
 */
async function finishRecoveredSale(
  token: string,
  submitting: CartRecoveryRecord,
  input: RecoveredSaleInput,
): Promise<SubmittedSaleResult> {
  let sale: SaleDetail;
  try {
    sale = createSale(token, input, submitting.draft.observedTotalCents);
  } catch (error) {
    // This does more than ask: when there surely is no sale, the ticket has been put back to DRAFT
    // by the time the error is thrown again, unless that update failed.
    if (!(await wasCommitted(submitting, error))) throw error;
    // The sale exists, so the same key and content give it back instead of making a second one.
    sale = createSale(token, input);
  }
  const record = await markCompleted(submitting, sale);
  logRecovery("completed", "A recovered sale submission was completed.", { record });
  return { recovery: toRecordView(record), sale };
}

/** A failure may come after the commit. The ticket becomes editable again only when it surely has no sale. */
async function wasCommitted(record: CartRecoveryRecord, failure: unknown): Promise<boolean> {
  let sale: ReturnType<typeof findSaleForRecord>;
  try {
    sale = findSaleForRecord(record);
  } catch (error) {
    logRecovery("sale_lookup_failed", "The sale result could not be checked after a submission error.", {
      record,
      error,
      code: "RECOVERY_RECONCILIATION_FAILED",
    });
    // False means "unknown" here. The record stays SUBMITTING with its key and frozen sale, so
    // that a retry can settle it; an editable draft could be sold a second time.
    return false;
  }
  // The restore catches its own errors, but an error from `verifyFoundSale` goes up to the caller
  // in place of the first failure.
  await (sale ? verifyFoundSale(record, sale) : restoreDraftAfterRejectedSale(record, failure));
  return sale !== null;
}

async function restoreDraftAfterRejectedSale(submitting: CartRecoveryRecord, rejection: unknown): Promise<void> {
  try {
    const record = await defaultStore.update(submitting.draftId, submitting.revision, () => ({
      state: "DRAFT",
      ...withoutSubmission,
    }));
    logRecovery("submission_rejected", "A definitively rejected sale was returned to an editable draft.", {
      record,
      error: rejection,
      code: refusalCode(rejection) ?? "SALE_REJECTED",
    });
  } catch (error) {
    // Only logged, so that the caller still gets the rejection itself. The record on disk is left
    // as SUBMITTING and can be retried.
    logRecovery("submission_restore_failed", "A rejected sale could not be returned to an editable draft.", {
      record: submitting,
      error,
      code: "RECOVERY_PERSISTENCE_REQUIRED",
    });
  }
}

/** Replaces a submission that has no sale by a new draft of the open cash day. */
export async function resumeRecoveredSaleForEdit(
  token: string,
  input: TransitionInput,
): Promise<CartRecoveryRecordView> {
  const session = requireCashier(token);
  const { draftId, expectedRevision } = transitionInputSchema.parse(input);
  return runDraftOperation(draftId, async () => {
    const record = await loadOwnedRecord(session, draftId);
    // Another revision and another state get the same answer, since both mean that the caller's
    // view of the submission is out of date.
    if (record.revision !== expectedRevision || record.state !== "SUBMITTING") {
      throw revisionConflict("La soumission a changé. Rechargez la caisse.");
    }
    // The sale may exist although the record still says SUBMITTING. A copy made then would sell
    // the same ticket twice.
    const completed = await completeIfSold(record);
    if (completed) {
      throw alreadyCompleted(`Cette vente a déjà été enregistrée sous la référence ${completed.saleReference}.`);
    }
    // Asked for before anything is written, so a closed register leaves the submission as it was.
    const register = requireOpenRegisterContext(
      session.storeId,
      "Ouvrez une nouvelle caisse avant de copier ce panier.",
    );
    // The copy comes first: a full disk must not cost the ticket.
    const copy = await defaultStore.create(createEmptyRecoveryRecord(session, register, record.draft));
    try {
      await defaultStore.archive(draftId, record.revision, "SUBMISSION_REPLACED_FOR_EDIT");
    } catch (error) {
      // The submission can still be retried, and beside it the copy would sell the ticket twice.
      await defaultStore.remove(copy.draftId, copy.revision);
      throw error;
    }
    logRecovery("restored", "An uncommitted submission was copied to a new editable draft.", { record: copy });
    // The caller must go on with the draft id and revision of the copy, because the old ones
    // belong to the archived submission.
    return toRecordView(copy);
  });
}
