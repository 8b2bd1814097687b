// Received events that a well-behaved till with the same data would not send.
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import {
  dated,
  eventWith,
  type JournalEvent,
  joinStore,
  receive,
  sendChanges,
} from "../../../test/fixtures/sync-events.ts";
import { insertInboxRow } from "../../../test/fixtures/sync-rows.ts";
import { insertTaxCategory, setTaxMode } from "../../../test/fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { type DatabaseClient, getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { updateLocalSettings } from "../connection/settings.ts";
import { ensureSyncChangeState } from "../queue/change-clock.ts";
import { applyInboxPayload } from "./dispatch.ts";

let shop: TestShop;
/**
 * One database serves all the tests here, and nothing resets it in between. Rows such as "rice",
 * "shirt" and "drinks" are used again further down, so the order of the tests matters.
 */
let db: DatabaseClient;

const userId = "cashier";
const registerId = "register";

/**
 * The id doubles as the name, so a test can look a section up by either. `fields` comes last and
 * can overwrite both.
 */
const section = (id: string, fields: object = {}) => ({ entity: "CATEGORY", id, name: id, ...fields });
/**
 * It has no SKU or barcode unless a test gives one, so by default there is no code by which it
 * could be taken for a local product.
 */
const product = (id: string, fields: object = {}) => ({
  entity: "PRODUCT",
  id,
  name: id,
  salePriceCents: 100,
  ...fields,
});
/**
 * It belongs to "shirt", the one product that the setup receives with `hasVariants`, unless
 * `fields` names another.
 */
const variant = (id: string, fields: object = {}) => ({
  entity: "VARIANT",
  id,
  name: id,
  productId: "shirt",
  ...fields,
});
/**
 * The rows of one call travel in one event and so form one chunk. Tests that need several chunks
 * call it several times.
 */
const catalog = (...rows: object[]) => eventWith("CATALOG_SNAPSHOT_V1", ...rows);

const deposit = dated({
  id: "deposit",
  type: "DEPOSIT",
  amountCents: 500,
  reason: "Monnaie",
  status: "ACTIVE",
  createdByUserId: userId,
});
/**
 * It keeps the id and amount of `deposit`, so the two are versions of one operation and differ
 * only in the cancellation.
 */
const cancelled = {
  ...deposit,
  status: "CANCELLED",
  cancelledAt: "2025-02-01T10:00:00.000Z",
  cancelledByUserId: userId,
  cancellationReason: "Erreur",
};
/**
 * The refused cases reuse its trigger key under another id, or its id with other contents. Both
 * must fail against the copy that the setup received.
 */
const opening = dated({
  id: "opening",
  reason: "OTHER",
  hardwareStatus: "SENT",
  openedByUserId: userId,
  triggerKey: "key",
});
/**
 * The id is the same in each call, so each event is a further version of the same session, with
 * whatever children the test passes.
 */
const session = (children: object) =>
  eventWith("CASH_SESSION_AGGREGATE_V1", {
    id: "day",
    reference: "Z-1",
    registerId,
    openedById: userId,
    openedAt: "2025-02-01T08:00:00.000Z",
    ...children,
  });

/**
 * The amounts agree with each other and with `sale`: 2 pieces at 100 make 200, which is also its
 * subtotal and total.
 */
const line = { productId: "rice", productNameSnapshot: "Riz", quantity: 2, unitPriceCents: 100, totalCents: 200 };
/**
 * The line's id comes from the sale's id, so "sold" has the line "sold-line". `cancellationOf`
 * builds its references on the same pattern.
 */
const sale = (id: string, fields: object = {}) =>
  eventWith("SALE_AGGREGATE_V1", {
    id,
    reference: `TV-${id}`,
    clientRequestId: id,
    registerId,
    userId,
    subtotalCents: 200,
    totalCents: 200,
    status: "PAID",
    items: [dated({ id: `${id}-line`, ...line })],
    ...fields,
  });

