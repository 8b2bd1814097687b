/*
 * Runs whole synchronisations of a test shop against a simulated cloud and checks both sides:
 * queue rows, settings, log and audit in the shop, journal and received calls in the cloud. The
 * shared shop, cloud and device are assigned anew by connectShopForEachTest, so the helpers are
 * functions that read them when called. A test typically queues rows, registers a fault for the
 * next call to a path, starts a run and compares the outcome. Runs start either as a signed-in
 * user's request or from the scheduler, and the two differ in which rows they take and how long
 * they go on.
 */
import { describe, expect, test } from "vitest";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { modulesJsonOf } from "../../../test/cloud/connect.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import { answering, changingReply, cutConnection, type Fault, loseReply } from "../../../test/cloud/faults.ts";
import type { Json } from "../../../test/cloud/route.ts";
import type { CloudDevice } from "../../../test/cloud/store.ts";
import { insertConflict, insertInboxRow, insertOutboxRow, timesLogged } from "../../../test/fixtures/sync-rows.ts";
import type { TestShop } from "../../../test/shop.ts";
import { withOtherWritersStopped } from "../../backup/restore/standstill.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { ensureLocalSettings, updateLocalSettings } from "../connection/settings.ts";
import { eventTypes } from "../contract/event-types.ts";
import { enqueueEnabledModuleSnapshots } from "../outgoing/materialize.ts";
import { checkpointVersion } from "../queue/checkpoints.ts";
import type { OutboxRow } from "../queue/rows.ts";
import { claimDueRows } from "./claim.ts";
import { holdingSingleFlight } from "./single-flight.ts";
import { syncNowFromScheduler } from "./sync-run.ts";

let shop: TestShop;
let cloud: TestCloud;
let device: CloudDevice;
connectShopForEachTest(["syncSuppliers"], (ready) => {
  ({ shop, cloud, device } = ready);
});

const db = getDatabaseClient;
const sync = () => shop.request("cloudApi:syncNow", { token: shop.token });
const later = (minutes: number) => shop.setTime(new Date(Date.now() + minutes * 60_000));
const addSupplier = (name: string) => shop.request("suppliers:create", { token: shop.token, supplier: { name } });
/**
 * The suffix is the number of the chunk. A few suppliers fit in chunk 0, and the test that needs
 * chunk 1 adds 101 of them.
 */
const suppliers = () => ({ aggregateType: "SupplierCollection", aggregateId: `${cloud.store.id}:0` });
/**
 * Gives an empty list both when the cloud holds no version of the suppliers and when the newest
 * version has no rows.
 */
const inCloud = () => ((cloud.store.newestOf(suppliers())?.payload.rows ?? []) as Json[]).map(({ name }) => name);
/**
 * One entry for each push in the order of the calls, holding the ids of its events, so batch
 * limits and order can be compared at once.
 */
const pushes = () =>
  cloud.calls.filter(({ path }) => path === "/sync/push").map(({ body }) => body.events.map(({ id }: Json) => id));
/**
 * The id decides between rows that were created in the same millisecond.
 */
const newestRow = () => db().get("SyncOutbox", {}, { orderBy: { createdAt: "desc", id: "desc" } });
const reread = ({ id }: OutboxRow) => db().get("SyncOutbox", { id });
const audited = () =>
  db()
    .many("AuditLog", { action: is({ startsWith: "cloud_api." }) }, { orderBy: { id: "asc" } })
    .map(({ action }) => action.slice("cloud_api.".length));
/** An event of a module that is off here, so that the shop does not apply its own copy. */
const queueFact = (aggregateId: string, fields: Partial<OutboxRow> = {}) =>
  insertOutboxRow({ eventType: "AUDIT_LOG_APPENDED_V1", aggregateType: "AuditLog", aggregateId, ...fields });

