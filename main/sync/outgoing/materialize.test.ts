/*
 * Checks against a real test shop which outbox events a local write leads to, and under which
 * keys. A test typically changes rows through the database client, lets a pass run and compares
 * the event types or outbox rows that result. The shop and its database are shared by the whole
 * run, so the order of the tests matters: some rely on rows that earlier ones left, others on rows
 * that do not exist yet. Before each test everything pending is sent, so that what a test then
 * sees comes from its own changes.
 */
import { setImmediate } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import {
  cloudStoreId,
  eventWith,
  type JournalEvent,
  joinStore,
  receive,
  rowsOf,
  sendChanges,
} from "../../../test/fixtures/sync-events.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient, openConnection, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { getDatabasePath } from "../../runtime/profile.ts";
import { plainDigest, stablePayloadHash } from "../contract/digests.ts";
import { validSyncPayload } from "../contract/payload-shape.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import { collectionEvents, collectionModule } from "./collections.ts";
import { catalogKinds } from "./kinds/master-data.ts";
import { enqueueEnabledModuleSnapshots, hasChangesToSend, noteAllRecords } from "./materialize.ts";
import { oweCollection } from "./owed.ts";

/**
 * Not a constant, because the restart case closes this shop and opens another in its place.
 */
let shop: TestShop;
/**
 * The function and not its result, so that each use asks for the current client, also after a
 * restart within a test.
 */
const db = getDatabaseClient;
const join = () =>
  joinStore("till", ["syncStoreSettings", "syncSuppliers", "syncTaxes", "syncReturnsRefunds", "sendStockMovements"]);

// The session opened here accounts for the cash session event that the first test expects at the
// end of its list.
beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
});
// Undoes the clock that a test has moved and the modules that it has switched, then sends what is
// left. Without the last step, leftovers would appear among the types that the next test expects.
beforeEach(async () => {
  shop.setTime(null);
  join();
  await sendChanges();
});
afterAll(() => shop.close());

const typesOf = (events: readonly JournalEvent[]) => events.map(({ changeType }) => changeType);
const sentTypes = async () => typesOf(await sendChanges());
/**
 * In the order of queuing, since later rows have higher ids. Superseded and sent rows are not
 * included.
 */
const pending = (eventType: string) =>
  db().many("SyncOutbox", { eventType, status: "PENDING" }, { orderBy: { id: "asc" } });
function rename(name: string): void {
  db().update("Store", {}, { name });
}

// Has to stay first: it makes no pass of its own but reads all that the setup has queued, whatever
// its status.
test("the first pass sends every enabled module in order, an empty collection as one chunk", () => {
  const rows = db().many(
    "SyncOutbox",
    { eventType: is({ not: "USERS_RBAC_SNAPSHOT_V1" }) },
    { orderBy: { id: "asc" } },
  );
  expect(rows.map(({ eventType }) => eventType)).toEqual([
    "STORE_SETTINGS_SNAPSHOT_V1",
    "SUPPLIERS_SNAPSHOT_V1",
    "CUSTOMERS_SNAPSHOT_V1",
    "REGISTERS_DEVICES_SNAPSHOT_V1",
    "CATALOG_SNAPSHOT_V1",
    "TAXES_SNAPSHOT_V1",
    "CASH_SESSION_AGGREGATE_V1",
  ]);
  expect(rows.filter(({ eventType, payloadJson }) => !validSyncPayload(eventType, JSON.parse(payloadJson)))).toEqual(
    [],
  );
  // Suppliers have no rows yet, so the key holds the hash of an empty list and the chunk number 0.
  expect(rows[1]).toMatchObject({
    aggregateId: `${cloudStoreId}:0`,
    operationId: `suppliers:${stablePayloadHash([])}:chunk:0`,
    idempotencyKey: `suppliers:${cloudStoreId}:${stablePayloadHash([])}:0`,
  });
  expect(JSON.parse(rows[0]?.payloadJson ?? "").settings.receiptConfig).not.toContain("width");
  expect(hasChangesToSend()).toBe(false);
});

