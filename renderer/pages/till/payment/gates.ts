// What the payment zone allows in a given state. Buttons, keys and actions all ask here.
import { isAccountPaymentMethod, paidCents } from "../../../../shared/sales/payments.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { accountBalances } from "../quick-actions/customer.ts";
import { isOccupied, isReady, type TillState } from "../store/state.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import { servicePricingCurrent, totalsOf } from "../ticket/totals.ts";
import { parsePaymentEntryAmount } from "./amount-text.ts";
import { typedMethodOf } from "./methods.ts";
import { buildPaymentDraft, paymentBalance, pointsOf } from "./payments.ts";

export const balanceOf = (state: TillState) => paymentBalance(state.ticket.payments, totalsOf(state).totalCents);

/** What the customer's accounts still hold after the payments on the ticket; null where the user may not see it. */
export function remainingBalances({ customer, ticket: { payments } }: TillState) {
  const { creditCents, points } = accountBalances(customer);
  const less = (balance: number | null, used: number) => (balance === null ? null : Math.max(0, balance - used));
  return {
    availableCreditCents: less(creditCents, paidCents(payments, "CUSTOMER_CREDIT")),
    availableLoyaltyPoints: less(points, pointsOf(paidCents(payments, "LOYALTY_POINTS"))),
  };
}

export const canSelectMethod = (state: TillState, method: PaymentMethod): boolean =>
  !isOccupied(state) && (method !== "MOBILE_MONEY" || state.can("payments.mobile_money"));

export const canTakePayments = (state: TillState): boolean =>
  state.cashSession !== null &&
  state.ticket.lines.length > 0 &&
  !isOccupied(state) &&
  isReady(state) &&
  state.saveError === null &&
  servicePricingCurrent(state);

export const hasAccountPayment = ({ ticket }: TillState): boolean =>
  ticket.payments.some(({ method }) => isAccountPaymentMethod(method));

export const customerBlockedForAccount = (state: TillState): boolean =>
  state.customer?.record.active === false &&
  (hasAccountPayment(state) || isAccountPaymentMethod(typedMethodOf(state.entry) ?? ""));

/** What the text in the entry panel amounts to. Both members are absent while there is nothing to add yet. */
export function paymentDraft(state: TillState, t: Translate): { payment?: TicketPayment; error?: string } {
  const { entry, ticket } = state;
  if (entry?.kind !== "amount" || entry.text.trim() === "") return {};
  const enteredCents = parsePaymentEntryAmount(entry.text);
  if (enteredCents === null) {
    return { error: t("sales.posUi.validation.invalidAmount", { label: t("sales.posUi.payment.enteredAmount") }) };
  }
  const draft = buildPaymentDraft({
    method: entry.method,
    enteredCents,
    remainingCents: balanceOf(state).remainingCents,
    hasCustomer: ticket.customerId !== null,
    ...remainingBalances(state),
    note: ticket.note === "" ? null : ticket.note,
  });
  return typeof draft === "string" ? { error: t(`sales.posUi.paymentErrors.${draft}`) } : { payment: draft };
}

export const canPay = (state: TillState): boolean =>
  canTakePayments(state) &&
  state.entry === null &&
  state.ticket.payments.length > 0 &&
  balanceOf(state).remainingCents === 0 &&
  !customerBlockedForAccount(state);
