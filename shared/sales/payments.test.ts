/*
 * Checks how requested payments are settled against a total, which requests are refused and with
 * which code, and which permissions the settled payments need. The small builders make requests
 * that `settle` normalizes with common defaults, and the permission test passes its result on to
 * `ensureSalePaymentPermissions`.
 */
import { expect, test } from "vitest";
import { normalizeMobileMoneyConfig } from "../settings/mobile-money-config.ts";
import { paymentMethodCodes } from "../settings/payment-methods.ts";
import { ensureSalePaymentPermissions } from "./payment-permissions.ts";
import { normalizeSalePayments, type SalePaymentOptions, type SalePaymentRequest } from "./payments.ts";

/**
 * Each provider stands for one situation: e-mola is enabled and has a merchant phone, m-kesh is
 * enabled without one, and m-pesa has one but is disabled.
 */
const mobileMoneyConfig = normalizeMobileMoneyConfig({
  providers: [
    { id: "e-mola", enabled: true },
    { id: "m-kesh", enabled: true },
    { id: "m-pesa", enabled: false },
  ],
  accounts: { "e-mola": { merchantPhone: "+258 84 000 0000" }, "m-pesa": { merchantPhone: "+258 84 000 0000" } },
});

/**
 * The options come last, so a case can replace any default, including the total of 1000.
 */
const settle = (payments: SalePaymentRequest[], options: Partial<SalePaymentOptions> = {}) =>
  normalizeSalePayments(payments, {
    totalCents: 1000,
    customerId: "customer",
    enabledPaymentMethods: paymentMethodCodes,
    mobileMoneyConfig,
    ...options,
  });

/**
 * The amount of 1 and the change of 77 appear in no expected result: the cases pass only if both
 * figures are worked out anew from the cash received.
 */
const cash = (receivedAmountCents: number): SalePaymentRequest => ({
  method: "CASH",
  amountCents: 1,
  receivedAmountCents,
  changeAmountCents: 77,
});
const credit = (amountCents: number): SalePaymentRequest => ({ method: "CUSTOMER_CREDIT", amountCents });
const loyalty = (amountCents: number): SalePaymentRequest => ({ method: "LOYALTY_POINTS", amountCents });
/**
 * The spaced phone number and the typed reference are there to be replaced: the settled payment is
 * expected to hold "+258841234567" and the provider's name, "e-Mola".
 */
const mobileMoney = (changes: Partial<SalePaymentRequest> = {}): SalePaymentRequest => ({
  method: "MOBILE_MONEY",
  amountCents: 1000,
  mobileMoneyProviderId: "e-mola",
  customerPhone: " +258 (84) 123-4567 ",
  reference: "typed at the till",
  ...changes,
});

// Each row gives a name, the total, the requests, and the expected pairs of applied amount and
// change. In "twice", the first 600 is applied whole and leaves 400, so the second 600 gives 200
// back. No change is null, not 0.
test.each<[string, number, SalePaymentRequest[], [number, number | null][]]>([
  ["with change", 3250, [cash(5000)], [[3250, 1750]]],
  ["to the cent", 3250, [cash(3250)], [[3250, null]]],
  ["without a received amount", 3250, [{ method: "CASH", amountCents: 4000 }], [[3250, 750]]],
  [
    "twice",
    1000,
    [cash(600), cash(600)],
    [
      [600, null],
      [400, 200],
    ],
  ],
  [
    "after credit",
    1000,
    [credit(400), cash(1000)],
    [
      [400, null],
      [600, 400],
    ],
  ],
])("cash %s", (_, totalCents, payments, expected) => {
  const result = settle(payments, { totalCents });
  expect(result.payments.map((payment) => [payment.amountCents, payment.changeAmountCents])).toEqual(expected);
  expect(result.totalAppliedCents).toBe(totalCents);
  // The cash kept plus the credit must make up the total: after credit, 1000 - 400 + 400 = 1000.
  expect(result.totalCashReceivedCents - result.totalChangeCents + result.creditAmountCents).toBe(totalCents);
});

test("accounts and mobile money", () => {
  // 200 + 300 + 500 covers the default total exactly, and the 300 cents of loyalty are 3 points.
  // The payments are compared on the named fields only, the totals in full.
  expect(settle([credit(200), loyalty(300), mobileMoney({ amountCents: 500 })])).toEqual({
    payments: [
      expect.objectContaining({ method: "CUSTOMER_CREDIT", receivedAmountCents: null, reference: null }),
      expect.objectContaining({ method: "LOYALTY_POINTS", amountCents: 300 }),
      expect.objectContaining({
        reference: "e-Mola",
        mobileMoneyProviderId: "e-mola",
        customerPhone: "+258841234567",
      }),
    ],
    totalAppliedCents: 1000,
    totalChangeCents: 0,
    totalCashReceivedCents: 0,
    creditAmountCents: 200,
    loyaltyAmountCents: 300,
    loyaltyPointsSpent: 3,
  });
});