const movement = (id: string, fields: object = {}) =>
  eventWith("STOCK_MOVEMENT_APPENDED_V1", {
    id,
    productId: "rice",
    type: "IN",
    sourceType: "MANUAL",
    quantity: 1,
    reason: "Arrivage",
    ...fields,
  });
/**
 * It undoes the whole line of a `sale`: the same 2 pieces, the line's id as source, and a reason
 * that repeats the reference and ends with the user's words. Changing a single member, such as the
 * quantity to 3, is enough to have it refused once the sale is known.
 */
const cancellationOf = (saleId: string) => ({
  type: "RETURN",
  sourceType: "RETURN",
  saleId,
  saleItemId: `${saleId}-line`,
  sourceId: `${saleId}-line`,
  quantity: 2,
  reference: `TV-${saleId}`,
  reason: `Annulation vente TV-${saleId}: Erreur`,
});

/**
 * The payload is JSON text, so it has to be parsed to change it. The members outside it, such as
 * `changeType`, stay as they were, which lets a test make the two disagree.
 */
const withPayload = (event: JournalEvent, members: object) => ({
  ...event,
  payloadJson: JSON.stringify({ ...JSON.parse(event.payloadJson), ...members }),
});

// The order counts. "flour" is entered here and sent before anything is received, so it is a local
// product with a SKU that a received row can collide with. The register and the catalog then come
// before the session, the sale and the movement that refer to them.
beforeAll(async () => {
  shop = await openTestShop();
  db = getDatabaseClient();
  db.insert("User", { id: userId, storeId: storeId(), username: userId, fullName: userId });
  insertProduct({ id: "flour", sku: "FLOUR" });
  joinStore("till");
  await sendChanges();
  await receive([
    eventWith("REGISTERS_DEVICES_SNAPSHOT_V1", { entity: "REGISTER", id: registerId, code: "C9", name: "Caisse 9" }),
    catalog(
      section("goods", { kind: "PRODUCT" }),
      section("care", { kind: "SERVICE" }),
      product("rice", { sku: "RICE", barcode: "111" }),
      product("shirt", { hasVariants: true }),
      product("haircut", { kind: "SERVICE", categoryId: "care" }),
      variant("blue", { sku: "BLUE" }),
    ),
    session({ cashOperations: [deposit], cashDrawerEvents: [opening] }),
    sale("sold"),
    movement("arrival"),
  ]);
});
afterAll(() => shop.close());

const stockOf = (id: string) => db.get("Product", { id }).stockQuantity;