test("one changed customer gives every chunk a new key and replaces the unsent ones", async () => {
  const [customer] = transaction(() => Array.from({ length: 250 }, () => insertCustomer()));
  // Queues without sending, so the three chunks are still unsent when the edit below replaces
  // them.
  await enqueueEnabledModuleSnapshots();
  db().update("Customer", { id: customer?.id ?? "" }, { name: "Awa" });
  await enqueueEnabledModuleSnapshots({ actorUserId: "actor" });

  const chunks = pending("CUSTOMERS_SNAPSHOT_V1");
  // The digest covers the rows of all chunks together. That is why an edit to one customer also
  // changes the keys of the two chunks that do not hold it.
  const digest = stablePayloadHash(chunks.flatMap(rowsOf));
  expect(chunks.map((chunk) => [chunk.idempotencyKey, rowsOf(chunk).length, chunk.actorUserId])).toEqual(
    [100, 100, 50].map((length, index) => [`customers:${cloudStoreId}:${digest}:${index}`, length, "actor"]),
  );
  expect(db().count("SyncOutbox", { eventType: "CUSTOMERS_SNAPSHOT_V1", status: "SUPERSEDED" })).toBe(3);
});

// Compares the complete list of ids, so no earlier test may leave a category or product behind.
test("the catalog lists parents first and variants by product, without stock or images", () => {
  for (const [id, parentId] of Object.entries({ c: null, b: "c", a: "b", D: null })) {
    db().insert("Category", { id, parentId, name: id, storeId: storeId() });
  }
  insertProduct({ id: "p2", imagePath: "images/p2.png" }, [{ id: "v1" }]);
  insertProduct({ id: "p1" }, [{ id: "v2" }]);

  // Builds the events directly, past the queue, so nothing is added to the outbox here.
  const [event] = collectionEvents(collectionModule("CATALOG_SNAPSHOT_V1", catalogKinds), cloudStoreId);
  const rows = event?.payload.rows ?? [];
  // Categories come level by level: c and D have no parent, b is under c and a under b. The
  // variants follow their products, so v2 of p1 precedes v1 of p2 although its own id is higher.
  expect(rows.map(({ id }) => id)).toEqual(["c", "D", "b", "a", "p1", "p2", "v2", "v1"]);
  expect(event?.idempotencyKey).toBe(`catalog:${cloudStoreId}:${plainDigest(rows)}:0`);
  // An image path may be present if it is empty, but the stock may not even appear as a member.
  expect(rows.filter((row) => row.imagePath || "stockQuantity" in row)).toEqual([]);
});

test("stock without movements gets one baseline in its life, which the root signs, and a sale then sends no chunk", async () => {
  const { id: createdById } = db().get("User", { isRootSuperAdmin: true });
  const { id: productId } = insertProduct({ stockQuantity: 12 });
  // The shirt's stock is counted on its variants: blue gets a baseline of 5, while the product
  // itself, the red variant and the service below get none.
  const shirt = insertProduct({ stockQuantity: 5 }, [{ id: "blue", stockQuantity: 5 }, { id: "red" }]);
  insertProduct({ kind: "SERVICE", stockQuantity: 1 });
  const movements = (await sendChanges()).filter(({ changeType }) => changeType === "STOCK_MOVEMENT_APPENDED_V1");
  expect(movements.flatMap(rowsOf)).toMatchObject([
    { id: `sync-baseline-v2:product:${productId}`, quantity: 12, previousStock: 0, newStock: 12, createdById },
    { id: "sync-baseline-v2:variant:blue", productId: shirt.id, quantity: 5, createdById },
  ]);

  await sell(shop, [{ productId, quantity: 1 }]);
  expect(await sentTypes()).toEqual(["SALE_CREATED", "SALE_AGGREGATE_V1", "STOCK_MOVEMENT_APPENDED_V1"]);
  // A stock figure changed without a movement leads to no event: the product has had its baseline,
  // and the catalog rows carry no stock.
  db().update("Product", { id: productId }, { stockQuantity: 40 });
  expect(await sentTypes()).toEqual([]);
});

// Goes from Premier to Second and back. The first state was sent and the second is still waiting,
// so the plain key of Premier is already in use. The new key adds the cloud's version and the id
// of the waiting event that it replaces.
test("a state that comes back is sent again under a key that names its place", async () => {
  rename("Premier");
  await enqueueEnabledModuleSnapshots();
  const [first] = pending("STORE_SETTINGS_SNAPSHOT_V1");
  await sendChanges();
  const version = db().get("SyncAggregateCheckpoint", { aggregateType: "StoreSettings" }).cloudVersion;
  rename("Second");
  await enqueueEnabledModuleSnapshots();
  const [second] = pending("STORE_SETTINGS_SNAPSHOT_V1");
  rename("Premier");
  await enqueueEnabledModuleSnapshots();

  expect(pending("STORE_SETTINGS_SNAPSHOT_V1")).toMatchObject([
    { idempotencyKey: `${first?.idempotencyKey}:${version}:after:${second?.id}`, payloadJson: first?.payloadJson },
  ]);
});

