/*
 * Drives cash days through the request channels of one shared shop and checks the amounts, audit
 * rows and visibility that come back. The tests depend on their order: the first needs a register
 * without any earlier closing, and from then on the last count of one test is the expected opening
 * cash of the next. Where a case needs cash operations, older columns, a wrong closing date or an
 * inactive register, the test writes those rows directly through the database client and then
 * reads the result through the channels.
 */
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { returnGoods } from "../../../test/fixtures/returns.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { CashClosingInput, CashOpeningInput } from "./cash-day.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  insertProduct({ id: "rice", salePriceCents: 1350, stockQuantity: 100 });
});
// A register takes one open day at a time, so a day left open by one test would make the next
// opening fail with CASH_SESSION_OPEN.
afterEach(() => closeCashDay(shop));
afterAll(() => shop.close());

/**
 * The default token is evaluated at each call, after beforeAll has filled shop. Passing another
 * token runs the same request as a user with fewer permissions.
 */
const open = (session: CashOpeningInput, token = shop.token) => shop.request("cashSessions:open", { token, session });
const close = (session: CashClosingInput, token = shop.token) => shop.request("cashSessions:close", { token, session });
const current = (token = shop.token) => shop.request("cashSessions:current", { token });
const openingContext = () => shop.request("cashSessions:openingContext", { token: shop.token });
const list = (limit?: number, token = shop.token) => shop.request("cashSessions:list", { token, limit });
const rice = [{ productId: "rice", quantity: 1 }];

test("the first day differs from nothing, and a count of 0 wins over the older field", async () => {
  expect(await current()).toBeNull();
  expect(await openingContext()).toMatchObject({ source: "NO_PREVIOUS_SESSION", openingExpectedCashCents: 0 });
  await expect(open({})).rejects.toThrow("OPENING_CASH_REQUIRED");
  // With no earlier closing the expected cash becomes the count itself, 500, so the difference is
  // 0 and no note is asked for. The 0 sent as expected amount is ignored; otherwise the difference
  // would be 500.
  const first = await open({ openingAmountCents: 500, openingExpectedCashCents: 0 });
  expect(first).toMatchObject({ openingDifferenceCents: 0, expectedCashCents: 500 });
  await close({ cashSessionId: first.id, countedCashCents: 500 });
  // The last closing counted 500, so 600 is 100 over whatever expected amount the caller sends. A
  // note of blanks counts as no note.
  await expect(open({ openingAmountCents: 600, openingExpectedCashCents: 600, openingNote: "  " })).rejects.toThrow(
    "OPENING_NOTE_REQUIRED",
  );

  // The count of 0 is a real count and beats the 500 beside it. It is 500 short of the last
  // closing, hence the note and the second audit row below.
  const day = await open({ openingCountedCashCents: 0, openingAmountCents: 500, openingNote: "Coffre" });
  expect(day).toMatchObject({ status: "OPEN", openingAmountCents: 0, expectedCashCents: 0, closedAt: null });
  expect(day.reference).toMatch(/^Z-\d{8}-\d{6}-\d{4}$/);
  await expect(open({ openingAmountCents: 0 })).rejects.toThrow("CASH_SESSION_OPEN");

  await expect(close({ cashSessionId: day.id })).rejects.toThrow("CLOSING_CASH_REQUIRED");
  // Expected cash is 0 here, so a count of 0 closes without a note and leaves no closing
  // difference row. Had the 500 been taken, the missing note would have refused the closing.
  await close({ cashSessionId: day.id, closingCountedCashCents: 0, countedCashCents: 500 });
  expect(auditRowsOf(day.id).map(({ action }) => action)).toEqual([
    "cash.opened",
    "cash.opening_difference_detected",
    "cash.closed",
  ]);
  await expect(close({ cashSessionId: day.id, countedCashCents: 0 })).rejects.toThrow(
    "NOT_FOUND: Aucune session de caisse ouverte à fermer.",
  );
});

