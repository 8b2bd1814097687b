// The rules of the payments on a ticket. The service checks all of them again when it records the sale.

import { sumCents } from "../../../../shared/pricing/amounts.ts";
import { centsSchema, receivedCents } from "../../../../shared/sales/cart-recovery-draft.ts";
import { loyaltyPointValueCents } from "../../../../shared/sales/loyalty.ts";
import {
  isAccountPaymentMethod,
  normalizeSalePayments,
  paidCents,
  type SalePaymentOptions,
} from "../../../../shared/sales/payments.ts";
import type { TicketPayment } from "../ticket/ticket.ts";
import type { TypedMethod } from "./methods.ts";

/** Each has its text under `sales.posUi.paymentErrors`. */
type PaymentRefusal =
  | "correctPayment"
  | "covered"
  | "selectCreditCustomer"
  | "selectLoyaltyCustomer"
  | "creditOverRemaining"
  | "loyaltyOverRemaining"
  | "creditInsufficient"
  | "wholePoints"
  | "loyaltyInsufficient";

export interface TypedPayment {
  method: TypedMethod;
  enteredCents: number;
  remainingCents: number;
  hasCustomer: boolean;
  /** Null when the user may not see the balance: the service then decides. */
  availableCreditCents: number | null;
  availableLoyaltyPoints: number | null;
}

/** The payment that a typed amount above zero would add, or why it can't. */
export function buildPaymentDraft(typed: TypedPayment): TicketPayment | PaymentRefusal {
  const { method, enteredCents, remainingCents } = typed;
  // No draft could hold such an amount. It is a barcode that was scanned into the field.
  if (!centsSchema.safeParse(enteredCents).success) return "correctPayment";
  if (remainingCents <= 0) return "covered";
  if (method !== "CASH") return accountRefusal(typed) ?? { method, amountCents: enteredCents };
  return {
    method,
    amountCents: Math.min(enteredCents, remainingCents),
    receivedAmountCents: enteredCents,
    changeAmountCents: enteredCents > remainingCents ? enteredCents - remainingCents : null,
  };
}

export const missingCustomerRefusal = (method: TypedMethod): PaymentRefusal =>
  method === "CUSTOMER_CREDIT" ? "selectCreditCustomer" : "selectLoyaltyCustomer";

function accountRefusal(typed: TypedPayment): PaymentRefusal | null {
  const { method, enteredCents } = typed;
  const isCredit = method === "CUSTOMER_CREDIT";
  if (!typed.hasCustomer) return missingCustomerRefusal(method);
  if (enteredCents > typed.remainingCents) return isCredit ? "creditOverRemaining" : "loyaltyOverRemaining";
  if (isCredit) return enteredCents > (typed.availableCreditCents ?? Infinity) ? "creditInsufficient" : null;
  if (enteredCents % loyaltyPointValueCents !== 0) return "wholePoints";
  return pointsOf(enteredCents) > (typed.availableLoyaltyPoints ?? Infinity) ? "loyaltyInsufficient" : null;
}

export const pointsOf = (cents: number): number => cents / loyaltyPointValueCents;

/** What a customer who buys nothing gets back. Credit and points were not taken yet. */
export const refundCents = (payments: readonly TicketPayment[]): number =>
  sumCents(payments.filter(({ method }) => !isAccountPaymentMethod(method)).map(receivedCents));

export const changeCents = (payment: TicketPayment): number =>
  (payment.method === "CASH" ? payment.changeAmountCents : null) ?? 0;

/**
 * What each payment settles of this total, however the ticket and its payments have changed since it was taken. Cash
 * comes after the others, because only cash can be given back.
 */
export function settlePayments(payments: readonly TicketPayment[], totalCents: number): readonly TicketPayment[] {
  let leftCents = Math.max(0, totalCents - paidCents(payments.filter(({ method }) => method !== "CASH")));
  return payments.map((payment) => {
    if (payment.method !== "CASH") return payment;
    const receivedAmountCents = receivedCents(payment);
    const amountCents = Math.min(receivedAmountCents, leftCents);
    leftCents -= amountCents;
    return {
      ...payment,
      amountCents,
      receivedAmountCents,
      changeAmountCents: receivedAmountCents - amountCents || null,
    };
  });
}

/** The sums of settled payments. */
export const paymentBalance = (payments: readonly TicketPayment[], totalCents: number) => ({
  receivedCents: sumCents(payments.map(receivedCents)),
  remainingCents: Math.max(0, totalCents - paidCents(payments)),
  changeCents: sumCents(payments.map(changeCents)),
});

/** The payment for which a ticket that has become cheaper has no room. Of cash, only one that is change as a whole. */
export function excessPayment(payments: readonly TicketPayment[], totalCents: number): TicketPayment | undefined {
  const others = payments.filter(({ method }) => method !== "CASH");
  const tooHigh = others.find((_, index) => paidCents(others.slice(0, index + 1)) > totalCents);
  return tooHigh ?? (paidCents(others) >= totalCents ? payments.find(({ method }) => method === "CASH") : undefined);
}

/**
 * The change of a recorded sale. All cash that was handed over counts towards its total, which may differ from the one
 * that the payments were taken for: an article was scanned just before Pay, or a promotion had ended.
 */
export const recordedChangeCents = (payments: readonly TicketPayment[], totalCents: number): number =>
  sumCents(payments.map(receivedCents)) - totalCents;

/** What each method has paid of a recorded sale, in the order of first use. Cash that went back as change is left out. */
export function paymentBreakdown(payments: readonly TicketPayment[], totalCents: number) {
  const surplusCents = paidCents(payments) - totalCents;
  return [...new Set(payments.map(({ method }) => method))].map((method) => ({
    method,
    amountCents: paidCents(payments, method) - (method === "CASH" ? surplusCents : 0),
  }));
}

/**
 * The payments as the sale is submitted with them. The service applies all cash that was handed over, in order. When
 * a ticket has become cheaper, early cash may cover so much of it that a later payment is refused: then all cash goes
 * last, as one payment.
 */
export function checkoutPayments(
  payments: readonly TicketPayment[],
  sale: SalePaymentOptions,
): readonly TicketPayment[] {
  const cash = payments.filter(({ method }) => method === "CASH");
  if (cash.length === 0 || isAccepted(payments, sale)) return payments;
  const change = sumCents(cash.map(changeCents));
  const allCash: TicketPayment = {
    method: "CASH",
    amountCents: paidCents(cash),
    receivedAmountCents: sumCents(cash.map(receivedCents)),
    changeAmountCents: change > 0 ? change : null,
  };
  return [...payments.filter(({ method }) => method !== "CASH"), allCash];
}

function isAccepted(payments: readonly TicketPayment[], sale: SalePaymentOptions): boolean {
  try {
    normalizeSalePayments(payments, sale);
    return true;
  } catch {
    return false;
  }
}
