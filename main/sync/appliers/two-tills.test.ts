// What one till builds, another applies to the same rows, and neither has anything to send afterwards.
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Columns } from "../../../schema/columns.ts";
import { type TableName, tables } from "../../../schema/tables.ts";
import { fillShop } from "../../../scripts/fill-shop.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { asAnotherVersionSends, kindsWithInvalidNotes } from "../../../test/fixtures/other-version.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import * as here from "../../../test/fixtures/sync-events.ts";
import { type OtherTill, openOtherTill } from "../../../test/other-till.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { type DatabaseClient, getDatabaseClient } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import type { Threaded } from "../../runtime/worker.ts";
import { hasChangesToSend } from "../outgoing/materialize.ts";

let shop: TestShop;
let other: OtherTill;
/**
 * The same helpers as here, but run in the other till's thread against its own database, which is
 * why their calls are awaited.
 */
let there: Threaded<typeof here>;
let db: DatabaseClient;

beforeAll(async () => {
  [shop, other] = await Promise.all([openTestShop(), openOtherTill()]);
  there = other.module(new URL("../../../test/fixtures/sync-events.ts", import.meta.url));
  await fillShop({ products: 120, customers: 20, movements: 60, sales: 120, days: 10 });
  db = getDatabaseClient();
  // Closing one day and opening the next gives the tests a fresh open session to sell in, beside
  // the closed one.
  await closeCashDay(shop);
  await openCashDay(shop, 100_000);
  await addWhatTheFillerLacks();
  // Comes after all the rows exist, as it looks for columns that are empty throughout, and before
  // the first sending, so that the filled values travel.
  fillEmptyColumns();
  here.joinStore("first");
  await there.joinStore("second");
  // Sales and payments need their user to be known on the receiving till, so each till is given
  // the users of the other before any event is exchanged.
  await there.copyUsers(db.many("User"));
  here.copyUsers(other.database.many("User"));
  // The second till's first-run data never reaches the first one.
  await there.sendChanges();
}, 120_000);
afterAll(() => Promise.all([shop.close(), other.close()]));

/**
 * Adds a row to tables that would otherwise stay empty, because the first test demands at least
 * one row in every shared table.
 */
async function addWhatTheFillerLacks(): Promise<void> {
  const { token } = shop;
  const { id: productId } = insertProduct({ name: "Sac de riz", salePriceCents: 9_000_000, stockQuantity: 9 });
  const { id: customerId } = insertCustomer();
  db.insert("StoreDevice", { storeId: storeId(), name: "Caisse 2", code: "C2", lastSeenAt: new Date() });
  db.insert("CustomerLoyaltyMovement", { customerId, amountCents: 300, pointsDelta: 3, type: "RETURN_RESTORED" });
  // The filler gives out points without entries, and only entries travel.
  db.run(sql`UPDATE Customer SET loyaltyPoints = (
    SELECT coalesce(sum(pointsDelta), 0) FROM CustomerLoyaltyMovement WHERE customerId = Customer.id)`);
  // The sale is read back from the database for its userId, which the redemption below needs as
  // its cashier.
  const { id: saleId, userId } = db.get("Sale", { id: (await sell(shop, [{ productId, quantity: 1 }])).id });
  const { id: promotionCodeId, promotionId, batchId } = db.get("PromotionCode", {});
  const use = { promotionCodeId, promotionId, batchId, saleId, customerId, cashierUserId: userId };
  db.insert("PromotionCodeRedemption", { ...use, discountAmountCents: 100 });
  const items = [{ productId, quantityOrdered: 4, unitCostCents: 700 }];
  await shop.request("purchases:create", { token, purchase: { supplierId: db.get("Supplier", {}).id, items } });
}

