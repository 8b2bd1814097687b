/*
 * Runs the outbox, checkpoints, change clock, failure classes and history pruning against the
 * database of one test shop, opened once and shared by the tests. Small helpers queue events and
 * confirm versions for the same sale, so a test states just what differs. Rows in states that a
 * push or a pull would leave behind are inserted directly, then the queue's functions are called
 * and the stored rows read back. Time-dependent behaviour is driven by setting the shop's clock.
 */
import { afterAll, beforeEach, describe, expect, test } from "vitest";
import { clearSyncTables, insertConflict, insertInboxRow, insertOutboxRow } from "../../../test/fixtures/sync-rows.ts";
import { openTestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { DatabaseError } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { sha256 } from "../contract/digests.ts";
import { envelopeSchema } from "../contract/envelope.ts";
import { NoReplyError } from "../transport/http.ts";
import { ensureSyncChangeState, hasPendingLocalChanges, markLocalChangesMaterialized } from "./change-clock.ts";
import { confirmCloudAggregateCheckpoint, findCheckpoint } from "./checkpoints.ts";
import { classifySyncFailure, exponentialRetryDelayMs, syncFailureMessage } from "./failures.ts";
import { enqueueLocalEvent, type OutgoingEvent, quarantineAccessPublication } from "./outbox.ts";
import { pruneLocalSyncHistory } from "./pruning.ts";

const shop = await openTestShop();
const db = getDatabaseClient();
afterAll(() => shop.close());
// Keys such as "a" and "k" recur between tests. A leftover row would make `enqueueLocalEvent`
// return it instead of queuing a new one.
beforeEach(clearSyncTables);

const sale = { aggregateType: "Sale", aggregateId: "s1" };
/**
 * The payload's members are out of order on purpose, to show that they are sorted before hashing.
 * `rest` comes last, so it can replace the aggregate or the event type.
 */
const enqueue = (idempotencyKey: string, rest: Partial<OutgoingEvent> = {}) =>
  enqueueLocalEvent({ eventType: "SALE_AGGREGATE_V1", ...sale, idempotencyKey, payload: { b: 1, a: 2 }, ...rest });
/**
 * The fixed hash "h" and event id "e" matter to the pruning test, where rows carrying them count
 * as proof of the checkpoint.
 */
const confirm = (aggregateVersion: string, storeRevision?: string) =>
  confirmCloudAggregateCheckpoint({ ...sale, aggregateVersion, payloadHash: "h", cloudEventId: "e", storeRevision });
const statusOf = ({ id }: { id: string }) => db.get("SyncOutbox", { id }).status;

describe("the outbox", () => {
  test("a key is queued once and keeps its first payload", () => {
    const row = enqueue("k");
    const payloadJson = '{"a":2,"b":1}';
    expect(row).toMatchObject({
      status: "PENDING",
      baseAggregateVersion: "0",
      payloadJson,
      payloadHash: sha256(payloadJson),
    });
    // The key is trimmed before the lookup, so " k " finds the row of "k". That row comes back
    // untouched, and no second log line is written.
    expect(enqueue(" k ", { payload: "other" })).toEqual(row);
    expect([db.count("SyncOutbox"), db.count("SyncLog")]).toEqual([1, 1]);
  });

  test("a new state replaces only the unsent states of its aggregate", () => {
    const statuses = ["PENDING", "FAILED", "QUARANTINED", "SYNCING", "CONFLICT", "SYNCED"] as const;
    const older = statuses.map((status) => insertOutboxRow({ ...sale, status }));
    const others = [enqueue("fact", { eventType: "SALE_CREATED" }), enqueue("other", { aggregateId: "s2" })];
    // Neither a fact about the same sale nor a state of another sale replaces anything. Checking
    // before "new" is queued pins the later change on that one call.
    expect(older.map(statusOf)).toEqual(statuses);
    enqueue("new");
    expect(older.map(statusOf)).toEqual(["SUPERSEDED", "SUPERSEDED", "SUPERSEDED", "SYNCING", "CONFLICT", "SYNCED"]);
    expect(others.map(statusOf)).toEqual(["PENDING", "PENDING"]);
  });

  test("a replaced state that comes back starts afresh on the current version; a fact has no version", () => {
    const first = enqueue("a");
    db.update("SyncOutbox", { id: first.id }, { status: "FAILED", retryCount: 3 });
    const second = enqueue("b");
    confirm("4");
    // Queuing "a" again first supersedes "b", then revives the old row: its base moves from "0" to
    // the confirmed "4", and the failure fields are reset.
    expect(enqueue("a")).toMatchObject({
      id: first.id,
      status: "PENDING",
      baseAggregateVersion: "4",
      retryCount: 0,
      lastError: null,
    });
    expect(statusOf(second)).toBe("SUPERSEDED");
    expect(enqueue("fact", { eventType: "SALE_CREATED" }).baseAggregateVersion).toBeNull();
  });

  test("an event needs a key, and a state its aggregate", () => {
    expect(() => enqueue(" ")).toThrow("Événement sync invalide.");
    expect(() => enqueue("k", { aggregateId: " " })).toThrow("SALE_AGGREGATE_V1 doit identifier son agrégat.");
  });

  test("a publication under review is held and logged once, unless it has been sent", () => {
    const [claimed, sent] = [
      insertOutboxRow({ status: "SYNCING", claimToken: "t" }),
      insertOutboxRow({ status: "SYNCED" }),
    ];
    // The second call for the claimed row passes the status check and writes again, but its log id
    // is a hash of the row id and message, so one line remains. The sent row returns before any
    // write.
    for (const { id } of [claimed, claimed, sent]) quarantineAccessPublication(id, "À vérifier.");
    expect(db.get("SyncOutbox", { id: claimed.id })).toMatchObject({
      status: "QUARANTINED",
      failureClass: "REVIEW",
      claimToken: null,
    });
    expect([statusOf(sent), db.count("SyncLog")]).toEqual(["SYNCED", 1]);
  });
});

test("a checkpoint only moves forward, and never keeps the revision of an older version", () => {
  // "012" is stored as "12". Repeating "9" without a revision leaves that revision in place, since
  // an equal version writes nothing, and "10a" is not a number.
  expect([confirm("9", "012"), confirm("9"), confirm("8"), confirm("10a")]).toEqual([
    "ADVANCED",
    "UNCHANGED",
    "STALE",
    "UNCHANGED",
  ]);
  expect(findCheckpoint(sale)).toMatchObject({ cloudVersion: "9", lastStoreRevision: "12" });
  // Versions compare as numbers: "0010" is 10 and passes 9, though as text it would sort before
  // it.
  expect(confirm("0010")).toBe("ADVANCED");
  expect(findCheckpoint(sale)).toMatchObject({ cloudVersion: "10", lastStoreRevision: null });
});

test("the clock ignores the cloud's own audit rows, but never hides a change of the shop", () => {
  const { id: auditStoreId } = db.get("Store", {});
  expect(hasPendingLocalChanges()).toBe(true);
  const captured = ensureSyncChangeState().version;
  markLocalChangesMaterialized(captured);
  enqueue("a", { auditStoreId });
  // Marking with the older captured value must not pull the clock back: it stays at `captured +
  // 1n`, where the audit write left it.
  markLocalChangesMaterialized(captured);
  expect(ensureSyncChangeState()).toMatchObject({ version: captured + 1n, materializedVersion: captured + 1n });

  // The rename puts the clock ahead, so the audit row written next must not catch it up, or the
  // new name would never be sent.
  db.update("Store", {}, { name: "Renamed" });
  enqueue("b", { auditStoreId });
  expect(hasPendingLocalChanges()).toBe(true);
});

describe("failures", () => {
  const coded = (code: string) => new AppError(code, "");

  // Several codes match more than one pattern, which pins the order of the table: MODULE_MISMATCH
  // must be met before MISMATCH, and STORE_SCOPE before DEPENDENCY.
  test.each([
    [coded("SYNC_LOCAL_CHANGES_PENDING"), "LOCAL_CHANGES", false],
    [coded("SYNC_MODULE_MISMATCH"), "PROTOCOL", true],
    [coded("CLOUD_API_TOKEN_INVALID"), "VALIDATION", true],
    [coded("SYNC_DEPENDENCY_STORE_SCOPE"), "VALIDATION", true],
    [coded("CLOUD_STORE_MAPPING_CONFLICT"), "DEPENDENCY", false],
    [coded("SYNC_IMAGE_TOO_LARGE"), "STORAGE", false],
    [coded("CLOUD_API_AUTH_FAILED"), "AUTH", false],
    [coded("CLOUD_SYNC_IN_PROGRESS"), "UNKNOWN", false],
    [new NoReplyError(false), "NETWORK", false],
    [new DatabaseError("reference", "Sale", []), "DEPENDENCY", false],
  ])("failure %# is classified", (error, failureClass, permanent) => {
    expect(classifySyncFailure(error)).toEqual({ failureClass, permanent });
  });

  test("a time-out and a failure without a message say that the events are kept", () => {
    expect(syncFailureMessage(new NoReplyError(true))).toMatch(/^Synchronisation API Cloud expirée/);
    expect(syncFailureMessage(new Error())).toMatch(/^Synchronisation API Cloud impossible/);
  });

  test("a malformed payload is described in one line", () => {
    const { error } = envelopeSchema.safeParse({ schemaVersion: 1, module: "SALE", cloudStoreId: "store", rows: [7] });
    expect(syncFailureMessage(error)).toBe("Données de synchronisation invalides: rows.0 (invalid_type).");
  });

  // 15 s doubled once is 30 s, and six times 960 s. At 2000 the power overflows to Infinity, which
  // the 30 min cap absorbs.
  test.each([
    [1, 30_000],
    [6, 960_000],
    [2000, 1_800_000],
  ])("after failure %i the wait is about %i ms", (retryCount, baseMs) => {
    // The random factor lies between 0.75 and 1.25, so a quarter of the base is the widest
    // deviation.
    expect(Math.abs(exponentialRetryDelayMs(retryCount) - baseMs)).toBeLessThanOrEqual(baseMs / 4);
  });
});

test("old history is pruned once an hour, except what is unfinished or proves something", async () => {
  const start = new Date("2026-01-01T00:00:00Z");
  const afterDays = (days: number) => shop.setTime(new Date(start.getTime() + days * 86_400_000));
  afterDays(0);
  confirm("1");
  const payloadJson = '{"rows":[{"id":"1","content":"x"}]}';
  // Three days apart exceeds the two days a skipped backup is retained once a later one exists, so
  // the first is emptied and the second stays.
  const [oldBackup, latestBackup] = [0, 3].map((day) => {
    afterDays(day);
    return insertInboxRow({ status: "SKIPPED", changeType: "CLOUD_BACKUP_CHUNK_V1", payloadJson });
  });
  afterDays(0);
  const [disputed, merged] = [insertOutboxRow({ status: "SUPERSEDED" }), insertOutboxRow({ status: "SUPERSEDED" })];
  // Each row is as old as those that go, and survives for a reason of its own: an open conflict, a
  // merge of users, a review, unfinished work, or a match with the checkpoint's "h" or "e".
  const kept = [
    disputed,
    merged,
    insertOutboxRow({ status: "FAILED" }),
    insertOutboxRow({ status: "SUPERSEDED", failureClass: "REVIEW" }),
    insertOutboxRow({ ...sale, status: "SYNCED", payloadHash: "h" }),
    insertInboxRow({ status: "SKIPPED" }),
    ...(latestBackup ? [latestBackup] : []),
    insertInboxRow({ status: "APPLIED", remoteId: "disputed" }),
    insertInboxRow({ ...sale, status: "APPLIED", remoteId: "e" }),
    insertConflict({ outboxId: disputed.id, remoteEventId: "disputed" }),
    insertConflict({ outboxId: merged.id, status: "RESOLVED", resolution: "USERS_RBAC_RECONCILED", resolvedAt: start }),
  ];
  const resolved = insertConflict({ status: "RESOLVED", resolvedAt: start });
  insertOutboxRow({ ...sale, status: "SYNCED", payloadHash: "older" });
  insertInboxRow({ ...sale, status: "APPLIED", remoteId: "older" });
  db.insert("SyncLog", { level: "INFO", message: "old" });
  const idsOf = (rows: { id: string }[]) => rows.map(({ id }) => id).sort();
  const pruneAfterDays = async (days: number) => {
    afterDays(days);
    await pruneLocalSyncHistory();
    return idsOf([
      ...db.many("SyncOutbox"),
      ...db.many("SyncInbox"),
      ...db.many("SyncConflict"),
      ...db.many("SyncLog"),
    ]);
  };

  const all = await pruneAfterDays(89.99);
  // The five extra rows are the old backup, the resolved conflict, the two "older" rows and the
  // log line.
  expect(all.length).toBe(kept.length + 5);
  const payloadOf = (row?: { id: string }) => db.get("SyncInbox", { id: row?.id ?? "" }).payloadJson;
  expect([oldBackup, latestBackup].map(payloadOf)).toEqual(["{}", '{"rows":[{"id":"1"}]}']);
  // 0.02 days is about 29 minutes, so the call returns at once although the rows have now passed
  // 90 days.
  expect(await pruneAfterDays(90.01)).toEqual(all);
  // A large shop exchanges this much within an hour.
  for (let count = 0; count < 600; count++) db.insert("SyncLog", { level: "INFO", message: "old", createdAt: start });
  // One run removes the 600 added lines as well, far below the batch limit. The resolved conflict
  // stays until 180 days have passed.
  expect(await pruneAfterDays(91)).toEqual(idsOf([...kept, resolved]));
  expect(await pruneAfterDays(181)).toEqual(idsOf(kept));
  shop.setTime(null);
});
