// Reports on sales, returns and cash days made through their channels. Each test trades on days of its own.

import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { dayOf } from "../../shared/days.ts";
import {
  CASH_SESSION_CALENDAR_WARNING,
  CREDIT_SETTLEMENT_WARNING,
  PROFIT_ESTIMATED_WARNING,
  PROFIT_MIXED_ESTIMATED_WARNING,
  RETURN_DISCOUNT_PRECISION_NOTE,
} from "../../shared/reports/report-warnings.ts";
import { auditedAs, withFailingAudit } from "../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../test/fixtures/customers.ts";
import { insertProduct, storeId } from "../../test/fixtures/products.ts";
import { addPromotion } from "../../test/fixtures/promotion-form.ts";
import { addManager, cancelReturn, returnGoods } from "../../test/fixtures/returns.ts";
import { sell } from "../../test/fixtures/sales.ts";
import { insertTaxCategory, setTaxMode } from "../../test/fixtures/taxes.ts";
import { openSession } from "../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import type { CashOperationInput } from "../cash/operations/operation-payloads.ts";
import { getDatabaseClient } from "../database/client.ts";
import { buildProfitSummary } from "./profit-summary.ts";
import type { ReportPeriodInput } from "./report-period.ts";

/**
 * One shop, with its clock and database, serves the tests in turn, so state carries over. The cash
 * day that one test leaves open is closed by the next call of `beginDay`, and its last count
 * decides the opening difference of the session that follows. The trading days go forward through
 * the year, and a new test should take days that no other test trades on.
 */
let shop: TestShop;
/**
 * Passed to the helpers when a sale of an earlier day is returned or a return is cancelled.
 * Returns on the day of the sale do without it.
 */
let manager: ReturnType<typeof addManager>;
/**
 * Holds the function, not its result, so the client is first asked for when a test calls `db()`,
 * after `openTestShop` has run.
 */
const db = getDatabaseClient;

beforeAll(async () => {
  shop = await openTestShop();
  manager = addManager();
  // 2000 basis points are 20 per cent: a net of 1000 carries a tax of 200.
  insertTaxCategory("vat", [{ name: "TVA", code: "TVA", rateBps: 2000 }]);
});
afterAll(() => shop.close());

/** Moves the clock and signs the root in again, since a session doesn't last for days. */
function travelTo(day: string, time = "10:00"): void {
  // The time has no zone suffix, so JavaScript reads it as local time. The clock has to move
  // before the sign-in, so that the new session starts at the new time. Tokens taken from
  // `shop.token` before a move belong to the old session.
  shop.setTime(new Date(`${day}T${time}`));
  shop.token = openSession();
}

/** Closes the running cash day where the clock stands, and opens one on this day, without taxes. */
async function beginDay(day: string, openingCents = 100_000) {
  // The old day must be closed before the clock moves. Closed afterwards, its session would have
  // been open on the new day too and would enter that day's cash figures.
  await closeCashDay(shop);
  travelTo(day);
  // The tax mode outlives a test, so it is reset here. A test that wants taxes sets its mode after
  // this call.
  setTaxMode("DISABLED");
  return openCashDay(shop, openingCents);
}

/**
 * Reports a single day unless `more` brings its own `toDate`, which wins because it is spread
 * last. The default token is read at each call, so it follows the sign-ins of `travelTo`.
 */
const report = (fromDate: string, more: ReportPeriodInput = {}, token = shop.token) =>
  shop.request("reports:range", { token, fromDate, toDate: fromDate, ...more });
/**
 * With a purchase price of 0 and a stock of 1000, a test names just the figures it is about.
 * `more` comes last and can replace each default.
 */
const product = (name: string, salePriceCents: number, more: Parameters<typeof insertProduct>[0] = {}) =>
  insertProduct({ name, salePriceCents, purchasePriceCents: 0, stockQuantity: 1000, ...more });