// Several rows break two rules at once and so fix which is reported. Credit of 5000 without a
// customer is refused for the customer, not the excess, and loyalty of 1550 for the excess, not
// the half point. Cash of 1500 already covers the 1000, which leaves no room for the loyalty after
// it.
test.each<[string, SalePaymentRequest[], Partial<SalePaymentOptions>?]>([
  ["PAYMENT_REQUIRED", []],
  [
    "PAYMENT_METHOD_UNAVAILABLE",
    [mobileMoney(), { method: "CARD", amountCents: 1 }],
    { enabledPaymentMethods: ["CARD"] },
  ],
  ["PAYMENT_METHOD_DISABLED", [cash(0), mobileMoney()], { enabledPaymentMethods: ["CASH"] }],
  ["MOBILE_MONEY_PROVIDER_INVALID", [mobileMoney({ mobileMoneyProviderId: "m-pesa" })]],
  ["MOBILE_MONEY_PROVIDER_INVALID", [mobileMoney({ mobileMoneyProviderId: null })]],
  ["MOBILE_MONEY_PROVIDER_INVALID", [mobileMoney()], { mobileMoneyConfig: null }],
  ["MOBILE_MONEY_MERCHANT_PHONE_REQUIRED", [mobileMoney({ mobileMoneyProviderId: "m-kesh", customerPhone: null })]],
  ["MOBILE_MONEY_CUSTOMER_PHONE_REQUIRED", [mobileMoney({ customerPhone: "12345" })]],
  ["CUSTOMER_REQUIRED_FOR_CREDIT", [credit(5000)], { customerId: null }],
  ["CUSTOMER_REQUIRED_FOR_LOYALTY", [loyalty(100)], { customerId: null }],
  ["PAYMENT_OVER_TOTAL", [cash(1500), loyalty(100)]],
  ["PAYMENT_OVER_TOTAL", [cash(100)], { totalCents: 0 }],
  ["PAYMENT_OVER_TOTAL", [mobileMoney({ amountCents: 1001 })]],
  ["CASH_AMOUNT_INVALID", [cash(0)]],
  ["PAYMENT_AMOUNT_INVALID", [credit(0)]],
  ["CUSTOMER_CREDIT_OVERPAYMENT", [credit(1001)]],
  ["LOYALTY_POINTS_OVERPAYMENT", [loyalty(1550)]],
  ["LOYALTY_POINTS_INCREMENT_INVALID", [loyalty(250)]],
  ["PAYMENT_NOT_COVERED", [cash(999)]],
])("refused with %s", (code, payments, options) => {
  // Only the code is compared, so the messages can be reworded freely.
  expect(() => settle(payments, options)).toThrow(expect.objectContaining({ code }));
});

test("each kind of payment wants its right, credit either of two", () => {
  // Any error counts as a refusal, even one from `settle`, so each payment tried here must be
  // valid and cover the 1000. The accepted case for the same payment shows that a refusal comes
  // from the permissions.
  const allowed = (payment: SalePaymentRequest, permissions: string[], isRootSuperAdmin = false) => {
    try {
      ensureSalePaymentPermissions({ permissions, isRootSuperAdmin }, settle([payment]));
      return true;
    } catch {
      return false;
    }
  };
  // Cash passes with no permission at all.
  expect(allowed(cash(1000), [])).toBe(true);
  expect(allowed(mobileMoney(), ["payments.credit", "payments.loyalty"])).toBe(false);
  expect(allowed(mobileMoney(), ["payments.mobile_money"])).toBe(true);
  expect(allowed(credit(1000), ["payments.mobile_money", "payments.loyalty"])).toBe(false);
  // Either credit permission is enough without the other.
  expect(allowed(credit(1000), ["payments.credit"])).toBe(true);
  expect(allowed(credit(1000), ["sales.sell_on_credit"])).toBe(true);
  expect(allowed(loyalty(1000), ["payments.credit"])).toBe(false);
  // A root super admin passes with an empty permission list.
  expect(allowed(loyalty(1000), [], true)).toBe(true);
});