// The first run sends this shop's registers. The test then plays another till that publishes the
// same register under the id "theirs", and the second run has to answer with an alias from the
// local id to that one.
test("a scheduled run publishes an alias as soon as a received version proves it", async () => {
  updateLocalSettings({ modulesJson: modulesJsonOf(["syncRegistersDevices"]) });
  await syncNowFromScheduler();
  const newestOf = (type: string) => cloud.store.journal.findLast(({ eventType }) => eventType === type);
  const sent = newestOf("REGISTERS_DEVICES_SNAPSHOT_V1") ?? expect.fail("No registers were sent");
  const { id } = db().get("Register", {});
  // Replacing the id in the JSON text changes it wherever the payload mentions it and leaves the
  // rest equal, so the two versions describe the same register.
  const payload = JSON.parse(JSON.stringify(sent.payload).replaceAll(id, "theirs"));
  cloud.store.append("other-till", { ...sent, idempotencyKey: "other", payload });
  await syncNowFromScheduler();
  expect(newestOf("REFERENCE_ALIASES_V1")?.payload.rows).toMatchObject([{ id, cloudId: "theirs" }]);
});

describe("a run", () => {
  test("pulls, pushes and pulls again; the next one has nothing to do", async () => {
    await addSupplier("Moulin");
    expect(await sync()).toEqual({
      success: true,
      skipped: false,
      simulated: false,
      message: "Synchronisation API Cloud terminée: 1 événement(s) envoyé(s). 1 événement(s) reçu(s), 1 appliqué(s).",
      pendingCount: 0,
      failedCount: 0,
      sentCount: 1,
      pulledCount: 1,
    });
    // Cutting six characters removes "/sync/". The second pull fetches the event that was just
    // pushed, which is why pulledCount is 1 although no other till has sent anything.
    expect(cloud.calls.map(({ path }) => path.slice(6))).toEqual(["events", "ack", "push", "events", "ack"]);
    // Connecting has already left a first version of the suppliers in the cloud, so the state with
    // Moulin is version 2 at revision 2.
    expect([inCloud(), device.appliedRevision, checkpointVersion(suppliers())]).toEqual([["Moulin"], "2", "2"]);
    expect(audited().slice(-3)).toEqual(["sync_requested", "push_completed", "sync_completed"]);

    const message = "Aucun événement API Cloud à envoyer ou recevoir.";
    expect(await sync()).toMatchObject({ success: true, skipped: true, message });
    expect(timesLogged("Autorisations de synchronisation confirmées")).toBe(1);
    // The right to read the connection's state is not enough to start a run.
    const token = shop.signInWith(["cloud_api.read"]);
    await expect(shop.request("cloudApi:syncNow", { token })).rejects.toThrow("FORBIDDEN");
  });

  // A connection that is switched off or not set up is skipped as a success, but an activation in
  // progress is not. Of the three, the missing address alone leaves a lastError for the user to
  // see.
  test.each([
    [{ enabled: false }, true, "API Cloud désactivée.", false],
    [{ apiUrl: null }, true, "API Cloud non configurée.", true],
    [{ bootstrapState: "APPLYING" }, false, "Une activation Cloud est en cours", false],
  ] as const)("exchanges nothing with %j", async (settings, success, text, isShownAsError) => {
    updateLocalSettings(settings);
    await addSupplier("Moulin");
    expect(await sync()).toMatchObject({ success, skipped: true, message: expect.stringContaining(text) });
    expect([cloud.calls, ensureLocalSettings().lastError !== null]).toEqual([[], isShownAsError]);
  });

  // The held work takes the place first, so both scheduled calls wait for it and then share one
  // run.
  test("is shared by those who ask meanwhile, and waits for work that holds its place", async () => {
    const order: string[] = [];
    const held = holdingSingleFlight(() => addSupplier("Moulin").then(() => order.push("held")));
    const runs = Promise.all([syncNowFromScheduler(), syncNowFromScheduler()]).finally(() => order.push("run"));
    const [[first, second]] = await Promise.all([runs, held]);
    // Compared by identity, since two separate runs could return equal results.
    expect(second).toBe(first);
    // Five calls make up one run: events, ack, push, events and ack. Moulin is among what was sent
    // because the run began after the held work had ended.
    expect([order, inCloud(), cloud.calls.length]).toEqual([["held", "run"], ["Moulin"], 5]);
  });

  // The total of 62 is made of 60 facts, the one queued during the first push and the backup. The
  // batches hold 50, then 10 + 1, then the backup by itself.
  test("that a user asks for is followed by others until nothing is due, and lets a restore begin between them", async () => {
    const facts = Array.from({ length: 60 }, (_, n) => queueFact(`${n}`));
    const backup = insertOutboxRow({
      eventType: "CLOUD_BACKUP_CHUNK_V1",
      aggregateType: "CloudBackup",
      aggregateId: "b",
    });
    let restore: Promise<unknown> | undefined;
    cloud.failNext("/sync/push", (serve) => {
      facts.push(queueFact("meanwhile"));
      // The promise is kept and not awaited here, because the restore gets its turn after this run
      // and the run cannot end while the fault is waiting. Its own check finds exactly one push,
      // so it ran before the second.
      restore = withOtherWritersStopped(async () => expect(pushes()).toHaveLength(1));
      return serve();
    });
    const message = expect.stringContaining("terminée: 62 événement(s) envoyé(s).");
    expect(await sync()).toMatchObject({ success: true, message, sentCount: 62, pendingCount: 0 });
    // Without this wait, a failed expectation inside the restore would not fail the test at this
    // point.
    await restore;
    const ids = (rows: OutboxRow[]) => rows.map(({ id }) => id);
    expect(pushes()).toEqual([ids(facts.slice(0, 50)), ids(facts.slice(50)), [backup.id]]);
  });

  // The row is due in a minute, so the scheduled run passes it over. The user's run, which starts
  // behind it, takes the row without waiting for that time.
  test("that a user asks for begins after the one in progress, and sends what is set aside", async () => {
    const row = queueFact("1", { status: "FAILED", nextRetryAt: new Date(Date.now() + 60_000) });
    await Promise.all([syncNowFromScheduler(), sync()]);
    expect(reread(row).status).toBe("SYNCED");
  });

  test("that a user asks for is no success if the cloud has left out an event on the way", async () => {
    for (let n = 0; n < 60; n++) queueFact(`${n}`);
    // Drops the first result of the first batch of 50, which leaves 49 accepted and one row
    // without an answer.
    cloud.failNext(
      "/sync/push",
      changingReply(({ results }) => ({ results: results.slice(1) })),
    );
    const message = expect.stringContaining("partielle: 49/50 accepté(s), 0 conflit(s), 1 non confirmé(s).");
    expect(await sync()).toMatchObject({ success: false, message });
    expect(db().count("SyncOutbox", { status: "FAILED" })).toBe(1);
    // No row is waiting, so the remaining 10 were still sent after the partial push. The message
    // and success nevertheless keep telling of the event that was left out.
    expect(db().count("SyncOutbox", { status: "PENDING" })).toBe(0);
  });

  test("keeps its events while the cloud is away, and remembers since when", async () => {
    cloud.isOffline = true;
    await addSupplier("Moulin");
    // The pull comes first and already fails, so the supplier is not pushed and counts as pending,
    // not as failed.
    expect(await sync()).toMatchObject({ success: false, pendingCount: 1, failedCount: 0 });
    const { offlineSince } = ensureLocalSettings();
    // Moves the clock so that a start time set anew by the second failure would differ from the
    // first one.
    later(1);
    await sync();
    // The fallback "set" makes the comparison fail if the first run left offlineSince null.
    // Otherwise null would match null and prove nothing.
    expect(ensureLocalSettings()).toMatchObject({ offlineSince: offlineSince ?? "set", lastError: expect.any(String) });
    cloud.isOffline = false;
    await sync();
    expect([inCloud(), ensureLocalSettings()]).toMatchObject([["Moulin"], { offlineSince: null, lastError: null }]);
  });

  test("reports a pull that fails after the push, and only logs a refused acknowledgement", async () => {
    await addSupplier("Moulin");
    cloud.failNext("/sync/ack", answering(500));
    // Lets the first pull through unchanged, so that the 503 registered next meets the pull after
    // the push.
    cloud.failNext("/sync/events", (serve) => serve());
    cloud.failNext("/sync/events", answering(503));
    const { success, message } = await sync();
    expect(message).toMatch(/envoyé\(s\)\. Le pull a échoué: API Cloud a rejeté le pull HTTP 503\.$/);
    // The row stays SYNCED although the run is no success, because the push had been recorded
    // before the second pull failed.
    expect([success, newestRow().status, timesLogged("accusé de réception")]).toEqual([false, "SYNCED", 1]);
  });

  test("stops at a cursor that stands still", async () => {
    // An empty page that promises more would be requested again and again if the run did not
    // notice that its cursor has not moved.
    cloud.failNext("/sync/events", answering(200, { ok: true, items: [], hasMore: true }));
    expect((await sync()).message).toBe("Le curseur Cloud n’avance plus pendant le rattrapage du journal.");
  });
});

