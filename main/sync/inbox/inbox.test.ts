/*
 * Checks the inbox from both ends. In the first group, events are appended to the journal of a
 * test cloud as if another till had sent them, and a full sync fetches and applies them. The later
 * tests store events or rows directly, to reach states such as a snapshot or a quarantine without
 * a long history. Results are read from the suppliers, the inbox rows, the checkpoints and the
 * log. Retry delays pass because the tests move the shop's clock themselves.
 */
import { randomUUID } from "node:crypto";
import { describe, expect, test } from "vitest";
import { missingDependencyMessage, versionGapMessage } from "../../../shared/cloud/messages.ts";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { modulesJsonOf } from "../../../test/cloud/connect.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import type { CloudDevice, PushedEvent } from "../../../test/cloud/store.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { insertInboxRow, insertOutboxRow, timesLogged } from "../../../test/fixtures/sync-rows.ts";
import type { TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { ensureLocalSettings, updateLocalSettings } from "../connection/settings.ts";
import { eventTypes } from "../contract/event-types.ts";
import { rememberCloudEntityId } from "../identity/entity-map.ts";
import { enqueueEnabledModuleSnapshots } from "../outgoing/materialize.ts";
import { checkpointVersion, storeCheckpoint } from "../queue/checkpoints.ts";
import type { InboxRow } from "../queue/rows.ts";
import { syncNowFromScheduler } from "../run/sync-run.ts";
import { applyPendingInboxEvents } from "./application.ts";
import { applyBootstrapInboxEvents } from "./bootstrap.ts";
import { persistCloudEvents } from "./persist.ts";
import { requeueNowApplicableInboxEvents } from "./requeue.ts";

let shop: TestShop;
let cloud: TestCloud;
let device: CloudDevice;
// The three variables are assigned by this callback, so code at module level must not read them.
// That is why the helpers below are functions.
connectShopForEachTest(["syncSuppliers"], (ready) => {
  ({ shop, cloud, device } = ready);
});

/**
 * This is the function and not its result, so the client is asked for at each use.
 */
const db = getDatabaseClient;
const sync = syncNowFromScheduler;
const chunk = (number: number) => ({ aggregateType: "SupplierCollection", aggregateId: `${cloud.store.id}:${number}` });
const supplierNames = () =>
  db()
    .many("Supplier", {}, { orderBy: { name: "asc" } })
    .map(({ name }) => name);
/**
 * The idempotency key links an event in the cloud's journal to the row that it became here.
 */
const rowOf = ({ idempotencyKey }: { idempotencyKey: string | null }) => db().get("SyncInbox", { idempotencyKey });

const times = { createdAt: "2026-01-01T00:00:00.000Z", updatedAt: "2026-01-01T00:00:00.000Z" };

/** Another till sends a chunk with one supplier. */
function receive(number: number, name: unknown, event: Partial<PushedEvent> = {}, cloudStoreId = cloud.store.id) {
  const blanks = { contactName: null, phone: null, email: null, address: null, notes: null, deletedAt: null };
  const row = { id: `supplier-${number}`, supplierCode: `X${number}`, name, isActive: true, ...times, ...blanks };
  const payload = { schemaVersion: 1, module: "SUPPLIERS", cloudStoreId, rows: [row] };
  const eventType = "SUPPLIERS_SNAPSHOT_V1";
  // The number picks both the supplier and the chunk, so two calls with the same number are
  // successive versions of one aggregate that rename one supplier. `event` is spread last and can
  // replace any field, for example to put the same supplier into another chunk.
  return cloud.store.append("other", { eventType, ...chunk(number), idempotencyKey: randomUUID(), payload, ...event });
}

describe("received events", () => {
  test("are applied page after page, acknowledged, and not sent back", async () => {
    // A hundred events exceed the pass size of 50, so one pass is not enough. They fall into seven
    // chunks: chunk 2 gets the numbers 2, 9, up to 100, which makes 15 versions and leaves its
    // supplier named "Moulin 100". That name also sorts first, because names are compared as text.
    for (let number = 1; number <= 100; number++) receive(number % 7, `Moulin ${number}`);
    expect((await sync()).message).toBe("Pull API Cloud terminé: 100 événement(s) reçu(s), 100 appliqué(s).");
    // The applied revision is 101 and not 100, since the journal already holds one entry before
    // the test adds its own.
    expect([supplierNames()[0], checkpointVersion(chunk(2)), device.appliedRevision]).toEqual([
      "Moulin 100",
      "15",
      "101",
    ]);
    // Received suppliers must not be taken for local changes. If they were, the second sync would
    // have work to do and the journal would grow.
    expect([(await sync()).skipped, cloud.store.journal.length]).toEqual([true, 101]);
  });

  test("that are malformed, foreign or unknown change nothing, and stop only the applied revision", async () => {
    receive(1, "Avant");
    // Four ways to be refused, each in a chunk of its own so that none blocks another: a name that
    // is no string, a payload of another store, a schema version far out of range, and an unknown
    // type.
    const refused = [
      receive(2, 404),
      receive(3, "Étranger", {}, "another-store"),
      receive(4, "Futur", { schemaVersion: 1e30 }),
      receive(5, "Inconnu", { eventType: "GIFT_CARDS_V1" }),
    ];
    // Comes after the refused events in the journal and belongs to another aggregate, so it must
    // still get through.
    receive(6, "Puis");
    expect(await sync()).toMatchObject({ success: false, pulledCount: 6 });
    expect(refused.map(rowOf)).toMatchObject([
      { status: "FAILED", retryCount: 1 },
      { status: "QUARANTINED", failureClass: "VALIDATION", nextRetryAt: null },
      { status: "BLOCKED_PROTOCOL", blockedAt: expect.any(Date) },
      { lastError: "Événement Cloud conservé en attente: contrat GIFT_CARDS_V1 v1 non supporté." },
    ]);
    // "Avant" has revision 2 and the first refused event revision 3. The applied revision stays at
    // 2 although "Puis" was applied further on, because it must not pass an unfinished event.
    expect([supplierNames(), timesLogged("Échec d’application"), device.appliedRevision]).toEqual([
      ["Avant", "Puis"],
      2,
      "2",
    ]);
  });

  test("wait for their previous version, are logged once, and do without it after the twelfth failure", async () => {
    const [early, next] = [receive(1, "Deux"), receive(1, "Trois")];
    // The journal's own objects are changed before the first sync, so version 1 of this chunk
    // exists nowhere and can't arrive later.
    [early.aggregateVersion, next.aggregateVersion] = ["2", "3"];
    const lastError = `Version 1 attendue avant SupplierCollection/${cloud.store.id}:1, reçue 2.`;
    const logsOfEarly = () => timesLogged(`reçu ${rowOf(early).id}`);
    // Eleven rounds stay just below the limit of twelve. The clock moves further in each round as
    // the retry delay grows, and the count shows that the row was tried exactly once per round.
    for (let hours = 1; hours <= 11; hours++) {
      await sync();
      expect(rowOf(early)).toMatchObject({
        status: "FAILED",
        failureClass: "DEPENDENCY",
        lastError,
        retryCount: hours,
      });
      shop.setTime(new Date(Date.now() + hours * 3_600_000));
    }
    // The eleven failures have the same message and class, so the ten repetitions were not logged.
    expect(logsOfEarly()).toBe(1);
    // The twelfth failure quarantines the row and is logged. As the journal lacks version 1, the
    // checkpoint is then confirmed at 1, and versions 2 and 3 follow within the same sync. Both
    // name the same supplier, so "Trois" is what remains.
    await sync();
    expect([rowOf(early).status, logsOfEarly(), supplierNames()]).toEqual(["APPLIED", 2, ["Trois"]]);
  });

  test("that bring aliases wait while their proof is held back", async () => {
    updateLocalSettings({ modulesJson: modulesJsonOf(["receiveProductsCatalog"]) });
    const catalog = { eventType: "CATALOG_SNAPSHOT_V1", aggregateType: "CatalogCollection" };
    const rice = { entity: "PRODUCT", id: "rice", name: "Riz", salePriceCents: 1, ...times };
    const head = { schemaVersion: 1, cloudStoreId: cloud.store.id };
    // The catalog event that the aliases below cite as their proof.
    const proof = receive(9, "", { ...catalog, payload: { ...head, module: "CATALOG", rows: [rice] } });
    const { aggregateId, idempotencyKey } = proof;
    // A queued change with the same aggregate and key that is still in conflict. It keeps the
    // catalog event from being applied.
    const sent = { idempotencyKey, baseAggregateVersion: "0", status: "CONFLICT" } as const;
    const unconfirmed = insertOutboxRow({ ...catalog, aggregateId, ...sent });
    const alias = { id: "their-rice", entityType: "Product", cloudId: rice.id };
    // The alias names its source by event id and revision. Nothing is queued for its own
    // aggregate, so the proof is the one thing that it waits for.
    const origin = { sourceEventId: proof.cloudEventId, sourceRevision: proof.storeRevision };
    const rows = [{ ...alias, ...origin, sourceEventType: catalog.eventType }];
    const aliases = cloud.store.append("third", {
      eventType: "REFERENCE_ALIASES_V1",
      aggregateType: "ReferenceAliasCollection",
      aggregateId: "aliases",
      idempotencyKey: randomUUID(),
      payload: { ...head, module: "REFERENCE_ALIASES", sourceDeviceId: "third", rows },
    });
    await sync();
    // Held rows stay PENDING, without a failure being recorded.
    expect([proof, aliases].map(rowOf)).toMatchObject([{ status: "PENDING" }, { status: "PENDING" }]);
    // Once the queued change no longer waits, one sync is enough for both: the proof has the lower
    // revision and is applied before the aliases that need it.
    db().update("SyncOutbox", { id: unconfirmed.id }, { status: "SUPERSEDED" });
    await sync();
    expect([proof, aliases].map(rowOf)).toMatchObject([{ status: "APPLIED" }, { status: "APPLIED" }]);
  });

  test("that lack a record wait for it, until the next version of their chunk brings it", async () => {
    updateLocalSettings({ modulesJson: modulesJsonOf(["receiveProductsCatalog"]) });
    const { id } = insertProduct({ name: "Pagne" }, [{ name: "Bleu" }]);
    await sync();
    // A payload that the application made itself serves as the model, so the test follows the real
    // format of the catalog.
    const { payloadJson } = db().get("SyncOutbox", { eventType: "CATALOG_SNAPSHOT_V1" });
    // With other ids, the same product and variant look like records that this shop has never
    // seen.
    const theirs = JSON.parse(
      payloadJson.replaceAll(id, "product").replaceAll(db().get("ProductVariant", {}).id, "variant"),
    );
    const catalog = { eventType: "CATALOG_SNAPSHOT_V1", aggregateType: "CatalogCollection" };

    // The last row is the variant. Sent without its product, it can't be applied.
    const orphan = receive(1, "", { ...catalog, payload: { ...theirs, rows: theirs.rows.slice(-1) } });
    await sync();
    expect(rowOf(orphan)).toMatchObject({
      status: "FAILED",
      lastError: missingDependencyMessage("Product", "product"),
    });
    // The same chunk again, now complete, as its next version.
    receive(1, "", { ...catalog, payload: theirs });
    // Moves the clock on, since the failed row has a retry time in the future.
    shop.setTime(new Date(Date.now() + 60_000));
    expect((await sync()).success).toBe(true);
    expect(db().get("ProductVariant", { id: "variant" }).productId).toBe("product");
  });

  test("never overwrite a local change that is not queued yet", async () => {
    const event = receive(1, "Moulin");
    await shop.request("suppliers:create", { token: shop.token, supplier: { name: "Laiterie" } });
    // Without snapshots, the new supplier stays a change that is not in the queue. The received
    // event is then held by the change clock, even though it concerns another supplier.
    expect((await sync({ materializeSnapshots: false })).message).toContain("1 événement(s) reçu(s) attendent");
    // Being held is no failure: neither the count nor the error is touched, so the wait doesn't
    // use up the twelve attempts.
    expect(rowOf(event)).toMatchObject({ status: "PENDING", retryCount: 0, lastError: null });
    // A normal sync queues the local change first, after which the event can be applied beside it.
    expect([(await sync()).success, supplierNames()]).toEqual([true, ["Laiterie", "Moulin"]]);
  });

  test("are merged with a change that is made while the first page is on its way", async () => {
    const event = receive(0, "Moulin");
    // The supplier is created while the request for events is being served, so the change comes
    // after the sync has begun and before the received page is applied.
    cloud.failNext("/sync/events", async (serve) => {
      await shop.request("suppliers:create", { token: shop.token, supplier: { name: "Laiterie" } });
      return serve();
    });
    await sync();
    expect([rowOf(event).status, supplierNames()]).toEqual(["APPLIED", ["Laiterie", "Moulin"]]);
  });

  test("don't overwrite what an older version of the application has queued", async () => {
    const { id } = await shop.request("suppliers:create", { token: shop.token, supplier: { name: "Moulin" } });
    await sync();
    db().update("Supplier", { id }, { name: "Moulin d’ici" });
    await enqueueEnabledModuleSnapshots();
    // Removes the stored states whose type begins with "Unsent", so the queued edit has to be
    // handled without them.
    db().delete("SyncProjectionState", { aggregateType: is({ startsWith: "Unsent" }) });
    const sent = cloud.store.newestOf(chunk(0)) ?? expect.fail("No suppliers were sent");
    // Changes the supplier's name in the chunk that was sent before the local edit. Both sides
    // have then renamed the same supplier from the same starting point.
    const payload = JSON.parse(JSON.stringify(sent.payload).replace("Moulin", "Moulin d’ailleurs"));
    const event = cloud.store.append("other", { ...sent, idempotencyKey: "theirs", payload });
    await sync();
    // The event counts as applied although the local name stays. The disagreement is kept as an
    // open conflict on the supplier, so the chunk itself blocks nothing.
    expect([rowOf(event).status, supplierNames()]).toEqual(["APPLIED", ["Moulin d’ici"]]);
    expect(db().many("SyncConflict")).toMatchObject([{ status: "OPEN", aggregateId: `Supplier:${id}` }]);
  });

  test("that wait for the reply to a push, however many, don't hold up those of other aggregates", async () => {
    const { idempotencyKey } = receive(1, "Version 1");
    // An unconfirmed change for chunk 1 holds its first event, and with it the later versions of
    // that chunk.
    insertOutboxRow({ ...chunk(1), idempotencyKey, baseAggregateVersion: "0", status: "CONFLICT" });
    // Together with the first, 120 events wait, more than two pages of 50. If waiting rows counted
    // towards the pass size, the pass would end before it reached chunk 2.
    for (let version = 2; version <= 120; version++) receive(1, `Version ${version}`);
    receive(2, "Moulin");
    await sync();
    // The waiting events were left untouched: still pending, and with no failure counted.
    expect([supplierNames(), db().count("SyncInbox", { status: "PENDING", retryCount: 0 })]).toEqual([["Moulin"], 120]);
  });

  test("of a module that is off are kept, count as finished, and are applied once it is on", async () => {
    const waiting = receive(1, "Moulin");
    // Makes the shop look as if it had local changes that are not queued. The event is thus
    // fetched but held, and is still waiting when its module is turned off.
    db().update("SyncChangeState", {}, { version: 1000n });
    await sync({ materializeSnapshots: false });
    updateLocalSettings({ modulesJson: modulesJsonOf([]) });
    const later = receive(2, "Laiterie");
    await sync();
    // One event was already waiting and the other came while the module was off. Both are skipped,
    // and the applied revision moves past them to 3, so a module that is off doesn't hold back the
    // cloud's view of this device.
    expect([rowOf(waiting).status, rowOf(later).status, device.appliedRevision]).toEqual(["SKIPPED", "SKIPPED", "3"]);
    updateLocalSettings({ modulesJson: modulesJsonOf(["syncSuppliers"]) });
    await sync();
    expect(supplierNames()).toEqual(["Laiterie", "Moulin"]);
  });
});

describe("a snapshot", () => {
  // Stores the events without applying them, and returns how many were new. With `strict`, an
  // event that is not understood makes the whole call fail.
  const store = (...events: object[]) => persistCloudEvents(ensureLocalSettings(), events as never, { strict: true });

  test("is applied in the order of its arrival, whatever the versions and the local changes", async () => {
    // Both events name the same supplier but belong to different chunks, so the name that remains
    // shows which was applied last.
    const [first, second] = [receive(1, "Dernier", { ...chunk(2) }), receive(1, "Premier")];
    // Stored in the reverse of their journal order, with a version that skips 1 to 4 and with one
    // event given twice. The duplicate is not stored again, hence 2.
    expect(store({ ...second, aggregateVersion: "5" }, first, first)).toBe(2);
    // Outside a snapshot, this change would hold both events.
    await shop.request("suppliers:create", { token: shop.token, supplier: { name: "Local" } });
    expect(await applyBootstrapInboxEvents(ensureLocalSettings())).toMatchObject({ appliedCount: 2, failedCount: 0 });
    // "Dernier" has the lower revision but arrived last, and wins. The checkpoint takes version 5
    // as it is, without the versions before it.
    expect([supplierNames(), checkpointVersion(chunk(1))]).toEqual([["Dernier", "Local"], "5"]);
  });

  test("is refused whole when an event is not understood, and fails while one can't be applied", async () => {
    const sound = receive(1, "Moulin");
    expect(() => store(sound, receive(2, "Futur", { schemaVersion: 2 }))).toThrow("SUPPLIERS_SNAPSHOT_V1 v2.");
    // A count of 2 shows that the refused call had stored nothing, not even the sound event that
    // came first.
    expect(store(sound, receive(3, 404))).toBe(2);
    // The sound event is applied in the first pass. The second applies nothing, so the bootstrap
    // gives up and names the one row that is left.
    await expect(applyBootstrapInboxEvents(ensureLocalSettings())).rejects.toThrow(
      "Première synchronisation incomplète: 1 élément(s) restant(s). SUPPLIERS_SNAPSHOT_V1: ",
    );
  });
});

describe("a row that was given up", () => {
  const requeue = () =>
    requeueNowApplicableInboxEvents({
      ...ensureLocalSettings(),
      modulesJson: modulesJsonOf(["sendSalesPayments", "syncProductImages", "receiveProductsCatalog", "syncSuppliers"]),
    });
  const statusOf = ({ id }: InboxRow) => db().get("SyncInbox", { id }).status;

  // By default the row meets every condition for being resumed: twelve failures, a dependency
  // error, this store, and a single record whose id is the aggregate's. A test can then spoil one
  // condition at a time through `record` or `fields`.
  function quarantinedSale(lastError: string, record: object, fields: Partial<InboxRow> = {}): InboxRow {
    const rows = [{ id: "sale", ...record }];
    return insertInboxRow({
      changeType: "SALE_AGGREGATE_V1",
      aggregateType: "Sale",
      aggregateId: "sale",
      aggregateVersion: "5",
      sourceStoreId: cloud.store.id,
      sourceDeviceId: "other",
      payloadJson: JSON.stringify({ schemaVersion: 1, module: "SALE", cloudStoreId: cloud.store.id, rows }),
      status: "QUARANTINED",
      failureClass: "DEPENDENCY",
      retryCount: 12,
      lastError,
      ...fields,
    });
  }

  test("comes back once, and only with proof that what it waited for is here", () => {
    const missing = (id: string) => missingDependencyMessage("Customer", id);
    const gap = "Version 4 attendue avant Sale/sale, reçue 5.";
    const announced = (customerId: string) => {
      const sale = { saleId: "sale", storeId: "s", registerId: "r", userId: "u", items: [], payments: [], totals: {} };
      const payloadJson = JSON.stringify({ ...sale, customerId });
      return quarantinedSale(
        missing(customerId),
        {},
        { changeType: "SALE_CREATED", aggregateVersion: null, payloadJson },
      );
    };
    // A reference deep in a list and behind a null, a version gap, and an announcement that uses
    // the sender's own id.
    const proven = [
      quarantinedSale(missing("translated"), { payments: [{ customerId: null }, { customerId: "translated" }] }),
      quarantinedSale(gap, {}),
      announced("ada"),
    ];
    // Each row fails on one point: the id stands in a field for users and not customers, the
    // attempts are not used up, the record is not the aggregate, the error has a trailing space,
    // or the announced id is known only through a mapping that no alias of the sender confirms.
    const unproven = [
      quarantinedSale(missing("ada"), { userId: "ada" }),
      quarantinedSale(missing("ada"), { customerId: "ada" }, { retryCount: 1 }),
      quarantinedSale(missing("ada"), { customerId: "ada" }, { aggregateId: "another-sale" }),
      quarantinedSale(`${gap} `, {}),
      announced("translated"),
    ];
    const setCheckpoint = (aggregateVersion: string) =>
      storeCheckpoint({
        aggregateType: "Sale",
        aggregateId: "sale",
        aggregateVersion,
        payloadHash: null,
        cloudEventId: null,
      });
    const resumed = () => {
      requeue();
      return [...proven, ...unproven].filter((row) => statusOf(row) === "PENDING");
    };
    // Version 5 needs a checkpoint of 4, so 3 is not enough. The customers are not here yet
    // either.
    setCheckpoint("3");
    expect(resumed()).toEqual([]);

    setCheckpoint("4");
    // One customer serves both cases: "ada" is found under its own id, and "translated" through
    // the entity map.
    rememberCloudEntityId("Customer", "translated", insertCustomer({ id: "ada" }).id);
    expect(resumed()).toEqual(proven);
    // Puts the resumed rows back as if they had failed again with the same error. The evidence
    // still holds, but it was already used once, so nothing moves and the log keeps its three
    // entries.
    db().update("SyncInbox", { status: "PENDING", retryCount: 12 }, { status: "QUARANTINED" });
    expect([resumed(), timesLogged("remis en attente")]).toEqual([[], 3]);
  });

  test("comes back every day, since a new version of the application may have mended the cause", () => {
    // A validation error names no record or version that could be checked, so time alone brings
    // this row back.
    const row = quarantinedSale("Une correspondance est ambiguë.", {}, { failureClass: "VALIDATION" });
    requeue();
    expect(statusOf(row)).toBe("QUARANTINED");
    // Exactly 24 hours in milliseconds.
    shop.setTime(new Date(Date.now() + 86_400_000));
    requeue();
    expect(statusOf(row)).toBe("PENDING");
  });

  test("comes back also when it is a chunk of a collection", () => {
    const chunkOf = (changeType: "CATALOG_SNAPSHOT_V1" | "SUPPLIERS_SNAPSHOT_V1", lastError: string, row = {}) => {
      const { aggregateType, module } = eventTypes[changeType];
      // Neither row has the id of the aggregate, which is allowed in a chunk. The reference is in
      // the second row, so looking at the first alone would miss it.
      const rows = [{ id: "another" }, { id: "one", ...row }];
      const payloadJson = JSON.stringify({ schemaVersion: 1, module, cloudStoreId: cloud.store.id, rows });
      return quarantinedSale(
        lastError,
        {},
        { changeType, aggregateType, aggregateId: `${cloud.store.id}:7`, payloadJson },
      );
    };
    const gap = versionGapMessage({ ...chunk(7), expected: 4n, received: 5n });
    const rows = [
      chunkOf("CATALOG_SNAPSHOT_V1", missingDependencyMessage("Product", "shirt"), { productId: "shirt" }),
      chunkOf("SUPPLIERS_SNAPSHOT_V1", gap),
    ];
    // Neither cause is gone yet: the product is absent, and chunk 7 has no checkpoint at version
    // 4.
    requeue();
    expect(rows.map(statusOf)).toEqual(["QUARANTINED", "QUARANTINED"]);
    insertProduct({ id: "shirt" });
    storeCheckpoint({ ...chunk(7), aggregateVersion: "4", payloadHash: null, cloudEventId: null });
    requeue();
    expect(rows.map(statusOf)).toEqual(["PENDING", "PENDING"]);
  });

  test("is found behind a page of rows that stay", () => {
    // Fifty is the page size of the scan. These rows wait for a customer who never comes, and must
    // not use up the places of the one that can be resumed.
    for (let count = 0; count < 50; count++) quarantinedSale(missingDependencyMessage("Customer", "nobody"), {});
    const last = quarantinedSale(missingDependencyMessage("Customer", "ada"), {
      customerId: insertCustomer({ id: "ada" }).id,
    });
    requeue();
    expect(statusOf(last)).toBe("PENDING");
  });

  test("comes back when its type is understood now, or when the products of its image are here", async () => {
    const image = (...entities: string[]) =>
      insertInboxRow({
        changeType: "PRODUCT_IMAGE_ASSET_V1",
        status: "FAILED",
        failureClass: "DEPENDENCY",
        payloadJson: JSON.stringify({ rows: entities.map((entity) => ({ entity, entityId: "known" })) }),
      });
    const blocked = (fields: Partial<InboxRow>) => insertInboxRow({ status: "BLOCKED_PROTOCOL", ...fields });
    // Makes "known" a product but not a variant, so an image for both still lacks one of its
    // records.
    rememberCloudEntityId("Product", "known", "local");
    const rows = [
      image("PRODUCT"),
      image("PRODUCT", "VARIANT"),
      blocked({ changeType: "SALE_CREATED" }),
      blocked({ changeType: "SALE_CREATED", schemaVersion: 2 }),
      blocked({ changeType: "CLOUD_BACKUP_CHUNK_V1" }),
    ];
    requeue();
    // An image needs every record that it names. A blocked sale returns in the supported schema
    // version, but not in version 2.
    expect(rows.map(statusOf)).toEqual(["PENDING", "FAILED", "PENDING", "BLOCKED_PROTOCOL", "BLOCKED_PROTOCOL"]);
  });
});

test("an event without a revision is applied after those that have one", async () => {
  // Both events rename the same supplier, so the final name tells the order.
  const [unnumbered, numbered] = [receive(1, "Dernier", { ...chunk(2) }), receive(1, "Premier")];
  // "opaque" can't be read as a number, so this event has no place in the numbered order. It is
  // stored first here, which shows that the order of arrival doesn't decide between the two kinds.
  persistCloudEvents(ensureLocalSettings(), [{ ...unnumbered, storeRevision: "opaque" }, { ...numbered }]);
  await applyPendingInboxEvents(ensureLocalSettings());
  expect(supplierNames()).toEqual(["Dernier"]);
});