const line = ({ id }: { id: string }, quantity = 1) => ({ productId: id, quantity });
const operate = (operation: Omit<CashOperationInput, "reason">) =>
  shop.request("cashOperations:create", { token: shop.token, operation: { reason: "Monnaie", ...operation } });

// The tests of this block read the same day, traded once in `beforeAll`, and add no sales to it.
// The sales are 4200 (3500 and 700 tax), 300 (250 and 50) and 2160 (2000 less 200, and 360 tax).
// The return gives back 1500 (1250 and 250 tax).
describe("a day of trade", () => {
  const day = "2025-03-03";
  // Filled in by `beforeAll`, so tests may read these inside their bodies but not while the block
  // is being declared, when they are still empty.
  const ids = { rice: "", category: "", cashier: "" };

  beforeAll(async () => {
    await beginDay(day);
    // Has to follow `beginDay`, which switches the taxes off.
    setTaxMode("ADDED", "vat");
    ids.category = db().insert("Category", { storeId: storeId(), name: "Épicerie" }).id;
    const rice = product("Riz", 1000, { purchasePriceCents: 600, sku: "RIZ" });
    const oil = product("Huile", 500, { purchasePriceCents: 200, categoryId: ids.category });
    const delivery = product("Livraison", 250, { kind: "SERVICE" });
    const { id: customerId } = insertCustomer({ creditLimitCents: 100_000, loyaltyPoints: 10_000 });
    const { token } = shop;

    const cashSale = await sell(shop, [line(rice, 3), line(delivery, 2)]);
    // Stands in for the shop in `sell`, with the same `request` but the token of a second user, so
    // the report has two cashiers to tell apart.
    const cashier = { request: shop.request, token: shop.signInWith(["sales.create", "payments.cash"]) };
    // The sign-in hands back just a token, so the user's id is read from the sale that was made
    // with it.
    ids.cashier = db().get("Sale", { id: (await sell(cashier, [line(delivery)])).id }).userId;
    const payments = [
      { method: "CUSTOMER_CREDIT", amountCents: 1500 },
      { method: "LOYALTY_POINTS", amountCents: 200 },
      { method: "CASH", amountCents: 460 },
    ] as const;
    // The three payments add up to the total of the sale: 1500 + 200 + 460 = 2160, which is 4 ×
    // 500 less 200, plus 20 per cent of 1800.
    await sell(shop, [line(oil, 4)], { customerId, globalDiscountCents: 200, payments: [...payments] });
    // Nine units of rice would add 9000 to the gross sales, so a cancelled sale that slips into a
    // sum shows at once.
    const mistake = await sell(shop, [line(rice, 9)]);
    await shop.request("sales:cancel", { token, saleId: mistake.id, reason: "Erreur" });
    // The quantities follow the lines of the sale: one rice and one delivery go back, 1250 before
    // tax.
    await returnGoods(shop, cashSale, [1, 1]);
    const payment = { customerId, amountCents: 400, method: "CASH" } as const;
    // Settles 400 of the 1500 bought on credit. It should show up as a credit settlement and not
    // among the collected payments.
    await shop.request("customers:recordCreditPayment", { token, payment });
    ids.rice = rice.id;
  });

  test("adds up sales, taxes, payments, profit and credit without the cancelled sale", async () => {
    const { salesSummary, paymentsSummary, profitSummary, creditSummary } = await report(day);
    // Net before tax is 5750 - 200 - 1250 = 4300, and its tax of 860 is 1110 - 250. The first
    // cashier has 4200 + 2160 = 6360 from two sales; totals by cashier are not reduced by the
    // return.
    expect(salesSummary).toMatchObject({
      grossSalesBeforeDiscountsCents: 5750,
      manualDiscountsCents: 200,
      netSalesBeforeTaxCents: 4300,
      grossSalesAfterTaxCents: 6660,
      refundsCents: 1500,
      netSalesAfterReturnsCents: 5160,
      taxGrossCollectedCents: 1110,
      taxReturnedCents: 250,
      taxNetCollectedCents: 860,
      completedSalesCount: 3,
      cancelledSalesCount: 1,
      returnedSalesCount: 1,
      salesByCashier: [
        { totalCents: 6360, count: 2 },
        { cashierId: ids.cashier, cashierName: "user-1", totalCents: 300, count: 1 },
      ],
      taxLines: [
        { taxCode: "TVA", rateBps: 2000, taxMode: "ADDED", netTaxableAmountCents: 4300, netTaxAmountCents: 860 },
      ],
    });
    // The cash is 4200 + 300 + 460 = 4960 from three payments. Credit and loyalty points are
    // listed by method but stay out of the total collected, as does the settlement of 400.
    expect(paymentsSummary).toEqual({
      totalCollectedCents: 4960,
      byMethod: [
        { method: "CASH", label: "Espèces", amountCents: 4960, count: 3 },
        { method: "CUSTOMER_CREDIT", label: "Crédit client", amountCents: 1500, count: 1 },
        { method: "LOYALTY_POINTS", label: "Points fidélité", amountCents: 200, count: 1 },
      ],
      refundPaymentsByMethod: [{ method: "CASH", label: "Espèces", amountCents: 1500, count: 1 }],
      creditSalesCents: 1500,
      loyaltyUsedCents: 200,
      creditSettlementsCents: 400,
    });
    // The cost is 3 × 600 + 4 × 200 = 2600, less 600 for the returned rice. Deliveries cost
    // nothing. The six cost lines are four sale lines and two returned ones.
    expect(profitSummary).toMatchObject({
      status: "EXACT",
      costOfGoodsSoldCents: 2000,
      grossProfitCents: 2300,
      estimatedGrossProfitCents: null,
      totalCostLineCount: 6,
      warning: null,
    });
    // The balance is 1500 - 400 = 1100, and the two movements are the credit sale and the
    // settlement.
    expect(creditSummary).toEqual({
      periodCreditSalesCents: 1500,
      periodCreditSettlementsCents: 400,
      currentUnpaidCreditBalanceCents: 1100,
      movementCount: 2,
    });
  });

  test("ranks the items by net quantity, then amount, and lists services apart", async () => {
    const { productSales, serviceSales } = await report(day);
    const delivery = { quantityGross: 3, quantityReturned: 1, quantityNet: 2, netAmountCents: 600 };
    // `itemCount` is the gross quantity, 4 + 3 + 3 = 10, before returns. Rice and delivery both
    // have a net quantity of 2, so the amount decides: 3600 - 1200 = 2400 comes before 900 - 300 =
    // 600.
    expect(productSales).toMatchObject({
      itemCount: 10,
      topProducts: [
        { productName: "Huile", quantityNet: 4, netAmountCents: 2160 },
        { productName: "Riz", sku: "RIZ", quantityNet: 2, grossAmountCents: 3600, refundedAmountCents: 1200 },
        { productName: "Livraison", ...delivery },
      ],
    });
    // Three deliveries in two sales carry a tax of 150, of which the return gives back 50.
    expect(serviceSales).toMatchObject({ ...delivery, services: [delivery], salesCount: 2, taxNetCollectedCents: 100 });
  });

  test("a filter keeps whole sales with their returns, and leaves credit alone", async () => {
    // The rice filter gives 4200, the whole first sale with its deliveries, and the whole refund
    // of 1500. Rice and category together give 0, because no sale has a line of both. As a mere
    // filter an unknown cash session matches nothing, whereas the mode `cashSession` refuses it.
    const filters: [ReportPeriodInput, totalCents: number, refundsCents: number][] = [
      [{ productId: ids.rice }, 4200, 1500],
      [{ categoryId: ids.category }, 2160, 0],
      [{ paymentMethod: "LOYALTY_POINTS" }, 2160, 0],
      [{ cashierId: ids.cashier }, 300, 0],
      [{ productId: ids.rice, categoryId: ids.category }, 0, 0],
      [{ cashSessionId: "unknown" }, 0, 0],
    ];
    for (const [filter, grossSalesAfterTaxCents, refundsCents] of filters) {
      // The two credit movements stay under each filter, even where no sale is left. The filter is
      // passed as the message, so a failure names the case.
      expect(await report(day, filter), JSON.stringify(filter)).toMatchObject({
        salesSummary: { grossSalesAfterTaxCents, refundsCents },
        creditSummary: { movementCount: 2 },
      });
    }
  });

  test("hides the blocks that the caller may not see, and audits a look at profit or credit", async () => {
    const audited = () => auditedAs("reports.sensitive.viewed");
    const before = audited().length;
    const limited = await report(day, {}, shop.signInWith(["reports.sales.view"]));
    // In the order in which the report lists its hidden blocks, since the comparison below depends
    // on it.
    const hidden = ["paymentsSummary", "profitSummary", "creditSummary", "stockSummary", "cashSessionSummary"];
    expect(limited).toMatchObject({
      ...Object.fromEntries(hidden.map((block) => [block, null])),
      permissions: { hiddenBlocks: hidden, canViewTaxes: true, canExport: false },
      meta: { precisionNotes: [RETURN_DISCOUNT_PRECISION_NOTE], dataQualityWarnings: [] },
    });

    const token = shop.signInWith(["reports.sales.view", "reports.profit.view"]);
    // The clock still stands on the traded day, so the dashboard shows the same profit of 2300.
    // The count of audit entries must not move, although this caller sees the profit.
    const today = await shop.request("reports:dashboard", { token });
    expect(today).toMatchObject({ meta: { period: { label: day } }, profitSummary: { grossProfitCents: 2300 } });
    expect(audited()).toHaveLength(before);
    await report(day, {}, token);
    // Exactly one new entry is expected, because the array must match in length too. The caller
    // has no right to credit, hence `includesCredit: false`.
    expect(audited().slice(before)).toMatchObject([{ periodFrom: day, includesCogs: true, includesCredit: false }]);
    // If the audit entry can't be written, the caller gets an error in place of the report.
    await withFailingAudit(() => expect(report(day, {}, token)).rejects.toThrow("INTERNAL_ERROR"));
  });

  test("refuses a caller without the sales report, a null day and an unknown session", async () => {
    // Rights to single blocks don't help without `reports.sales.view`, which both requests demand
    // first.
    const token = shop.signInWith(["reports.profit.view", "reports.payments.view"]);
    await expect(report(day, {}, token)).rejects.toThrow("FORBIDDEN");
    await expect(shop.request("reports:dashboard", { token })).rejects.toThrow("FORBIDDEN");
    // `requestUnchecked` lets the null through. It has to be refused even next to `allTime`, and
    // not be taken for a day left out.
    const nullDay = shop.requestUnchecked("reports:range", { token: shop.token, allTime: true, fromDate: null });
    await expect(nullDay).rejects.toThrow("VALIDATION_ERROR");
    await expect(report(day, { mode: "cashSession", cashSessionId: "x" })).rejects.toThrow("SESSION_NOT_FOUND");
  });
});

