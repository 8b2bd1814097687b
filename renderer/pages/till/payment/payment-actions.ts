// Confirming a payment closes its panel at once, so a second press finds nothing to confirm.
import { CART_RECOVERY_MAX_PAYMENTS } from "../../../../shared/sales/cart-recovery-draft.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { money } from "../../../shell/format.ts";
import { reloadCashDay } from "../catalog/catalog-actions.ts";
import type { TillState } from "../store/state.ts";
import { showFailure, type Till, until } from "../store/till.ts";
import { confirmPrice, priceTicket, updatePrice } from "../ticket/quote.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import { changeTicket } from "../ticket/ticket-actions.ts";
import { isPriced, totalsOf } from "../ticket/totals.ts";
import { nameUnconfirmed, unconfirmedText } from "../ticket/unconfirmed.ts";
import { type EnteredAmount, isDueAwaited } from "./amount-text.ts";
import {
  awaitsCustomer,
  balanceOf,
  canSelectMethod,
  canTakePayments,
  customerBlockedForAccount,
  paymentDraft,
} from "./gates.ts";
import { entryFor } from "./methods.ts";
import { mobileMoneyPayment } from "./mobile-money.ts";

export async function openSession(till: Till, openingAmountCents: number, note: string): Promise<void> {
  const session = { openingAmountCents, openingNote: note.trim() || null };
  till.set({ error: null });
  try {
    const cashSession = await till.service.cashSessions.open({ token: till.token, session });
    till.set({ cashSession });
    till.notify(till.t("sales.posUi.opening.opened", { reference: cashSession.reference }), "good");
  } catch (failure) {
    showFailure(till, failure);
    // Another till may have opened the day already.
    await reloadCashDay(till).catch(() => {});
  }
}

export function selectPaymentMethod(till: Till, method: PaymentMethod): void {
  if (!canSelectMethod(till.get(), method)) return;
  // A code that is still being checked may be applied yet.
  void until(till, ({ lookUps }) => lookUps === 0).then(() => {
    nameUnconfirmed(till);
    // Pay names a code once more, since its article would leave unpaid.
    till.set({ namedUnconfirmed: unconfirmedText(till, "") });
  });
  till.set({ entry: entryFor(method) });
  // A promotion may have ended since the last change of the ticket.
  void updatePrice(till);
}

export function typePaymentAmount(till: Till, amount: EnteredAmount): void {
  const { entry } = till.get();
  if (entry && entry.kind !== "soon") till.set({ entry: { ...entry, amount } });
}

/** The total at the press. What changes later changes what is due or given back, not what was received. */
export async function enterExactAmount(till: Till): Promise<void> {
  const amount = { atPress: till.enqueueScan(async () => till.get()), cents: null };
  typePaymentAmount(till, amount);
  const priced = await withPrice(till, amount).catch(() => amount);
  const { entry } = till.get();
  if (entry && entry.kind !== "soon" && entry.amount === amount) typePaymentAmount(till, priced);
}

async function withPrice(till: Till, amount: EnteredAmount): Promise<EnteredAmount> {
  if (!isDueAwaited(amount)) return amount;
  const state = await amount.atPress;
  const { totalCents } = isPriced(state) ? totalsOf(state) : await priceTicket(till, state, state.ticket.promotionCode);
  return { ...amount, cents: Math.max(0, totalCents - balanceOf(state).receivedCents) };
}

export function typeCustomerPhone(till: Till, phone: string): void {
  const { entry } = till.get();
  if (entry?.kind === "mobileMoney") till.set({ entry: { ...entry, phone } });
}

/** Null goes back to the list of providers. */
export function selectMobileMoneyProvider(till: Till, providerId: string | null): void {
  till.set({ entry: { kind: "mobileMoney", providerId, amount: "", phone: "" } });
}

/** What was named when it opened may be corrected now, and is named anew. The search for its customer closes with it. */
export function closePaymentPanel(till: Till): void {
  const { quickAction } = till.get();
  const isSearching = quickAction === "client" && awaitsCustomer(till.get());
  till.set({ entry: null, namedUnconfirmed: null, quickAction: isSearching ? null : quickAction });
}

/** The payment that the open panel stands for. */
function enteredPayment(state: TillState, t: Translate): TicketPayment | undefined {
  if (state.entry?.kind === "mobileMoney") return mobileMoneyPayment(state);
  return canTakePayments(state) && !customerBlockedForAccount(state) ? paymentDraft(state, t).payment : undefined;
}

/** Waits for the price, as Pay does. The panel is back where there is none, or where it leaves something to correct. */
export async function addPayment(till: Till): Promise<void> {
  const { entry } = till.get();
  if (!entry || entry.kind === "soon" || !enteredPayment(till.get(), till.t)) return;
  if (!isPriced(till.get()) || isDueAwaited(entry.amount)) {
    till.set({ entry: null, busy: "payment" });
    const amount = await withPrice(till, entry.amount).catch(() => entry.amount);
    await confirmPrice(till);
    till.set({ entry: { ...entry, amount }, busy: null });
    if (!isPriced(till.get())) return;
  }
  const payment = enteredPayment(till.get(), till.t);
  if (payment) appendPayment(till, payment);
}

function appendPayment(till: Till, payment: TicketPayment): void {
  const { ticket, settings } = till.get();
  if (ticket.payments.length >= CART_RECOVERY_MAX_PAYMENTS) {
    till.set({ error: till.t("sales.posUi.paymentErrors.tooMany", { max: CART_RECOVERY_MAX_PAYMENTS }) });
    return;
  }
  changeTicket(till, { payments: [...ticket.payments, payment] }, { entry: null, error: null });
  if (payment.method !== "MOBILE_MONEY") return;
  const amount = money(payment.amountCents, settings.currency);
  till.notify(till.t("sales.posUi.mobileMoney.paymentAdded", { provider: payment.reference, amount }), "good");
}

export function confirmPaymentRemoval(till: Till): void {
  const { dialog, ticket } = till.get();
  if (dialog?.kind !== "removePayment") return;
  changeTicket(till, { payments: ticket.payments.toSpliced(dialog.index, 1) }, { dialog: null });
}