describe("the push", () => {
  // Listing a row does not make it due: the first run names the waiting row and one due row, and
  // sends just the latter. The second takes 50 of the remaining 52 small rows, and the third takes
  // the last two with the first large one.
  test("takes the oldest 50 due rows that fit its size, or only the listed ones", async () => {
    const notDue = queueFact("waits", { status: "FAILED", nextRetryAt: new Date(Date.now() + 3_600_000) });
    const rows = Array.from({ length: 53 }, (_, n) => queueFact(`${n}`, { status: n % 2 ? "FAILED" : "PENDING" }));
    const keys = [notDue, ...rows.slice(1, 2)].map((row) => row.idempotencyKey);
    // The letter takes two bytes in UTF-8, so each payload is slightly over 2 MiB. The two
    // together exceed what one push may hold, so the second goes alone.
    const large = ["a", "b"].map((id) => queueFact(id, { payloadJson: JSON.stringify({ text: "é".repeat(2 ** 20) }) }));
    for (const options of [{ outboxIdempotencyKeys: keys }, {}, {}, {}]) await syncNowFromScheduler(options);
    const pushes = cloud.calls.filter(({ path }) => path === "/sync/push");
    const batches = [rows.slice(1, 2), rows.slice(0, 51).toSpliced(1, 1), [...rows.slice(51), large[0]], [large[1]]];
    const ids = (batch: (OutboxRow | undefined)[]) => batch.map((row) => row?.id);
    expect(pushes.map(({ body }) => ids(body.events))).toEqual(batches.map(ids));
  });

  // The queue is filled in nearly the reverse of the wanted order, so sorting by age would fail
  // here. Chunk 9 has to come before chunk 10, which a comparison as text would turn round.
  test("takes records before the sales that name them, however late they were queued, and backups last", () => {
    const queued = [
      ["CLOUD_BACKUP_CHUNK_V1", "backup"],
      ["SALE_AGGREGATE_V1", "sale"],
      ["CATALOG_SNAPSHOT_V1", "store:10"],
      ["CATALOG_SNAPSHOT_V1", "store:9"],
      ["CASH_SESSION_AGGREGATE_V1", "day"],
      ["CUSTOMERS_SNAPSHOT_V1", "store:0"],
    ] as const;
    for (const [eventType, aggregateId] of queued) {
      insertOutboxRow({ eventType, aggregateType: eventTypes[eventType].aggregateType, aggregateId });
    }
    const claim = () => claimDueRows().map(({ aggregateId }) => aggregateId);
    expect(claim()).toEqual(["store:0", "store:9", "store:10", "day", "sale"]);
    // The first five rows are still claimed, so the second call finds the backup alone.
    expect(claim()).toEqual(["backup"]);
  });

  // Row 4 makes each push that contains it fail, and the recorded batches show how the size closes
  // in on it.
  test("takes half as many after a failure, twice as many after a success, and sets aside only what fails alone", async () => {
    const pushes: string[] = [];
    const pushAt = async (minutes: number) => {
      later(minutes);
      cloud.failNext("/sync/push", (serve) => {
        // The request is already in the list of calls when its fault runs, so the last call is the
        // push being answered.
        const ids = cloud.calls
          .at(-1)
          ?.body.events.map(({ aggregateId }: Json) => aggregateId)
          .join("");
        pushes.push(ids);
        return ids.includes("4") ? null : serve();
      });
      await syncNowFromScheduler();
    };
    for (const id of "12345678") queueFact(id);
    for (let minutes = 1; minutes <= 11; minutes++) await pushAt(minutes);
    // An hour later row 4 is due again and shares a push with the new row 9. That fails, the size
    // drops from 2 to 1, and 9 gets through before 4 is tried alone.
    queueFact("9");
    for (const minutes of [60, 61, 62]) await pushAt(minutes);
    // The size goes 8, 4, 2, back to 4 after "12" succeeds, then 2, 1, 2 after "3" succeeds, and
    // 1. By then row 4 has failed five times in company, so failing alone sets it aside and lets 5
    // to 8 pass.
    const untilAlone = ["12345678", "1234", "12", "3456", "34", "3", "45", "4"];
    expect(pushes).toEqual([...untilAlone, "5", "67", "8", "94", "9", "4"]);
  });

  // These rows fail while the request is being prepared, so the first call rejects instead of
  // returning a result. By the second call the bad row is in quarantine and no longer holds up the
  // sound one.
  test.each([
    ["SYNC_EVENT_TOO_LARGE", { payloadJson: JSON.stringify("x".repeat(7_337_983)) }],
    ["SYNC_EVENT_PAYLOAD_INVALID", { payloadJson: "{" }],
    ["SYNC_AGGREGATE_ID_REQUIRED", { aggregateId: null }],
  ])("sets a row aside that is refused with %s, and then sends the others", async (code, fields) => {
    const rows = [insertOutboxRow(fields), queueFact("sound")];
    await expect(sync()).rejects.toThrow(code);
    await sync();
    expect(rows.map((row) => reread(row).status)).toEqual(["QUARANTINED", "SYNCED"]);
  });

  // Each entry gives the fault, the failures the row already had, the expected class and whether
  // the shop then counts as offline. Even the hundredth failure leaves the row FAILED and not
  // QUARANTINED.
  test.each<[string, Fault, number, string, boolean]>([
    ["no reply", cutConnection, 18, "NETWORK", true],
    ["the hundredth failure", answering(500), 99, "UNKNOWN", true],
    ["no usable result", answering(200, { protocolVersion: 2 }), 0, "UNKNOWN", true],
    ["a refused token", answering(401), 0, "AUTH", false],
    ["an old protocol", answering(426), 0, "PROTOCOL", false],
  ])("fails as a whole on %s, and is tried again", async (_, fault, retryCount, failureClass, isOffline) => {
    const row = queueFact("1", { retryCount });
    cloud.failNext("/sync/push", fault);
    const { success, message } = await sync();
    // A row that fails alone with 18 or 99 earlier failures is set aside and gets a date. With
    // none it stays in line for the next push and has no date.
    const nextRetryAt = retryCount > 0 ? expect.any(Date) : null;
    const failure = { failureClass, nextRetryAt, retryCount: retryCount + 1, lastError: message };
    expect(reread(row)).toMatchObject({ ...failure, status: "FAILED", claimToken: null });
    expect([success, ensureLocalSettings().offlineSince !== null]).toEqual([false, isOffline]);
    expect(audited().slice(-2)).toEqual(["sync_requested", "sync_failed"]);
  });

  // The failure class matters here: NETWORK tells of a passing trouble, so the quarantine is
  // lifted despite 20 failures.
  test("takes up what an earlier version of the application has given up", async () => {
    const row = queueFact("1", { status: "QUARANTINED", failureClass: "NETWORK", retryCount: 20 });
    await sync();
    expect(reread(row).status).toBe("SYNCED");
  });

  test("records each result on its row, and reopens an earlier conflict", async () => {
    // Schema version 99 is one this shop cannot read, so the foreign version stays blocked in the
    // inbox and is not applied. The local change is therefore still based on version 1 while the
    // cloud is at 2.
    const unreadable = { ...cloud.store.journal[0], idempotencyKey: "theirs", schemaVersion: 99 };
    const theirs = cloud.store.append("other", unreadable as never);
    await addSupplier("Moulin");
    // Queues the snapshot of the suppliers now, so that newestRow finds it before the two facts
    // are added after it.
    await enqueueEnabledModuleSnapshots();
    const rows = [newestRow(), queueFact("1"), queueFact("2")];
    const { id } = insertConflict({ outboxId: rows[0]?.id ?? null, status: "RESOLVED", resolution: "KEEP_LOCAL" });
    // Keeps the results of the first two rows, so one push yields a conflict, an accepted row and
    // an unconfirmed one.
    cloud.failNext(
      "/sync/push",
      changingReply(({ results }) => ({ results: results.slice(0, 2) })),
    );
    // The two blocked elements are the row in conflict and the received version that could not be
    // read.
    expect((await sync()).message).toBe(
      "Synchronisation API Cloud partielle: 1/3 accepté(s), 1 conflit(s), 1 non confirmé(s). 2 élément(s) bloqué(s), en conflit ou en quarantaine nécessitent une intervention.",
    );
    expect(rows.map(reread)).toMatchObject([
      { status: "CONFLICT", lastError: "Conflit de version Cloud: base 1, actuelle 2.", retryCount: 0 },
      { status: "SYNCED" },
      { status: "FAILED", failureClass: "TRANSIENT", retryCount: 1, nextRetryAt: expect.any(Date) },
    ]);
    expect(db().get("SyncConflict", { id })).toMatchObject({
      status: "OPEN",
      resolution: null,
      currentAggregateVersion: "2",
      remoteEventId: theirs.cloudEventId,
      remotePayloadJson: JSON.stringify({ conflictReason: "AGGREGATE_VERSION", payloadHash: theirs.payloadHash }),
    });
    // Whoever synchronises by hand once a day has always something new to send.
    queueFact("3");
    await sync();
    // The unconfirmed row is sent along with the new fact, while the one in conflict still waits
    // for a decision.
    expect(rows.map((row) => reread(row).status)).toEqual(["CONFLICT", "SYNCED", "SYNCED"]);
  });

  // The cloud already knows the key of the first row from version 1, but version 2 with Moulin has
  // followed. The old state has to arrive as version 3 under a key of its own, or it would be
  // taken for a duplicate and get lost.
  test("sends a state again when the cloud knows its key from an older version", async () => {
    const first = newestRow();
    await addSupplier("Moulin");
    await sync();
    db().update("SyncOutbox", { id: first.id }, { status: "PENDING", baseAggregateVersion: "2" });
    await sync();
    await sync();
    expect(cloud.store.newestOf(suppliers())).toMatchObject({
      aggregateVersion: "3",
      idempotencyKey: `${first.idempotencyKey}:2`,
      payloadHash: first.payloadHash,
    });
  });

  test("holds an event that the cloud refuses against its own word, and resumes it only once", async () => {
    // Makes the reply to the pull claim every right, while the device itself lacks the one for
    // master data. The shop therefore sends the event and is refused.
    const allowAll = changingReply(() => ({ capabilities: ["*"] }));
    device.capabilities = ["sync:read", "sync:write:operations"];
    await addSupplier("Moulin");
    const lastError = "Device capability required: sync:write:master-data.";
    // The first refusal gives a count of 1, and the one resumption is refused too and gives 2. The
    // third run leaves the row alone, so the count stays at 2.
    for (const retryCount of [1, 2, 2]) {
      cloud.failNext("/sync/events", allowAll);
      expect((await sync()).success).toBe(false);
      expect(newestRow()).toMatchObject({ status: "QUARANTINED", failureClass: "AUTH", lastError, retryCount });
    }
    // With an honest reply the shop knows that it may not send suppliers, so it withdraws the row
    // and the run succeeds. Once the right is back, the current state is sent after all.
    expect([(await sync()).success, newestRow().status, inCloud()]).toEqual([true, "SUPERSEDED", []]);
    device.capabilities = ["*"];
    expect([(await sync()).success, inCloud()]).toEqual([true, ["Moulin"]]);
  });

  test("the pages learn whether changes of users stay on this till", async () => {
    const read = () => shop.request("settings:getRuntime", { token: shop.token });
    expect(await read()).toMatchObject({ isEnrolled: true, keepsUserChanges: true });
    updateLocalSettings({ modulesJson: modulesJsonOf(["receiveUsersRolesPermissions"]) });
    const states = [];
    // The index serves as the number of minutes, so the clock moves on between the runs. User
    // changes stay on this till exactly while the device may just read.
    for (const [minutes, capability] of ["*", "sync:read", "*"].entries()) {
      device.capabilities = [capability];
      later(minutes);
      await sync();
      states.push((await read()).keepsUserChanges);
    }
    expect(states).toEqual([false, true, false]);
  });
});