test("a period runs from midnight to midnight, and an empty one has zeros", async () => {
  await beginDay("2025-03-09");
  const soap = product("Savon", 100);
  // The quantities 1, 2 and 4 give a different sum for each choice of sales, so the count of 2
  // proves that just the sale at midnight on the 10th is in.
  for (const [day, time, quantity] of [
    ["2025-03-09", "23:59:59.999", 1],
    ["2025-03-10", "00:00", 2],
    ["2025-03-11", "00:00", 4],
  ] as const) {
    travelTo(day, time);
    await sell(shop, [line(soap, quantity)]);
  }
  expect((await report("2025-03-10")).productSales?.itemCount).toBe(2);
  // Nothing was traded on this day. With no lines to cover, the profit is exact and its coverage
  // is 100 per cent, not a division by zero.
  expect(await report("2025-01-01")).toMatchObject({
    salesSummary: { netSalesBeforeTaxCents: 0, refundsCents: 0, salesByCashier: [], taxLines: [] },
    profitSummary: { status: "EXACT", grossProfitCents: 0, cogsCoveragePercent: 100 },
    cashSessionSummary: { sessionsCount: 0, countedCashCents: 0, varianceCents: 0 },
  });
});

test("a return counts on its own day, with its share of the promotion after the earlier returns", async () => {
  await beginDay("2025-04-01");
  const tea = product("Thé", 1000);
  const promotion = await addPromotion(shop, { discountType: "FIXED_AMOUNT", discountValue: "1" });
  const sale = await sell(shop, [line(tea, 3)]);
  // Keeps the promotion off the sales of later tests. The sale already made holds on to its
  // discount of 100, which the returns below give back.
  await shop.request("promotions:pause", { token: shop.token, promotionId: promotion.id });
  // This cancelled return must leave no trace: the next one still takes the first share of 33, and
  // the day of the sale shows no refund.
  await cancelReturn(shop, (await returnGoods(shop, sale, [1])).returnId, manager);
  const shares = [];
  for (const day of ["2025-04-02", "2025-04-03", "2025-04-04"]) {
    travelTo(day);
    // Returns one of the three units on each day, while the cash day of 1 April stays open.
    await returnGoods(shop, sale, [1], manager);
    shares.push((await report(day)).salesSummary?.promotionReturnedCents);
  }
  // A third of 100 is no whole number of cents. The shares follow the running total, 33, 67 and
  // 100, so they add up to the full discount.
  expect(shares).toEqual([33, 34, 33]);
  expect(await report("2025-04-01")).toMatchObject({ salesSummary: { refundsCents: 0, returnedSalesCount: 0 } });
  // The day has a return but no sale, so the figures go below zero: 33 - 1000 = -967, and a net
  // quantity of -1.
  expect(await report("2025-04-02")).toMatchObject({
    salesSummary: {
      completedSalesCount: 0,
      returnedSalesCount: 1,
      netSalesAfterReturnsCents: -967,
      netPromotionDiscountsCents: -33,
    },
    productSales: { topProducts: [{ productName: "Thé", quantityGross: 0, quantityNet: -1 }] },
  });
  const whole = await report("2025-04-01", { toDate: "2025-04-04" });
  expect(whole.salesSummary).toMatchObject({ promotionDiscountsCents: 100, netPromotionDiscountsCents: 0 });
});

