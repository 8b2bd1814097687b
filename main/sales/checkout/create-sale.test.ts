/*
 * Sells through a complete test shop with a real database and checks what each sale stores, moves
 * and logs. One shop serves the whole file: stock, customers, counters and cloud settings carry
 * over from test to test, so the order of the tests matters. Refusals are checked by comparing the
 * books before and after, or by the audit rows they leave. The last test closes the cash day that
 * the others sell in.
 */
import Sqlite from "better-sqlite3";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { Row } from "../../../schema/tables.ts";
import { storageTroubles } from "../../../shared/runtime/storage-trouble.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { hashPromotionCode } from "../../pricing/codes/code-lookup.ts";
import type { SaleInput } from "./sale-input.ts";
import { generateSaleReference } from "./sale-reference.ts";

let shop: TestShop;
/**
 * Kept as a function and called at each use, because the shop opens only in beforeAll.
 */
const db = getDatabaseClient;
const rice = { productId: "rice", quantity: 1 };
const cash = (amountCents: number) => [{ method: "CASH" as const, amountCents }];

beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
  const vat = db().insert("TaxRate", { storeId: storeId(), name: "TVA", code: "TVA", rateBps: 1800 });
  const { id: taxCategoryId } = db().insert("TaxCategory", { storeId: storeId(), name: "Normal", code: "NORMAL" });
  db().insert("TaxCategoryRate", { taxCategoryId, taxRateId: vat.id });
  const accounts = { "m-pesa": { merchantPhone: "+258840000000" } };
  // With ADDED, tax comes on top of the catalog price instead of being contained in it.
  db().update("CompanySettings", {}, { taxMode: "ADDED", mobileMoneyConfig: JSON.stringify({ accounts }) });
  insertProduct({ id: "rice", name: "Riz", salePriceCents: 1000, stockQuantity: 100, taxable: false });
  insertProduct({ id: "oil", name: "Huile", salePriceCents: 1000, stockQuantity: 100, taxable: false });
  // A service with a purchase price, to show below that its cost is still recorded as zero.
  insertProduct({
    id: "cut",
    name: "Coupe",
    kind: "SERVICE",
    salePriceCents: 500,
    purchasePriceCents: 9,
    taxable: false,
  });
  // Only the shirt is taxed, at 18%. Its second variant is inactive, for the refusal further down.
  insertProduct(
    { id: "shirt", name: "Chemise", sku: "SHIRT", purchasePriceCents: 1250, taxable: true, taxCategoryId },
    [
      { id: "medium", name: "M", barcode: "M-1", priceCents: 2000, stockQuantity: 10 },
      { id: "old", active: false },
    ],
  );
  insertCustomer({ id: "awa", name: "Awa", creditLimitCents: 2000, loyaltyPoints: 10 });
  insertCustomer({ id: "gone", active: false, creditLimitCents: 2000 });
});
afterAll(() => shop.close());

/** The audit rows that `work` writes, in their order. */
async function audited<T>(work: () => Promise<T>) {
  // Ids of audit rows increase, so the rows above this one were written by the work.
  const last = db().get("AuditLog", {}, { orderBy: { id: "desc" } });
  const result = await work();
  const rows = db().many("AuditLog", { id: is({ gt: last.id }) }, { orderBy: { id: "asc" } });
  // An action that was not logged gives null, so a comparison with its metadata fails instead of
  // passing by accident.
  const metadataOf = (action: string) => JSON.parse(rows.find((row) => row.action === action)?.metadata ?? "null");
  return { result, actions: rows.map(({ action }) => action), metadataOf };
}

/**
 * A copy of what a sale can change. Two equal copies show that a refused or repeated sale left no
 * stock movement, counter step or audit row behind.
 */
const books = () => ({
  sales: db().many("Sale"),
  counters: db().many("SaleReferenceSequence"),
  products: db().many("Product"),
  customers: db().many("Customer"),
  movements: db().count("StockMovement"),
  auditRows: db().count("AuditLog"),
});