describe("after a push whose outcome is unknown", () => {
  // Moulin is dated nine minutes ahead, so the row with Laiterie looks older than the one before
  // it. Choosing the newest state by date alone would drop Laiterie.
  test("a change is sent although the one before is dated in the future", async () => {
    later(9);
    await addSupplier("Moulin");
    await sync();
    shop.setTime(null);
    await addSupplier("Laiterie");
    // The helper is declared further down, which works because the test body runs after the whole
    // describe block has been evaluated.
    await killedDuringPush(false)();
    await syncNowFromScheduler();
    expect(inCloud()).toEqual(["Moulin", "Laiterie"]);
  });

  // Claims the rows and records no outcome, which leaves them as a process that died in mid-push
  // would. With hasArrived the cloud has also received the events, and the shop does not know it.
  const killedDuringPush = (hasArrived: boolean) => async () => {
    await enqueueEnabledModuleSnapshots();
    for (const row of claimDueRows()) {
      if (hasArrived) cloud.store.receive(device, { ...row, payload: JSON.parse(row.payloadJson) });
    }
  };
  const withLostReply = () => {
    cloud.failNext("/sync/push", loseReply);
    return sync();
  };

  // The last number is the revision expected at the end. Connecting made revision 1 and Moulin
  // makes 2. Laiterie adds a third if the first push arrived; if it did not, one state with both
  // names replaces the unsent one and the count stays at 2.
  test.each([
    ["the reply was lost", withLostReply, [], 2],
    ["the reply was lost and the data changed again", withLostReply, ["Laiterie"], 3],
    ["the process died before the push arrived", killedDuringPush(false), [], 2],
    ["it died before, and the data changed again", killedDuringPush(false), ["Laiterie"], 2],
    ["it died after the push arrived", killedDuringPush(true), [], 2],
    ["it died after, and the data changed again", killedDuringPush(true), ["Laiterie"], 3],
  ])("at the next run nothing is lost, doubled or in conflict: %s", async (_, interrupt, more, versions) => {
    await addSupplier("Moulin");
    await interrupt();
    for (const name of more) await addSupplier(name);
    expect(await sync()).toMatchObject({ success: true, pendingCount: 0, failedCount: 0 });
    expect([inCloud(), device.appliedRevision]).toEqual([["Moulin", ...more], String(versions)]);
    // A row left in any other status would be an event that is stuck or would be sent again.
    expect(db().count("SyncOutbox", { status: is({ notIn: ["SYNCED", "SUPERSEDED"] }) })).toBe(0);
  });
});