test("takes an included tax out of the net, and keeps modes and returns without tax lines apart", async () => {
  const day = "2025-05-01";
  await beginDay(day);
  const juice = product("Jus", 1200);
  setTaxMode("INCLUDED", "vat");
  const included = await sell(shop, [line(juice)]);
  // The tax of 200 lies within the price of 1200, which leaves 1000.
  expect((await report(day)).salesSummary?.netSalesBeforeTaxCents).toBe(1000);
  await returnGoods(shop, included, [1]);
  expect((await report(day)).salesSummary?.netSalesBeforeTaxCents).toBe(0);

  const older = await sell(shop, [line(juice, 2)]);
  // Makes the sale look like one stored under another tax mode. The expected figures treat it as
  // `INCLUDED`: its 2400 contain a tax of 400.
  db().updateOne("Sale", { id: older.id }, { taxModeSnapshot: "ADVANCED" });
  // Without its tax lines, the return has just the tax total on its own row, and the report has to
  // show that 200 under `LEGACY_RETURN`.
  db().delete("ReturnTaxLine", { returnId: (await returnGoods(shop, older, [1])).returnId });
  setTaxMode("ADDED", "vat");
  await sell(shop, [line(juice)]);
  // The first sale is fully returned, the second leaves 2000 - 1000, and the third adds 1200: 2200
  // in all. The included tax is 200 + 400 = 600. Of the 400 returned, 200 have tax lines and 200
  // don't.
  expect((await report(day)).salesSummary).toMatchObject({
    netSalesBeforeTaxCents: 2200,
    taxLines: [
      { taxCode: "LEGACY_RETURN", taxMode: null, returnedTaxAmountCents: 200, netTaxAmountCents: -200 },
      { taxCode: "TVA", taxMode: "INCLUDED", grossTaxAmountCents: 600, returnedTaxAmountCents: 200 },
      { taxCode: "TVA", taxMode: "ADDED", grossTaxAmountCents: 240, returnedTaxAmountCents: 0 },
    ],
  });
});

