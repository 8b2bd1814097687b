/*
 * Runs the list, the detail and the receipt of returns through the requests of a test shop. The
 * setup sells and returns goods once, and the tests then read those same three returns, so their
 * amounts, order and references matter to all of them. Printers are reset before each test, which
 * lets a test count its own printed papers. The test with a second store adds a return that stays
 * in the database for the tests after it.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { auditRowsOf, withFailingAudit } from "../../../test/fixtures/audit.ts";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../../../test/fixtures/printers.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { addManager, cancelReturn, returnGoods } from "../../../test/fixtures/returns.ts";
import { insertSale } from "../../../test/fixtures/sale-rows.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { ReturnFilters } from "./return-list.ts";

let shop: TestShop;
let mixedId: string;
/**
 * Serves as the creation time of the cancelled return and as both ends of the date filter.
 */
const march = "2024-03-14T10:00:00.000Z";

// Three returns, told apart by what they refund: 1000 in March and cancelled, 2000 in two cash rows, 3000 mixed.
beforeAll(async () => {
  shop = await openTestShop();
  const manager = addManager();
  await openCashDay(shop);
  // Each sale is of 3 units at 1000, so the number of returned units shows in the refund: 1 gives
  // 1000, 2 give 2000, 3 give 3000.
  const rice = [{ productId: insertProduct({ name: "Riz", salePriceCents: 1000, stockQuantity: 9 }).id, quantity: 3 }];
  const cash = { method: "CASH" as const, amountCents: 1000 };
  const anonymous = await sell(shop, rice);
  const { returnId } = await returnGoods(shop, anonymous, [1]);
  // Cancelling gives the unit back to the sale: the list must still show this return, with its own
  // status.
  await cancelReturn(shop, returnId, manager);
  // Moved back in time, so that it sorts last and a date filter can single it out.
  getDatabaseClient().updateOne("SaleReturn", { id: returnId }, { createdAt: new Date(march) });
  // Two rows of the same method, which the list must show as one "Cash" and not as "Mixte".
  await returnGoods(shop, anonymous, [2], { refunds: [cash, cash] });
  // The name differs from the company name, so the expected "Bel Air" proves that a business is
  // shown by its company. The credit limit is exactly the 2000 that the sale puts on credit.
  const customerId = insertCustomer({
    name: "Ada",
    customerType: "BUSINESS",
    companyName: "Bel Air",
    phone: "97 00 12",
    creditLimitCents: 2000,
  }).id;
  // Pays the sale and refunds it with the same split, 2000 + 1000 = 3000. Credit comes first,
  // which fixes the order expected of `refundMethods`.
  const split = [{ method: "CUSTOMER_CREDIT" as const, amountCents: 2000 }, cash];
  const sale = await sell(shop, rice, { customerId, payments: split });
  mixedId = (await returnGoods(shop, sale, [3], { refunds: split })).returnId;
});
beforeEach(() => {
  resetPrinters(shop.desktop);
  configurePeripherals("Caisse");
});
afterAll(() => shop.close());

const list = (filters: ReturnFilters) => shop.request("returns:list", { token: shop.token, ...filters });
const print = (token = shop.token) => shop.request("returns:printReceipt", { token, id: mixedId });

test("the list is paged, newest first, and names the refund methods", async () => {
  expect(await list({ pageSize: 2 })).toMatchObject({
    total: 3,
    items: [
      {
        customerName: "Bel Air",
        itemsCount: 3,
        refundMethodLabel: "Mixte",
        refundMethods: ["CUSTOMER_CREDIT", "CASH"],
      },
      { customerName: null, itemsCount: 2, refundMethodLabel: "Cash", refundMethods: ["CASH"] },
    ],
  });
  // With three returns and two to a page, the second page holds the one left over, the oldest.
  expect((await list({ pageSize: 2, page: 2 })).items).toMatchObject([{ status: "CANCELLED" }]);
});