// Each case is one event and a pattern for the code and message of its refusal. Some put the sound
// row "fine" before the faulty one: if rows were kept one by one until the error, the counts
// compared below would show it.
test.each<[string, JournalEvent, RegExp]>([
  ["an unknown type", { ...catalog(), changeType: "constructor" }, /SYNC_EVENT_UNSUPPORTED/],
  ["another module", withPayload(catalog(), { module: "SALE" }), /SYNC_MODULE_MISMATCH.*SALE/],
  ["another store", withPayload(catalog(), { cloudStoreId: "other" }), /STORE_SCOPE_MISMATCH.*magasin Cloud/],
  [
    "suppliers of another store",
    withPayload(eventWith("SUPPLIERS_SNAPSHOT_V1"), { cloudStoreId: "other" }),
    /STORE_SCOPE_MISMATCH.*fournisseurs/,
  ],
  ["a further member", withPayload(catalog(), { extra: 1 }), /unrecognized_keys/],
  ["more rows than a chunk holds", catalog(...Array.from({ length: 101 }, (_, n) => section(`s${n}`))), /too_big/],
  ...(["CUSTOMERS_SNAPSHOT_V1", "USERS_RBAC_SNAPSHOT_V1"] as const).map((type): [string, JournalEvent, RegExp] => [
    `too many rows in ${type}`,
    eventWith(type, ...Array(101).fill({ id: "one" })),
    /too_big/,
  ]),
  ["a row without an id", catalog(product("fine"), { entity: "PRODUCT", name: "x", salePriceCents: 1 }), /"id"/],
  ["a price as text", catalog(product("fine"), product("odd", { salePriceCents: "1" })), /salePriceCents/],
  ["an unreadable time", catalog(product("rice", { createdAt: "soon" })), /createdAt/],
  ["a section without its parent", catalog(section("child", { parentId: "lost" })), /Dépendance Category .*: lost/],
  ["a section within itself", catalog(section("loop", { parentId: "loop" })), /Hiérarchie/],
  ["a section that changes its kind", catalog(section("goods", { kind: "SERVICE" })), /section existant/],
  ["a service section with a parent", catalog(section("s", { kind: "SERVICE", parentId: "care" })), /Parent de/],
  ["a kind of null", catalog(product("rice", { kind: null })), /SYNC_PRODUCT_KIND_INVALID/],
  [
    "a service with the SKU of goods",
    catalog(product("new", { kind: "SERVICE", sku: " FLOUR " })),
    /modifié\. \(remoteProductId="new"; localProductId="flour"; receivedKind="SERVICE"; existingKind="PRODUCT"; association=SKU\)\.$/,
  ],
  ["a variant of a service", catalog(variant("long", { productId: "haircut" })), /SERVICE_VARIANTS_INVALID/],
  ["a service among goods", catalog(product("haircut", { categoryId: "goods" })), /ne correspond pas au type/],
  [
    "a link to an unknown tax rate",
    eventWith(
      "TAXES_SNAPSHOT_V1",
      { entity: "TAX_CATEGORY", id: "vat", name: "TVA", code: "TVA" },
      { entity: "TAX_CATEGORY_LINKS", id: "vat", rateLinks: [dated({ id: "link", taxRateId: "lost" })] },
    ),
    /Dépendance TaxRate non encore synchronisée: lost\.$/,
  ],
  ["another amount", session({ cashOperations: [{ ...deposit, amountCents: 1 }] }), /L’opération de caisse deposit/],
  [
    "a cancellation without its reason",
    session({ cashOperations: [{ ...cancelled, cancellationReason: "" }] }),
    /SYNC_CASH_OPERATION_INVALID/,
  ],
  ["a used trigger key", session({ cashDrawerEvents: [{ ...opening, id: "again" }] }), /DRAWER_EVENT_MISMATCH/],
  ["a changed drawer event", session({ cashDrawerEvents: [{ ...opening, note: "x" }] }), /DRAWER_EVENT_MISMATCH/],
  ["a blank trigger key", session({ cashDrawerEvents: [{ ...opening, triggerKey: " " }] }), /DRAWER_EVENT_INVALID/],
  ["a sale without a cashier", sale("new", { userId: null }), /Référence User absente/],
  [
    "a variant of another product",
    sale("new", { items: [dated({ id: "l", ...line, variantId: "blue" })] }),
    /PARENT_MISMATCH.*\(productId\)/,
  ],
  [
    "a purchase of a service",
    eventWith("PURCHASE_AGGREGATE_V1", { id: "p", reference: "P-1", items: [{ id: "i", productId: "haircut" }] }),
    /SYNC_SERVICE_PURCHASE_INVALID/,
  ],
  ["a movement of a service", movement("m", { productId: "haircut" }), /SYNC_SERVICE_STOCK_INVALID/],
  ["a cancellation of more than was sold", movement("m", { ...cancellationOf("sold"), quantity: 3 }), /ION_INVALID/],
  ["a cancellation under a used id", movement("arrival", cancellationOf("sold")), /Un mouvement différent/],
])("%s is refused and leaves nothing behind", async (_, event, refusal) => {
  // These three change when something is applied: the version of the change clock, the known pairs
  // of ids and the stored projection states. It is a function because it is read again after the
  // attempts.
  const state = () => [ensureSyncChangeState().version, db.count("CloudEntityMap"), db.count("SyncProjectionState")];
  const before = state();
  // The rejection is turned into a value. If the event were accepted, the empty object would give
  // the text "undefined undefined", which none of the patterns match, so the test would fail.
  const { code, message } = await receive([event]).then(
    () => ({}),
    (error) => error,
  );
  expect(`${code} ${message}`).toMatch(refusal);
  // The applier has to refuse by itself too, without the steps that `receive` puts around it. The
  // state is compared only after both attempts.
  expect(() => applyInboxPayload(event)).toThrow();
  expect(state()).toEqual(before);
});