test("estimates the profit at today's purchase price for the lines without a recorded cost", async () => {
  const day = "2025-06-01";
  await beginDay(day);
  const [salt, sugar] = [product("Sel", 100, { purchasePriceCents: 40 }), product("Sucre", 200)];
  const sale = await sell(shop, [line(salt, 5), line(sugar, 3)]);
  await returnGoods(shop, sale, [2]);
  // Marks the sugar line as having no recorded cost. The salt line keeps its cost of 40.
  db().update("SaleItem", { productId: sugar.id }, { costSnapshotSource: "LEGACY" });
  // Both prices change, so salt still counted at 40 shows that the new price is used just where no
  // cost was recorded.
  for (const { id } of [salt, sugar]) db().updateOne("Product", { id }, { purchasePriceCents: 90 });
  const { profitSummary, meta } = await report(day);
  // Sales of 1100 less 200 returned leave 900, and 900 - 390 = 510. Of three cost lines, the two
  // of salt have a recorded cost, which is 67 per cent.
  expect(profitSummary).toMatchObject({
    status: "ESTIMATED",
    grossProfitCents: null,
    costOfGoodsSoldCents: null,
    estimatedCostOfGoodsSoldCents: 3 * 40 + 3 * 90,
    estimatedGrossProfitCents: 510,
    cogsCoveragePercent: 67,
    missingCostLineCount: 1,
  });
  expect(meta.dataQualityWarnings).toEqual([
    PROFIT_MIXED_ESTIMATED_WARNING,
    CREDIT_SETTLEMENT_WARNING,
    CASH_SESSION_CALENDAR_WARNING,
  ]);
  const zeroCost = { costSnapshotSource: "ZERO_COST", unitCostSnapshotCents: 0, costTotalSnapshotCents: 0 } as const;
  // A recorded cost of zero marked `ZERO_COST` counts as missing too, so the whole summary must
  // stay the same.
  db().update("SaleItem", { productId: sugar.id }, zeroCost);
  expect((await report(day)).profitSummary).toEqual(profitSummary);

  travelTo("2025-06-02");
  await returnGoods(shop, sale, [0, 1], manager);
  // One sugar comes back: its price of 200 leaves the sales and its estimated 90 leaves the cost,
  // so the profit is -200 + 90 = -110. The single cost line has no recorded cost, hence a coverage
  // of 0 and the warning for a plain estimate.
  expect((await report("2025-06-02")).profitSummary).toMatchObject({
    estimatedGrossProfitCents: -110,
    cogsCoveragePercent: 0,
    warning: PROFIT_ESTIMATED_WARNING,
  });
});

