// Confirming a payment closes its panel in the same change, so a second press finds nothing to confirm.
import { CART_RECOVERY_MAX_PAYMENTS } from "../../../../shared/sales/cart-recovery-draft.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import { money } from "../../../shell/format.ts";
import { reloadCashDay } from "../catalog/catalog-actions.ts";
import { showFailure, type Till } from "../store/till.ts";
import { updatePrice } from "../ticket/quote.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import { changeTicket } from "../ticket/ticket-actions.ts";
import { isPriceAwaited } from "../ticket/totals.ts";
import { type EnteredAmount, exactAmount } from "./amount-text.ts";
import { canSelectMethod, canTakePayments, customerBlockedForAccount, paymentDraft } from "./gates.ts";
import { entryFor } from "./methods.ts";
import { type MobileMoneyForm, mobileMoneyPayment } from "./mobile-money.ts";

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
  till.set({ entry: entryFor(method) });
  // A promotion may have ended since the last change of the ticket.
  void updatePrice(till);
}

export function typePaymentAmount(till: Till, amount: EnteredAmount): void {
  const { entry } = till.get();
  if (entry?.kind === "amount") till.set({ entry: { ...entry, amount } });
}

/** Null goes back to the list of providers. */
export function selectMobileMoneyProvider(till: Till, providerId: string | null): void {
  till.set({ entry: { kind: "mobileMoney", providerId } });
}

export const closePaymentPanel = (till: Till): void => till.set({ entry: null });

export function addPayment(till: Till): void {
  const state = till.get();
  const { entry } = state;
  const { payment } = paymentDraft(state, till.t);
  if (entry?.kind !== "amount" || !payment || !canTakePayments(state) || customerBlockedForAccount(state)) return;
  appendPayment(till, payment, entry.amount);
}

export function confirmMobileMoneyReceived(till: Till, form: MobileMoneyForm): void {
  const payment = mobileMoneyPayment(till.get(), form);
  if (!payment || !appendPayment(till, payment, form.amount)) return;
  // Its amount is told when it is known.
  if (till.get().ticket.exactPayment) return;
  const amount = money(payment.amountCents, till.get().settings.currency);
  till.notify(till.t("sales.posUi.mobileMoney.paymentAdded", { provider: payment.reference, amount }), "good");
}

function appendPayment(till: Till, payment: TicketPayment, amount: EnteredAmount): boolean {
  const state = till.get();
  const { payments } = state.ticket;
  const hasRoom = payments.length < CART_RECOVERY_MAX_PAYMENTS;
  const isOpen = amount === exactAmount && isPriceAwaited(state);
  const taken = isOpen ? { exactPayment: payment } : { payments: [...payments, payment] };
  if (hasRoom) changeTicket(till, taken, { entry: null, error: null });
  else till.set({ error: till.t("sales.posUi.paymentErrors.tooMany", { max: CART_RECOVERY_MAX_PAYMENTS }) });
  return hasRoom;
}

export function confirmPaymentRemoval(till: Till): void {
  const { dialog, ticket } = till.get();
  if (dialog?.kind !== "removePayment") return;
  changeTicket(till, { payments: ticket.payments.toSpliced(dialog.index, 1) }, { dialog: null });
}