/** A column that is empty in every row could be lost on the way unseen. */
function fillEmptyColumns(): void {
  // One value for each kind of column. They only have to differ from null, so that a column
  // dropped on the way shows up in the comparison.
  const values = { text: "x", int: 7, time: Date.now(), boolean: 1, bigint: 1 };
  for (const table of sharedTables as TableName[]) {
    const rows = db.byName.many(table, {});
    for (const [name, { traits }] of Object.entries(tables[table].columns as Columns)) {
      // A deletedAt would turn the rows into deleted ones, and an invented id would refer to no
      // record. A column with a value in at least one row is already covered.
      if (name === "deletedAt" || name.endsWith("Id") || rows.some((row) => row[name] !== null)) continue;
      // The name in the database can differ from the one in the code, so the column's own name is
      // used where it has one.
      db.connection.prepare(`UPDATE "${table}" SET "${traits.column ?? name}" = ?`).run(values[traits.kind]);
    }
  }
}

/**
 * The tables that both tills must hold alike. The text is split at any white space, so the line
 * breaks and indents do not matter.
 */
const sharedTables = `Register StoreDevice Supplier Customer Category Product ProductVariant TaxCategory TaxRate
  TaxCategoryRate Promotion PromotionTarget PromotionCodeBatch PromotionCode CashSession CashOperation CashDrawerEvent
  Sale SaleItem SaleItemTaxLine Payment SaleTaxLine SalePromotionSnapshot PromotionCodeRedemption SaleReturn ReturnItem
  RefundPayment ReturnTaxLine PurchaseOrder PurchaseItem StockMovement CustomerCreditMovement
  CustomerLoyaltyMovement`.split(/\s+/);

/**
 * Left out of the comparison in every table, as these may rightly differ between two tills that
 * agree.
 */
const localColumns = ["storeId", "syncStatus", "updatedAt", "imagePath", "codeEncrypted", "registerId"];
/**
 * Further exceptions for single tables. A register keeps its own id on each till, and an alias
 * connects the two.
 */
const localColumnsOf: Record<string, string[]> = {
  Register: ["id", "createdAt"],
  Promotion: ["createdByUserId", "updatedByUserId"],
  PromotionCodeBatch: ["createdByUserId", "updatedByUserId"],
};

/**
 * Sorted by id, so that equal contents compare equal whatever the order of arrival.
 */
function sharedRows(database: DatabaseClient, table: string) {
  const local = [...localColumns, ...(localColumnsOf[table] ?? [])];
  return database.byName
    .many(table, {}, { orderBy: { id: "asc" } })
    .map((row) => Object.fromEntries(Object.entries(row).filter(([column]) => !local.includes(column))));
}

/**
 * Agreement alone is not enough: a till that sent back what it had just received would keep the
 * two busy. The full passes therefore have to return nothing on either side, even where no change
 * is marked.
 */
async function expectAgreementAndRest(): Promise<void> {
  for (const table of sharedTables) expect(sharedRows(other.database, table), table).toEqual(sharedRows(db, table));
  expect(hasChangesToSend()).toBe(false);
  expect(await here.sendChanges({ isFullPass: true })).toEqual([]);
  expect(await there.sendChanges({ isFullPass: true })).toEqual([]);
}

const typesOf = (events: readonly here.JournalEvent[]) => events.map(({ changeType }) => changeType);
/**
 * Reads the product afresh at each call, so a stock taken before an event is not mixed up with the
 * one after it.
 */
const goods = () => db.get("Product", { name: "Sac de riz" });