describe("catalog", () => {
  // It comes first, since each statement is prepared once.
  test("what this till has entered, too, is found without looking through all events and notes", async () => {
    // The product is entered before the sending and the category after it, so the received rows
    // meet one local twin of each sort.
    const { id } = insertProduct({ barcode: "999" });
    await sendChanges();
    db.insert("Category", { storeId: storeId(), name: "spices" });
    // The spy still calls the real method. It records the text of each statement that is prepared
    // while the chunk is received.
    const prepare = vi.spyOn(db.connection, "prepare");
    await receive([catalog(section("spices"), product("pepper", { barcode: "999" }))]);
    // The EXPLAIN statements pass through the same spy, but `flatMap` fixes its length at the
    // start and so doesn't explain them in turn.
    const steps = prepare.mock.calls.flatMap(([text]) => {
      // The text is split at its placeholders, so three question marks give four parts and three
      // nulls. The values don't matter, since the plan is only described and the statement itself
      // isn't run.
      const values = Array(text.split("?").length - 1).fill(null);
      return db.connection.prepare(`EXPLAIN QUERY PLAN ${text}`).all(values) as { detail: string }[];
    });
    // The local product kept its id and took the received name, so the barcode did lead to it.
    expect(db.get("Product", { id }).name).toBe("pepper");
    // The first alternative finds a plan step that ends with the table's name, thus one that reads
    // the table without an index. The second finds an index search that narrows by `changeType`
    // last and would go through all events of a type.
    expect(steps.filter(({ detail }) => /SyncProjectionState$|changeType=\?\)/.test(detail))).toEqual([]);
  });

  test("a section finds its parent anywhere in the chunk, and a local twin by its name", async () => {
    // The local section has an id of its own, while the received one has the id "drinks". Only the
    // name connects them.
    const { id } = db.insert("Category", { storeId: storeId(), name: "drinks" });
    const lemonade = insertProduct({ categoryId: id });
    await receive([
      catalog(section("drinks"), section("juice", { parentId: "drinks" }), product("mango", { categoryId: "drinks" })),
    ]);
    expect(db.get("Category", { id: "juice" }).parentId).toBe("drinks");
    // "lemonade" was filed under the local id and is now found under the received one, so the
    // products follow when a section takes over the id of its twin.
    expect(db.many("Product", { id: is({ in: ["mango", lemonade.id] }), categoryId: "drinks" })).toHaveLength(2);
    expect(db.count("Category", { name: "drinks" })).toBe(1);
  });

  test.each([4, 2, 1])(
    "sections that two tills moved below each other reach a till that knows neither, %d in a chunk",
    async (size) => {
      // "tea" is below "herbs", "herbs" below "roots" and "roots" below "tea", which closes the
      // loop. "mint" hangs below it without being part of it.
      const parents = { tea: "herbs", herbs: "roots", roots: "tea", mint: "herbs" };
      // The size is added to each name, as in "tea 4", so that the three runs don't find each
      // other's sections.
      const loop = Object.entries(parents).map((names) => names.map((name) => `${name} ${size}`) as [string, string]);
      const sections = loop.map(([id, parentId]) => section(id, { parentId }));
      // A chunk starts at each multiple of the size. With 2, the positions 0 and 2 give one chunk
      // with "tea" and "herbs" and another with "roots" and "mint".
      const chunks = loop.flatMap((_, at) => (at % size === 0 ? [catalog(...sections.slice(at, at + size))] : []));
      // All chunks stand in the inbox before the first is applied. With one section in each, "tea"
      // arrives while its parent "herbs" is known only from a waiting row. Without such a row, a
      // missing parent is refused, as in the case of "child" above.
      for (const chunk of chunks) insertInboxRow(chunk);
      await receive(chunks);
      // Rows that still wait would count as events to come in the tests that follow.
      db.delete("SyncInbox", { status: "PENDING" });
      for (const [id, parentId] of loop) expect(db.get("Category", { id }).parentId).toBe(parentId);
    },
  );

  test("a product is recognised by its barcode and keeps its stock; a barcode can move within a chunk", async () => {
    // The received "twin" brings a stock of 99, but the 7 counted here must remain: a catalog row
    // carries no stock into an existing product.
    const { id } = insertProduct({ barcode: "222", stockQuantity: 7 });
    await receive([catalog(product("twin", { barcode: "222", stockQuantity: 99 }))]);
    // "rice" holds 111 from the setup and "twin" holds 222, so the two swap. Whichever is written
    // first asks for a code that the other still has.
    await receive([catalog(product("twin", { barcode: "111" }), product("rice", { sku: "RICE", barcode: "222" }))]);
    expect(db.get("Product", { id })).toMatchObject({ name: "twin", barcode: "111", stockQuantity: 7 });
    expect(db.get("Product", { id: "rice" })).toMatchObject({ sku: "RICE", barcode: "222" });
  });

  test("a barcode that moves to a later product arrives even if that product comes first", async () => {
    // What earlier tests left unsent goes out first, so that the full pass below can only find
    // changes made by this test.
    await sendChanges();
    const barcodes = () => ["move-1", "move-2"].map((id) => db.get("Product", { id }).barcode);
    await receive([catalog(product("move-1", { barcode: "333" }), product("move-2", { barcode: null }))]);
    await receive([catalog(product("move-2", { barcode: "333" }))]);
    // "move-1" still holds 333, so "move-2" is applied without it and the conflict is noted once
    // in the log.
    expect(barcodes()).toEqual(["333", null]);
    expect(db.count("SyncLog", { id: is({ startsWith: "item-code-contested:" }) })).toBe(1);
    // The missing barcode is a state of this till and no decision of its user. Sending it would
    // clear the barcode for the others.
    expect(await sendChanges({ isFullPass: true })).toEqual([]);
    // Only "move-1" is received here. Once it gives up 333, the product that was waiting gets it
    // without being sent again.
    await receive([catalog(product("move-1", { barcode: null }))]);
    expect(barcodes()).toEqual([null, "333"]);
  });

  test("a service has nothing of goods, and stands in a section from before kinds", async () => {
    // "old" arrives without a kind, and the service is received twice, once together with its
    // section and once alone. The purchase price and the threshold of 5 must become 0 each time.
    const fields = { kind: "SERVICE", categoryId: "old", purchasePriceCents: 5, lowStockThreshold: 5 };
    await receive([catalog(section("old"), product("repair", fields)), catalog(product("repair", fields))]);
    expect(db.get("Product", { id: "repair" })).toMatchObject({
      categoryId: "old",
      purchasePriceCents: 0,
      lowStockThreshold: 0,
    });
  });

  test("a service section is empty once it is deleted, until a version arrives in which it is not", async () => {
    const haircut = product("haircut", { categoryId: "care" });
    // The deleted version comes first, then one with no deletion date. The service names "care" in
    // both, so its empty category in between comes from the section's state and not from its own
    // row.
    for (const deletedAt of ["2025-02-01T10:00:00.000Z", null]) {
      await receive([catalog(section("care", { deletedAt }), haircut)]);
      expect(db.get("Category", { id: "care" }).deletedAt?.toISOString() ?? null).toBe(deletedAt);
      expect(db.get("Product", { id: "haircut" }).categoryId).toBe(deletedAt ? null : "care");
    }
  });

  // It runs once at the top level and once below "drinks", which an earlier test has received. The
  // parent is part of each id, so the runs don't share sections.
  test.each([null, "drinks"])("a new section can take the name of one that is renamed, below %s", async (parentId) => {
    const named = (id: string, name: string) => section(`${parentId} ${id}`, { name, parentId });
    await receive([catalog(named("old", "Thé"))]);
    // "Thé" still belongs to the old section when this chunk arrives. Matching by name alone, as
    // for a local twin, would merge the two, although the same chunk renames the old one.
    await receive([catalog(named("old", "Tisanes"), named("new", "Thé"))]);
    const names = ["old", "new"].map((id) => db.get("Category", { id: `${parentId} ${id}` }).name);
    expect(names).toEqual(["Tisanes", "Thé"]);
  });

  test("a section keeps apart from the new one that takes its name, whatever is known of the chunks before its own", async () => {
    // The number goes into `aggregateId`, which marks the events as numbered parts of one
    // snapshot.
    const inChunk = (number: number, ...sections: object[]) => ({
      ...catalog(...sections),
      aggregateId: `joined:${number}`,
    });
    // The first was never received, the version of the second that has sections is in conflict, and the last was refused.
    await receive([inChunk(1, product("mint tea")), inChunk(3, section("mint", { name: "Menthe" }))]);
    const renamed = inChunk(3, section("mint", { name: "Menthe verte" }));
    // The new name of "mint" is only waiting in chunk 3 when chunk 2 brings another section called
    // "Menthe". That waiting row is what shows that the name is about to become free.
    const { id } = insertInboxRow({ ...renamed, status: "PENDING" });
    // A quarantined row without an id stands in the inbox as well. Looking through the waiting
    // chunks must not fail on it.
    insertInboxRow({ ...inChunk(4, { entity: "CATEGORY", name: "?" }), status: "QUARANTINED" });
    await receive([inChunk(2, section("new mint", { name: "Menthe" })), renamed]);
    db.delete("SyncInbox", { id });
    expect(db.many("Category", { id: is({ in: ["mint", "new mint"] }) })).toHaveLength(2);
  });
});