test("the expected cash follows sales without their change, the day's refunds and the active operations", async () => {
  await openCashDay(shop);
  const yesterdaysSale = await sell(shop, rice);
  await closeCashDay(shop);

  const { id: cashSessionId } = await openCashDay(shop, 10_000);
  // The customer hands over 2000 for 1350. The payment's amountCents is summed, so the 650 of
  // change never enters the expected cash.
  await sell(shop, rice, { payments: [{ method: "CASH", amountCents: 1350, receivedAmountCents: 2000 }] });
  await sell(shop, rice);
  await shop.request("sales:cancel", { token: shop.token, saleId: (await sell(shop, rice)).id, reason: "Erreur" });
  // The goods were sold yesterday but come back today, so the 1350 refund lowers today's cash.
  await returnGoods(shop, yesterdaysSale, [1]);
  const db = getDatabaseClient();
  const createdByUserId = db.get("User", { isRootSuperAdmin: true }).id;
  // The amounts differ in magnitude so that a total in the wrong field shows at once. A correction
  // without a direction counts as a decrease, and the cancelled 777 must appear nowhere. Net
  // impact: 1 - 20 - 300 + 4000 - 50000 = -46319.
  for (const operation of [
    { type: "DEPOSIT", amountCents: 1 },
    { type: "WITHDRAWAL", amountCents: 20 },
    { type: "EXPENSE", amountCents: 300 },
    { type: "CORRECTION", direction: "INCREASE", amountCents: 4000 },
    { type: "CORRECTION", amountCents: 50_000 },
    { type: "DEPOSIT", amountCents: 777, status: "CANCELLED" },
  ] as const) {
    db.insert("CashOperation", { cashSessionId, createdByUserId, reason: "Essai", ...operation });
  }
  // Expected cash is 10000 + 2700 - 1350 - 46319 = -34969; a negative result is kept, not cut off
  // at 0.
  expect(await current()).toMatchObject({
    cashSalesCents: 2700,
    cashRefundsCents: 1350,
    cashDepositsCents: 1,
    cashWithdrawalsCents: 20,
    cashExpensesCents: 300,
    cashCorrectionsIncreaseCents: 4000,
    cashCorrectionsDecreaseCents: 50_000,
    cashOperationsNetImpactCents: -46_319,
    expectedCashCents: -34_969,
  });
  // The list runs from newest to oldest, so index 1 is yesterday, whose sale still counts although
  // its goods were returned today.
  expect((await list(2))[1]).toMatchObject({ cashSalesCents: 1350, cashRefundsCents: 0 });
});

test("a difference needs a note, is audited, stays final, and hands the count to the next day", async () => {
  // Three billion cents exceeds a signed 32-bit integer, so this also shows that large amounts
  // survive storage and sums.
  const { id, reference } = await openCashDay(shop, 3_000_000_000);
  const sale = await sell(shop, rice);
  // Expected is 3000000000 + 1350 = 3000001350, which makes this count 500 short.
  const closing = { cashSessionId: id, closingCountedCashCents: 3_000_000_850 };
  await expect(close(closing)).rejects.toThrow("CLOSING_NOTE_REQUIRED");
  await close({ ...closing, closingNote: " Erreur de monnaie " });
  expect(auditRowsOf(id)).toMatchObject([
    { action: "cash.opened" },
    { action: "cash.opening_difference_detected", metadata: { direction: "OVER" } },
    { action: "cash.closed", after: { cashSalesCents: 1350, closingNote: "Erreur de monnaie" } },
    { action: "cash.closing_difference_detected", metadata: { closingDifferenceCents: -500, direction: "SHORT" } },
  ]);

  await shop.request("sales:cancel", { token: shop.token, saleId: sale.id, reason: "Erreur" });
  // Cancelling the sale after the closing empties the recomputed sales total, while the expected
  // cash and the difference stay as stored at closing. The limit of 0 is raised to 1, so one day
  // is still returned.
  expect(await list(0)).toMatchObject([{ cashSalesCents: 0, expectedCashCents: 3_000_001_350, differenceCents: -500 }]);
  expect(await openingContext()).toMatchObject({
    source: "PREVIOUS_CLOSING",
    openingExpectedCashCents: 3_000_000_850,
    previousCashSessionReference: reference,
  });
  // The next day expects the 3000000850 that was counted, not the 3000001350 that was expected, so
  // this opening needs no note.
  expect(await open({ openingAmountCents: 3_000_000_850 })).toMatchObject({ openingDifferenceCents: 0 });
});