test("a whole shop arrives row for row, with its stocks and balances", async () => {
  const events = await here.sendChanges();
  await there.receive(events);

  // Two empty tables would agree without proving anything.
  for (const table of sharedTables) expect(db.byName.count(table), table).toBeGreaterThan(0);
  // The settings are not among the shared tables, so a few of their fields are compared by hand.
  expect(other.database.get("CompanySettings", {})).toMatchObject({
    companyName: "Alimentation Bel Air",
    currency: "XOF",
    defaultTaxCategoryId: db.get("CompanySettings", {}).defaultTaxCategoryId,
  });
  const entry = db.get("AuditLog", { entityType: "Sale", userId: is({ not: null }) });
  expect(other.database.get("AuditLog", { id: entry.id })).toEqual({ ...entry, storeId: expect.any(String) });
  // The encrypted form of a code stays on the till that made it. The comparison leaves that column
  // out, so its absence is checked here.
  expect(other.database.count("PromotionCode", { codeEncrypted: is({ not: null }) })).toBe(0);
  await expectAgreementAndRest();

  // The same contents under new remote ids, so that they are not simply recognised as events
  // already received.
  const again = events.map((event) => ({ ...event, remoteId: `again-${event.remoteId}` }));
  for (const copies of [asAnotherVersionSends(events), again]) {
    // The sender gets the copies of its own events as well. Neither till may count a movement, a
    // debt or a point twice.
    for (const till of [here, there]) await till.receive(copies);
    await expectAgreementAndRest();
  }
  expect(kindsWithInvalidNotes(events)).toEqual([]);
}, 120_000);

test("the other till's sale waits for the alias of its register, and its outline grows into the whole sale", async () => {
  const { id: customerId } = insertCustomer({ creditLimitCents: 99_000_000 });
  await there.receive(await here.sendChanges());
  const items = [{ productId: goods().id, quantity: 2 }];
  // The till's own price is asked for, since a promotion may lower it and the credit payment has
  // to cover the total exactly.
  const { totalCents } = await other.request("promotions:price-cart", { token: other.token, input: { items } });
  await sell(other, items, { customerId, payments: [{ method: "CUSTOMER_CREDIT", amountCents: totalCents }] });

  const events = await there.sendChanges();
  expect(typesOf(events).filter((type) => type !== "AUDIT_LOG_APPENDED_V1")).toEqual([
    "SALE_CREATED",
    "SALE_AGGREGATE_V1",
    "STOCK_MOVEMENT_APPENDED_V1",
    "CUSTOMER_LEDGER_ENTRY_V1",
  ]);
  // The sale names a register that this till does not know yet, and a register is a required link,
  // so the events are refused until the alias is here.
  await expect(here.receive(events)).rejects.toThrow("Dépendance Register non encore synchronisée");
  await here.receive(await there.sendAliases());
  // The first event goes in alone, and a full pass then finds nothing to send: a sale that is only
  // half known must not be sent back as if it were this till's own.
  await here.receive(events.slice(0, 1));
  expect(await here.sendChanges({ isFullPass: true })).toEqual([]);
  await here.receive(events.slice(1));

  // The debt comes from the ledger entry alone. Had the outline or the whole sale charged the
  // customer too, it would exceed the total.
  expect(db.get("Customer", { id: customerId }).balanceDueCents).toBe(totalCents);
  await expectAgreementAndRest();
});

test("an edit on the other till sends its chunk alone, and keeps what only this till has", async () => {
  const code = db.get("PromotionCode", { codeEncrypted: is({ not: null }) });
  other.database.update("Product", { id: goods().id }, { salePriceCents: 123_400 });
  other.database.update("PromotionCode", { id: code.id }, { status: "DISABLED" });

  const events = await there.sendChanges();
  // The shop has more than 120 products, yet the edit of one gives a single catalog event, not the
  // whole catalog.
  expect(typesOf(events).filter((type) => type !== "PROMOTIONS_SNAPSHOT_V1")).toEqual(["CATALOG_SNAPSHOT_V1"]);
  await here.receive(events);
  // The received row carries no encrypted code, and applying it must change the status without
  // emptying that column.
  expect(db.get("PromotionCode", { id: code.id })).toMatchObject({
    status: "DISABLED",
    codeEncrypted: code.codeEncrypted,
  });
  await expectAgreementAndRest();
});