// On paper both shares end in a half, 57.5 and 87.5. In floating point 46 / 80 × 100 lands just
// below 57.5 and rounds down, while 7 / 8 is exact and rounds up. Multiplying first, 4600 / 80,
// would give 58, so the cases pin the order of the calculation.
test.each([
  [46, 80, 57],
  [7, 8, 88],
])("%i of %i lines with a recorded cost are a coverage of %i per cent", (covered, lineCount, percent) => {
  const amounts = { soldQuantity: lineCount, beforeTaxCents: 0, costCents: 0 };
  const profit = buildProfitSummary({ ...amounts, lineCount, missingCostLineCount: lineCount - covered });
  expect(profit.cogsCoveragePercent).toBe(percent);
});

test("keeps the twenty best items in the order of the language, and a renamed product apart", async () => {
  const day = "2025-07-01";
  await beginDay(day);
  // The prices fall from 50 to 30, which gives the services a fixed order by amount at equal
  // quantities.
  const services = Array.from({ length: 21 }, (_, index) =>
    product(`Service ${index}`, 50 - index, { kind: "SERVICE" }),
  );
  const [egg, flour] = [product("Œuf", 100), product("farine", 100)];
  await sell(
    shop,
    [...services, egg, flour].map((item) => line(item)),
  );
  // The first sale keeps the old name, so the same product yields two rows. Merged into one, the
  // egg would lead with a quantity of 2.
  db().updateOne("Product", { id: egg.id }, { name: "Gros œuf" });
  await sell(shop, [line(egg), line(product("Allumettes", 10))]);
  const { productSales, serviceSales } = await report(day);
  const names = productSales?.topProducts.map(({ productName }) => productName);
  expect(names).toHaveLength(20);
  // 23 units in the first sale and 2 in the second. The count covers the items beyond the twenty
  // listed as well.
  expect(productSales?.itemCount).toBe(25);
  // The first three tie at one unit and 100, so the name decides. By plain character codes, "Gros
  // œuf" would come before "farine".
  expect(names?.slice(0, 4)).toEqual(["farine", "Gros œuf", "Œuf", "Service 0"]);
  // The list of services isn't cut at twenty, so the cheapest, at 30, is still there as the last.
  expect(serviceSales?.services).toHaveLength(21);
  expect(serviceSales?.services.at(-1)?.productName).toBe("Service 20");
  expect(serviceSales?.salesCount).toBe(1);
});

