// What the cashier decides about a ticket that the service holds: resume it, copy it, clear it or give it up.
import type { CartRecoveryRecordView } from "../../../../shared/sales/cart-recovery.ts";
import { errorMessage, TranslatedError } from "../../../shell/errors.ts";
import { entryFor } from "../payment/methods.ts";
import type { RecoveryCandidate } from "../store/records.ts";
import { activeRecovery, isOccupied, isReady } from "../store/state.ts";
import { closeDialog, showDialogFailure, type Till } from "../store/till.ts";
import { replaceTicket, resetTicketState } from "../ticket/ticket-actions.ts";
import { canOpenRecoveryForEdit } from "./candidate.ts";
import { ticketFromRecovery } from "./draft.ts";
import { flushRecoveryDraft, revisionOf } from "./draft-writer.ts";
import { reloadActiveDraft, reloadAfterRemoval, reloadRecoveries, showRecordAgain } from "./listing.ts";
import { withRefund } from "./refund.ts";

/**
 * Runs one recovery action at a time; true when it has succeeded. A failure is shown, and `recover` then brings the
 * till back in step with the service as far as it can.
 */
export async function runRecoveryAction(
  till: Till,
  action: () => Promise<unknown>,
  recover?: (failure: unknown) => Promise<unknown>,
): Promise<boolean> {
  if (isOccupied(till.get())) return false;
  till.set({ busy: "recovery", error: null, dialogError: null });
  try {
    await action();
    return true;
  } catch (failure) {
    await recover?.(failure).catch(() => {});
    showDialogFailure(till, failure);
    return false;
  } finally {
    till.set({ busy: null });
  }
}

/** Puts a saved ticket on the screen. The next save continues `record`. */
export function applyRecoveryCandidate(till: Till, candidate: RecoveryCandidate, record = candidate.record): void {
  const { t } = till;
  if (!canOpenRecoveryForEdit(candidate)) throw new TranslatedError(t("sales.posUi.recovery.blockedMessage"));
  const ticket = ticketFromRecovery(candidate);
  if (!ticket) throw new TranslatedError(t("sales.posUi.recovery.productUnavailable"));

  const { globalDiscount, items, selectedPaymentMethod } = candidate.record.draft;
  const { can } = till.get();
  const losesGlobalDiscount = globalDiscount.amountCents > 0 && !can("sales.apply_global_discount");
  const losesLineDiscounts = items.some((item) => item.discountCents > 0) && !can("sales.apply_line_discount");
  const entry = selectedPaymentMethod && entryFor(selectedPaymentMethod);
  const allowed = {
    ...ticket,
    ...(losesGlobalDiscount && { discount: { mode: "AMOUNT", text: "" } as const }),
    ...(losesLineDiscounts && { lines: ticket.lines.map((line) => ({ ...line, discountCents: 0 })) }),
  };
  replaceTicket(till, allowed, {
    entry: entry?.kind === "amount" ? entry : null,
    record,
    recovery: { status: "ready" },
    saveError: null,
    dialog: null,
  });
  if (losesGlobalDiscount || losesLineDiscounts) till.notify(t("sales.posUi.cart.discountRemoved"), "neutral");
  if (candidate.conflicts.some(({ severity }) => severity === "WARNING")) {
    till.notify(t("sales.posUi.recovery.valuesRefreshed"), "neutral");
  }
}

export async function resumeActiveRecovery(till: Till): Promise<void> {
  const record = activeRecovery(till.get())?.record;
  if (record?.state !== "DRAFT") return;
  await runRecoveryAction(till, async () => {
    // A sale that was under way when the till was left may have been recorded since. The dialog then shows it.
    const active = await reloadRecoveries(till);
    if (active?.record.draftId === record.draftId && active.record.state === "DRAFT")
      applyRecoveryCandidate(till, active);
  });
}

export async function resumeActiveRecoveryForEdit(till: Till): Promise<void> {
  const record = activeRecovery(till.get())?.record;
  if (record?.state !== "SUBMITTING") return;
  await runRecoveryAction(
    till,
    async () => {
      const copy = await till.service.recovery.resumeForEdit({ token: till.token, input: revisionOf(record) });
      applyRecoveryCandidate(till, await reloadActiveDraft(till, copy.draftId), copy);
    },
    () => showRecordAgain(till),
  );
}

export function confirmDiscard(till: Till, question: string, { draft }: CartRecoveryRecordView): Promise<boolean> {
  const text = withRefund(question, draft.payments, till.get().settings.currency, till.t);
  return till.confirm({ title: till.t("sales.posUi.recovery.discard"), text, tone: "danger" });
}

export async function discardActiveRecovery(till: Till): Promise<void> {
  const record = activeRecovery(till.get())?.record;
  if (!record || !(await confirmDiscard(till, till.t("sales.posUi.recovery.discardConfirm"), record))) return;
  await runRecoveryAction(
    till,
    async () => {
      await till.service.recovery.discard({ token: till.token, input: revisionOf(record) });
      resetTicketState(till, till.t("sales.posUi.recovery.discarded"));
      await reloadAfterRemoval(till);
    },
    () => reloadRecoveries(till),
  );
}

/** True when the ticket is empty afterwards. */
export function clearTicket(till: Till): Promise<boolean> {
  return runRecoveryAction(till, async () => {
    // In the queue, because a first save that is still under way is about to create the record.
    await till.enqueueRecoveryWrite(async () => {
      const { record } = till.get();
      if (record) await till.service.recovery.discard({ token: till.token, input: revisionOf(record) });
    });
    till.set({ record: null, ...(isReady(till.get()) && { saveError: null }) });
    const { ticket, settings } = till.get();
    resetTicketState(till, withRefund(till.t("sales.posUi.cart.cleared"), ticket.payments, settings.currency, till.t));
  });
}

export async function retryRecoveryPersistence(till: Till): Promise<void> {
  await runRecoveryAction(till, async () => {
    try {
      // Saving alone would report success and leave payments switched off.
      if (!isReady(till.get()) && (await showRecordAgain(till))) return;
      await flushRecoveryDraft(till);
      till.set({ saveError: null });
      closeDialog(till);
    } catch (failure) {
      till.set({ saveError: errorMessage(failure) });
    }
  });
}

/** The recovery dialog then offers the ticket with today's prices. */
export async function refreshServiceTariffs(till: Till): Promise<void> {
  if (!isReady(till.get())) return;
  await runRecoveryAction(till, async () => {
    await flushRecoveryDraft(till);
    await showRecordAgain(till);
  });
}

export async function exportRecoveryLogs(till: Till): Promise<void> {
  await runRecoveryAction(till, () => till.service.logging.export({ token: till.token }));
}