test("a version that is older than this workstation's journal is replaced, since nobody could choose it", async () => {
  const chunk = { aggregateType: "SupplierCollection", aggregateId: `${cloud.store.id}:1` };
  const event = { eventType: "SUPPLIERS_SNAPSHOT_V1", ...chunk, payload: {} };
  for (const idempotencyKey of ["1", "2"]) cloud.store.append("other", { ...event, idempotencyKey });
  const revision = String(cloud.store.journal.length);
  // Puts the shop's cursor at the end of the journal, so it does not pull the two foreign versions
  // of chunk 1 and cannot know of them.
  updateLocalSettings({ pullCursor: revision, appliedRevision: revision });
  // Counts from 0 to 100, which makes 101 suppliers and so fills chunk 1 as well.
  for (let count = 0; count <= 100; count++) await addSupplier(`Grossiste ${count}`);
  // The results of these two runs are left open, since the shop first has to find out about the
  // foreign versions. The third run has to succeed.
  for (const _ of [1, 2]) await sync();
  expect(await sync()).toMatchObject({ success: true });
  expect(cloud.store.newestOf(chunk)).toMatchObject({ deviceId: device.id, aggregateVersion: "3" });
});

// The three suppliers take revisions 2, 3 and 4. With the inbox row of 2 gone and the applied
// revision set back to 1, the shop has to step over the gap to reach 4.
test("a revision that was pruned does not hold up the applied revision", async () => {
  for (const name of ["Moulin", "Laiterie", "Grossiste"]) {
    await addSupplier(name);
    await sync();
  }
  db().delete("SyncInbox", { storeRevision: "2" });
  updateLocalSettings({ appliedRevision: "1" });
  await sync();
  expect(device.appliedRevision).toBe("4");
});

