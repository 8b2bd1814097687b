import { expect, test } from "vitest";
import { returnIssues } from "../../../shared/returns/return-issues.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { managerApprovalReasons, refundIssues } from "./refunds.ts";

type Split = Partial<Record<PaymentMethod, number>>;
const refunds = (split: Split) =>
  Object.entries(split).map(([method, amountCents]) => ({ method: method as PaymentMethod, amountCents }));
const { refundRequired, refundTooHigh, refundMismatch, customerRequired, creditTooHigh } = returnIssues;

test.each<[Split, debtCents: number | null, string[]]>([
  [{ CASH: 400, CUSTOMER_CREDIT: 300, LOYALTY_POINTS: 300 }, 300, []],
  [{}, null, [refundRequired, refundMismatch]],
  [{ CASH: 999 }, null, [refundMismatch]],
  [{ CASH: 1001 }, null, [refundTooHigh, refundMismatch]],
  [{ LOYALTY_POINTS: 1000 }, null, [customerRequired]],
  [{ CUSTOMER_CREDIT: 1000 }, 999, [creditTooHigh]],
  [{ CASH: 1000 }, -50, []],
  [{ CASH: 750, LOYALTY_POINTS: 250 }, 0, ["La fidélité doit être utilisée par point entier."]],
])("refunding 1000 as %j to a customer owing %s has the issues %j", (split, balanceDueCents, issues) => {
  const customer = balanceDueCents === null ? null : { balanceDueCents };
  expect(refundIssues(refunds(split), { totalCents: 1000, customer, requireRefunds: true })).toEqual(issues);
});

test.each<[PaymentMethod, hoursAgo: number, Split, string[]]>([
  ["CASH", 31 * 24 - 1, { CASH: 9999 }, []],
  ["CASH", 31 * 24, { CASH: 10_000 }, ["RETURN_OLD_OVER_30_DAYS", "CASH_REFUND_HIGH"]],
  ["MOBILE_MONEY", 0, { MOBILE_MONEY: 50_000 }, []],
  [
    "MOBILE_MONEY",
    0,
    { CARD: 1, CASH: 1, BANK_TRANSFER: 1 },
    ["REFUND_METHOD_OVERRIDE", "CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT"],
  ],
])("a sale paid by %s %i hours ago and refunded as %j needs a manager for %j", (method, hoursAgo, split, reasons) => {
  const payments = [
    { method, status: "VALIDATED" },
    { method: "CARD" as const, status: "FAILED" },
  ];
  const now = new Date(hoursAgo * 3_600_000);
  expect(managerApprovalReasons({ createdAt: new Date(0), payments }, refunds(split), now)).toEqual(reasons);
});