test("a record that vanishes changes its collection", async () => {
  const taxCategoryId = db().insert("TaxCategory", { storeId: storeId(), name: "TVA", code: "TVA" }).id;
  const { id } = insertProduct({ taxCategoryId });
  await sendChanges();
  // Only the product is written, yet the taxes change as well: the category that it no longer
  // names drops out of their rows.
  db().update("Product", { id }, { taxCategoryId: null });
  expect(await sentTypes()).toEqual(["CATALOG_SNAPSHOT_V1", "TAXES_SNAPSHOT_V1"]);
  // A full pass compares every record with its note. Finding nothing shows that the pass over the
  // marks alone had missed nothing.
  expect(await sendChanges({ isFullPass: true })).toEqual([]);
});

test.each<[string, (name: string) => unknown]>([
  [
    "by another connection",
    (name) => {
      // The marking triggers are temporary and belong to the application's own connection, so this
      // write leaves no mark. It shows only in the data version of the file.
      const connection = openConnection(getDatabasePath());
      connection.prepare("UPDATE Store SET name = ?").run(name);
      connection.close();
    },
  ],
  [
    "before a restart",
    async (name) => {
      // The marks end with the connection, while the change clock still reports a pending change.
      // The new connection therefore does not trust its empty marks.
      rename(name);
      await shop.close();
      shop = await openTestShop();
    },
  ],
  [
    "while its module was off",
    async (name) => {
      // The pass in between takes the marks of the store and drops them, as no enabled module
      // wants them. Switching the modules back changes the scope noted at the last full pass,
      // which makes a new one due.
      joinStore("till", ["syncSuppliers"]);
      rename(name);
      await sendChanges();
      join();
    },
  ],
  [
    "before a materialization that failed",
    async (name) => {
      rename(name);
      const settings = db().get("CompanySettings", {});
      // Without this row the settings cannot be built, so the round throws after it has already
      // taken the marks.
      db().delete("CompanySettings", {});
      await expect(sendChanges()).rejects.toThrow("Paramètres magasin introuvables");
      db().insert("CompanySettings", settings);
      // Removes the marks that restoring the row has made, so that only a full pass can find the
      // new name.
      db().connection.exec("DELETE FROM SyncMark");
    },
  ],
  [
    "without a trace, six hours ago",
    (name) => {
      rename(name);
      // Hides the change from both the marks and the clock. Only the age of the last full pass can
      // bring it to light, and the interval for that is exactly six hours.
      db().connection.exec("DELETE FROM SyncMark; UPDATE SyncChangeState SET materializedVersion = version");
      expect(hasChangesToSend()).toBe(false);
      shop.setTime(new Date(Date.now() + 6 * 3_600_000));
    },
  ],
])("a full pass finds a change made %s", async (name, change) => {
  // The name is the description of the case, so each case gives the store a name that no other has
  // sent.
  await change(name);
  expect(hasChangesToSend()).toBe(true);
  expect(await sentTypes()).toEqual(["STORE_SETTINGS_SNAPSHOT_V1"]);
  expect(hasChangesToSend()).toBe(false);
});

test("a change made during a round is taken by the next one", async () => {
  insertCustomer();
  // On a fast machine the whole round would fit into one slice. With this stopwatch each step is a slice.
  let elapsedMs = 0;
  // Each reading is a second later than the one before, so any time limit of a slice has passed at
  // the next look.
  const stopwatch = vi.spyOn(performance, "now").mockImplementation(() => (elapsedMs += 1000));
  onTestFinished(() => stopwatch.mockRestore());
  const materializing = enqueueEnabledModuleSnapshots();
  // Each slice lets one turn of the event loop pass. The settings come before the customers.
  while (pending("CUSTOMERS_SNAPSHOT_V1").length === 0) await setImmediate();
  // The round has passed the settings by now and read the clock before its work. The rename thus
  // stays pending, and a second round within the same call queues it.
  rename("Pendant");
  await materializing;
  expect(pending("STORE_SETTINGS_SNAPSHOT_V1")).toHaveLength(1);
  expect(hasPendingLocalChanges()).toBe(false);
});

test("a received write does not hide a local change to the same record", async () => {
  const { id } = insertProduct({ name: "Avant" });
  await sendChanges();
  db().update("Product", { id }, { name: "Après" });
  const movement = { id: "gift", productId: id, type: "IN", sourceType: "MANUAL", quantity: 2, reason: "Don" };
  // Applying the movement writes to the product that is already marked. Were that earlier mark
  // taken along with those of the received write, the new name would never be sent.
  await receive([eventWith("STOCK_MOVEMENT_APPENDED_V1", movement)]);
  expect(await sentTypes()).toEqual(["CATALOG_SNAPSHOT_V1"]);
});

