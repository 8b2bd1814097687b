// Generating, listing, revoking and blocking activation codes.
import { createHash } from "node:crypto";
import { describe, expect, test } from "vitest";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { modulesJsonOf } from "../../../test/cloud/connect.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import { answering, changingReply, cutConnection, type Fault, loseReply } from "../../../test/cloud/faults.ts";
import type { CloudDevice } from "../../../test/cloud/store.ts";
import { auditedAs } from "../../../test/fixtures/audit.ts";
import { pngDataUrl } from "../../../test/fixtures/images.ts";
import { storeId } from "../../../test/fixtures/products.ts";
import { insertOutboxRow } from "../../../test/fixtures/sync-rows.ts";
import { addRole, addUser, addUserWith } from "../../../test/fixtures/users.ts";
import type { TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { withRequestsHeld } from "../../runtime/dispatcher.ts";
import { updateLocalSettings } from "../../sync/connection/settings.ts";
import { notePushSize } from "../../sync/run/claim.ts";
import { syncNowFromScheduler } from "../../sync/run/sync-run.ts";

/**
 * The callback below refills these five variables with a connected shop, and the helpers read them
 * at call time, so a test that reassigns `token` changes who asks from then on.
 */
let shop: TestShop;
let cloud: TestCloud;
let device: CloudDevice;
let token: string;
let userId: string;
connectShopForEachTest([], (ready) => {
  // The parentheses make this an assignment to the outer variables; a line that starts with a
  // brace would be read as a block.
  ({ shop, cloud, device } = ready);
  token = shop.token;
  // This user is the target of every generated code unless a test names another, and
  // "sales.create" is what decides the capabilities expected in the grant.
  userId = addUserWith("awa", ["sales.create"]).id;
});

const db = getDatabaseClient;
/**
 * The spread comes last, so a `userId` in the input replaces the default one.
 */
const generate = (input: { userId?: string; expiresAt?: string } = {}) =>
  shop.request("activationCodes:generate", { token, input: { userId, ...input } });
const newCode = async (input?: { expiresAt: string }) => (await generate(input)).activationCode;
/**
 * The view of a code carries no digest, so it is read from the database row and then used as the
 * key of the grant in the test cloud.
 */
const grantOf = ({ id }: { id: string }) => cloud.store.grants.get(db().get("ActivationCode", { id }).codeHash);
/**
 * Changes the grant in place, as if another till had joined with the code. The result is always an
 * object, hence truthy, which lets a fault chain it with `&&`. The offset is deliberate:
 * 03:04:05+01:00 has to come back as 02:04:05 UTC.
 */
const useInCloud = (code: { id: string }) =>
  Object.assign(grantOf(code) ?? {}, { usedAt: "2026-01-02T03:04:05+01:00" });
const statuses = async () => (await shop.request("activationCodes:list", { token })).map(({ status }) => status);

describe("generating", () => {
  test("publishes the store and a grant, and stores only the code's digest", async () => {
    // Both devices carry the notes that generation writes for awa, and only their codes differ.
    // The one that starts with "ACT-" counts as an orphan, while CAISSE-2 must survive, so the
    // audit entry below names one device and a count of 1.
    const orphan = { storeId: storeId(), userId, name: "Orphelin", notes: "Activation générée pour awa" };
    const { id: orphanId } = db().insert("StoreDevice", { ...orphan, code: "ACT-AWA-0000" });
    db().insert("StoreDevice", { ...orphan, code: "CAISSE-2" });
    // A revision padded with zeros is still a valid number: "000" has to end up as "0" in the
    // snapshot.
    cloud.failNext("/sync/bootstrap/checkpoint", answering(200, { ok: true, baseRevision: "000" }));
    const { activationCode, plainCode } = await generate();

    expect(activationCode).toMatchObject({ status: "ACTIVE", syncStatus: "SYNCED", deviceName: "Activation - awa" });
    // Hashing the plain code as returned is enough here, because a built code is already trimmed
    // and in capitals, which is the form that gets hashed.
    const codeHash = createHash("sha256").update(plainCode).digest("hex");
    expect(JSON.stringify(activationCode)).not.toContain(codeHash);
    const grant = cloud.store.grants.get(codeHash);
    // "sales.create" begins with "sales.", which adds the right to send operations to the right to
    // read that each grant has.
    expect(grant).toMatchObject({
      targetDeviceExternalId: activationCode.deviceId,
      assignedUserExternalId: userId,
      deviceCapabilities: ["sync:read", "sync:write:operations"],
    });
    expect(auditedAs("activation_devices.orphans_cleaned")).toEqual([{ deviceIds: [orphanId], count: 1 }]);

    const snapshot = cloud.store.snapshots.get(grant?.bootstrapSnapshotId ?? "");
    const events = snapshot?.eventKeys.flatMap((key) => cloud.store.eventWithKey(key) ?? []) ?? [];
    // The settings of the store, then its users and roles, have to come before the other events of
    // the snapshot.
    expect(events.slice(0, 2).map(({ eventType }) => eventType)).toEqual([
      "STORE_SETTINGS_SNAPSHOT_V1",
      "USERS_RBAC_SNAPSHOT_V1",
    ]);
    // The checksum covers one JSON line per event, with its key, type, the number 1 and payload,
    // each closed by a line feed. Spacing, field order and the order of `eventKeys` all count, so
    // a change to any of them gives another digest.
    const lines = events.map(
      (event) => `["${event.idempotencyKey}","${event.eventType}",1,${JSON.stringify(event.payload)}]\n`,
    );
    expect(snapshot).toMatchObject({
      baseRevision: "0",
      checksum: createHash("sha256").update(lines.join("")).digest("hex"),
    });
  });

  test("goes on sending the audit log and the backups, which the new till begins without", async () => {
    const modules = ["sendAuditLogs", "cloudBackup"] as const;
    updateLocalSettings({ modulesJson: modulesJsonOf(modules) });
    await shop.request("backup:create", { token });
    await generate();
    for (const _ of [1, 2]) await shop.request("cloudApi:syncNow", { token });

    const optional = ["AUDIT_LOG_APPENDED_V1", "CLOUD_BACKUP_CHUNK_V1"];
    // Filters the fixed list instead of collecting types from the events, so the result keeps the
    // order of `optional` whatever the order of the keys, and holds no type twice.
    const typesOf = (keys: Iterable<string>) =>
      optional.filter((type) => [...keys].some((key) => cloud.store.eventWithKey(key)?.eventType === type));
    expect(typesOf(cloud.store.journal.map(({ idempotencyKey }) => idempotencyKey))).toEqual(optional);
    // The journal must hold both types while no snapshot holds either, which shows that they are
    // sent to the cloud but kept out of what a new till loads.
    expect(typesOf([...cloud.store.snapshots.values()].flatMap(({ eventKeys }) => eventKeys))).toEqual([]);
  });

  test("is offered for active users with an active role, and refused for others before the cloud is asked", async () => {
    const idle = db().updateOne("Role", { id: addRole("Ancien", []).id }, { active: false });
    // Each row breaks one condition only. The last two keep awa as the user, so the expiry alone
    // is at fault.
    const refused: [input: Parameters<typeof generate>[0], code: string][] = [
      [{ userId: "nobody" }, "NOT_FOUND"],
      [{ userId: db().get("User", { isRootSuperAdmin: true }).id }, "ROOT_ACTIVATION_UNSUPPORTED"],
      [{ userId: addUser("left", { active: false }).id }, "USER_INACTIVE"],
      [{ userId: addUser("new").id }, "USER_ROLE_REQUIRED"],
      [{ userId: addUser("old", { roleId: idle.id }).id }, "ROLE_INACTIVE"],
      [{ expiresAt: "demain" }, "ACTIVATION_EXPIRY_INVALID"],
      [{ expiresAt: "2001-01-01T00:00:00Z" }, "ACTIVATION_EXPIRY_PAST"],
    ];
    // The colon after the code makes the match end there, so a longer code with the same beginning
    // would not pass.
    for (const [input, code] of refused) await expect(generate(input)).rejects.toThrow(`${code}: `);
    // The users added above are still in the database, so this also shows that the list leaves
    // them out.
    expect(await shop.request("stores:referenceUsers", { token })).toMatchObject([{ id: userId, roleName: "awa" }]);
    // The new session may manage codes but was not given "users.read", which generation requires
    // as well.
    token = shop.signInWith(["activation_codes.manage"]);
    await expect(generate()).rejects.toThrow(/^FORBIDDEN/);
    await expect(shop.request("stores:referenceUsers", { token })).rejects.toThrow(/^FORBIDDEN/);
    // Checked once at the end, this covers every refusal above: none of them reached the cloud.
    expect(cloud.calls).toEqual([]);
  });

  test("leaves neither code nor device, whichever request fails", async () => {
    // A path comes back in several rows because a request can fail in several ways: no connection,
    // a lost reply, or a reply of the right shape with a wrong value, such as "true" as text, a
    // revision of "12a" or the id of another snapshot.
    const failures: [path: string, fault: Fault, refusal: string][] = [
      ["/api/health", cutConnection, "CLOUD_ACTIVATION_PREFLIGHT_FAILED: Connexion API Cloud impossible."],
      ["/api/health", changingReply(() => ({ storage: { r2Configured: "true" } })), "CLOUD_R2_NOT_READY"],
      [
        "/sync/bootstrap/checkpoint",
        changingReply(() => ({ baseRevision: "12a" })),
        "CLOUD_BOOTSTRAP_CHECKPOINT_FAILED",
      ],
      // This till never gets that far, so its snapshot would lack what the new till is told to skip.
      ["/sync/bootstrap/checkpoint", changingReply(() => ({ baseRevision: "999" })), "CLOUD_BOOTSTRAP_UPLOAD_FAILED"],
      ["/sync/bootstrap/publish", changingReply(() => ({ bootstrapId: "other" })), "CLOUD_BOOTSTRAP_PUBLISH_FAILED"],
      ["/sync/bootstrap/checkpoint", cutConnection, "CLOUD_BOOTSTRAP_CHECKPOINT_FAILED: Connexion API Cloud"],
      ["/sync/bootstrap/publish", loseReply, "CLOUD_BOOTSTRAP_PUBLISH_FAILED: Connexion API Cloud"],
      ["/activation/grants", answering(200, { ok: false }), "CLOUD_ACTIVATION_PUBLISH_FAILED: Publication refusée"],
      ["/activation/grants", loseReply, "CLOUD_ACTIVATION_PUBLISH_FAILED: Connexion API Cloud impossible."],
    ];
    for (const [path, fault, refusal] of failures) {
      cloud.failNext(path, fault);
      await expect(generate()).rejects.toThrow(refusal);
      // Checked after every row, so that what one failure leaves behind cannot be blamed on the
      // next.
      expect([db().count("ActivationCode"), db().count("StoreDevice")]).toEqual([0, 0]);
    }
    // One grant is left, that of the last row: the cloud stored it although the reply was lost,
    // and the withdrawal of the code then revoked it. The array has one entry, so a second grant
    // would fail the match.
    expect([...cloud.store.grants.values()]).toMatchObject([{ revokedAt: expect.any(String) }]);
  });

  test("is refused before anything is queued or changed on a till that may not send the whole store", async () => {
    const { modulesJson } = db().get("CloudConnectionSettings", {});
    // The list looks generous but lacks, among others, the right to send users, without which the
    // whole store cannot be published.
    device.capabilities = ["sync:read", "sync:write:operations", "sync:write:master-data", "sync:write:configuration"];
    await expect(generate()).rejects.toThrow("CLOUD_BOOTSTRAP_NOT_ALLOWED");
    // An empty outbox and unchanged modules show that the refusal came before the preparation had
    // touched anything.
    expect([db().count("SyncOutbox"), db().get("CloudConnectionSettings", {}).modulesJson]).toEqual([0, modulesJson]);
    // A 404 from this path must not stop the generation that follows, now that "*" grants every
    // capability.
    cloud.failNext("/sync/head", answering(404));
    device.capabilities = ["*"];
    expect(await newCode()).toMatchObject({ status: "ACTIVE" });
  });

  test("reports a push that failed, and sends its events at once at the next attempt", async () => {
    for (let push = 0; push < 2; push++) cloud.failNext("/sync/push", answering(503, { message: "En maintenance." }));
    // The text after the code is the message of the cloud's own reply, passed on to the user.
    await expect(generate()).rejects.toThrow("CLOUD_BOOTSTRAP_UPLOAD_FAILED: En maintenance.");
    // The clock is not moved between the two attempts, so the events of the failed push may not
    // sit out a retry delay.
    expect(await newCode()).toMatchObject({ status: "ACTIVE" });
  });

  test("sends all that lost replies have left in the outbox, however few events a push takes", async () => {
    cloud.failNext("/sync/push", loseReply);
    expect(await newCode()).toMatchObject({ status: "ACTIVE" });
    // Iterating over the string gives eight products, each named by one digit and each with its
    // own image.
    for (const name of "12345678") {
      await shop.request("products:save", {
        token,
        product: { name, salePriceCents: 500, imageData: pngDataUrl(name) },
      });
    }
    // The scheduled run sends the products but loses the reply, so the till cannot tell what has
    // arrived.
    cloud.failNext("/sync/push", loseReply);
    await syncNowFromScheduler();
    // With one event per push, a generation that stopped after a fixed small number of pushes
    // would leave part of the outbox behind.
    notePushSize(1);
    expect(await newCode()).toMatchObject({ status: "ACTIVE" });
  });

  test("is not held up by a backup or an audit log on its way to the cloud when it has to be refused", async () => {
    // These are 120 rows that a snapshot does not need. At one event per push, sending them all
    // first would take 120 requests before the refusal.
    for (let chunk = 0; chunk < 60; chunk++) {
      insertOutboxRow({ eventType: "CLOUD_BACKUP_CHUNK_V1", aggregateType: "CloudBackup", aggregateId: `${chunk}` });
      insertOutboxRow({ eventType: "AUDIT_LOG_APPENDED_V1", aggregateType: "AuditLog", aggregateId: `${chunk}` });
    }
    // The retry lies 30 minutes ahead, so this row is not due during the test.
    insertOutboxRow({ status: "FAILED", nextRetryAt: new Date(Date.now() + 1_800_000) });
    notePushSize(1);
    cloud.failNext(
      "/sync/bootstrap/checkpoint",
      changingReply(() => ({ baseRevision: "999" })),
    );
    await expect(generate()).rejects.toThrow("CLOUD_BOOTSTRAP_UPLOAD_FAILED");
    // Rows of both kinds still wait after the refusal, which proves that generation did not empty
    // the queue before giving up.
    for (const aggregateType of ["CloudBackup", "AuditLog"]) {
      expect(db().count("SyncOutbox", { aggregateType, status: "PENDING" })).toBeGreaterThan(0);
    }
  });
});

describe("a code", () => {
  test("is listed as the cloud knows it, or as this till does when the answer is unusable", async () => {
    const expiresAt = new Date(Date.now() + 120_000);
    const used = await newCode();
    await newCode({ expiresAt: expiresAt.toISOString() });
    useInCloud(used);
    // The second and third replies are well-formed JSON with the right hashes. One has a key too
    // many and the other repeats an item, and either is enough to have the whole reply refused.
    const faults = [
      cutConnection,
      changingReply(() => ({ surplus: 1 })),
      changingReply(({ items }) => ({ items: [...items, items[0]] })),
    ];
    for (const fault of faults) {
      cloud.failNext("/activation/grants/status", fault);
      // The cloud already knows that the first code was used, yet both stay ACTIVE, since nothing
      // from an unusable reply may be stored.
      expect(await statuses()).toEqual(["ACTIVE", "ACTIVE"]);
    }
    // The clock is set to the exact moment of expiry, which already counts as expired.
    shop.setTime(expiresAt);
    // The newest code comes first, so EXPIRED belongs to the second one. This reply is usable, and
    // the use of the first code is learnt at last.
    expect(await statuses()).toEqual(["EXPIRED", "USED"]);
    expect(await shop.request("storeDevices:list", { token })).toMatchObject([
      { activationSummary: { state: "USED", lastUsedAt: "2026-01-02T02:04:05.000Z" } },
      { activationSummary: { state: "EXPIRED", nextExpiryAt: null } },
    ]);
  });

  test("whose listing waits for the cloud does not hold a restore up", async () => {
    await newCode();
    const restored = Promise.withResolvers<void>();
    // The fault runs while the listing awaits its reply, and holds the requests as a restore does
    // before it lets the cloud answer. That can succeed only if the waiting listing does not count
    // as work to be finished first.
    cloud.failNext("/activation/grants/status", async (serve) => {
      await withRequestsHeld(async () => restored.resolve());
      return serve();
    });
    const listed = statuses();
    // Had the listing ended first, the race would give an array of statuses instead of "restore".
    expect(await Promise.race([restored.promise.then(() => "restore"), listed])).toBe("restore");
    await listed;
  });

  test("is revoked only when the cloud confirms it", async () => {
    const code = await newCode();
    const revoke = () => shop.request("activationCodes:revoke", { token, codeId: code.id });
    // Success takes both status 200 and a body that says so: a bare 200 and a 201 with `ok` are
    // both refused. A 409 means a used code only when its message says so, and otherwise an
    // unexplained conflict.
    const refusals: [Fault, string][] = [
      [cutConnection, "CLOUD_ACTIVATION_REVOKE_UNREACHABLE"],
      [answering(200), "CLOUD_ACTIVATION_REVOKE_FAILED"],
      [answering(201, { ok: true }), "CLOUD_ACTIVATION_REVOKE_FAILED"],
      [answering(404, { status: "activation_grant_scope_conflict" }), "CLOUD_ACTIVATION_GRANT_SCOPE_CONFLICT"],
      [answering(409, { message: "A consumed activation grant cannot be revoked." }), "ACTIVATION_CODE_USED"],
      [answering(409), "CLOUD_ACTIVATION_REVOKE_CONFLICT"],
    ];
    for (const [fault, refusal] of refusals) {
      cloud.failNext("/activation/grants/revoke", fault);
      await expect(revoke()).rejects.toThrow(`${refusal}: `);
    }
    expect(await statuses()).toEqual(["ACTIVE"]);
    const { status, revokedAt } = await revoke();
    expect([status, grantOf(code)?.revokedAt]).toEqual(["REVOKED", expect.any(String)]);
    // Revoking again is no error, and the time of the first revocation stays.
    expect(await revoke()).toMatchObject({ revokedAt });
  });
});

describe("blocking a device's activation", () => {
  const block = (deviceId: string) => shop.request("storeDevices:blockActivation", { token, deviceId });
  const summary = async () => (await shop.request("storeDevices:list", { token }))[0]?.activationSummary;

  test("tells the cloud of a revocation that was only local", async () => {
    const { deviceId } = await newCode();
    await shop.request("storeDevices:setStatus", { token, deviceId, status: "REVOKED" });
    expect(await summary()).toMatchObject({ state: "REVOKED", cloudRevocationConfirmed: false });
    await block(deviceId);
    expect(await summary()).toMatchObject({ state: "REVOKED", cloudRevocationConfirmed: true });
  });

  test("never reports as blocked a code that was used, or that the cloud has not revoked", async () => {
    const [code, other] = [await newCode(), await newCode()];
    const { deviceId } = code;
    // The first device now has two codes and the other has none. `other` was read before the
    // change, so `other.deviceId` still names the emptied device.
    db().update("ActivationCode", { id: other.id }, { deviceId });
    await expect(block(other.deviceId)).rejects.toThrow(/^ACTIVATION_NO_AVAILABLE_CODE/);
    const served: Fault = (serve) => serve();
    const usedMeanwhile: Fault = (serve) => useInCloud(other) && serve();
    // Each row gives the faults of two successive revocation requests. The rows run in order on
    // the same two codes, so a revocation that was confirmed in the third row still stands in the
    // fourth.
    const outcomes: [Fault[], RegExp][] = [
      [[cutConnection, cutConnection], /^CLOUD_ACTIVATION_REVOKE_UNREACHABLE: .* Aucun blocage Cloud n’a été confirmé/],
      [[cutConnection, answering(403)], /^ACTIVATION_BLOCK_INCOMPLETE/],
      [[served, answering(403)], /^CLOUD_ACTIVATION_REVOKE_FORBIDDEN: .* restent acquis/],
      [[served, usedMeanwhile], /^ACTIVATION_CODE_USED: Un code a déjà été utilisé\./],
    ];
    for (const [faults, refusal] of outcomes) {
      for (const fault of faults) cloud.failNext("/activation/grants/revoke", fault);
      await expect(block(deviceId)).rejects.toThrow(refusal);
    }
    // One code ended up used and the other revoked, and for the device as a whole the use wins.
    expect(await summary()).toMatchObject({ state: "USED", used: 1, revoked: 1 });
  });
});
