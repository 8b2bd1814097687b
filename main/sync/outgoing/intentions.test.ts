/*
 * Runs the preparation of catalog and cash session events against a real test database, with rows
 * placed in the outbox, the inbox and the checkpoints. One scene per event type supplies a fresh
 * event, a stored twin, and helpers that insert rows and work out the expected key. The tests then
 * check whether an event reuses a stored row, is dropped or becomes a new intention. The sync
 * tables are cleared before each test, so a scene starts without a checkpoint.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { clearSyncTables, insertInboxRow, insertOutboxRow } from "../../../test/fixtures/sync-rows.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { stablePayloadHash } from "../contract/digests.ts";
import { envelopeOf, type LocalSyncEvent } from "../contract/envelope.ts";
import { storeCheckpoint } from "../queue/checkpoints.ts";
import { prepareCatalogSyncEvent, prepareOperationalSyncEvent } from "./intentions.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
beforeEach(clearSyncTables);
afterAll(() => shop.close());

const createdAt = "2026-01-01T00:00:00.000Z";
const session = { id: "day", registerId: "r", openedById: "u", status: "OPEN", createdAt, openedAt: createdAt };

/**
 * The key starts are spelled out here, so a change of key format fails these tests. An operation's
 * hash also covers the event type; the catalog's covers the aggregate alone.
 */
const families = [
  {
    eventType: "CATALOG_SNAPSHOT_V1",
    aggregate: { aggregateType: "CatalogCollection", aggregateId: "store:0" },
    row: { entity: "PRODUCT", id: "rice" },
    prepare: prepareCatalogSyncEvent,
    keyStart: `catalog:v2:${stablePayloadHash(["CatalogCollection", "store:0"])}`,
  },
  {
    eventType: "CASH_SESSION_AGGREGATE_V1",
    aggregate: { aggregateType: "CashSession", aggregateId: "day" },
    row: session,
    prepare: prepareOperationalSyncEvent,
    keyStart: `operations:v2:${stablePayloadHash(["CASH_SESSION_AGGREGATE_V1", "CashSession", "day"])}`,
  },
] as const;

/** A fresh event, and a stored payload that differs from it only in its local bookkeeping. */
function scene({ eventType, aggregate, row, prepare, keyStart }: (typeof families)[number]) {
  const payloadWith = (members: object) => envelopeOf(eventType, "store", [{ ...row, ...members }]);
  const event: LocalSyncEvent = { eventType, ...aggregate, idempotencyKey: "built", payload: payloadWith({}) };
  // The other store id changes the payload's hash but not its projection, so a result shows which
  // of the two payloads was taken.
  const stored = payloadWith({ storeId: "elsewhere" });
  const [payloadJson, payloadHash] = [JSON.stringify(stored), stablePayloadHash(stored)];
  return {
    event,
    stored,
    payloadWith,
    keyOf: (version: string, payload: unknown) => `${keyStart}:${version}:${stablePayloadHash(payload)}`,
    prepared: (changes: Partial<LocalSyncEvent> = {}, force = false) => prepare({ ...event, ...changes }, { force }),
    sent: (fields: Parameters<typeof insertOutboxRow>[0]) =>
      insertOutboxRow({ eventType, ...aggregate, payloadJson, payloadHash, ...fields }),
    // Version 7 and the remote id match what confirm("7") stores; the inbox row counts as the
    // checkpoint's version only if both agree.
    received: (fields: Parameters<typeof insertInboxRow>[0] = {}) =>
      insertInboxRow({
        ...{ changeType: eventType, ...aggregate, payloadJson, aggregateVersion: "7", remoteId: "remote" },
        ...{ status: "APPLIED", appliedAt: new Date(), sourceStoreId: "store", ...fields },
      }),
    confirm: (aggregateVersion: string) =>
      storeCheckpoint({ ...aggregate, aggregateVersion, payloadHash, cloudEventId: "remote" }),
  };
}

test.each(families)(
  "$eventType takes over a waiting row with the same data, and follows one with other data",
  (family) => {
    const { event, stored, prepared, sent, keyOf, payloadWith } = scene(family);
    expect(prepared()?.idempotencyKey).toBe(keyOf("0", event.payload));

    // A row in conflict still counts as waiting, so its key and payload are taken over.
    const { id, idempotencyKey } = sent({ status: "CONFLICT" });
    expect(prepared()).toMatchObject({ idempotencyKey, payload: stored });
    const payload = payloadWith({ note: "changed" });
    // Without a checkpoint the version is 0, and the waiting row's id is hashed into the key's
    // end.
    const key = `${keyOf("0", payload)}:after:${stablePayloadHash(id)}`;
    expect(prepared({ payload })).toMatchObject({ idempotencyKey: key, operationId: key, payload });
  },
);

test.each(families)("$eventType is dropped when one applied event proves that the cloud has it", (family) => {
  const { event, stored, prepared, received, confirm, keyOf } = scene(family);
  confirm("7");
  received();
  expect(prepared()).toBeNull();
  // Forcing sends the applied payload again, not the fresh one, under a key for version 7.
  expect(prepared({}, true)).toMatchObject({ idempotencyKey: keyOf("7", stored), payload: stored });

  // A second inbox row with the same remote id ends the proof, so the event goes out with its own
  // payload.
  received();
  expect(prepared()?.idempotencyKey).toBe(keyOf("7", event.payload));
});

test("an operation is stricter than the catalog about versions", () => {
  const [catalog, operation] = [scene(families[0]), scene(families[1])];
  for (const { confirm, sent } of [catalog, operation]) {
    confirm("7");
    // The row was built on version 3, so it did not become version 7. The catalog reuses it all
    // the same; the operation needs that match and makes a new intention.
    sent({ status: "SYNCED", syncedAt: new Date(), baseAggregateVersion: "3" });
  }
  expect(catalog.prepared()?.payload).toEqual(catalog.stored);
  expect(operation.prepared()?.idempotencyKey).toBe(operation.keyOf("7", operation.event.payload));

  // The catalog reads 007 as 7, while an operation accepts only the canonical spelling.
  for (const { confirm } of [catalog, operation]) confirm("007");
  const payload = catalog.payloadWith({ name: "Riz" });
  expect(catalog.prepared({ payload })?.idempotencyKey).toBe(catalog.keyOf("7", payload));
  expect(operation.prepared).toThrow("La version confirmée de l’opération est invalide.");
  // The row's id is still "day", and this is refused before the checkpoint is read.
  expect(() => operation.prepared({ aggregateId: "other" })).toThrow("ne correspond pas à son identité");
});
