// How the money of a return goes back: what is wrong with a split of it, and when a manager has to agree.
import { z } from "zod";
import { AppError } from "../../../shared/app-error.ts";
import { dayMs } from "../../../shared/days.ts";
import { type ManagerApprovalReason, returnIssues } from "../../../shared/returns/return-issues.ts";
import { loyaltyAmountCentsToPoints } from "../../../shared/sales/loyalty.ts";
import { isAccountPaymentMethod, paidCents } from "../../../shared/sales/payments.ts";
import { type PaymentMethod, paymentMethodCodes } from "../../../shared/settings/payment-methods.ts";
import { moneySchema, optionalText } from "../../runtime/schemas.ts";

const oldReturnThresholdDays = 30;
const highCashRefundThresholdCents = 10_000;

export const refundSchema = z.object({
  method: z.enum(paymentMethodCodes),
  amountCents: moneySchema,
  reference: optionalText(120),
  note: optionalText(300),
});
export type Refund = z.output<typeof refundSchema>;
type Refunds = readonly Pick<Refund, "method" | "amountCents">[];

/** What goes to the customer's two accounts. */
export const accountRefunds = (refunds: Refunds) => ({
  creditAmountCents: paidCents(refunds, "CUSTOMER_CREDIT"),
  loyaltyAmountCents: paidCents(refunds, "LOYALTY_POINTS"),
});

interface RefundedReturn {
  totalCents: number;
  customer: { balanceDueCents: number } | null;
  /** While the form is being filled in, having no refund yet is no issue. */
  requireRefunds: boolean;
}

export function refundIssues(refunds: Refunds, { totalCents, customer, requireRefunds }: RefundedReturn): string[] {
  if (refunds.length === 0 && !requireRefunds) return [];
  const sum = paidCents(refunds);
  const { creditAmountCents, loyaltyAmountCents } = accountRefunds(refunds);
  return [
    refunds.length === 0 && returnIssues.refundRequired,
    sum > totalCents && returnIssues.refundTooHigh,
    totalCents > 0 && sum !== totalCents && returnIssues.refundMismatch,
    !customer && refunds.some(({ method }) => isAccountPaymentMethod(method)) && returnIssues.customerRequired,
    customer && creditAmountCents > Math.max(0, customer.balanceDueCents) && returnIssues.creditTooHigh,
    refusalOf(() => loyaltyAmountCentsToPoints(loyaltyAmountCents)),
  ].filter((issue) => typeof issue === "string");
}

/** The message with which a check refuses, or null when it passes. */
export function refusalOf(check: () => unknown): string | null {
  try {
    check();
    return null;
  } catch (error) {
    if (error instanceof AppError) return error.message;
    throw error;
  }
}

interface PaidSale {
  createdAt: Date;
  payments: readonly { method: PaymentMethod; status: string }[];
}

/** None when the cashier may make the return alone. */
export function managerApprovalReasons(sale: PaidSale, refunds: Refunds, now: Date): ManagerApprovalReason[] {
  const reasons = new Set<ManagerApprovalReason>();
  const ageDays = Math.floor((now.getTime() - sale.createdAt.getTime()) / dayMs);
  if (ageDays > oldReturnThresholdDays) reasons.add("RETURN_OLD_OVER_30_DAYS");
  if (paidCents(refunds, "CASH") >= highCashRefundThresholdCents) reasons.add("CASH_REFUND_HIGH");
  for (const { method } of refunds) {
    if (sale.payments.some((payment) => payment.method === method && payment.status === "VALIDATED")) continue;
    reasons.add(method === "CASH" ? "CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT" : "REFUND_METHOD_OVERRIDE");
  }
  return [...reasons];
}
