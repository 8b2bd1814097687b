/*
 * Checks the customer accounts at two levels: the movement functions are called directly, while
 * settlements and history go through the shop's request channels. One test shop with an open cash
 * day serves the whole file, so a test that closes the day has to open it again. Customers are
 * inserted per test, which keeps balances apart. The expected figures are exact sums of the moves
 * made just before, so changing one amount means recalculating the ones after it.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { auditRowsOf, withFailingAudit } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { returnGoods } from "../../../test/fixtures/returns.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import {
  applyCustomerReturnAdjustments,
  applyCustomerSaleAdjustments,
  ensureCustomerCanUseCredit,
  ensureCustomerCanUseLoyalty,
  reverseCustomerReturnAdjustments,
} from "./account-movements.ts";
import type { CreditPaymentInput } from "./credit-settlement.ts";

let shop: TestShop;
let store: { storeId: string };
// The open cash day is needed by the sales and by settlements in cash. Rice at 500 makes the two
// pieces sold in the history test come to 1000.
beforeAll(async () => {
  shop = await openTestShop();
  store = { storeId: storeId() };
  insertProduct({ id: "rice", salePriceCents: 500, stockQuantity: 100 });
  await openCashDay(shop);
});
afterAll(() => shop.close());

/**
 * Without other values this pays 100 cents by card. The spread stands last, so a test overrides
 * only what it is about.
 */
const settle = (customerId: string, payment: Partial<CreditPaymentInput>, token = shop.token) =>
  shop.request("customers:recordCreditPayment", {
    token,
    payment: { customerId, amountCents: 100, method: "CARD", ...payment },
  });
const history = (customerId: string, limit?: number, token = shop.token) =>
  shop.request("customers:history", { token, customerId, limit });
/**
 * Matches the error code alone, which leaves the French messages free to change.
 */
const refusal = (code: string) => expect.objectContaining({ code });

describe("the accounts", () => {
  // The limits follow from the accounts below: a credit limit of 900 less 700 due leaves 200, and
  // 7 points are worth 700 cents.
  test.each([
    ["credit", ensureCustomerCanUseCredit, 200, "CUSTOMER_CREDIT_LOW"],
    ["points", ensureCustomerCanUseLoyalty, 700, "LOYALTY_POINTS_LOW"],
  ])("an active customer can use %s to the last cent", (_, ensure, mostCents, code) => {
    const accounts = { creditLimitCents: 900, balanceDueCents: 700, loyaltyPoints: 7 };
    const { id } = insertCustomer(accounts);
    ensure(id, mostCents, store);
    // An amount of 0 passes before the customer is looked up, so even an unknown id does not
    // throw.
    ensure("nobody", 0, store);
    expect(() => ensure(id, mostCents + 1, store)).toThrow(refusal(code));
    // Negative points, or the credit a customer has by default in the fixture, do not cover a
    // single cent.
    expect(() => ensure(insertCustomer({ loyaltyPoints: -2 }).id, 1, store)).toThrow(refusal(code));
    // These accounts would cover the cent, so the refusal can only come from the customer being
    // inactive.
    expect(() => ensure(insertCustomer({ ...accounts, active: false }).id, 1, store)).toThrow(
      refusal("CUSTOMER_INACTIVE"),
    );
  });

  test("every move leaves a ledger row of the same amount and an audit row, also for an inactive customer", async () => {
    const { id: customerId } = insertCustomer({ loyaltyPoints: 7, active: false });
    // Debt goes 0, 250, 50, 250 and points go 7, 2, 5, 2 through the three calls below. The final
    // summary shows the last value of both.
    const sale = { customerId, creditAmountCents: 250, loyaltyAmountCents: 500, loyaltyPointsSpent: 5 };
    const refund = { customerId, creditAmountCents: 200, loyaltyAmountCents: 300, returnReference: "RT-1" };
    applyCustomerSaleAdjustments(sale, store);
    applyCustomerReturnAdjustments(refund, store);
    reverseCustomerReturnAdjustments(refund, store);

    const { summary, creditMovements, loyaltyMovements } = await history(customerId);
    expect(summary).toMatchObject({ creditBalanceCents: 250, loyaltyPoints: 2 });
    // The history lists the newest first; reversing it gives the order in which the moves were
    // made.
    const [credit = [], loyalty = []] = [creditMovements?.items.toReversed(), loyaltyMovements?.items.toReversed()];
    expect(credit).toMatchObject([
      { type: "SALE_CREDIT", amountCents: 250, reason: "Vente POS" },
      { type: "RETURN_CREDIT", amountCents: -200, reason: "Retour RT-1" },
      { type: "RETURN_CREDIT_REVERSAL", amountCents: 200, reason: "Annulation retour RT-1" },
    ]);
    expect(loyalty).toMatchObject([
      { type: "REDEEMED", amountCents: 500, pointsDelta: -5 },
      { type: "RETURN_RESTORED", amountCents: 300, pointsDelta: 3 },
      { type: "RETURN_RESTORED_REVERSAL", amountCents: -300, pointsDelta: -3 },
    ]);
    // The audit rows are looked up by ledger id, credit first and then loyalty, so this list
    // follows the ledgers and not the order of writing.
    expect([...credit, ...loyalty].flatMap(({ id }) => auditRowsOf(id))).toMatchObject([
      { action: "customers.credit.sale_recorded", after: { balanceDueCents: 250 } },
      { action: "customers.credit.return_recorded", after: { balanceDueCents: 50 }, metadata: { amountCents: 200 } },
      { action: "customers.credit.return_cancelled", before: { balanceDueCents: 50 } },
      { action: "customers.loyalty.redeemed", after: { loyaltyPoints: 2 }, metadata: { pointsSpent: 5 } },
      { action: "customers.loyalty.return_recorded", metadata: { pointsRestored: 3 } },
      { action: "customers.loyalty.return_cancelled", metadata: { amountCents: 300, pointsRemoved: 3 } },
    ]);
  });

  // In turn: 100 cents of loyalty with 0 points, a refund of 501 on a debt of 500, 250 cents that
  // do not convert to points, and 300 cents that need 3 points when there are 2.
  test.each([
    ["LOYALTY_POINTS_INVALID", applyCustomerSaleAdjustments, 100, 100],
    ["CUSTOMER_CREDIT_REFUND_TOO_HIGH", applyCustomerReturnAdjustments, 501, 0],
    ["LOYALTY_POINTS_INCREMENT_INVALID", applyCustomerReturnAdjustments, 100, 250],
    ["LOYALTY_RETURN_REVERSAL_INVALID", reverseCustomerReturnAdjustments, 100, 300],
  ])("%s comes before any write", (code, move, creditAmountCents, loyaltyAmountCents) => {
    const customer = insertCustomer({ balanceDueCents: 500, loyaltyPoints: 2 });
    const input = { customerId: customer.id, creditAmountCents, loyaltyAmountCents, loyaltyPointsSpent: 0 };
    expect(() => move(input, store)).toThrow(refusal(code));
    // In the last two cases the credit part is valid by itself. A points check made after the
    // credit booking would show up here as a changed balance.
    expect(getDatabaseClient().get("Customer", { id: customer.id })).toEqual(customer);
  });
});

