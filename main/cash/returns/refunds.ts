// How the money of a return goes back: what is wrong with a split of it, and when a manager has to agree.
import { z } from "zod";
import { AppError } from "../../../shared/app-error.ts";
import { dayMs } from "../../../shared/days.ts";
import { type ManagerApprovalReason, returnIssues } from "../../../shared/returns/return-issues.ts";
import { loyaltyAmountCentsToPoints, loyaltyPointValueCents } from "../../../shared/sales/loyalty.ts";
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
  payments: readonly { method: PaymentMethod; amountCents: number; status: string }[];
  /** Without the cancelled ones. */
  returns: readonly { refunds: Refunds }[];
}

/** What was paid by a method, less what earlier returns gave back by it. */
const refundableCents = ({ payments, returns }: PaidSale, method: PaymentMethod): number =>
  paidCents(
    payments.filter(({ status }) => status === "VALIDATED"),
    method,
  ) -
  paidCents(
    returns.flatMap(({ refunds }) => refunds),
    method,
  );

export type ProposedRefund = Pick<Refund, "method" | "amountCents">;

/** Lowers the customer's debt first, then gives back each payment in its own kind. What no payment covers is cash. */
export function proposeRefunds(
  sale: PaidSale & { customer: { balanceDueCents: number } | null },
  totalCents: number,
): ProposedRefund[] {
  const proposal = new Map<PaymentMethod, number>();
  let leftCents = totalCents;
  for (const method of new Set<PaymentMethod>(["CUSTOMER_CREDIT", ...sale.payments.map(({ method }) => method)])) {
    const debtCents = method === "CUSTOMER_CREDIT" ? (sale.customer?.balanceDueCents ?? 0) : leftCents;
    const mostCents = Math.max(0, Math.min(leftCents, debtCents, refundableCents(sale, method)));
    const amountCents = method === "LOYALTY_POINTS" ? mostCents - (mostCents % loyaltyPointValueCents) : mostCents;
    proposal.set(method, amountCents);
    leftCents -= amountCents;
  }
  proposal.set("CASH", (proposal.get("CASH") ?? 0) + leftCents);
  return [...proposal]
    .map(([method, amountCents]) => ({ method, amountCents }))
    .filter((refund) => refund.amountCents > 0);
}

/** None when the cashier may make the return alone. */
export function managerApprovalReasons(
  sale: PaidSale & { createdAt: Date },
  refunds: Refunds,
  now: Date,
): ManagerApprovalReason[] {
  const reasons = new Set<ManagerApprovalReason>();
  const ageDays = Math.floor((now.getTime() - sale.createdAt.getTime()) / dayMs);
  if (ageDays > oldReturnThresholdDays) reasons.add("RETURN_OLD_OVER_30_DAYS");
  if (paidCents(refunds, "CASH") >= highCashRefundThresholdCents) reasons.add("CASH_REFUND_HIGH");
  for (const { method } of refunds) {
    if (paidCents(refunds, method) <= refundableCents(sale, method)) continue;
    reasons.add(method === "CASH" ? "CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT" : "REFUND_METHOD_OVERRIDE");
  }
  return [...reasons];
}