describe("operations", () => {
  test("a cancelled cash operation is never reopened, and the last cancellation counts", async () => {
    const again = { ...cancelled, cancellationReason: "Autre" };
    // The three versions arrive one after the other, the active one last. The second replaces the
    // reason "Erreur" by "Autre", and the third must not bring the deposit back to life.
    await receive([cancelled, again, deposit].map((operation) => session({ cashOperations: [operation] })));
    expect(db.get("CashOperation", { id: "deposit" })).toMatchObject({
      status: "CANCELLED",
      cancellationReason: "Autre",
    });
  });

  test("a taken reference gets a suffix once, and only valid traces of mobile money are kept", async () => {
    // The phone number is kept without spaces, brackets and hyphens, as +229019700. The provider
    // "?" is unknown and becomes null.
    const trace = { amountCents: 100, createdBy: userId, customerPhone: "+229 (01) 97-00", mobileMoneyProviderId: "?" };
    const payments = ["MOBILE_MONEY", "CARD"].map((method) => dated({ id: method, method, ...trace }));
    // "TV-sold" is already taken. The suffix is made of the last eight letters and digits of the
    // id without its hyphen, in capitals: 6Y7U8I9O. The second version of the same sale must not
    // get another one.
    const twin = (status: string) => sale("cm1q2w3e4r5t6y7u-8i9o", { reference: "TV-sold", payments, status });
    await receive([twin("PAID"), twin("CANCELLED")]);
    expect(db.get("Sale", { status: "CANCELLED" }).reference).toBe("TV-sold-6Y7U8I9O");
    // Both payments brought the same phone number, but a card payment has no use for it and stores
    // null.
    expect(db.many("Payment", {}, { orderBy: { id: "asc" } })).toMatchObject([
      { method: "CARD", customerPhone: null },
      { method: "MOBILE_MONEY", customerPhone: "+229019700", mobileMoneyProviderId: null },
    ]);
  });

  test("a movement adds to the variant and its product, once, even below zero, signed by nobody while its user is unknown", async () => {
    // The same event comes twice and counts once: from 0, the variant and its product both go to
    // -3, not -6. An unknown user doesn't hold the movement back.
    const loss = movement("loss", { productId: "shirt", variantId: "blue", quantity: -3, createdById: "unknown" });
    await receive([loss, loss]);
    expect([db.get("ProductVariant", { id: "blue" }).stockQuantity, stockOf("shirt")]).toEqual([-3, -3]);
    expect(db.get("StockMovement", { id: "loss" }).createdById).toBeNull();
  });

  test("a movement from before the product had variants, which arrives after them, leaves their sum", async () => {
    const total = stockOf("shirt");
    // It names no variant. The stock of "shirt" is the sum of its variants, so adding these 60 to
    // the product alone would break that sum.
    await receive([movement("first", { productId: "shirt", quantity: 60 })]);
    expect(stockOf("shirt")).toBe(total);
  });

  test("two copies of a cancellation that come before their sale restock once, and find the sale later", async () => {
    await sendChanges();
    const before = stockOf("rice");
    // The sale isn't known yet, so the movement can't be linked to it. The goods are still put
    // back at once, and only for the first copy.
    await receive([movement("undo", cancellationOf("late")), movement("undo", cancellationOf("late"))]);
    await receive([sale("late")]);
    // 2 pieces came back once. Receiving the sale itself takes nothing from the stock.
    expect(stockOf("rice")).toBe(before + 2);
    expect(db.get("StockMovement", { id: "undo" })).toMatchObject({ saleId: "late", saleItemId: "late-line" });
    // Filling in the links afterwards only completes a received row, so there is nothing to send
    // back.
    expect(await sendChanges({ isFullPass: true })).toEqual([]);
  });
});

