/*
 * Sends the requests that read, list and cancel sales to a test shop and compares the answers with
 * four prepared sales. The setup sells them through the fixtures, then writes dates, returns and
 * statuses straight into the database, so that each filter has something to tell apart. The tests
 * share this one database and depend on their order. The lists expect exactly four sales, so they
 * must run before the cancellation test sells a fifth. The plain sale is rewritten by the
 * promotion test and moved to another store by the last one.
 */
import { createHash } from "node:crypto";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Row } from "../../../schema/tables.ts";
import type { SaleDetail } from "../../../shared/sales/sale-detail.ts";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { SaleListFilter } from "./sale-list.ts";

let shop: TestShop;
/**
 * Holds the sales as they were when sold. The dates, returns and statuses written later are in the
 * database only, so use these for ids, references and cashiers.
 */
let sales: Record<"plain" | "credit" | "partly" | "fully", SaleDetail>;
/**
 * The function itself, not its result, so the client is asked for at each use and not while this
 * module loads, before the shop is open.
 */
const db = getDatabaseClient;
/**
 * Three at 1000 cents, so each of the four sales totals 3000.
 */
const rice = [{ productId: "rice", quantity: 3 }];

beforeAll(async () => {
  shop = await openTestShop();
  insertProduct({ id: "rice", salePriceCents: 1000, stockQuantity: 100 });
  insertProduct({ id: "cut", kind: "SERVICE" });
  // The values serve the searches below: an accent in the code, a percent sign that SQL would read
  // as a wildcard, a company name shown instead of the name, and a phone with mixed separators
  // that "001234" must still match.
  insertCustomer({
    id: "awa",
    customerCode: "CUST-ÉTÉ",
    name: "Awa 100%",
    customerType: "BUSINESS",
    companyName: "Bel Air",
    phone: "97 00-12 34",
    creditLimitCents: 9000,
  });
  await openCashDay(shop);
  // Another cashier, with only the right to sell, makes this sale in a cash day of its own. That
  // lets the cashier and cash session filters tell it from the others.
  const plain = await sell({ ...shop, token: shop.signInWith(["sales.create"]) }, rice);
  await closeCashDay(shop);
  await openCashDay(shop);
  // The payments come to 4000 for a total of 3000, which leaves 1000 of change. The two cash
  // payments also show that a method is listed once.
  const credit = await sell(shop, rice, {
    customerId: "awa",
    payments: [
      { method: "CASH", amountCents: 500, reference: "Bon 2026-77" },
      { method: "CUSTOMER_CREDIT", amountCents: 1500 },
      { method: "CASH", amountCents: 2000, reference: "7412003559" },
    ],
  });
  sales = { plain, credit, partly: await sell(shop, rice), fully: await sell(shop, rice) };
  // Month 2 is March, so the sales fall on midnight UTC of 1, 2, 3 and 4 March in the order of the
  // keys. Newest first is therefore fully, partly, credit, plain.
  for (const [day, { id }] of Object.values(sales).entries()) {
    db().update("Sale", { id }, { createdAt: new Date(Date.UTC(2025, 2, day + 1)) });
  }
  // A cancelled return of everything must count for nothing: the plain sale stays paid and belongs
  // to those without returns.
  addReturn(plain, 3, "CANCELLED", "PAID");
  addReturn(sales.partly, 1, "COMPLETED", "PARTIALLY_REFUNDED");
  addReturn(sales.fully, 3, "COMPLETED", "REFUNDED");
});
afterAll(() => shop.close());

/**
 * Writes the rows of a return directly, without the request that would make one. The stock does
 * not move, and the status of the sale has to be given by hand.
 */
function addReturn(
  sale: SaleDetail,
  quantity: number,
  status: Row<"SaleReturn">["status"],
  saleStatus: SaleDetail["status"],
) {
  const refundAmountCents = quantity * 1000;
  const { id: returnId } = db().insert("SaleReturn", {
    reference: `RT-${sale.reference}`,
    idempotencyKey: sale.id,
    saleId: sale.id,
    userId: sale.cashierId,
    type: "PARTIAL",
    reason: "Abîmé",
    refundMethod: "CASH",
    refundAmountCents,
    status,
  });
  // The quantity still returnable is worked out from this row, the amount from the return above.
  db().insert("ReturnItem", {
    returnId,
    saleItemId: sale.items[0]?.id ?? "",
    productId: "rice",
    quantity,
    refundAmountCents,
  });
  db().update("Sale", { id: sale.id }, { status: saleStatus });
}