test("an owed collection is built again, and sent unless the cloud holds it", async () => {
  oweCollection("SUPPLIERS_SNAPSHOT_V1");
  expect(hasChangesToSend()).toBe(true);
  // The collection is built again, but its content is what the checkpoint says the cloud holds, so
  // nothing goes out.
  expect(await sentTypes()).toEqual([]);

  // With a foreign hash in the checkpoint, the same rows no longer count as held by the cloud.
  const unknown = { payloadHash: "of another till", lastEventId: null };
  db().update("SyncAggregateCheckpoint", { aggregateType: "SupplierCollection" }, unknown);
  oweCollection("SUPPLIERS_SNAPSHOT_V1");
  expect(await sentTypes()).toEqual(["SUPPLIERS_SNAPSHOT_V1"]);
  expect(hasChangesToSend()).toBe(false);
});

test("a forced pass names the rows that the cloud holds, and sends again what another till wrote last", async () => {
  const { registerId, userId } = db().get("Sale", {});
  const totals = { subtotalCents: 0, totalCents: 0, status: "PAID" };
  // A sale known only by its creation event, without its items. The forced pass must not name it,
  // hence the count of sales less one below.
  const outline = { saleId: "outline", saleReference: "T1", clientRequestId: "r1", registerId, userId, totals };
  const payloadJson = JSON.stringify({ ...outline, createdAt: new Date() });
  const suppliers = { ...eventWith("SUPPLIERS_SNAPSHOT_V1"), aggregateId: `${cloudStoreId}:0`, aggregateVersion: "9" };
  await receive([{ ...suppliers, changeType: "SALE_CREATED", aggregateId: null, payloadJson }, suppliers]);
  db().update("SyncAggregateCheckpoint", { aggregateType: "SupplierCollection" }, { payloadHash: "of another till" });

  const named = await enqueueEnabledModuleSnapshots({ force: true });
  // The pass also returns events that were sent long ago, so the rows are looked up by key
  // whatever their status.
  const rows = named.map(({ idempotencyKey }) => db().get("SyncOutbox", { idempotencyKey }));
  expect(rows.filter(({ aggregateType }) => aggregateType === "Sale")).toHaveLength(db().count("Sale") - 1);
  // The taxes' rows carry times that other tests have moved since they were sent.
  expect(
    rows.filter(({ status, eventType }) => status !== "SYNCED" && eventType !== "TAXES_SNAPSHOT_V1"),
  ).toMatchObject([
    { idempotencyKey: `suppliers:${cloudStoreId}:${stablePayloadHash([])}:0:9` },
    { aggregateId: "gift" },
  ]);
  expect(hasPendingLocalChanges()).toBe(false);
  db().delete("Sale", { id: "outline" });
});

test("noted records are not sent", async () => {
  db().insert("Supplier", { storeId: storeId(), supplierCode: "F001", name: "Premier" });
  await noteAllRecords();
  // Even a full pass sends nothing, because the new supplier's note already matches its row.
  expect(await sendChanges({ isFullPass: true })).toEqual([]);
});

test("a damaged sale is logged once and keeps nothing else back, and is sent when it is whole again", async () => {
  const items = [{ productId: insertProduct({ stockQuantity: 5 }).id, quantity: 1 }];
  const [damaged, sound] = [await sell(shop, items), await sell(shop, items)];
  const sentSales = async (isFullPass: boolean) =>
    (await sendChanges({ isFullPass }))
      .filter(({ changeType }) => changeType === "SALE_AGGREGATE_V1")
      .map(({ aggregateId }) => aggregateId);
  // A quantity of 0 makes the sale impossible to send. The marked pass then sends only the sound
  // sale, the full pass sends nothing, and the damaged one does not keep the workstation busy.
  db().update("SaleItem", { saleId: damaged.id }, { quantity: 0 });
  expect([await sentSales(false), await sentSales(true), hasChangesToSend()]).toEqual([[sound.id], [], false]);
  expect(db().many("SyncLog", { level: "ERROR" })).toMatchObject([
    { metadataJson: expect.stringContaining(damaged.id) },
  ]);

  // Only the item is written, and no full pass is asked for, so the change to a child row has to
  // lead back to its sale.
  db().update("SaleItem", { saleId: damaged.id }, { quantity: 1 });
  expect(await sentSales(false)).toEqual([damaged.id]);
});
