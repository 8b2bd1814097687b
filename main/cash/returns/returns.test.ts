/*
 * Makes, previews and cancels returns through the requests of a test shop, then compares the
 * replies with the stock, expected cash, sale status and audit rows that they leave. The tests
 * share one shop, one manager, one stock of rice and one open cash day. They therefore sell their
 * own goods first and measure stock and cash against values read just before. A test that closes
 * the cash day or moves the clock must leave both as it found them, or the later ones fail.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import { cashDayRequiredIssue, returnIssues } from "../../../shared/returns/return-issues.ts";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct, stockOf } from "../../../test/fixtures/products.ts";
import { addManager, cancelReturn, returnGoods, returnRequest } from "../../../test/fixtures/returns.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { ReturnCreationInput } from "./return-creation.ts";
import type { ReturnPreviewInput } from "./return-preview.ts";

let shop: TestShop;
let manager: ReturnType<typeof addManager>;
// The shop comes first, because the fixtures after it write to its database. The cash day is
// opened last and stays open: without one, a return is refused with cashDayRequiredIssue.
beforeAll(async () => {
  shop = await openTestShop();
  manager = addManager();
  insertProduct({ id: "rice", name: "Riz", salePriceCents: 1000, stockQuantity: 500 });
  // A service has no stock, so returning it must make no stock movement.
  insertProduct({ id: "haircut", kind: "SERVICE", salePriceCents: 1500 });
  await openCashDay(shop);
});
// The numbering test sets the clock. Resetting it here works even when that test fails halfway.
afterEach(() => shop.setTime(null));
afterAll(() => shop.close());

const rice = (quantity: number) => ({ productId: "rice", quantity });
const haircut = { productId: "haircut", quantity: 1 };
const preview = (input: ReturnPreviewInput) => shop.request("returns:getPreview", { token: shop.token, input });
/**
 * Sends a request exactly as given, so that a test can repeat or alter it. The default token is
 * read at the time of the call, when beforeAll has already set the shop.
 */
const create = (request: ReturnCreationInput, token = shop.token) =>
  shop.request("returns:create", { token, return: request });
const statusOf = ({ id }: { id: string }) => getDatabaseClient().get("Sale", { id }).status;
/**
 * Without a filter on the status, so cancelled returns are in the list too.
 */
const returnsOf = ({ id }: { id: string }) => getDatabaseClient().many("SaleReturn", { saleId: id });
/**
 * Counts as 0 when no cash session is open.
 */
const expectedCash = async () =>
  (await shop.request("cashSessions:current", { token: shop.token }))?.expectedCashCents ?? 0;

describe("the preview", () => {
  test("merges the entries of a line, never restocks a service, and drops refunds of 0", async () => {
    // Two lines of the same rice: the first has a discount, and the last one isn't returned at
    // all.
    const sale = await sell(shop, [{ ...rice(4), discountCents: 100 }, haircut, rice(1)]);
    const [riceLine = "", serviceLine = ""] = sale.items.map(({ id }) => id);
    // The first line is named twice, for 2 and for 1, and the entries disagree on restocking.
    // Merged, one refusal is enough to keep all 3 pieces out of stock, and the blank reason gives
    // way to the trimmed one.
    const items = [
      { saleItemId: riceLine, quantity: 2, restock: true, reason: " Humide " },
      { saleItemId: serviceLine, quantity: 1, restock: true },
      { saleItemId: riceLine, quantity: 1, restock: false, reason: " " },
    ];
    // 3 of 4 pieces carry 3/4 of the 100 cents discount, so 3000 - 75 = 2925, and the service adds
    // 1500 to make 4425. The untouched line is still listed, with 0. The 4 that aren't restocked
    // are 3 pieces of rice and the service.
    expect(await preview({ saleId: sale.id, items, refunds: [{ method: "CARD", amountCents: 0 }] })).toMatchObject({
      items: [
        { quantityToReturn: 3, restock: false, reason: "Humide", lineDiscountCents: 75, lineTotalCents: 2925 },
        { kind: "SERVICE", restock: false, lineTotalCents: 1500 },
        { quantityToReturn: 0, restock: true, lineTotalCents: 0 },
      ],
      refunds: [],
      proposedRefunds: [{ method: "CASH", amountCents: 4425 }],
      totalAmountCents: 4425,
      restockedItemsCount: 0,
      nonRestockedItemsCount: 4,
      canSubmit: true,
      managerApprovalRequired: false,
    });
  });

  test("lists its issues in order, each once, and the first one refuses the creation", async () => {
    const sale = await sell(shop, [rice(2), rice(1)]);
    // An empty request has this one issue and isn't also blamed for its missing refund.
    expect((await preview({ saleId: sale.id, items: [], refunds: [] })).issues).toEqual([returnIssues.noItem]);
    // Asks for 3 and 2 where 2 and 1 were sold. The refund is 3000, the price of the 3 pieces
    // sold, not 5000. The request is built now, while the whole sale can still be returned.
    const request = await returnRequest(shop, sale, [3, 2]);
    expect(request.refunds).toMatchObject([{ amountCents: 3000 }]);
    request.items.push({ saleItemId: "another", quantity: 1, restock: true });
    // Takes everything back, so the request made above is out of date in several ways at once.
    await returnGoods(shop, sale, [2, 1]);
    await closeCashDay(shop);
    // Both lines of rice are over their limit with the same message, which still appears once. The
    // missing cash day leads the list, so it is the one that the creation reports.
    expect((await preview(request)).issues).toEqual([
      cashDayRequiredIssue,
      "Cette vente a déjà été totalement retournée.",
      "Quantité retournable maximale atteinte pour Riz.",
      returnIssues.unknownItem,
      returnIssues.refundTooHigh,
    ]);
    await expect(create(request)).rejects.toThrow(`RETURN_INVALID: ${cashDayRequiredIssue}`);
    // The tests below need an open cash day again.
    await openCashDay(shop);
  });
});