const get = (id: string) => shop.request("sales:get", { token: shop.token, id });
const list = (filter: SaleListFilter) => shop.request("sales:list", { token: shop.token, ...filter });
/**
 * The spaces around the default reason are deliberate: the stock movement is expected to hold it
 * trimmed.
 */
const cancel = (saleId: string, reason = " Erreur de saisie ") =>
  shop.request("sales:cancel", { token: shop.token, saleId, reason });

// Filters are functions because this table is built before `beforeAll` fills `sales`. Both ends of
// a period are included: up to midnight of 3 March still finds the partly returned sale of that
// instant. The texts at the end each run twice, without a period and with one that covers all four
// sales, and must find the same.
test.each<[() => SaleListFilter, string[]]>([
  [() => ({ status: "ALL", paymentMethod: "ALL", query: " " }), ["fully", "partly", "credit", "plain"]],
  [() => ({ from: "2025-03-02T00:00:00Z", to: "2025-03-03T00:00:00.000Z" }), ["partly", "credit"]],
  [() => ({ cashSessionId: sales.credit.cashSessionId ?? "", status: "UNPAID" }), ["credit"]],
  [() => ({ status: "PAID" }), ["plain"]],
  [() => ({ cashierId: sales.plain.cashierId }), ["plain"]],
  [() => ({ paymentMethod: "CUSTOMER_CREDIT" }), ["credit"]],
  [() => ({ creditOnly: true }), ["credit"]],
  [() => ({ returnFilter: "WITH_RETURNS" }), ["fully", "partly"]],
  [() => ({ returnFilter: "WITHOUT_RETURNS" }), ["credit", "plain"]],
  [() => ({ returnFilter: "TOTAL", status: "PAID" }), ["fully"]],
  [() => ({ query: sales.partly.reference.slice(3) }), ["partly"]],
  [() => ({ query: sales.plain.cashierName }), ["plain"]],
  [() => ({ query: sales.partly.reference.slice(3), from: "2025-03-01T00:00:00Z" }), ["partly"]],
  [() => ({ query: `awa ${sales.credit.reference.slice(-6)}` }), ["credit"]],
  [() => ({ query: `awa ${sales.partly.reference.slice(-6)}` }), []],
  [() => ({ query: "awa", paymentMethod: "MOBILE_MONEY" }), []],
  // Not the sales of a customer whom somebody of this name has served.
  [() => ({ query: `awa ${sales.credit.cashierName}` }), []],
  // A period and all time are searched in different ways.
  ...[
    "cust-été",
    "%",
    "001234",
    "00 1",
    "bel air",
    "bon 7",
    "2026-77",
    "74 12 00 35 59",
    "bon awa",
    "air awa",
    "awa 234",
  ].flatMap((query): [() => SaleListFilter, string[]][] => [
    [() => ({ query }), ["credit"]],
    [() => ({ query, from: "2025-03-01T00:00:00Z" }), ["credit"]],
  ]),
])("filter %# of the history finds its sales, newest first", async (filter, names) => {
  // Ids are turned back into the names of the sales, so a failure is readable. The total can equal
  // the length because no filter here fills a page.
  const { items, total } = await list(filter());
  const nameOf = (id: string) => Object.entries(sales).find(([, sale]) => sale.id === id)?.[0];
  expect([items.map(({ id }) => nameOf(id)), total]).toEqual([names, names.length]);
});

test("the history comes in pages, each with the full count", async () => {
  // A `limit` that is too large is cut to 100, while a `pageSize` of 101 is refused further down.
  expect(await list({ limit: 500 })).toMatchObject({ page: 1, pageSize: 100 });
  // The second page of two holds the two oldest sales, credit and then plain.
  expect(await list({ page: 2, pageSize: 2 })).toMatchObject({
    items: [{ paymentMethods: ["CASH", "CUSTOMER_CREDIT"], changeAmountCents: 1000, customerName: "Bel Air" }, {}],
    total: 4,
  });
  expect(await list({ page: 2, pageSize: 3 })).toMatchObject({ items: [{}], total: 4 });
  // A page past the end is empty but keeps the true total and the page asked for.
  expect(await list({ page: 9 })).toEqual({ items: [], total: 4, page: 9, pageSize: 30 });
  await expect(list({ pageSize: 101 })).rejects.toThrow("VALIDATION_ERROR");
  await expect(shop.request("sales:list", { token: shop.signInWith(["sales.create"]) })).rejects.toThrow("FORBIDDEN");
});