describe("a settlement", () => {
  test("in cash goes into the drawer, and needs no other permission than its own", async () => {
    const { id, customerCode } = insertCustomer({ balanceDueCents: 500, active: false });
    const expectedCash = async () =>
      (await shop.request("cashSessions:current", { token: shop.token }))?.expectedCashCents;
    const before = (await expectedCash()) ?? 0;
    // This token holds a single permission and none for the cash desk, yet the deposit below goes
    // through.
    const token = shop.signInWith(["customers.credit.update"]);
    // Of 500 due, 300 is paid and 200 stays. The spaces around the note are gone in the deposit
    // checked below.
    const paid = await settle(id, { amountCents: 300, method: "CASH", note: " Acompte ", reference: "R1" }, token);
    expect(paid).toMatchObject({ previousBalanceCents: 500, newBalanceCents: 200 });
    expect(await expectedCash()).toBe(before + 300);
    const deposit = getDatabaseClient().get("CashOperation", { id: paid.cashOperationId ?? "" });
    expect(deposit).toMatchObject({ reason: `Règlement crédit client ${customerCode}`, note: "Acompte" });
    // One payment in cash leaves two audit rows, one under the customer and one under the cash
    // operation. The second names the ledger movement, which links them.
    expect([...auditRowsOf(id), ...auditRowsOf(deposit.id)]).toMatchObject([
      { action: "CUSTOMER_CREDIT_PAYMENT_RECORDED", after: { balanceDueCents: 200 }, metadata: { reference: "R1" } },
      { action: "cash_operation.created", metadata: { movementId: paid.movementId } },
    ]);

    // The default 100 brings the debt from 200 to 100, and the card payment after it to 0. A
    // reference of spaces is dropped, so the reason ends after the method.
    await settle(id, { method: "MOBILE_MONEY", reference: "  " });
    expect(await settle(id, { reference: "R2" })).toMatchObject({ cashOperationId: null, newBalanceCents: 0 });
    expect((await history(id)).creditMovements?.items).toMatchObject([
      { type: "PAYMENT", amountCents: -100, reason: "Règlement crédit client (CARD) - R2" },
      { reason: "Règlement crédit client (MOBILE_MONEY)" },
      { amountCents: -300, reason: "Règlement crédit client (CASH) - R1 : Acompte" },
    ]);
  });

  test("that is refused or fails changes nothing", async () => {
    const { id } = insertCustomer({ balanceDueCents: 500 });
    // The permission is tested before the payment is parsed, so this token is refused whatever the
    // payment holds.
    await expect(settle("", {}, shop.signInWith([]))).rejects.toThrow("CUSTOMER_CREDIT_PAYMENT_FORBIDDEN");
    await expect(settle(id, { amountCents: 0 })).rejects.toThrow("CUSTOMER_CREDIT_PAYMENT_INVALID_AMOUNT");
    await expect(settle(id, { amountCents: 501 })).rejects.toThrow("CUSTOMER_CREDIT_PAYMENT_EXCEEDS_BALANCE");
    await expect(settle("nobody", {})).rejects.toThrow("CUSTOMER_NOT_FOUND");
    await expect(settle(insertCustomer().id, {})).rejects.toThrow("CUSTOMER_CREDIT_NO_BALANCE");
    // The audit row is written after the deposit and the balance change, so its failure shows that
    // the transaction undoes both.
    await withFailingAudit(() => expect(settle(id, { method: "CASH" })).rejects.toThrow("INTERNAL_ERROR"));
    // Only cash needs an open day. It is opened again at once because the next test sells in the
    // same shop.
    await closeCashDay(shop);
    await expect(settle(id, { method: "CASH" })).rejects.toThrow("CASH_SESSION_REQUIRED");
    await openCashDay(shop);
    // One look at the end covers the refusals for this customer: the debt is still 500 and its
    // ledger is empty.
    expect(await history(id)).toMatchObject({ summary: { creditBalanceCents: 500 }, creditMovements: { total: 0 } });
  });
});

