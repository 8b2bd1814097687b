/*
 * Exercises the cloud settings, activation by typed code, the status and the connection test
 * through the same channels the application uses. One test shop with its database serves the whole
 * file, and its sync tables are cleared before each test. Where the cloud must answer, a local
 * HTTP server plays it and keeps the requests it received, so a test can check what was sent as
 * well as what was saved. Tests often write settings or queue rows directly to create a history,
 * then send a request and read the settings back.
 */
import { afterAll, beforeEach, describe, expect, test } from "vitest";
import { auditedAs, auditRowsOf } from "../../../test/fixtures/audit.ts";
import { type Responder, startHttpServer } from "../../../test/fixtures/http-server.ts";
import { clearSyncTables, insertInboxRow, insertOutboxRow } from "../../../test/fixtures/sync-rows.ts";
import { openTestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { encryptCloudDeviceToken, readStoredDeviceToken } from "../../sync/connection/device-token.ts";
import { ensureLocalSettings, updateLocalSettings } from "../../sync/connection/settings.ts";
import { holdingSingleFlight } from "../../sync/run/single-flight.ts";
import type { SettingsInput } from "./settings-input.ts";

const shop = await openTestShop();
const { token } = shop;
const db = getDatabaseClient();
afterAll(() => shop.close());
// The store's cloud identity lives outside the sync tables, so it is reset separately. Otherwise
// an activation in one test would leave the shop bound for the next.
beforeEach(() => {
  clearSyncTables();
  db.update("Store", {}, { cloudExternalId: null });
});

/**
 * `as` takes the token of a user with fewer rights. By default the shop's own token is used.
 */
const save = (settings: SettingsInput, as = token) => shop.request("cloudApi:updateSettings", { token: as, settings });

describe("settings", () => {
  test("a text that is left out stays, a blank one is cleared, and required modules are switched on", async () => {
    // The input is untidy on purpose: a trailing slash and spaces around the organisation must
    // both be gone in what is saved.
    await save({ apiUrl: "https://user:pw@cloud.test/api/", organizationId: " org ", deviceId: "till" });
    // Address and organisation are left out here and must survive, while the blank device becomes
    // null. Switching on `syncTaxes` must bring `receiveProductsCatalog` with it but leave
    // `syncCustomers` off.
    const saved = await save({ enabled: true, deviceId: " ", modules: { syncTaxes: true } });
    expect(saved).toMatchObject({
      enabled: true,
      apiUrl: "https://user:pw@cloud.test/api",
      organizationId: "org",
      deviceId: null,
      modules: { syncTaxes: true, receiveProductsCatalog: true, syncCustomers: false },
    });
    expect(await shop.request("cloudApi:getSettings", { token })).toEqual(saved);
    // The audit shows the origin without user, password or path. There is one entry because only
    // the second save switched the connection on.
    expect(auditedAs("cloud_api.enabled")).toEqual([{ apiUrl: "https://cloud.test" }]);
  });

  test("each kind of change needs its own permission, and an unchanged form writes nothing", async () => {
    const scheduler = shop.signInWith(["settings.read", "cloud_api.read", "cloud_api.sync.configure"]);
    // `enabled` and `syncTaxes` already have these values, so they need no permission although
    // they are sent. Only the interval is a change.
    const form = { enabled: false, modules: { syncTaxes: false }, autoSyncIntervalMinutes: 10 };
    expect((await save(form, scheduler)).autoSyncIntervalMinutes).toBe(10);
    // The same form again: the log must still hold the single entry of the first save.
    await save(form, scheduler);
    expect(db.count("SyncLog")).toBe(1);
    // Each round adds one change that this user has no permission for, so every refusal has a
    // single cause.
    for (const change of [{ enabled: true }, { modules: { syncTaxes: true } }, { activationCode: "code" }]) {
      await expect(save({ ...form, ...change }, scheduler)).rejects.toThrow("FORBIDDEN");
    }
    // By now the form matches what is stored. It is refused all the same, because this user may
    // not make any kind of change.
    await expect(save(form, shop.signInWith(["settings.read", "cloud_api.read"]))).rejects.toThrow("FORBIDDEN");
  });

  // Unknown keys are refused at the top level and inside `modules`. Plain HTTP is refused for a
  // remote host but accepted for the loopback address, so the last case gets as far as a
  // connection attempt and fails there.
  test.each([
    [{ autoSyncIntervalMinutes: 61 }, "VALIDATION_ERROR"],
    [{ encryptedDeviceToken: "mine" }, "VALIDATION_ERROR"],
    [{ modules: { other: true } }, "VALIDATION_ERROR"],
    [{ apiUrl: "http://cloud.test" }, "CLOUD_API_URL_INSECURE"],
    [{ activationCode: "code" }, "CLOUD_API_NOT_CONFIGURED"],
    [{ activationCode: "code", apiUrl: "http://127.0.0.1:1" }, "CLOUD_ACTIVATION_FAILED: Connexion API Cloud"],
  ])("%j is refused", async (settings, code) => {
    // Some of these inputs do not fit `SettingsInput`, hence the unchecked request.
    await expect(shop.requestUnchecked("cloudApi:updateSettings", { token, settings })).rejects.toThrow(code);
  });

  const otherServer = { apiUrl: "https://other.test" };
  // The flag says whether the change must be blocked. An unsent event or a cursor at zero ties the
  // store and device but still lets the server change, whereas an event already sent ties the
  // server too. The last row passes because it fills an organisation that was empty and replaces
  // nothing.
  test.each<[string, () => unknown, SettingsInput, boolean]>([
    ["an unsent event", () => insertOutboxRow(), { storeId: null }, true],
    ["an unsent event", () => insertOutboxRow(), { deviceId: "other" }, true],
    ["an unsent event", () => insertOutboxRow(), otherServer, false],
    ["a cursor at zero", () => updateLocalSettings({ pullCursor: "0" }), { storeId: "other" }, true],
    ["a cursor at zero", () => updateLocalSettings({ pullCursor: "0" }), otherServer, false],
    ["a sent event", () => insertOutboxRow({ status: "SYNCED" }), otherServer, true],
    ["a received event", () => insertInboxRow(), { organizationId: "first" }, false],
  ])("after %s, change %#", async (_, addHistory, change, isBlocked) => {
    // The identity is set before the history is added, and without an organisation, which the last
    // row of the table relies on.
    updateLocalSettings({ apiUrl: "https://cloud.test", storeId: "store", deviceId: "till" });
    addHistory();
    if (isBlocked) await expect(save(change)).rejects.toThrow("CLOUD_SYNC_IDENTITY_CHANGE_BLOCKED");
    else expect(await save(change)).toMatchObject(change);
  });
});

describe("activation with a typed code", () => {
  const identity = { organizationId: "org", storeId: "store", deviceId: "till" };
  // Returns the device token that the request proposed. An answer with another token is rejected,
  // as the retry test shows.
  const accept: Responder = ({ body }) => [
    200,
    { ok: true, ...identity, deviceToken: body.deviceToken, bootstrapSnapshotId: "s" },
  ];
  const activationCode = "typed-code";

  test("a code that is no bootstrap token is exchanged, and neither code nor token is shown or logged", async () => {
    // The bootstrap address answers 403 even though its body says `ok: true`, so the code has to
    // be tried as an activation code next.
    const cloud = await startHttpServer((request, response) =>
      request.url === "/devices/bootstrap" ? [403, { ok: true }] : accept(request, response),
    );
    const saved = await save({ apiUrl: cloud.url, organizationId: "typed", storeId: "typed", activationCode });
    // The typed organisation and store give way to the identity that the cloud returned.
    expect(saved).toMatchObject({ ...identity, hasDeviceToken: true });
    // The order matters: the code first goes out as a bearer, then in the body of an exchange that
    // carries no authorization.
    expect(cloud.requests.map(({ url, headers }) => [url, headers.authorization])).toEqual([
      ["/devices/bootstrap", "Bearer typed-code"],
      ["/activation/exchange", undefined],
    ]);
    const deviceToken = await readStoredDeviceToken(ensureLocalSettings());
    // The token proposed to the cloud must be the one that can be read back from storage
    // afterwards.
    expect(cloud.requests[1]?.body).toMatchObject({ code: activationCode, deviceToken });
    // Gathers the reply, the sync log and the local audit rows in one text, so a leak in any of
    // them fails the test.
    const visible = JSON.stringify([saved, db.many("SyncLog"), auditRowsOf("local")]);
    expect(visible).not.toMatch(new RegExp(`${deviceToken}|${activationCode}`));
  });

  test("a code does not go to the address of a restored backup until that is typed here", async () => {
    const cloud = await startHttpServer(accept);
    ensureLocalSettings();
    // Written straight to the table, as a restored backup would be, so nobody has typed this
    // address here. That is why the settings show no address below although the row has one.
    db.update("CloudConnectionSettings", {}, { ...identity, apiUrl: cloud.url, pullCursor: "7" });
    const shown = await shop.request("cloudApi:getSettings", { token });
    expect(shown.apiUrl).toBeNull();
    // Neither leaving the address out nor sending null may fall back on the restored one, for
    // saving and testing alike.
    for (const apiUrl of [undefined, null]) {
      await expect(save({ apiUrl, activationCode })).rejects.toThrow("CLOUD_API_NOT_CONFIGURED");
      const testing = shop.request("cloudApi:testConnection", { token, apiUrl, activationCode });
      await expect(testing).rejects.toThrow("CLOUD_API_NOT_CONFIGURED");
    }
    // A rejection alone would not prove that the code stayed here. The server must have seen no
    // request.
    expect(cloud.requests).toEqual([]);
    // The capital letter makes the text differ from the stored address while it still names the
    // same server. It must be accepted despite the restored cursor, and shown as typed.
    const apiUrl = cloud.url.replace("http", "Http");
    expect(await save({ apiUrl, activationCode })).toMatchObject({ apiUrl, hasDeviceToken: true });
  });

  test("nothing is saved during a run, even one that began while the cloud answered", async () => {
    const run = Promise.withResolvers<void>();
    let held: Promise<void> | undefined;
    const cloud = await startHttpServer((request, response) => {
      // The run starts inside the cloud's answer, so the first activation has already been allowed
      // to begin when it does. The refusal can then only come from a check made after the reply.
      held = holdingSingleFlight(() => run.promise);
      return accept(request, response);
    });
    const activate = () => save({ enabled: true, apiUrl: cloud.url, activationCode });
    await expect(activate()).rejects.toThrow("CLOUD_SYNC_IN_PROGRESS");
    // The run is still held, so this attempt must stop before it sends anything. The single
    // request counted below proves it.
    await expect(activate()).rejects.toThrow("CLOUD_SYNC_IN_PROGRESS");
    // The run is released and awaited, so that it does not stay in progress for the following
    // tests.
    run.resolve();
    await held;
    expect(cloud.requests).toHaveLength(1);
    expect(ensureLocalSettings()).toMatchObject({ enabled: false, storeId: null });
  });

  test("a retry proposes the same token, but another server gets a new one", async () => {
    const first = await startHttpServer(() => [400, { message: "Code expiré." }]);
    // Answers with a token of its own in place of the proposed one, which makes the reply invalid.
    const second = await startHttpServer(() => [
      200,
      { ok: true, ...identity, deviceToken: "its own", bootstrapSnapshotId: "s" },
    ]);
    await expect(save({ apiUrl: first.url, activationCode })).rejects.toThrow("CLOUD_ACTIVATION_FAILED: Code expiré.");
    // No address is given, yet the request reaches the first server: the one typed in the failed
    // attempt is remembered.
    await expect(save({ activationCode })).rejects.toThrow("CLOUD_ACTIVATION_FAILED");
    await expect(save({ apiUrl: second.url, activationCode })).rejects.toThrow("CLOUD_ACTIVATION_RESPONSE_INVALID");
    // Equal bodies mean an equal proposed token, so a cloud that did accept the first attempt
    // would see the same device again.
    expect(first.requests[1]?.body).toEqual(first.requests[0]?.body);
    expect(second.requests[0]?.body.deviceToken).not.toBe(first.requests[0]?.body.deviceToken);
    expect(ensureLocalSettings().storeId).toBeNull();
  });
});

// The connection is complete from the start, so each later status comes only from the rows and
// values that the test adds.
test("the status reports the lag, and failed events only while the connection is enabled", async () => {
  const status = () => shop.request("cloudApi:getStatus", { token });
  const connection = {
    enabled: true,
    apiUrl: "https://cloud.test",
    encryptedDeviceToken: await encryptCloudDeviceToken("own"),
  };
  // The lag is 125 - 120 = 5. No revision has been applied yet, so the cursor serves as the
  // position reached.
  updateLocalSettings({ ...connection, pullCursor: "120", remoteHeadRevision: "125" });
  insertOutboxRow();
  expect(await status()).toMatchObject({ status: "READY", lastError: null, revisionLag: 5 });
  // One failed row in each queue makes two events. The row waiting since the first step is not
  // counted.
  insertOutboxRow({ status: "QUARANTINED" });
  insertInboxRow({ status: "BLOCKED_PROTOCOL" });
  expect(await status()).toMatchObject({ status: "ERROR", lastError: expect.stringContaining(": 2 événement(s)") });
  // The applied revision now counts instead of the cursor. It is ahead of the known head, 126
  // against 125, and the lag stops at 0 without going negative.
  updateLocalSettings({ enabled: false, appliedRevision: "126" });
  expect(await status()).toMatchObject({ status: "DISABLED", lastError: null, revisionLag: 0 });
});

describe("the connection test", () => {
  const check = (typed: { apiUrl?: string | null; activationCode?: string } = {}, as = token) =>
    shop.request("cloudApi:testConnection", { token: as, ...typed });

  // A lone minimum of 3 passes because no range can be compared. The first 503 shows that the
  // protocol message wins over the HTTP one, and the last row has a body that is not an object.
  test.each([
    [200, { ok: true, syncProtocol: { minimum: 3 } }, "Connexion API Cloud réussie."],
    [200, { status: "DOWN" }, "API Cloud joignable, mais son health check signale une erreur."],
    [
      503,
      { syncProtocol: { minimum: 3, maximum: 4 } },
      "Version de synchronisation incompatible. Serveur 3-4, poste 1-2.",
    ],
    [503, "busy", "API Cloud joignable, mais réponse HTTP 503."],
  ])("HTTP %i with %j", async (statusCode, body, message) => {
    const cloud = await startHttpServer(() => [statusCode, body]);
    const success = message.includes("réussie");
    expect(await check({ apiUrl: cloud.url })).toMatchObject({ success, statusCode, message });
    // The outcome is recorded, but the tested address is not saved.
    expect(ensureLocalSettings()).toMatchObject({ apiUrl: null, lastError: success ? null : message });
  });

  test("an outage keeps its first moment and the known protocol until the cloud answers again", async () => {
    let isUp = false;
    const health = {
      ok: true,
      version: "9",
      storage: { r2Configured: true },
      syncProtocol: { minimum: 1, maximum: 2 },
    };
    // Destroying the response closes the connection with no reply, which differs from an error
    // status. `isUp` lets the same address recover later.
    const cloud = await startHttpServer((_, response) => (isUp ? [200, health] : void response.destroy()));
    // Both values differ from what a fresh check would write, so overwriting either during the
    // outage would show.
    const outage = { offlineSince: new Date(0), serverMaxProtocolVersion: 1 };
    updateLocalSettings({ apiUrl: cloud.url, ...outage });
    expect(await check()).toMatchObject({
      success: false,
      statusCode: null,
      message: expect.stringContaining("impossible"),
    });
    expect(ensureLocalSettings()).toMatchObject(outage);
    isUp = true;
    expect(await check()).toMatchObject({ remoteStatus: "ok", remoteVersion: "9", r2Configured: true });
    // Recovery clears the outage, and the protocol maximum moves from 1 to the 2 that the server
    // reports.
    expect(ensureLocalSettings()).toMatchObject({ offlineSince: null, lastError: null, serverMaxProtocolVersion: 2 });
  });

  test("the stored token goes only to the stored address, and another address needs its permission", async () => {
    const cloud = await startHttpServer(() => [200, { ok: true }]);
    const elsewhere = `${cloud.url}/elsewhere`;
    updateLocalSettings({ apiUrl: cloud.url, encryptedDeviceToken: await encryptCloudDeviceToken("stored") });
    // This user may test the connection but not change it.
    const tester = shop.signInWith(["settings.read", "cloud_api.read", "cloud_api.connection.test"]);
    // The trailing slash does not make it another address, so the limited user may test it and the
    // stored token is sent.
    await check({ apiUrl: `${cloud.url}/` }, tester);
    await check({ apiUrl: elsewhere });
    await check({ activationCode: "typed" });
    await expect(check({ apiUrl: elsewhere }, tester)).rejects.toThrow("FORBIDDEN");
    await expect(check({ apiUrl: null })).rejects.toThrow("CLOUD_API_NOT_CONFIGURED");
    // Three requests for five checks: the last two were refused before anything was sent. The
    // middle one went to the other address and carries no token.
    expect(cloud.requests.map(({ headers }) => headers.authorization)).toEqual([
      "Bearer stored",
      undefined,
      "Bearer typed",
    ]);
  });
});