test("a sale is priced from the catalog and moves stock, accounts and the audit log together", async () => {
  // The lines are worth 6000, 1800 and 500, in sum 8300. The empty variantId must be stored as
  // null, and the service's price equals the catalog's, so it counts as no override.
  const items = [
    { productId: "shirt", variantId: "medium", quantity: 3 },
    { ...rice, variantId: "", quantity: 2, unitPriceCents: 900, discountCents: 300 },
    { productId: "cut", quantity: 1, unitPriceCents: 500 },
  ];
  // The amount and change of the cash payment are deliberately wrong. The other three cover 3800
  // of 8172, so cash must be stored as 4372, and 5000 received gives 628 back.
  const payments: SaleInput["payments"] = [
    { method: "CUSTOMER_CREDIT", amountCents: 1500 },
    { method: "LOYALTY_POINTS", amountCents: 300 },
    { method: "MOBILE_MONEY", amountCents: 2000, mobileMoneyProviderId: "m-pesa", customerPhone: "84 123 4567" },
    { method: "CASH", amountCents: 1, receivedAmountCents: 5000, changeAmountCents: 1 },
  ];
  const {
    result: sale,
    actions,
    metadataOf,
  } = await audited(() => sell(shop, items, { customerId: "awa", globalDiscountCents: 800, payments }));

  // After the line discount of 300 the lines are worth 6000, 1500 and 500. The global 800 is a
  // tenth of that and is spread as 600, 150 and 50. Tax is 18% of the shirt's remaining 5400, or
  // 972, and 7200 + 972 makes 8172.
  expect(sale).toMatchObject({
    status: "PAID",
    customerName: "Awa",
    subtotalCents: 8300,
    discountTotalCents: 1100,
    taxTotalCents: 972,
    totalBeforeTaxCents: 7200,
    totalCents: 8172,
    amountPaidCents: 8172,
    changeAmountCents: 628,
    taxMode: "ADDED",
    taxLines: [{ taxCode: "TVA", rateBps: 1800, baseAmountCents: 5400, taxAmountCents: 972 }],
    items: [
      {
        productNameSnapshot: "Chemise - M",
        skuSnapshot: "SHIRT",
        barcodeSnapshot: "M-1",
        discountCents: 600,
        totalCents: 6372,
      },
      { variantId: null, unitPriceCents: 900, discountCents: 450, totalCents: 1350 },
      { discountCents: 50, totalCents: 450 },
    ],
    payments: [{}, {}, { reference: "M-Pesa", customerPhone: "841234567" }, { amountCents: 4372 }],
  });
  // Cost is taken per line: three shirts at 1250 make 3750. Rice has no purchase price, which is
  // recorded as missing and not as zero.
  expect(
    db().many("SaleItem", { saleId: sale.id }, { with: { taxLines: true }, orderBy: { id: "asc" } }),
  ).toMatchObject([
    {
      costTotalSnapshotCents: 3750,
      costSnapshotSource: "PRODUCT_PURCHASE_PRICE",
      taxLines: [{ taxableAmountCents: 5400, taxAmountCents: 972, taxModeSnapshot: "ADDED" }],
    },
    { unitCostSnapshotCents: null, costSnapshotSource: "MISSING_COST", taxLines: [] },
    { unitCostSnapshotCents: 0, costSnapshotSource: "ZERO_COST" },
  ]);
  expect(db().count("Payment", { saleId: sale.id, customerId: "awa" })).toBe(4);
  expect(db().get("ProductVariant", { id: "medium" }).stockQuantity).toBe(7);
  expect(db().get("Customer", { id: "awa" })).toMatchObject({ balanceDueCents: 1500, loyaltyPoints: 7 });
  // Stock decreases twice for three lines, because a service has none. Customer actions are left
  // out of the comparison.
  expect(actions.filter((action) => !action.startsWith("customers."))).toEqual([
    "stock.decreased_for_sale",
    "stock.decreased_for_sale",
    "sales.created",
    "sales.finalized",
    "sales.price_override_applied",
    "sales.line_discount_applied",
    "payments.credit.recorded",
    "payments.loyalty.recorded",
    "payments.mobile_money.recorded",
    "payments.cash.recorded",
    "payments.mixed.recorded",
  ]);
  expect(metadataOf("sales.price_override_applied")).toMatchObject({
    lineKey: "rice:default:1",
    officialUnitPriceCents: 1000,
  });
});