test("a reference that arrives before its record is sent on unchanged, and is filled in later", async () => {
  const supplierId = db.insert("Supplier", { storeId: storeId(), supplierCode: "F900", name: "Rizerie" }).id;
  const { id } = db.updateOne("Product", { id: goods().id }, { supplierId });
  // The supplier's event comes first and is held back, so the product reaches the other till
  // before the supplier it refers to.
  const [suppliers, ...rest] = await here.sendChanges();
  await there.receive(rest);
  expect(other.database.get("Product", { id }).supplierId).toBeNull();

  // This edit is sent by a till on which the supplier is still null. The product must come back
  // with the new description and its supplier intact, not with that null.
  other.database.update("Product", { id }, { description: "Long grain" });
  await here.receive(await there.sendChanges());
  expect(goods()).toMatchObject({ supplierId, description: "Long grain" });

  // Once the supplier arrives, the waiting link is filled in: supplierId is among the compared
  // columns, so the check below would fail on a null.
  await there.receive(suppliers ? [suppliers] : []);
  await expectAgreementAndRest();
});

test("a category that takes the name of a deleted one does so on the other till, too", async () => {
  const save = (name: string, parentId?: string, id?: string) =>
    shop.request("categories:save", { token: shop.token, category: { id, name, parentId } });
  const drinks = await save("Buvette");
  // Both stand under the same parent, so the later renaming takes over exactly the place of the
  // deleted category.
  const [syrups, juices] = [await save("Sirops", drinks.id), await save("Jus", drinks.id)];
  await there.receive(await here.sendChanges());

  await shop.request("categories:remove", { token: shop.token, categoryId: syrups.id });
  // The deletion and the renaming are sent together, and the other till has to apply both although
  // it still holds the old owner of the name.
  await save("Sirops", drinks.id, juices.id);
  await there.receive(await here.sendChanges());
  await expectAgreementAndRest();
});

test("a sale that both tills cancel brings its goods back once", async () => {
  const { id: saleId } = await sell(shop, [{ productId: goods().id, quantity: 3 }]);
  await there.receive(await here.sendChanges());
  // Taken after the sale, so one cancellation must lead to this stock plus 3, and two that both
  // counted would lead to plus 6.
  const { stockQuantity } = goods();
  for (const till of [shop, other]) await till.request("sales:cancel", { token: till.token, saleId, reason: "Erreur" });

  const [ours, theirs] = [await here.sendChanges(), await there.sendChanges()];
  // The other till's events are given twice in one go, which must add neither stock nor a second
  // note of the duplicate.
  await here.receive([...theirs, ...theirs]);
  await there.receive(ours);
  expect(goods().stockQuantity).toBe(stockQuantity + 3);
  expect(other.database.get("Product", { id: goods().id }).stockQuantity).toBe(stockQuantity + 3);
  // Only the till's own cancellation moved its stock. The received one is noted as a duplicate of
  // it, once for both deliveries.
  expect(db.count("SyncLog", { id: is({ startsWith: "stock-cancel-duplicate:" }) })).toBe(1);
});

test("a cash operation that the received session lacks is owed, and sent once", async () => {
  for (const { request, token } of [shop, other]) {
    await request("cashOperations:create", {
      token,
      operation: { type: "DEPOSIT", amountCents: 500, reason: "Monnaie" },
    });
  }
  const cashSessionId = db.get("CashSession", { status: "OPEN" }).id;
  // Already includes this till's own deposit, but not the other's.
  const before = db.count("CashOperation", { cashSessionId });
  // The result is not passed on, so the other till sends a session without this deposit, and this
  // till has to notice the difference on arrival.
  await here.sendChanges();
  await here.receive(await there.sendChanges());
  expect(hasChangesToSend()).toBe(true);

  const owed = await here.sendChanges();
  expect(typesOf(owed)).toEqual(["CASH_SESSION_AGGREGATE_V1"]);
  await there.receive(owed);
  // Everything that this till had before, plus the other till's own deposit. A deposit sent twice
  // would raise the count further.
  expect(other.database.count("CashOperation", { cashSessionId })).toBe(before + 1);
  expect(hasChangesToSend()).toBe(false);
  expect(await there.sendChanges()).toEqual([]);
});