test("chooses the cash sessions that were open on a day, or one session with all its operations", async () => {
  const first = await beginDay("2025-08-01", 5000);
  const sale = await sell(shop, [line(product("Pain", 300), 2)]);
  await operate({ type: "DEPOSIT", amountCents: 1000 });
  const mistake = await operate({ type: "DEPOSIT", amountCents: 7 });
  // A cancelled operation must stay out of the sums. The odd amount of 7 would show up in them.
  db().updateOne("CashOperation", { id: mistake.id }, { status: "CANCELLED" });
  travelTo("2025-08-03");
  await operate({ type: "EXPENSE", amountCents: 300 });
  // The drawer should hold 5000 + 600 + 1000 - 300 = 6300, so a count of 6250 is 50 short.
  const session = { cashSessionId: first.id, closingCountedCashCents: 6250, closingNote: "Il manque 50" };
  await shop.request("cashSessions:close", { token: shop.token, session });
  await openCashDay(shop, 2000);
  // The sale belongs to the first session, but the money leaves the second drawer. That drawer is
  // therefore expected to hold 2000 - 300, while the report on the first session still lists the
  // refund.
  await returnGoods(shop, sale, [1], manager);

  const cashOf = async (day: string, more?: ReportPeriodInput) => (await report(day, more)).cashSessionSummary;
  const closed = { sessionsCount: 1, expectedCashCents: 6300, countedCashCents: 6250 };
  // Depends on what the drawer held at the previous close, so it is read from the session.
  // `Number` makes a null 0.
  const openingVarianceCents = Number(first.openingDifferenceCents);
  const ofBothCounts = { varianceCents: openingVarianceCents - 50, openingVarianceCents };
  expect(await cashOf("2025-08-01")).toMatchObject({
    ...closed,
    ...ofBothCounts,
    cashSalesCents: 600,
    cashOperationsNetCents: 1000,
  });
  // The session was open all through this day, so its closing difference counts here too. Its
  // opening difference belongs to 1 August alone, as does the sale.
  expect(await cashOf("2025-08-02")).toMatchObject({
    ...closed,
    varianceCents: -50,
    openingVarianceCents: 0,
    cashSalesCents: 0,
  });
  // Both sessions touch this day, but the drawer shown is the second one. It is still open, so it
  // has no count, and the variance is null although the first session closed 50 short.
  expect(await cashOf("2025-08-03")).toMatchObject({
    openedSessionsCount: 1,
    closedSessionsCount: 1,
    expectedCashCents: 2000 - 300,
    countedCashCents: null,
    varianceCents: null,
    cashOperationsNetCents: -300,
  });
  // The operations of the whole session count, including the deposit of 1 August. Sales keep to
  // the day asked for, so the sale of 1 August gives 0 here.
  expect(await cashOf("2025-08-03", { mode: "cashSession", cashSessionId: first.id })).toMatchObject({
    ...closed,
    ...ofBothCounts,
    cashSalesCents: 0,
    cashRefundsCents: 300,
    cashInCents: 1000,
    cashOutCents: 300,
    warning: null,
  });
});