test("a product keeps a supplier and a tax category that were never sent, and a device loses a deleted role", async () => {
  const supplierId = db.insert("Supplier", { storeId: storeId(), supplierCode: "F1", name: "Rizerie" }).id;
  const taxCategoryId = db.insert("TaxCategory", { storeId: storeId(), code: "RIZ", name: "Riz" }).id;
  // The map still knows the role, but there is no such row any more. A device that kept the mapped
  // id would point to nothing.
  db.insert("CloudEntityMap", { entityType: "Role", cloudId: "deleted", localId: "deleted" });
  const device = { entity: "DEVICE", id: "tablet", code: "T1", name: "Tablette", roleId: "deleted" };
  await receive([
    catalog(product("rice", { supplierId, taxCategoryId })),
    eventWith("REGISTERS_DEVICES_SNAPSHOT_V1", device),
  ]);
  expect(db.get("Product", { id: "rice" })).toMatchObject({ supplierId, taxCategoryId });
  expect(db.get("StoreDevice", { id: "tablet" }).roleId).toBeNull();
  await sendChanges();
});

test("what has not arrived applies to nothing: neither a discount on it nor, in its place, the default tax", async () => {
  // It is the default at 18 %. Were it used in place of the unknown "reduced", "sugar" would cost
  // 1416 instead of 1200.
  insertTaxCategory("normal", [{ rateBps: 1800 }]);
  setTaxMode("ADDED", "normal");
  // 5000 stands for 50 %. If the unknown product "honey" were simply dropped from the promotion,
  // it could apply to the whole cart and halve the price of "sugar".
  const half = {
    type: "PERCENTAGE",
    triggerType: "AUTOMATIC",
    status: "ACTIVE",
    scope: "PRODUCT",
    discountValue: 5000,
  };
  await receive([
    catalog(product("sugar", { salePriceCents: 1200, taxable: true, taxCategoryId: "reduced" })),
    eventWith("PROMOTIONS_SNAPSHOT_V1", {
      ...{ entity: "PROMOTION", id: "half", name: "Moitié prix", discountType: "PERCENTAGE", ...half },
      ...{ productId: "honey", targets: [dated({ id: "target", productId: "honey" })] },
    }),
  ]);
  const priced = async (productId: string) => {
    const input = { items: [{ productId, quantity: 1 }] };
    const { totalCents, taxTotalCents } = await shop.request("promotions:price-cart", { token: shop.token, input });
    return [totalCents, taxTotalCents];
  };
  expect(await priced("sugar")).toEqual([1200, 0]);

  await sendChanges();
  const reduced = { entity: "TAX_CATEGORY", id: "reduced", code: "R", name: "Réduit" };
  const rate = { entity: "TAX_RATE", id: "five", name: "TVA 5 %", code: "FIVE", rateBps: 500 };
  const rateLinks = [dated({ id: "link", taxRateId: "five" })];
  await receive([
    eventWith("TAXES_SNAPSHOT_V1", reduced, rate, { entity: "TAX_CATEGORY_LINKS", id: "reduced", rateLinks }),
    catalog(product("honey", { salePriceCents: 1000, taxable: false })),
  ]);
  // Now both have arrived: 5 % of 1200 is 60, which makes 1260, and "honey" costs half of 1000 and
  // isn't taxable.
  expect([await priced("sugar"), await priced("honey")]).toEqual([
    [1260, 60],
    [500, 0],
  ]);
  // The setting belongs to the shared database and would otherwise add tax in later tests.
  setTaxMode("DISABLED");
});