describe("a return", () => {
  test("restocks goods, takes cash from the drawer, moves the sale's status and leaves its trail", async () => {
    const sale = await sell(shop, [rice(3), haircut]);
    const [stock, cash] = [stockOf("rice"), await expectedCash()];
    // 2000 + 1500 pay for 2 pieces and the service. The refund of 0 must leave no row.
    const refunds = [2000, 0, 1500].map((amountCents) => ({ method: "CASH" as const, amountCents }));
    const first = await returnGoods(shop, sale, [2, 1], { refunds });
    expect(first).toMatchObject({ refundAmountCents: 3500, stockMovementsCreated: 1 });
    // One piece of rice is still with the customer, so the sale is refunded in part. The service
    // moves no stock.
    expect([stockOf("rice") - stock, (await expectedCash()) - cash, statusOf(sale)]).toEqual([
      2,
      -3500,
      "PARTIALLY_REFUNDED",
    ]);
    const movement = getDatabaseClient().get("StockMovement", { returnId: first.returnId });
    expect(movement.reason).toBe(`Retour ${first.returnNumber}`);
    const refundRows = getDatabaseClient().many("RefundPayment", { returnId: first.returnId });
    // The ids are read in the order return, movement, refunds, so the expected rows follow that
    // order too. Two REFUND_REGISTERED rows, not three, show that the refund of 0 was dropped.
    expect([first.returnId, movement.id, ...refundRows.map(({ id }) => id)].flatMap(auditRowsOf)).toMatchObject([
      {
        action: "RETURN_CREATED",
        after: { totalReturnedQuantity: 3, managerApprovedBy: null },
        metadata: { returnReference: first.returnNumber, saleReference: sale.reference },
      },
      { action: "stock.returned" },
      { action: "RETURN_ITEM_RESTOCKED" },
      { action: "REFUND_REGISTERED" },
      { action: "REFUND_REGISTERED" },
    ]);

    const request = await returnRequest(shop, sale, [1]);
    // The last piece isn't put back in stock: the difference stays at 2, yet the sale becomes
    // REFUNDED, since its status counts what came back and not what was restocked.
    await create({ ...request, items: request.items.map((item) => ({ ...item, restock: false })) });
    expect([stockOf("rice") - stock, statusOf(sale)]).toEqual([2, "REFUNDED"]);
    // The first return is MIXED because it has two refunds, though both are in cash. The second is
    // TOTAL because it completes the sale, though it holds a single piece.
    expect(returnsOf(sale)).toMatchObject([
      { type: "PARTIAL", refundMethod: "MIXED" },
      { type: "TOTAL", refundMethod: "CASH" },
    ]);
  });

  test("is made once per key, whatever credentials a repeat carries, and no other request may use the key", async () => {
    const sale = await sell(shop, [rice(1)]);
    const request = { ...(await returnRequest(shop, sale, [1])), ...manager };
    // Both start before either has finished, so the second can't simply find a stored result when
    // it begins.
    const [first, overlapping] = await Promise.all([create(request), create(request)]);
    // The repeat has a wrong PIN and still gets the first reply.
    expect([overlapping, await create({ ...request, managerPin: "0000" })]).toEqual([first, first]);
    // Here the content differs and not just the credentials, so the same key is refused.
    await expect(create({ ...request, note: null })).rejects.toThrow("IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD");
    await cancelReturn(shop, first.returnId, manager);
    // The cancellation doesn't free the key: the repeat gets the old reply and makes no second
    // return.
    expect(await create(request)).toEqual(first);
    expect(returnsOf(sale)).toHaveLength(1);
  });

  test("can't take what another one took while its PIN was checked", async () => {
    const sale = await sell(shop, [rice(1)]);
    // Both ask for the one piece that was sold. With a manager's PIN to check, each passes through
    // a wait in which the other can get ahead.
    const outcomes = await Promise.allSettled([1, 2].map(() => returnGoods(shop, sale, [1], manager)));
    // Sorted, because either of the two may win.
    expect(outcomes.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
    expect(returnsOf(sale)).toHaveLength(1);
  });

  test("needs a manager where the rules say so, and credentials that are given must be right", async () => {
    const sale = await sell(shop, [rice(11)]);
    // 10 pieces are 10000 cents in cash, which needs a manager. The single piece below doesn't,
    // and is refused for its wrong PIN alone.
    await expect(returnGoods(shop, sale, [10])).rejects.toThrow("MANAGER_APPROVAL_REQUIRED");
    await expect(returnGoods(shop, sale, [1], { ...manager, managerPin: "0000" })).rejects.toThrow(
      "MANAGER_APPROVAL_REQUIRED",
    );
    // The unchecked request lets a null PIN through to the handler, which must refuse it as
    // invalid input.
    const withNullPin = { ...(await returnRequest(shop, sale, [1])), managerPin: null };
    await expect(shop.requestUnchecked("returns:create", { token: shop.token, return: withNullPin })).rejects.toThrow(
      "VALIDATION_ERROR",
    );
    // Takes 1 of the 11 pieces, which leaves exactly the 10 that the manager then approves.
    await returnGoods(shop, sale, [1], { managerUsername: " ", managerPin: "" });
    const { returnId } = await returnGoods(shop, sale, [10], manager);
    expect(auditRowsOf(returnId)[0]?.after).toMatchObject({
      managerApprovalReasons: ["CASH_REFUND_HIGH"],
      managerApprovedBy: { name: manager.managerUsername },
    });
  });

  test("asks for the permission of its type, and the last single unit makes it total", async () => {
    const sale = await sell(shop, [rice(2)]);
    // A copy of the shop with another token, so the same fixtures act for a user with fewer
    // rights. This one lacks returns.full, and the next one lacks payments.refund.
    const partial = { ...shop, token: shop.signInWith(["returns.create", "returns.partial", "payments.refund"]) };
    const noRefunds = { ...shop, token: shop.signInWith(["returns.create", "returns.partial"]) };
    await expect(returnGoods(noRefunds, sale, [1])).rejects.toThrow("FORBIDDEN");
    await returnGoods(partial, sale, [1]);
    // The same request for one piece as before, but nothing is left after it. That makes it a
    // total return, for which this user has no right.
    await expect(returnGoods(partial, sale, [1])).rejects.toThrow("FORBIDDEN");
  });

  test("is numbered on from the till's highest number of the day, also after the clock was set back or a backup restored", async () => {
    // Five pieces for the five returns below.
    const sale = await sell(shop, [rice(5)]);
    // Signs in after the clock is set, so the session starts at the time of the return.
    const returnAt = async (minute: number) => {
      shop.setTime(new Date(2024, 2, 14, 0, minute));
      return (await returnGoods({ ...shop, token: shop.signInWith(everyReturnRight) }, sale, [1])).returnNumber;
    };
    const numbers = [await returnAt(30), await returnAt(10), await returnAt(40)];
    // The second return is made at 00:10, before the first at 00:30, and still gets number 2. The
    // last 15 characters are the day, a dash and six digits.
    expect(numbers.map((number) => number.slice(-15))).toEqual([1, 2, 3].map((last) => `20240314-00000${last}`));

    const enrolment = { organizationId: "org", storeId: "cloud-store", deviceId: "device" };
    getDatabaseClient().upsert("CloudConnectionSettings", ["id"], { id: "local", ...enrolment }, enrolment);
    // With a device id the number has another beginning, and its count starts at 1 again.
    expect(await returnAt(50)).toMatch(/D[0-9A-F]{12}-20240314-000001$/);
    getDatabaseClient().update("CloudConnectionSettings", {}, { deviceId: null });

    // The second one when the clock was a year ahead.
    for (const createdAt of [new Date(2024, 2, 14, 0, 55), new Date(2025, 2, 14)]) {
      getDatabaseClient().insert("BackupRecord", { fileName: "", path: "", status: "RESTORED", createdAt });
    }
    // Without the device id the count stood at 3. After the restored backups it doesn't go on with
    // 4, which the till may have given out after the backup was made.
    expect(await returnAt(56)).toMatch(/-20240314-003301$/);
  });
});

/**
 * May stand below its use, because the tests run once the whole module has been evaluated.
 */
const everyReturnRight = ["returns.create", "returns.partial", "returns.full", "payments.refund"] as const;

describe("a cancellation", () => {
  test("undoes stock, accounts, expected cash and the sale's status, once", async () => {
    const { id: customerId } = insertCustomer({ creditLimitCents: 5000, loyaltyPoints: 3 });
    // 1500 + 300 + 200 make the 2000 cents of two pieces. The sale is paid and the return refunded
    // with the same split, so each account should end where it began.
    const split = [
      { method: "CUSTOMER_CREDIT" as const, amountCents: 1500 },
      { method: "LOYALTY_POINTS" as const, amountCents: 300 },
      { method: "CASH" as const, amountCents: 200 },
    ];
    const sale = await sell(shop, [rice(2)], { customerId, payments: split });
    const state = async () => {
      const { balanceDueCents, loyaltyPoints } = getDatabaseClient().get("Customer", { id: customerId });
      return { balanceDueCents, loyaltyPoints, stock: stockOf("rice"), cash: await expectedCash(), is: statusOf(sale) };
    };
    // Read after the sale and before the return: the state that the cancellation must bring back.
    const sold = await state();
    const { returnId } = await returnGoods(shop, sale, [2], { refunds: split });
    // The credit and the points go back to the customer's accounts, so the drawer loses only the
    // 200 paid in cash.
    expect(await state()).toMatchObject({ balanceDueCents: 0, loyaltyPoints: 3, cash: sold.cash - 200 });

    const outcomes = await Promise.allSettled([1, 2].map(() => cancelReturn(shop, returnId, manager)));
    // Sorted by status, so the one that worked comes first whichever of the two it was.
    expect(outcomes.toSorted((one, other) => one.status.localeCompare(other.status))).toMatchObject([
      { value: { status: "CANCELLED", refunds: { length: 3 } } },
      { reason: { message: "RETURN_ALREADY_CANCELLED: Ce retour est déjà annulé." } },
    ]);
    expect(await state()).toEqual(sold);
    // The second audit row of the return, after that of its creation. The 2 restocked pieces leave
    // the stock again, hence -2.
    expect(auditRowsOf(returnId)[1]?.metadata).toMatchObject({
      reversedStockMovements: [{ quantity: -2, newStock: sold.stock }],
      customerAdjustmentsReversed: { creditAmountCents: 1500, loyaltyAmountCents: 300 },
    });
    // The null PIN doesn't change the answer: a repeat is told that the return is already
    // cancelled.
    await expect(cancelReturn(shop, returnId, { managerPin: null })).rejects.toThrow("RETURN_ALREADY_CANCELLED");
  });

  test("revives no sale that another till has cancelled", async () => {
    const sale = await sell(shop, [rice(1)]);
    const { returnId } = await returnGoods(shop, sale, [1]);
    // Written straight to the row, as if the news had come from another till. Without its check
    // for CANCELLED, the recalculation would now find no return left and set the sale to PAID.
    getDatabaseClient().updateOne("Sale", { id: sale.id }, { status: "CANCELLED" });
    await cancelReturn(shop, returnId, manager);
    expect(statusOf(sale)).toBe("CANCELLED");
  });

  test("that is refused changes nothing: no manager, no right to read the reply, goods sold again", async () => {
    // A single lamp in stock: it is sold, taken back and sold again, so the cancellation finds
    // none to take out.
    const lamp = { productId: insertProduct({ stockQuantity: 1 }).id, quantity: 1 };
    const sale = await sell(shop, [rice(1), lamp]);
    const { returnId } = await returnGoods(shop, sale, [1, 1]);
    const stock = stockOf("rice");
    await expect(cancelReturn(shop, returnId, {})).rejects.toThrow("MANAGER_APPROVAL_REQUIRED");
    // May cancel but not read the result, and a manager's approval doesn't make up for that.
    const blind = { ...shop, token: shop.signInWith(["returns.cancel"]) };
    await expect(cancelReturn(blind, returnId, manager)).rejects.toThrow("FORBIDDEN");
    await sell(shop, [lamp]);
    await expect(cancelReturn(shop, returnId, manager)).rejects.toThrow("STOCK_INSUFFICIENT");
    // The rice could have been taken out again, but its stock is unchanged: a cancellation that
    // fails on one article leaves the others alone too.
    expect([returnsOf(sale)[0]?.status, statusOf(sale), stockOf("rice")]).toEqual(["COMPLETED", "REFUNDED", stock]);
  });
});
