// What the payment zone allows in a given state. Buttons, keys and actions all ask here.
import { loyaltyPointValueCents } from "../../../../shared/sales/loyalty.ts";
import { missingForPayment } from "../../../../shared/sales/payment-permissions.ts";
import { isAccountPaymentMethod, paidCents } from "../../../../shared/sales/payments.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";
import { accountBalances } from "../quick-actions/customer.ts";
import { isOccupied, isReady, type TillState } from "../store/state.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import { isPriceAwaited, totalsOf } from "../ticket/totals.ts";
import { typedMethodOf } from "./methods.ts";
import { buildPaymentDraft, excessPayment, paymentBalance, pointsOf } from "./payments.ts";

export const balanceOf = (state: TillState) => paymentBalance(state.ticket.payments, totalsOf(state).totalCents);

/** A changed ticket can have something due although the one before was paid. */
export const mayBeDue = (state: TillState): boolean => isPriceAwaited(state) || balanceOf(state).remainingCents > 0;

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
  !isOccupied(state) && missingForPayment(state.can, method).length === 0;

export const canTakePayments = (state: TillState): boolean =>
  state.cashSession !== null &&
  state.ticket.lines.length > 0 &&
  !isOccupied(state) &&
  isReady(state) &&
  state.saveError === null &&
  !state.servicePriceStale;

const hasAccountPayment = ({ ticket }: TillState): boolean =>
  ticket.payments.some(({ method }) => isAccountPaymentMethod(method));

export const customerBlockedForAccount = (state: TillState): boolean =>
  state.customer?.record.active === false &&
  (hasAccountPayment(state) || isAccountPaymentMethod(typedMethodOf(state.entry) ?? ""));

/** Credit or points are open, and nobody is chosen who pays by them. */
export const awaitsCustomer = ({ entry, ticket }: TillState): boolean =>
  isAccountPaymentMethod(typedMethodOf(entry) ?? "") && ticket.customerId === null;

/** What the amount in the entry panel comes to. Both members are absent while there is nothing to add yet. */
export function paymentDraft(state: TillState, t: Translate): { payment?: TicketPayment; error?: string } {
  const { entry } = state;
  if (entry?.kind !== "amount") return {};
  const { method, amount } = entry;
  if (typeof amount === "string" && amount.trim() === "") return {};
  const { remainingCents } = balanceOf(state);
  const invalid = t("sales.posUi.validation.invalidAmount", { label: t("sales.posUi.payment.enteredAmount") });
  const { value: enteredCents, fault } =
    typeof amount === "string"
      ? readAmount(amount, { min: 1, invalid })
      : { value: amount.cents ?? remainingCents, fault: undefined };
  if (enteredCents === null) return { error: fault };
  // What was due before the last change says nothing about this payment. Its confirmation waits for the price.
  if (isPriceAwaited(state)) return { payment: { method, amountCents: Math.min(enteredCents, remainingCents) } };
  const hasCustomer = state.ticket.customerId !== null;
  const draft = buildPaymentDraft({ method, enteredCents, remainingCents, hasCustomer, ...remainingBalances(state) });
  return typeof draft === "string" ? { error: t(`sales.posUi.paymentErrors.${draft}`) } : { payment: draft };
}

/** Why the service would refuse a ticket on which nothing is due. Each has its text under `sales.posUi.paymentErrors`. */
export function checkoutRefusal(state: TillState) {
  const { lines, payments } = state.ticket;
  const { totalCents } = totalsOf(state);
  const { creditCents, points } = accountBalances(state.customer);
  if (lines.length > 0 && totalCents === 0) return "nothingToPay";
  if (excessPayment(payments, totalCents)) return "tooHigh";
  if (hasAccountPayment(state) && state.ticket.customerId === null) return "selectAccountCustomer";
  if (customerBlockedForAccount(state)) return "inactiveCustomer";
  if (paidCents(payments, "CUSTOMER_CREDIT") > (creditCents ?? Infinity)) return "creditInsufficient";
  if (paidCents(payments, "LOYALTY_POINTS") % loyaltyPointValueCents !== 0) return "wholePoints";
  return pointsOf(paidCents(payments, "LOYALTY_POINTS")) > (points ?? Infinity) ? "loyaltyInsufficient" : null;
}

/** Why a payment panel has nothing to take; undefined while something is due and a cash day is open. */
export function nothingDueText(state: TillState, t: Translate): string | undefined {
  if (state.isCashDayKnown && !state.cashSession) return t("errors.CASH_SESSION_REQUIRED");
  if (mayBeDue(state)) return;
  if (state.ticket.lines.length === 0) return t("sales.posUi.cart.empty");
  return t(`sales.posUi.paymentErrors.${totalsOf(state).totalCents === 0 ? "nothingToPay" : "covered"}`);
}

/** The price may still be awaited, alone or by a payment that was just confirmed: the sale waits for both. */
export const canPay = (state: TillState): boolean =>
  state.busy === "payment" || (canTakePayments(state) && state.entry === null && isPaid(state));

const isPaid = (state: TillState): boolean =>
  state.ticket.payments.length > 0 && balanceOf(state).remainingCents === 0 && checkoutRefusal(state) === null;