test("received settings keep this till's paper width, and bring no currency that a receipt can't print", async () => {
  const receiptConfig = (width: string, fontSize: string) => JSON.stringify({ appearance: { width, fontSize } });
  const { currency } = db.get("Store", {});
  // The events are made with 80MM and LARGE, then this till changes to 58MM and SMALL. Receiving
  // its own events afterwards shows which of the two values each side decides: the width stays,
  // the font size is taken over.
  db.update("CompanySettings", {}, { receiptConfig: receiptConfig("80MM", "LARGE") });
  const events = await sendChanges();
  db.update("CompanySettings", {}, { receiptConfig: receiptConfig("58MM", "SMALL") });
  await receive(
    events.map((event) => ({ ...event, payloadJson: event.payloadJson.replaceAll(`"${currency}"`, '"F CFA"') })),
  );
  expect([db.get("Store", {}).currency, db.get("CompanySettings", {}).currency]).toEqual([currency, currency]);
  expect(JSON.parse(db.get("CompanySettings", {}).receiptConfig).appearance).toEqual({
    width: "58MM",
    fontSize: "LARGE",
  });
});

test.each([
  ["APPLYING", "first"],
  ["COMPLETE", "local"],
] as const)("in the enrolment state %s, an unused register with the received code has the id %s", async (state, id) => {
  updateLocalSettings({ bootstrapState: state });
  // The state serves as the code, so the runs don't meet. The id "local" can be inserted twice
  // because the first run has replaced it by "first". In the second run it stays, and the received
  // "second" only leads to it.
  db.insert("Register", { id: "local", storeId: storeId(), code: state, name: "Caisse" });
  const register = { entity: "REGISTER", id: state === "APPLYING" ? "first" : "second", code: state, name: "Reçue" };
  await receive([eventWith("REGISTERS_DEVICES_SNAPSHOT_V1", register)]);
  expect(db.many("Register", { code: state })).toMatchObject([{ id, name: "Reçue" }]);
});