describe("a workstation from before aggregate versions", () => {
  // Takes away the checkpoints and the mark that they were downloaded, so the next run has to
  // fetch them again.
  const forgetCheckpoints = () => {
    db().delete("SyncAggregateCheckpoint", {});
    updateLocalSettings({ checkpointBaselineRevision: null });
  };
  const inConflict = (fields: Partial<OutboxRow>) => {
    const { id, aggregateId } = insertOutboxRow({ status: "CONFLICT", baseAggregateVersion: "0", ...fields });
    return insertConflict({ outboxId: id, aggregateId: aggregateId ?? "", baseAggregateVersion: "0" }).id;
  };

  test("downloads its checkpoints once, and settles the conflicts that their lack caused", async () => {
    for (let n = 0; n < 60; n++) queueFact(`${n}`);
    for (const _ of [1, 2]) await sync();
    const sent = db().get("SyncOutbox", suppliers());
    // The same content with its keys in reverse order, so the conflict can be settled as a match
    // just if payloads are compared by meaning and not by text.
    const reordered = JSON.stringify(Object.fromEntries(Object.entries(JSON.parse(sent.payloadJson)).reverse()));
    const conflicts = [
      inConflict({ ...suppliers(), payloadJson: reordered }),
      inConflict({ ...suppliers(), payloadJson: '{"other":1}' }),
      inConflict({ status: "SYNCED" }),
    ];
    // The date is far in the future, so waiting for the retry cannot explain a row that gets
    // applied.
    const stuck = { status: "FAILED", failureClass: "DEPENDENCY", nextRetryAt: new Date("2999-01-01") } as const;
    const received = ["1", null].map((aggregateVersion) =>
      insertInboxRow({ ...suppliers(), ...stuck, aggregateVersion }),
    );
    forgetCheckpoints();
    // The second run shows that the download is not repeated: the two calls counted below are the
    // pages of a single download.
    for (const _ of [1, 2]) await sync();

    expect(cloud.calls.filter(({ path }) => path === "/sync/checkpoints")).toHaveLength(2);
    // The 61 checkpoints are the 60 facts and the suppliers.
    expect([db().count("SyncAggregateCheckpoint"), ensureLocalSettings().checkpointBaselineRevision]).toEqual([
      61,
      "61",
    ]);
    expect(conflicts.map((id) => db().get("SyncConflict", { id }))).toMatchObject([
      { resolution: "MIGRATION_BASELINE_MATCH", resolutionPayloadJson: expect.stringContaining(sent.id) },
      {
        resolution: "MIGRATION_REBASED",
        resolutionPayloadJson: '{"baselineRevision":"61","baseAggregateVersion":"1"}',
      },
      { status: "OPEN" },
    ]);
    // The conflict with other content was rebased from version 0 to 1 and then sent, so its
    // payload is now the newest in the cloud.
    expect(cloud.store.newestOf(suppliers())?.payload).toEqual({ other: 1 });
    // The checkpoint for version 1 settles the received row that names this version. The row
    // without a version cannot be compared with it and stays FAILED.
    expect(received.map(({ id }) => db().get("SyncInbox", { id }).status)).toEqual(["APPLIED", "FAILED"]);
  });

  test.each([
    [{ atRevision: 1 }, "point de référence différent"],
    [{ items: [{ aggregateType: "Sale" }] }, "checkpoint d’agrégat incomplet"],
    [{ hasMore: true, nextCursor: "0" }, "n’avance plus"],
    [{ ok: false }, "refusée (HTTP 200)"],
  ])("exchanges nothing else while the download fails: %j", async (changes, text) => {
    forgetCheckpoints();
    // Registered twice, so that a second request in the same run meets the changed reply too.
    for (const _ of [1, 2])
      cloud.failNext(
        "/sync/checkpoints",
        changingReply(() => changes),
      );
    expect(await sync()).toMatchObject({ success: false, message: expect.stringContaining(text) });
    // The set ignores how often the download was tried and shows that neither a pull nor a push
    // took place.
    expect(new Set(cloud.calls.map(({ path }) => path))).toEqual(new Set(["/sync/checkpoints"]));
    // The baseline stays unset, so a broken download is not mistaken for a finished one and a
    // later run can start it again.
    expect(ensureLocalSettings().checkpointBaselineRevision).toBeNull();
  });
});