// "7001" is found across the spaces of the phone number "97 00 12". In "air tv-" the words may
// match in different places, one in the company name and one in a reference, but both must match.
// Equal dates at both ends still find the return of that very instant.
test.each<[ReturnFilters, number[]]>([
  [{ query: "7001" }, [3000]],
  [{ query: "bel air" }, [3000]],
  [{ query: "air tv-" }, [3000]],
  [{ query: "rt-", status: "COMPLETED" }, [3000, 2000]],
  [{ query: "tv-", method: "CUSTOMER_CREDIT" }, [3000]],
  [{ dateFrom: march, dateTo: march }, [1000]],
  [{ query: "nobody" }, []],
])("the filter %j finds the refunds %j", async (filters, refunds) => {
  const { items, total } = await list(filters);
  // The refunded amount identifies a return here. The total equals the number of rows because the
  // matches fit on one page.
  expect([items.map(({ refundAmountCents }) => refundAmountCents), total]).toEqual([refunds, refunds.length]);
});

test("a return is read with its sale's lines and payments, by who may", async () => {
  const read = (id: string, token = shop.token) => shop.request("returns:getById", { token, id });
  expect(await read(mixedId)).toMatchObject({
    customer: { name: "Bel Air", phone: "97 00 12" },
    cashSessionReference: expect.stringMatching(/^Z-/),
    payments: [{ method: "CUSTOMER_CREDIT" }, { method: "CASH" }],
    refunds: [{ refundAmountCents: 2000 }, { refundAmountCents: 1000 }],
    items: [{ productName: "Riz", quantity: 3, totalAmountCents: 3000, restock: true }],
  });
  await expect(read("nothing")).rejects.toThrow("NOT_FOUND: Retour introuvable.");
  // The right to create returns does not include the right to read them.
  await expect(read(mixedId, shop.signInWith(["returns.create"]))).rejects.toThrow("FORBIDDEN");
});

test("the return of another store's sale is neither listed nor read", async () => {
  const db = getDatabaseClient();
  const { id: storeId } = db.insert("Store", { name: "Ailleurs", code: "ELSE", active: false });
  const foreign = { id: "foreign", reference: "RT-ELSE", idempotencyKey: "else", saleId: insertSale({ storeId }).id };
  // Copies the mixed return but hangs it on a sale of the other store, which is what decides where
  // a return belongs. That sale also makes `hasSalesOfAnotherStore` true, so the list below has to
  // restrict by store.
  db.insert("SaleReturn", { ...db.get("SaleReturn", { id: mixedId }), ...foreign });
  expect((await list({})).total).toBe(3);
  await expect(shop.request("returns:getById", { token: shop.token, id: "foreign" })).rejects.toThrow("NOT_FOUND");
});

test("a double press prints one receipt, and another user is told to wait", async () => {
  const other = shop.signInWith(["returns.read"]);
  const sent = { value: { ok: true, printerName: "Caisse" } };
  // All three start before any has finished. The two with the same token share one outcome, while
  // the other user's is refused as busy.
  expect(await Promise.allSettled([print(), print(), print(other)])).toMatchObject([
    sent,
    sent,
    { reason: { message: expect.stringContaining("PRINTER_RECEIPT_BUSY") } },
  ]);
  expect(printedBy(shop.desktop)).toMatchObject([{ html: expect.stringContaining("Riz") }]);
  // `slice(1)` skips the row that was there before printing. The single row left shows that the
  // double press was also logged once.
  expect(auditRowsOf(mixedId).slice(1)).toMatchObject([
    { action: "return.receipt_printed", metadata: { printerName: "Caisse", trainingMode: false } },
  ]);
});

test("paper that was sent is a success even without its audit row; a missing printer is not", async () => {
  // The request resolves with a warning code instead of failing, since the paper is already out.
  await withFailingAudit(async () => expect(await print()).toMatchObject({ warningCode: "PRINTER_AUDIT_FAILED" }));
  configurePeripherals("Disparue");
  await expect(print()).rejects.toThrow(/^PRINTER_/);
});

test("a preview prints nothing", async () => {
  expect(await shop.request("returns:previewReceipt", { token: shop.token, id: mixedId })).toEqual({ ok: true });
  expect(shop.desktop.previewWindows).toMatchObject([{ options: { html: expect.stringContaining("Riz") } }]);
  // Holds because the printers were reset before this test.
  expect(printedBy(shop.desktop)).toEqual([]);
});