test("the history shows the newest rows, adds up what stands, and leaves out a hidden ledger", async () => {
  const { id: customerId } = insertCustomer({ balanceDueCents: 100, creditLimitCents: 1000 });
  const rice = [{ productId: "rice", quantity: 2 }];
  // Three sales of 1000 follow: one cancelled, one returned in full, and one of which a single
  // piece comes back.
  const cancelled = await sell(shop, rice, { customerId });
  await shop.request("sales:cancel", { token: shop.token, saleId: cancelled.id, reason: "Erreur" });
  await returnGoods(shop, await sell(shop, rice, { customerId }), [2]);
  // Split so that credit and cash can be told apart: the sale counts 600 as paid, without the 400
  // put on credit.
  const payments = [
    { method: "CUSTOMER_CREDIT" as const, amountCents: 400 },
    { method: "CASH" as const, amountCents: 200 },
    { method: "CASH" as const, amountCents: 400 },
  ];
  const last = await sell(shop, rice, { customerId, payments });
  await returnGoods(shop, last, [1]);
  // A minute later, so that the settlement is clearly the latest activity and not the last return.
  const later = new Date(Date.now() + 60_000);
  shop.setTime(later);
  await settle(customerId, {});

  const all = await history(customerId, 2);
  // The cancelled sale is counted but not added up, so 2000 is sold. Paid is 1000 for the returned
  // sale, 600 in cash for the last and 100 from the settlement. Returned is 1000 plus 500. The
  // limit of 2 shortens the lists, not their totals.
  expect(all).toMatchObject({
    summary: { salesCount: 3, totalSoldCents: 2000, totalPaidCents: 1700, totalReturnedCents: 1500 },
    sales: {
      total: 3,
      hasMore: true,
      items: [
        {
          paymentMethods: ["CUSTOMER_CREDIT", "CASH"],
          amountPaidCents: 600,
          returnStatus: "PARTIAL",
          returnedAmountCents: 500,
        },
        { returnStatus: "TOTAL", status: "REFUNDED" },
      ],
    },
    payments: { total: 5, items: [{ amountCents: 400, saleReference: last.reference }, { amountCents: 200 }] },
    returns: { total: 2, hasMore: false, items: [{ totalReturnedCents: 500 }, { type: "TOTAL" }] },
  });
  expect(all.summary).toMatchObject({ lastSaleAt: last.createdAt, lastActivityAt: later.toISOString() });
  // This token may see the history but not the accounts. The settlement's 100 leaves the paid
  // total, which falls to 1600, and the last activity moves back to the newest return.
  expect(await history(customerId, 2, shop.signInWith(["customers.history.view"]))).toMatchObject({
    summary: {
      totalPaidCents: 1600,
      creditBalanceCents: null,
      loyaltyPoints: null,
      lastActivityAt: all.returns.items[0]?.date,
    },
    creditMovements: null,
    loyaltyMovements: null,
  });
});