test("a day closed by an older version is read from its older columns", async () => {
  const { id } = await openCashDay(shop);
  const older = { expectedCashCents: 900, countedCashCents: 700, differenceCents: -200 };
  // Writing the row directly leaves the columns with "closing" in their name empty, which forces
  // the reads to fall back to these three.
  getDatabaseClient().updateOne("CashSession", { id }, { status: "CLOSED", closedAt: new Date(), ...older });
  expect(await list(1)).toMatchObject([
    { closingExpectedCashCents: 900, closingCountedCashCents: 700, closingDifferenceCents: -200 },
  ]);
  expect((await openingContext()).openingExpectedCashCents).toBe(700);
});

test.each([
  ["behind", "2000-01-01T20:00:00Z"],
  ["ahead", "2099-01-01T20:00:00Z"],
])("a day that was closed while the clock was %s is followed by the days after its correction", async (_, closedAt) => {
  const wrong = await openCashDay(shop, 1000);
  await closeCashDay(shop);
  // Sorting by closedAt would pass over the day dated 2000 and would keep returning the one dated
  // 2099. The lookup must go by the order in which the days were stored.
  getDatabaseClient().updateOne("CashSession", { id: wrong.id }, { closedAt: new Date(closedAt) });
  expect(await openingContext()).toMatchObject({ previousCashSessionId: wrong.id, openingExpectedCashCents: 1000 });
  const { id } = await openCashDay(shop, 2000);
  await closeCashDay(shop);
  expect(await openingContext()).toMatchObject({ previousCashSessionId: id, openingExpectedCashCents: 2000 });
});

test("counts and differences are hidden without the permission, except in the reply to one's own count", async () => {
  // cash_session.view_difference is left out, and that permission is what reveals counts and
  // differences in later reads.
  const cashier = shop.signInWith(["pos.access", "cash_session.read", "cash_session.open", "cash_session.close"]);
  const opened = await open({ openingAmountCents: 4321, openingNote: "Fonds" }, cashier);
  // Computed from the reply because the expected amount depends on what the preceding test counted
  // last.
  expect(opened.openingDifferenceCents).toBe(4321 - opened.openingExpectedCashCents);
  expect(await current(cashier)).toEqual({ ...opened, openingDifferenceCents: null });

  // Nothing was sold, so the expected cash is still the opening 4321 and the difference is 4000 -
  // 4321 = -321.
  const closed = await close({ cashSessionId: opened.id, countedCashCents: 4000, closingNote: "Manque" }, cashier);
  expect(closed).toMatchObject({ closingCountedCashCents: 4000, closingDifferenceCents: -321 });
  // Exactly these five fields turn null in the list; the expected amounts and the opening count
  // stay readable.
  const hidden = ["openingDifference", "countedCash", "difference", "closingCountedCash", "closingDifference"];
  expect(await list(1, cashier)).toEqual([
    { ...closed, ...Object.fromEntries(hidden.map((name) => [`${name}Cents`, null])) },
  ]);
  await expect(list(1, shop.signInWith(["pos.access"]))).rejects.toThrow("FORBIDDEN");
});

test("without an active register there is no cash day", async () => {
  const db = getDatabaseClient();
  db.update("Register", { active: true }, { active: false });
  await expect(current()).rejects.toThrow("NOT_FOUND: Aucune caisse active configurée.");
  await expect(open({ openingAmountCents: 0 })).rejects.toThrow("NOT_FOUND: Aucune caisse active configurée.");
  // The shop is shared, so the register has to be active again for whatever runs next.
  db.update("Register", { active: false }, { active: true });
});