test("a key that comes again replays its sale, unless the content differs", async () => {
  const sale = { clientRequestId: "once", items: [rice], payments: cash(1000) };
  // Sends the raw request, so that it can carry a field the sale input doesn't know.
  const send = (sent: unknown) => shop.requestUnchecked("sales:create", { token: shop.token, sale: sent });
  // Both requests are under way at once, and still only one sale may come out of them.
  const [first, overlapping] = await Promise.all([send(sale), send(sale)]);
  const before = books();

  expect(overlapping).toEqual(first);
  // Order of fields, unknown fields and spaces around the key don't count as different content.
  expect(await send({ unknown: 1, payments: sale.payments, items: sale.items, clientRequestId: " once " })).toEqual(
    first,
  );
  // Another amount does count, and so does a customerId of null where the first request had none.
  for (const other of [{ payments: cash(2000) }, { customerId: null }]) {
    await expect(send({ ...sale, ...other })).rejects.toThrow("IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD");
  }
  expect(books()).toEqual(before);

  const elsewhere = db().insert("Store", { code: "OTHER", name: "Ailleurs", active: false });
  // A key replays only a sale of its own store. Once the sale belongs to another store, the same
  // request is refused.
  db().update("Sale", { id: first.id }, { storeId: elsewhere.id });
  await expect(send(sale)).rejects.toThrow("IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD");
});

const onCredit = [{ method: "CUSTOMER_CREDIT" as const, amountCents: 1000 }];
// Each row gives the expected refusal, the items and the fields that replace the defaults. In the
// last row two lines of 60 ask for 120 of 100 in stock: the first leaves 40, which the message for
// the second names.
test.each<[string, SaleInput["items"], Partial<SaleInput>?]>([
  ["VALIDATION_ERROR", []],
  ["NOT_FOUND: Produit introuvable.", [{ productId: "nothing", quantity: 1 }]],
  ["SERVICE_PRICE_FIXED", [{ productId: "cut", quantity: 1, unitPriceCents: 400 }]],
  ["VARIANT_NOT_FOUND", [{ productId: "shirt", variantId: "old", quantity: 1 }]],
  ["VARIANT_REQUIRED: Le produit Chemise nécessite une variante.", [{ productId: "shirt", quantity: 1 }]],
  ["NOT_FOUND: Client introuvable.", [rice], { customerId: "nobody" }],
  ["PROMOTION_CODE_INVALID: Code promo introuvable.", [rice], { promotionCode: "NOPE" }],
  ["PAYMENT_NOT_COVERED", [rice], { payments: cash(999) }],
  ["CUSTOMER_INACTIVE", [rice], { customerId: "gone", payments: onCredit }],
  [
    "STOCK_INSUFFICIENT: Stock insuffisant pour Huile. Stock disponible : 40",
    [60, 60].map((quantity) => ({ productId: "oil", quantity })),
  ],
])("a sale refused with %s changes nothing", async (refusal, items, sale) => {
  const before = books();
  // Cash is ample by default, so a row fails for its own reason and not for lack of payment.
  await expect(sell(shop, items, { payments: cash(1_000_000), ...sale })).rejects.toThrow(refusal);
  expect(books()).toEqual(before);
});

test("prices, discounts and credit need their permissions, and a refused line stays in the audit log", async () => {
  // This cashier may sell but has no permission for prices, discounts or credit.
  const cashier = { ...shop, token: shop.signInWith(["sales.create"]) };
  const refuse = (refusal: string, items: SaleInput["items"], sale: Partial<SaleInput> = {}) =>
    audited(() => expect(sell(cashier, items, { payments: cash(9000), ...sale })).rejects.toThrow(refusal));

  // The second line changes the price and the third asks for a discount. Only the price is logged,
  // under a key that counts lines from zero, because the sale stops there.
  const price = await refuse("PRICE_OVERRIDE_FORBIDDEN", [
    rice,
    { ...rice, unitPriceCents: 1 },
    { ...rice, discountCents: 1 },
  ]);
  expect(price.actions).toEqual(["sales.price_override_denied"]);
  expect(price.metadataOf("sales.price_override_denied")).toMatchObject({
    lineKey: "rice:default:1",
    requestedUnitPriceCents: 1,
  });
  const discount = await refuse("LINE_DISCOUNT_FORBIDDEN", [{ ...rice, discountCents: 5000 }]);
  // The line is worth 1000, so the requested 5000 is logged as 1000.
  expect(discount.metadataOf("sales.line_discount_denied")).toMatchObject({ requestedDiscountCents: 1000 });
  await refuse("PAYMENT_CREDIT_FORBIDDEN", [rice], { customerId: "awa", payments: onCredit });

  const discounted = { clientRequestId: "discounted", globalDiscountCents: 1, payments: cash(9000) };
  await sell(shop, [rice], discounted);
  // The same key and content have already been sold by a permitted user. The cashier is refused
  // all the same, so permissions are checked before a sale is replayed.
  await refuse("GLOBAL_DISCOUNT_FORBIDDEN", [rice], discounted);

  // Naming the catalog price or a discount of zero needs no permission, and two cash payments
  // don't make a mixed payment.
  const plain = await audited(() =>
    sell(cashier, [{ ...rice, unitPriceCents: 1000, discountCents: 0 }], { payments: [...cash(400), ...cash(600)] }),
  );
  expect(plain.actions.join()).not.toMatch(/applied|mixed/);
});

