/*
 * Runs three tables of cases against the refund rules: what is wrong with a split, when a manager
 * must agree, and which split is proposed. Each case writes its money as a small object from
 * payment method to cents, and one helper turns that into the rows the rules take. The last two
 * tables share a builder that makes a sale out of what was paid and what earlier returns gave
 * back. Nothing touches a database, so the cases don't depend on each other.
 */
import { expect, test } from "vitest";
import { returnIssues } from "../../../shared/returns/return-issues.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { managerApprovalReasons, proposeRefunds, refundIssues } from "./refunds.ts";

type Split = Partial<Record<PaymentMethod, number>>;
/**
 * Rows come out in the order in which the keys are written. As toEqual compares arrays by
 * position, an expected split in the last table also fixes the order of the proposal.
 */
const refunds = (split: Split) =>
  Object.entries(split).map(([method, amountCents]) => ({ method: method as PaymentMethod, amountCents }));
const { refundRequired, refundTooHigh, refundMismatch, customerRequired, creditTooHigh } = returnIssues;

// Every split is held against a return of 1000. An empty one is both missing and unequal to the
// total, hence two issues, and 1001 is both too high and unequal. A debt of 999 can't take 1000 of
// credit, while a negative balance doesn't hinder cash.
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

interface Case {
  paid: Split;
  refundedBefore?: Split;
  hoursAgo?: number;
}
/**
 * The sale is made at time zero, so an age in hours is also the clock time. The failed card
 * payment is there to be ignored: if it counted, the 1 cent refunded to CARD below would be
 * covered by 90,000.
 */
const sale = ({ paid, refundedBefore = {} }: Case) => ({
  createdAt: new Date(0),
  payments: [
    { method: "CARD" as const, amountCents: 90_000, status: "FAILED" },
    ...refunds(paid).map((payment) => ({ ...payment, status: "VALIDATED" })),
  ],
  returns: [{ refunds: refunds(refundedBefore) }],
});

// Ages are floored to whole days: 31 * 24 - 1 hours is still 30 days and passes, one hour more is
// 31 and doesn't. CARD and BANK_TRANSFER both exceed what was paid by them, yet the override is
// reported once because reasons form a set. With 300 of 500 cash given back before, only 200 is
// left to cover another 300.
test.each<[Case, Split, string[]]>([
  [{ paid: { CASH: 9999 }, hoursAgo: 31 * 24 - 1 }, { CASH: 9999 }, []],
  [{ paid: { CASH: 10_000 }, hoursAgo: 31 * 24 }, { CASH: 10_000 }, ["RETURN_OLD_OVER_30_DAYS", "CASH_REFUND_HIGH"]],
  [{ paid: { MOBILE_MONEY: 50_000 } }, { MOBILE_MONEY: 50_000 }, []],
  [
    { paid: { MOBILE_MONEY: 3 } },
    { CARD: 1, CASH: 1, BANK_TRANSFER: 1 },
    ["REFUND_METHOD_OVERRIDE", "CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT"],
  ],
  [{ paid: { CASH: 500, CUSTOMER_CREDIT: 8500 } }, { CASH: 9000 }, ["CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT"]],
  [{ paid: { CASH: 500, CUSTOMER_CREDIT: 8500 } }, { CASH: 500, CUSTOMER_CREDIT: 8500 }, []],
  [
    { paid: { CASH: 500, CUSTOMER_CREDIT: 8500 }, refundedBefore: { CASH: 300 } },
    { CASH: 300 },
    ["CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT"],
  ],
])("a sale of %j refunded as %j needs a manager for %j", (sold, split, reasons) => {
  const now = new Date((sold.hoursAgo ?? 0) * 3_600_000);
  expect(managerApprovalReasons(sale(sold), refunds(split), now)).toEqual(reasons);
});

// In the case with a debt of 2500, credit takes min(9000, 2500, 8500) = 2500, cash takes back its
// own 500, and the 6000 that nothing covers is added to cash, giving 6500. Points are cut to whole
// ones: 250 becomes 200, and the other 50 goes out as cash.
test.each<[Case, debtCents: number | null, totalCents: number, Split]>([
  [{ paid: { CASH: 9000 } }, null, 4000, { CASH: 4000 }],
  [{ paid: { CASH: 500, CUSTOMER_CREDIT: 8500 } }, 8500, 9000, { CUSTOMER_CREDIT: 8500, CASH: 500 }],
  [{ paid: { CASH: 500, CUSTOMER_CREDIT: 8500 } }, 8500, 4000, { CUSTOMER_CREDIT: 4000 }],
  // The customer has paid 6000 of the credit meanwhile.
  [{ paid: { CASH: 500, CUSTOMER_CREDIT: 8500 } }, 2500, 9000, { CUSTOMER_CREDIT: 2500, CASH: 6500 }],
  [
    { paid: { MOBILE_MONEY: 3000, CASH: 1000 }, refundedBefore: { MOBILE_MONEY: 2500 } },
    9000,
    1500,
    { MOBILE_MONEY: 500, CASH: 1000 },
  ],
  [{ paid: { LOYALTY_POINTS: 300, CASH: 600 } }, 0, 250, { LOYALTY_POINTS: 200, CASH: 50 }],
  [{ paid: { CASH: 9000 } }, null, 0, {}],
])("for a sale of %j to a customer owing %s, %i goes back as %j", (sold, balanceDueCents, totalCents, split) => {
  const customer = balanceDueCents === null ? null : { balanceDueCents };
  expect(proposeRefunds({ ...sale(sold), customer }, totalCents)).toEqual(refunds(split));
});
