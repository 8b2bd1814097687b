// From Pay to the next customer. The service records a ticket once, however often it is submitted under its key.
import type { SubmittedSaleResult } from "../../../../shared/sales/cart-recovery.ts";
import { saleInputFromDraft } from "../../../../shared/sales/cart-recovery-draft.ts";
import { isRefusedByLock } from "../../../shell/errors.ts";
import { load } from "../catalog/catalog-actions.ts";
import { canPay } from "../payment/gates.ts";
import { checkoutPayments } from "../payment/payments.ts";
import { buildRecoveryDraft } from "../recovery/draft.ts";
import { revisionOf, saveDurably } from "../recovery/draft-writer.ts";
import { reloadAfterRemoval, showRecordAgain } from "../recovery/listing.ts";
import { runRecoveryAction } from "../recovery/recovery-actions.ts";
import { withMoneyBack } from "../recovery/refund.ts";
import { activeRecovery, isOccupied, type TillState } from "../store/state.ts";
import { showDialogFailure, showFailure, type Till, until } from "../store/till.ts";
import { confirmPrice, newTotalText } from "../ticket/quote.ts";
import { resetTicketState } from "../ticket/ticket-actions.ts";
import { isPriceAwaited, pricingKey, totalsOf } from "../ticket/totals.ts";
import { nameUnconfirmed, unconfirmedText } from "../ticket/unconfirmed.ts";
import { runPeripherals } from "./receipt-actions.ts";

export async function validateSale(till: Till): Promise<void> {
  const shown = till.get();
  const unconfirmed = unconfirmedText(till);
  const isToBeNamed = unconfirmed !== null && unconfirmed !== shown.namedUnconfirmed;
  if (isToBeNamed || shown.lookUps > 0) return showWhatIsNew(till, shown);
  // A payment that has just been confirmed comes first. Whatever is scanned meanwhile may be the next customer's.
  await until(till, ({ busy }) => busy !== "payment");
  if (!canPay(till.get())) return;
  till.set({ busy: "checkout", error: null });
  try {
    await confirmPrice(till);
    const priced = till.get();
    // The screen now says why the total has changed, or what is still due.
    if (isPriceAwaited(priced) || !isAsShown(shown, priced) || !canPay({ ...priced, busy: null })) return;
    await completeRecoveredSale(till, await submit(till, priced));
  } catch (failure) {
    const active = await showRecordAgain(till).catch(() => null);
    // Only the reply may have been lost. A recorded sale is never shown as failed.
    if (active?.record.state === "COMPLETED") return;
    till.set({ dialog: { kind: "recovery" } });
    showDialogFailure(till, failure);
    // The role may have lost a right, such as that to a discount. The ticket is then resumed without it.
    await till.refreshUser().catch(() => {});
  } finally {
    till.set({ busy: null });
  }
}

/** Nobody has read anything new sooner than this. */
const doublePressEnds = () => new Promise((resolve) => setTimeout(resolve, 600));

/** The cashier reads what does not count, and the total with what is still being looked up, before the ticket is paid. */
async function showWhatIsNew(till: Till, shown: TillState): Promise<void> {
  await until(till, ({ busy, lookUps }) => busy !== "payment" && lookUps === 0);
  if (isOccupied(till.get())) return;
  till.set({ busy: "newTotal", namedUnconfirmed: nameUnconfirmed(till) });
  await confirmPrice(till);
  const text = newTotalText(till, shown);
  if (text) till.notify(text, "neutral");
  await doublePressEnds();
  till.set({ busy: null });
}

/** Whether the ticket costs what the cashier has seen: its total, or only its articles while the total was awaited. */
const isAsShown = (shown: TillState, priced: TillState): boolean =>
  isPriceAwaited(shown)
    ? pricingKey(shown) === pricingKey(priced)
    : totalsOf(shown).totalCents === totalsOf(priced).totalCents;

async function submit(till: Till, state: TillState): Promise<SubmittedSaleResult> {
  const { ticket, settings } = state;
  const payments = checkoutPayments(ticket.payments, {
    totalCents: totalsOf(state).totalCents,
    customerId: ticket.customerId,
    enabledPaymentMethods: settings.enabledPaymentMethods,
    mobileMoneyConfig: settings.mobileMoneyConfig,
  });
  const draft = buildRecoveryDraft(state, payments);
  const record = await saveDurably(till, draft);
  till.set({ recovery: { status: "asking" } });
  const sale = saleInputFromDraft(draft, ticket.clientRequestId);
  return till.service.recovery.submit({ token: till.token, input: { ...revisionOf(record), sale } });
}

/** Never fails: the sale is recorded, and whatever goes wrong after that is reported on its own. */
async function completeRecoveredSale(till: Till, { recovery: record, sale }: SubmittedSaleResult): Promise<void> {
  const { id, reference } = sale;
  till.set({ record, lastSale: { id, reference }, error: null });
  // Not awaited: the next sale can begin while a printer does not answer.
  void runPeripherals(till, { id, reference });
  // The till may have been locked while it recorded the sale. It reads everything again at its unlock.
  await showRecordAgain(till).catch((failure) => isRefusedByLock(failure) || showFailure(till, failure));
  const recorded = till.t("sales.posUi.toasts.saleRecorded", { reference });
  // Whoever presses Enter too often has closed the dialog that shows the change.
  resetTicketState(till, withMoneyBack(recorded, sale.changeAmountCents, till.get().settings.currency, till.t));
  load(till).catch((failure) => isRefusedByLock(failure) || showDialogFailure(till, failure));
}

/** Submits the frozen sale of an uncertain attempt again, under the same key. */
export async function retryActiveRecovery(till: Till): Promise<void> {
  const record = activeRecovery(till.get())?.record;
  if (record?.state !== "SUBMITTING") return;
  await runRecoveryAction(
    till,
    async () => {
      const result = await till.service.recovery.retry({ token: till.token, input: revisionOf(record) });
      await completeRecoveredSale(till, result);
    },
    () => showRecordAgain(till),
  );
}

export async function acknowledgeCompletedRecovery(till: Till): Promise<void> {
  const record = activeRecovery(till.get())?.record;
  if (record?.state !== "COMPLETED") return;
  await runRecoveryAction(till, async () => {
    // After a lost reply the sold ticket is still on the screen, and would be saved as a new one. It goes first: the next
    // customer's code may be typed already while the service answers.
    resetTicketState(till);
    await till.service.recovery.acknowledgeCompleted({ token: till.token, input: revisionOf(record) });
    till.set({ receiptError: null });
    await reloadAfterRemoval(till);
  });
}