test("a code is redeemed for what it gains over the automatic promotion", async () => {
  // Percentages are stored in hundredths: 1000 is 10% and 2500 is 25%.
  const promote = (name: string, discountValue: number, triggerType: Row<"Promotion">["triggerType"]) => {
    const rule = { type: "PERCENTAGE", scope: "PRODUCT", discountType: "PERCENTAGE", status: "ACTIVE" } as const;
    return db().insert("Promotion", { ...rule, storeId: storeId(), name, discountValue, triggerType, productId: "oil" })
      .id;
  };
  promote("Semaine", 1000, "AUTOMATIC");
  const promotionId = promote("Coupon", 2500, "CODE");
  const expiresAt = new Date("2999-01-01");
  const batch = db().insert("PromotionCodeBatch", {
    promotionId,
    name: "Lot",
    status: "ACTIVE",
    expiresAt,
  });
  const codeHash = hashPromotionCode("ABCD-EFGH");
  const code = db().insert("PromotionCode", {
    promotionId,
    batchId: batch.id,
    codeHash,
    codeMasked: "****EFGH",
    expiresAt,
  });
  // The code is typed in lower case with a space, yet must be found by the hash of "ABCD-EFGH".
  const withCode = (productId: string) =>
    sell(shop, [{ productId, quantity: 1 }], { promotionCode: "abcd efgh", payments: cash(1000) });

  // The promotion covers oil only. This refusal must not use up the code, since the next sale
  // redeems it.
  await expect(withCode("rice")).rejects.toThrow("PROMOTION_CODE_INVALID: Aucun produit admissible dans le panier.");
  const { result: sale, metadataOf } = await audited(() => withCode("oil"));

  // The code takes 250 off 1000 and replaces the automatic 100 instead of adding to it.
  expect(sale).toMatchObject({ totalCents: 750, promotionTotalCents: 250, discountTotalCents: 0 });
  expect(sale.items[0]?.promotionSnapshots).toMatchObject([
    { promotionCodeId: code.id, promotionCodeBatchId: batch.id, discountValue: "25.00", discountAmountCents: 250 },
  ]);
  expect(db().get("PromotionCode", { id: code.id })).toMatchObject({ status: "REDEEMED", redeemedCount: 1 });
  // The redemption counts only the gain over the automatic promotion: 250 - 100 = 150.
  expect(db().many("PromotionCodeRedemption")).toMatchObject([{ saleId: sale.id, discountAmountCents: 150 }]);
  expect(metadataOf("promotionCodes.redeemed").codeMasked).toBe("****EFGH");
  expect(metadataOf("promotions.appliedToSale").appliedPromotions).toMatchObject([{ codeMasked: "[REDACTED]" }]);
  await expect(withCode("oil")).rejects.toThrow("PROMOTION_CODE_INVALID: Code promo déjà utilisé.");
});

test("references count per local day, and per workstation once it is enrolled for this store", async () => {
  // Sells at a given local time and returns the reference without its first two parts, which
  // leaves register, day and number.
  const sellAt = async (time: string) => {
    shop.setTime(new Date(time));
    const { reference } = await sell({ ...shop, token: shop.signInWith(["sales.create"]) }, [rice]);
    shop.setTime(null);
    return reference.split("-").slice(2).join("-");
  };
  db().update("Register", {}, { code: "R1" });
  // The times carry no zone and are read as local, so one minute past midnight already belongs to
  // the new day.
  expect(await sellAt("2025-03-14T00:01")).toBe("R1-20250314-000001");
  expect(await sellAt("2025-03-14T23:59")).toBe("R1-20250314-000002");
  expect(await sellAt("2025-03-15T00:00")).toBe("R1-20250315-000001");

  const enrolment = { organizationId: "org", storeId: "cloud-store", deviceId: "device" };
  db().upsert("CloudConnectionSettings", ["id"], { id: "local", ...enrolment }, enrolment);
  // Enrolment adds a device part to the register code. That makes a new series, which starts at 1
  // although R1 has already sold that day.
  expect(await sellAt("2025-03-15T09:00")).toMatch(/^R1D[0-9A-F]{12}-20250315-000001$/);
  db().update("Store", { id: storeId() }, { cloudExternalId: "another-store" });
  // The enrolment is for another store now, so the plain R1 series goes on after its 000001 of
  // that morning.
  expect(generateSaleReference(storeId(), "R1", new Date("2025-03-15T09:00"))).toMatch(/-R1-20250315-000002$/);
  db().update("Store", { id: storeId() }, { cloudExternalId: null });
  db().update("CloudConnectionSettings", {}, { deviceId: null });

  // A counter that has fallen behind the stored sales catches up with them.
  db().update("SaleReferenceSequence", { businessDate: "20250314" }, { lastSequence: 0 });
  // The counter says 0, but 000001 and 000002 are stored for that day, so the next number is 3.
  // After that it counts on as usual.
  expect(await sellAt("2025-03-14T12:00")).toBe("R1-20250314-000003");
  expect(await sellAt("2025-03-14T12:01")).toBe("R1-20250314-000004");
});