// The number is the quantity whose return stands. For the partly returned sale that is 1, so 1000
// of 3000 cents are returned and 2000 remain returnable.
test.each([
  ["plain", "NONE", 0],
  ["partly", "PARTIAL", 1],
  ["fully", "TOTAL", 3],
] as const)("the %s sale counts only the returns that stand", async (name, returnStatus, quantity) => {
  expect(await get(sales[name].id)).toMatchObject({
    returnStatus,
    returnedAmountCents: quantity * 1000,
    returnableAmountCents: 3000 - quantity * 1000,
    items: [{ quantityAlreadyReturned: quantity, quantityReturnable: 3 - quantity }],
  });
});

test("an older sale gets its tax mode and its promotions from what it stored", async () => {
  const { id } = sales.plain;
  // A number is in hundredths and 1500 becomes "15.00", while the text "0.50" below is kept as it
  // is.
  const onLine = { promotionName: "Semaine", discountAmountCents: 300, discountValue: 1500 };
  const onCart = { promotionName: "Coupon", discountAmountCents: 50, discountValue: "0.50", codeMasked: "**AB" };
  // The entry with a `lineKey` repeats what the line itself stores and must not appear twice;
  // "noise" is no object and is dropped.
  const ofSale = JSON.stringify([{ ...onLine, lineKey: "rice:default:0" }, onCart, "noise"]);
  // With no stored mode, the 120 cents of tax are what make the answer ADDED.
  db().update("Sale", { id }, { taxModeSnapshot: null, taxTotalCents: 120, promotionSnapshot: ofSale });
  db().update(
    "SaleItem",
    { saleId: id },
    { promotionSnapshot: JSON.stringify([onLine, { ...onLine, discountAmountCents: 0 }]) },
  );

  // The array must match in length too, so the entry with a discount of 0 has to be gone.
  expect(await get(id)).toMatchObject({
    taxMode: "ADDED",
    promotionSnapshots: [
      { applicationLevel: "LINE", scope: "PRODUCT", discountType: "FIXED_AMOUNT", discountValue: "15.00" },
      { applicationLevel: "CART", scope: "CART", discountValue: "0.50", promotionCodeLabel: "Code **AB" },
    ],
  });
});

test("a cancellation puts the goods back once and leaves the payments", async () => {
  const stock = () => db().get("Product", { id: "rice" }).stockQuantity;
  const before = stock();
  // The service has no stock to give back, so only the rice may lead to a movement.
  const sale = await sell(shop, [...rice, { productId: "cut", quantity: 1 }]);
  // Builds the text behind the movement id independently, from the store, the sale and its first
  // item, the rice.
  const identity = JSON.stringify([storeId(), sale.id, sale.items[0]?.id]);

  await expect(cancel(sale.id, " ")).rejects.toThrow("VALIDATION_ERROR");
  expect(await cancel(sale.id)).toEqual({ ...sale, status: "CANCELLED" });
  await expect(cancel(sale.id)).rejects.toThrow("SALE_LOCKED");
  expect(stock()).toBe(before);
  expect(db().many("StockMovement", { saleId: sale.id, type: "RETURN" })).toMatchObject([
    {
      id: `sale-cancel:${createHash("sha256").update(identity).digest("hex")}`,
      reason: `Annulation vente ${sale.reference}: Erreur de saisie`,
      sourceId: sale.items[0]?.id,
    },
  ]);
  expect(auditRowsOf(sale.id).filter(({ action }) => action === "sales.cancelled")).toMatchObject([
    { metadata: { saleReference: sale.reference } },
  ]);

  // As when another workstation cancels the sale too, and its goods arrive first.
  db().update("Sale", { id: sale.id }, { status: "PAID" });
  // The movement of the first cancellation is still there, so its id is found and the goods are
  // not added again.
  expect(await cancel(sale.id)).toMatchObject({ status: "CANCELLED" });
  expect(stock()).toBe(before);
});

test("a sale with returns or account payments is not cancelled, and another store's is not found", async () => {
  // The first is refused for its status, the second for its single payment on customer credit.
  await expect(cancel(sales.partly.id)).rejects.toThrow("SALE_LOCKED");
  await expect(cancel(sales.credit.id)).rejects.toThrow("SALE_ACCOUNT_REVERSAL_REQUIRED");

  const { id } = sales.plain;
  // Moving the sale to a new store makes it foreign to the session; reading and cancelling must
  // then answer alike.
  db().update("Sale", { id }, { storeId: db().insert("Store", { code: "OTHER", name: "Ailleurs", active: false }).id });
  for (const request of [get, cancel]) await expect(request(id)).rejects.toThrow("NOT_FOUND: Vente introuvable.");
});
