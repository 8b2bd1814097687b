// Keeps the service's copy of the ticket current, so that a lock, a reload or a crash loses nothing.
import type { CartRecoveryRecordView } from "../../../../shared/sales/cart-recovery.ts";
import type { CartRecoveryDraft } from "../../../../shared/sales/cart-recovery-draft.ts";
import { applicationErrorCode, errorMessage, TranslatedError } from "../../../shell/errors.ts";
import { reloadCashDay } from "../catalog/catalog-actions.ts";
import { typedMethodOf } from "../payment/methods.ts";
import { isReady, isTicketFixed, type TillState } from "../store/state.ts";
import { closeDialog, runAfter, type Till, watch } from "../store/till.ts";
import { totalsOf } from "../ticket/totals.ts";
import { buildRecoveryDraft } from "./draft.ts";

const saveDelayMs = 100;
const typingSaveDelayMs = 240;

/** Names a record in the revision that the till has seen, for a request that changes it. */
export const revisionOf = ({ draftId, revision }: CartRecoveryRecordView) => ({ draftId, expectedRevision: revision });

/** Resolves to the ticket's record. An empty ticket has none. */
function persistRecoveryDraft(till: Till, draft: CartRecoveryDraft): Promise<CartRecoveryRecordView | null> {
  return till.enqueueRecoveryWrite(async () => {
    // Read at this write's turn: the write before it has moved the revision on.
    const { record } = till.get();
    if (record ? record.state !== "DRAFT" : draft.items.length === 0) return record;
    const input = { draftId: record?.draftId ?? null, expectedRevision: record?.revision ?? null, draft };
    const saved = await till.service.recovery.saveDraft({ token: till.token, input });
    // The warning about a failed listing stays, since it leads to the retry.
    till.set({ record: saved, ...(isReady(till.get()) && { saveError: null }) });
    // The ticket has moved to another cash day than the page shows.
    if (saved && saved.cashSessionId !== till.get().cashSession?.id) void reloadCashDay(till).catch(() => {});
    return saved;
  });
}

export const flushRecoveryDraft = (till: Till) => persistRecoveryDraft(till, buildRecoveryDraft(till.get()));

/** For a checkout or a suspension, which can't go on without a record. */
export async function saveDurably(till: Till, draft: CartRecoveryDraft): Promise<CartRecoveryRecordView> {
  const record = await persistRecoveryDraft(till, draft);
  if (!record) throw new TranslatedError(till.t("sales.posUi.recovery.saveRequired"));
  return record;
}

/** Whether the ticket on the screen is the one that the service should hold. */
export const isSavable = (state: TillState): boolean =>
  isReady(state) && (state.cashSession !== null || state.record !== null);

/**
 * True when the ticket is saved. A failure switches payments off until a later save succeeds. After the end of the cash
 * day, the page asks for the next one instead, and its opening saves the ticket.
 */
export async function autosave(till: Till): Promise<boolean> {
  const hadFailed = till.get().saveError !== null;
  try {
    await flushRecoveryDraft(till);
    // Saving works again, so the dialog about the earlier failure is closed.
    const state = till.get();
    if (hadFailed && state.dialog?.kind === "recovery" && isReady(state) && !state.dialog.inspected) closeDialog(till);
    return true;
  } catch (failure) {
    const code = applicationErrorCode(failure);
    if (code === "RECOVERY_SESSION_CLOSED") await reloadCashDay(till).catch(() => {});
    else if (code !== "SESSION_LOCKED") till.set({ saveError: errorMessage(failure) });
    return false;
  }
}

/** Saves shortly after every change, and at once when the page is left. A checkout does its own saving. */
export function watchAutosave(till: Till): () => void {
  const isAllowed = (state: TillState) => isSavable(state) && !isTicketFixed(state);
  let isWaiting = false;
  const stop = watch(
    till,
    (state) => {
      const { totalCents, taxCents } = totalsOf(state);
      const { ticket, entry, cashSession } = state;
      return [isAllowed(state), ticket, typedMethodOf(entry), totalCents, taxCents, cashSession?.id];
    },
    (state, signal) => {
      isWaiting = isAllowed(state);
      if (!isWaiting) return;
      runAfter(state.ticket.note === "" ? saveDelayMs : typingSaveDelayMs, signal, () => {
        isWaiting = false;
        return autosave(till);
      });
    },
  );
  return () => {
    stop();
    if (isWaiting) void autosave(till);
  };
}