test("a sale whose reference is taken at every attempt is refused", async () => {
  const { id } = await sell(shop, [rice]);
  // Just before each insert, an existing sale takes the new reference, so every attempt meets a
  // duplicate. The trigger is dropped whatever the outcome, or later sales would fail too.
  db().connection.exec(`CREATE TEMP TRIGGER takeReference BEFORE INSERT ON Sale
    BEGIN UPDATE Sale SET reference = NEW.reference WHERE id = '${id}'; END`);
  const refused = sell(shop, [rice]).finally(() => db().connection.exec("DROP TRIGGER takeReference"));
  await expect(refused).rejects.toThrow("SALE_REFERENCE_FAILED");
});

test("a sale queues its cloud event only when sales are sent", async () => {
  // The earlier sales ran with sending switched off and must have queued nothing.
  expect(db().count("SyncOutbox")).toBe(0);
  const sending = { enabled: true, modulesJson: '{"sendSalesPayments":true}' };
  db().upsert("CloudConnectionSettings", ["id"], { id: "local", ...sending }, sending);
  const sale = await sell(shop, [rice], { clientRequestId: "sent" });

  const event = db().get("SyncOutbox", { eventType: "SALE_CREATED", aggregateId: sale.id });
  // The key of the request becomes the operation id and, together with the store, the idempotency
  // key of the event.
  expect(event).toMatchObject({ operationId: "sent", idempotencyKey: `sale:${storeId()}:clientRequest:sent` });
  expect(JSON.parse(event.payloadJson)).toMatchObject({
    totals: { totalCents: 1000 },
    items: [rice],
    payments: cash(1000),
  });
});

test("a sale waits out a busy database, but not a change of cash day", async () => {
  const begin = db().transaction.bind(db());
  // Interferes just before the next transaction starts, after the sale has done its earlier
  // reading. It works for one transaction; repeated calls queue up.
  const meanwhile = (interfere: () => void) =>
    vi.spyOn(db(), "transaction").mockImplementationOnce((work) => {
      interfere();
      return begin(work);
    });
  const sellRice = () => sell(shop, [rice], { payments: cash(1000) });

  const meetBusyDatabase = () =>
    meanwhile(() => {
      throw new Sqlite.SqliteError("database is locked", "SQLITE_BUSY");
    });
  // Three busy attempts use up the retries, and the refusal tells the user that the storage is
  // locked. With a single one, below, the second attempt sells.
  for (let attempt = 0; attempt < 3; attempt++) meetBusyDatabase();
  await expect(sellRice()).rejects.toThrow(`SALE_REFERENCE_FAILED: ${storageTroubles.locked}`);
  meetBusyDatabase();
  const { cashSessionId } = await sellRice();
  // Copies the open day without its id, so that the new row gets its own.
  const { id: _, ...day } = db().get("CashSession", { id: cashSessionId ?? "" });
  // Swaps the open cash day for another before the sale is stored. The sale must be refused, not
  // booked in a day it didn't start in.
  meanwhile(() => {
    db().update("CashSession", {}, { status: "CLOSED" });
    db().insert("CashSession", { ...day, reference: "Z-NEXT" });
  });
  await expect(sellRice()).rejects.toThrow("CASH_SESSION_CHANGED");
});

test("nothing is sold without an open cash day", async () => {
  // Leaves the shop without an open day, so a test that sells has to come before this one.
  await closeCashDay(shop);
  await expect(sell(shop, [rice])).rejects.toThrow("NOT_FOUND: Ouvrez la caisse avant de vendre.");
});