test("over several cash days, shows the last drawer and adds up the differences of all openings and closings", async () => {
  const close = ({ id: cashSessionId }: { id: string }, closingCountedCashCents: number) => {
    const session = { cashSessionId, closingCountedCashCents, closingNote: "Recompté" };
    return shop.request("cashSessions:close", { token: shop.token, session });
  };
  const cashOf = async (fromDate: string, toDate = fromDate) => (await report(fromDate, { toDate })).cashSessionSummary;
  const [one, two] = ["2025-09-01", "2025-09-02"];

  const first = await beginDay(one, 5000);
  const firstOpeningCents = Number(first.openingDifferenceCents);
  await close(first, 50_000);
  const second = await beginDay(two, 4800);
  // While the second session is open, the range shows its drawer and no count, although the first
  // session has one.
  expect(await cashOf(one, two)).toMatchObject({ expectedCashCents: 4800, countedCashCents: null });
  await close(second, 4800);
  await close(await openCashDay(shop, 4700), 4600);

  const lastDrawer = { expectedCashCents: 4700, countedCashCents: 4600 };
  expect(await cashOf(one)).toMatchObject({ countedCashCents: 50_000, varianceCents: firstOpeningCents + 45_000 });
  // The second session opens with 4800 after a count of 50,000, a difference of -45,200, and
  // closes even. The third opens 100 below that close and then closes 100 short.
  expect(await cashOf(two)).toMatchObject({ ...lastDrawer, varianceCents: -45_200 - 100 - 100 });
  // The surplus of 45,000 at the first close nearly offsets the -45,400 of the second day, which
  // leaves -400 beside the first opening.
  expect(await cashOf(one, two)).toMatchObject({ ...lastDrawer, varianceCents: firstOpeningCents - 400 });
});

test("the first opening of a register differs from nothing, also where an older version has stored a difference", async () => {
  // No session comes before this one, so there is no earlier count to compare its opening with.
  const { id, openedAt, openingCountedCashCents } = db().get("CashSession", {}, { orderBy: { openedAt: "asc" } });
  // Stores the whole opening count as a difference from 0. Were it taken as it stands, it would
  // turn up in the variance.
  const older = { openingExpectedCashCents: 0, openingDifferenceCents: openingCountedCashCents };
  db().updateOne("CashSession", { id }, older);
  const period = { mode: "cashSession", cashSessionId: id } as const;
  expect((await report(dayOf(openedAt), period)).cashSessionSummary).toMatchObject({ varianceCents: 0 });
});

test("counts all low stock and lists the first twenty, whatever the period", async () => {
  // Added from the fullest to the empty one, so a list in order of insertion would begin with
  // "Article 24". The other products start with a stock of 1000.
  for (let stockQuantity = 24; stockQuantity >= 0; stockQuantity--) {
    product(`Article ${stockQuantity}`, 100, { stockQuantity, lowStockThreshold: 30 });
  }
  const { stockSummary } = await report("2020-01-01");
  expect(stockSummary?.lowStockCount).toBe(25);
  expect(stockSummary?.lowStockItems).toHaveLength(20);
  expect(stockSummary?.lowStockItems[0]).toMatchObject({ productName: "Article 0", isOutOfStock: true });
});
