// One shop from its first start to three tills, through the channels that its people use. Each test continues the last.
import { readdirSync, readFileSync, statSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import type { Channel } from "../../bridge/types.ts";
import { allPermissionKeys } from "../../shared/access/permission-catalog.ts";
import { bootstrapToken } from "../../test/cloud/activation-routes.ts";
import { startTestCloud, type TestCloud } from "../../test/cloud/cloud.ts";
import { loseReply } from "../../test/cloud/faults.ts";
import { settle, syncTill, type Till } from "../../test/cloud/two-tills.ts";
import { eventually } from "../../test/eventually.ts";
import { openCashDay } from "../../test/fixtures/cash-day.ts";
import { imageLabelOf, pngDataUrl } from "../../test/fixtures/images.ts";
import { sell } from "../../test/fixtures/sales.ts";
import { password } from "../../test/fixtures/users.ts";
import { differences } from "../../test/histories/differences.ts";
import { type OtherTill, openOtherTill } from "../../test/other-till.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { stopCloudSyncScheduler, waitForCloudSyncRun } from "../sync/scheduler.ts";

/**
 * Vitest runs these tests in order, and they share this state, so none can run alone. The wrappers
 * a and b stand for the first and second till, and the helpers below take such a wrapper. The
 * variable b works on the database of this process, which getDatabaseClient returns.
 */
let cloud: TestCloud;
let first: OtherTill;
let second: TestShop;
let a: Till;
let b: Till;
/**
 * Filled by newCode in the order of generation. The last test expects exactly one recorded reply
 * for each entry, so a code generated without newCode would go unsearched.
 */
const plainCodes: string[] = [];
/** Every reply of both tills, as text. */
const replies: { source: string; text: string }[] = [];

/**
 * Wraps a till so that its replies can be searched at the end. A rejection is kept as text too,
 * since an error message could also carry a code. The original promise is returned, so the test
 * still sees the failure itself.
 */
function recording(till: Pick<OtherTill, "requestUnchecked" | "database">): Till {
  const request = async (channel: Channel, payload?: unknown) => {
    const reply = till.requestUnchecked(channel, payload);
    // Awaited before the return, so the reply is on record when the caller goes on. The token
    // starts empty until signIn sets it.
    replies.push({ source: channel, text: await reply.then(JSON.stringify, String) });
    return reply;
  };
  return { database: till.database, request: request as Till["request"], token: "" };
}

beforeAll(async () => {
  [cloud, first, second] = await Promise.all([startTestCloud(), openOtherTill(), openTestShop()]);
  a = recording(first);
  // The client is fetched only after openTestShop has resolved.
  b = recording({ ...second, database: getDatabaseClient() });
});
afterAll(() => Promise.all([first.close(), second.close(), cloud.stop()]));

/**
 * The session token is kept on the till, and a later sign-in replaces it. Code that destructures
 * the token must therefore do so after signing in.
 */
async function signIn(till: Till, username: string): Promise<void> {
  till.token = (await till.request("auth:loginWithPassword", { username, password })).token;
}
/**
 * The code is always made on the first till and for awa, so that user must already exist there.
 * The result holds the fields that an activation form needs besides the device name.
 */
async function newCode() {
  const userId = a.database.get("User", { username: "awa" }).id;
  const { plainCode } = await a.request("activationCodes:generate", { token: a.token, input: { userId } });
  plainCodes.push(plainCode);
  return { apiUrl: cloud.apiUrl, activationCode: plainCode };
}
/**
 * Read again at each call, so the stock and image path are current.
 */
const tea = ({ database }: Till) => database.get("Product", { name: "Thé" });
const supplier = ({ database }: Till) => database.get("Supplier", {});
/**
 * Each call takes one unit from a stock of 20, which lets the tests derive the expected stock from
 * the number of sales.
 */
const sellTea = (till: Till) => sell(till, [{ productId: tea(till).id, quantity: 1 }]);
const renameSupplier = (till: Till, name: string) =>
  till.request("suppliers:update", { token: till.token, supplierId: supplier(till).id, supplier: { name } });
/** Puts the events with this status back into the queue, and returns their types. */
async function retry({ request, token, database }: Till, status: "FAILED" | "QUARANTINED"): Promise<string[]> {
  // The rows are read once before the first retry, because retrying may change the status by which
  // they are selected.
  const rows = database.many("SyncOutbox", { status });
  for (const { id } of rows) await request("cloudApi:retryOutbox", { token, outboxId: id });
  return rows.map(({ eventType }) => eventType);
}

describe("a shop's life in the cloud", { timeout: 120_000 }, () => {
  test("the first till is set up, tests its connection and activates", async () => {
    const root = { fullName: "Inês Rocha", username: "admin", password, confirmPassword: password };
    await a.request("auth:completeInitialSetup", root);
    await signIn(a, "admin");
    const { request, token } = a;
    // Product and supplier exist before the shop is connected, so the activation has to deal with
    // data that is already there.
    const imageData = pngDataUrl("tea");
    await request("products:save", {
      token,
      product: { name: "Thé", salePriceCents: 500, stockQuantity: 20, imageData },
    });
    await request("suppliers:create", { token, supplier: { name: "Grossiste" } });

    const { apiUrl, store } = cloud;
    expect(await request("cloudApi:testConnection", { token, apiUrl })).toMatchObject({ success: true });
    const identity = { organizationId: store.organizationId, storeId: store.id, activationCode: bootstrapToken };
    const settings = { enabled: true, apiUrl, ...identity, modules: { syncProductImages: true } };
    // Saving the settings with an activation code is what activates the first till; the second and
    // third use auth:activateInitialDevice instead.
    expect(await request("cloudApi:updateSettings", { token, settings })).toMatchObject({ hasDeviceToken: true });
    // Checked without polling: the image event must be in the journal by the time the settings
    // call has answered.
    expect(store.journal.map(({ eventType }) => eventType)).toContain("PRODUCT_IMAGE_ASSET_V1");
  });

  test("a second till joins with a code, and its user signs in", async () => {
    const { request, token } = a;
    // Role and user are created on the first till only. That awa can sign in on the second till
    // later shows that both came across with the activation.
    const role = await request("roles:create", { token, role: { name: "Gérante" } });
    await request("roles:updatePermissions", { token, roleId: role.id, permissionKeys: [...allPermissionKeys] });
    const user = { username: "awa", fullName: "Awa Diallo", password, roleId: role.id };
    await request("users:create", { token, user });

    const form = { ...(await newCode()), deviceName: "Caisse 2" };
    // An unexpected failure writes the technical log, which the last test reads.
    const fullDisk = "TEMP TRIGGER full_disk BEFORE INSERT ON SyncInbox BEGIN SELECT RAISE(ABORT, 'full'); END";
    // The trigger makes each insert into SyncInbox abort, so the activation breaks partway. It is
    // temporary and belongs to this connection, and it must be dropped before the next attempt.
    b.database.connection.exec(`CREATE ${fullDisk}`);
    await expect(b.request("auth:activateInitialDevice", form)).rejects.toThrow(/^INTERNAL_ERROR/);
    b.database.connection.exec("DROP TRIGGER full_disk");
    // The same form is sent again, so a failed activation must leave the code usable.
    await b.request("auth:activateInitialDevice", form);
    await signIn(b, "admin");
    // The second sign-in replaces the admin's token, so the second till acts as awa from here on.
    await signIn(b, "awa");
    expect(imageLabelOf(b.database, tea(b).imagePath)).toBe("tea");
    // The array must match in length as well: one code was made, and two attempts with it leave
    // one used entry.
    expect(await request("activationCodes:list", { token })).toMatchObject([{ status: "USED" }]);
  });

  test("it sends its first sale by itself, and the first till sees it", async () => {
    await openCashDay(b);
    const { id } = await sellTea(b);
    // No sync is requested here, so the event can arrive only through the till's own scheduler.
    await eventually(() => cloud.store.journal.some((event) => event.eventType === "SALE_AGGREGATE_V1"));
    // From here on the test decides when the tills exchange.
    stopCloudSyncScheduler();
    // Stopping the scheduler does not cover a run already under way; it has to end before the test
    // takes over the exchange.
    await waitForCloudSyncRun();
    await settle([b, a]);
    expect(await a.request("sales:list", { token: a.token })).toMatchObject({ items: [{ id }] });
    // One sale so far: 20 - 1 = 19.
    expect(tea(a).stockQuantity).toBe(19);
  });

  test("a supplier is changed on both, and the conflict is resolved", async () => {
    await renameSupplier(a, "Grossiste du port");
    await renameSupplier(b, "Grossiste du marché");
    // The order decides where the conflict appears. The first till's name reaches the cloud first,
    // so the second till meets it with its own unsent change and holds the open conflict.
    await syncTill(a);
    await syncTill(b);
    const { items } = await b.request("cloudApi:listConflicts", { token: b.token });
    expect(items).toMatchObject([{ status: "OPEN", eventType: "SUPPLIERS_SNAPSHOT_V1" }]);
    // The expectation above has already proved that there is an item; the empty fallback only
    // satisfies the type.
    const conflictId = items[0]?.id ?? "";
    await b.request("cloudApi:resolveConflict", { token: b.token, conflictId, resolution: "KEEP_LOCAL" });
    await settle([b, a]);
    // KEEP_LOCAL was chosen on the second till, so its name must replace the first till's on both
    // sides.
    expect([supplier(a).name, supplier(b).name]).toEqual(["Grossiste du marché", "Grossiste du marché"]);
  });

  test("the right to send sales is taken from the second till, and given back", async () => {
    const { request, token } = a;
    const { items } = await request("storeDevices:listActivated", { token });
    const device = items.find(({ name }) => name === "Caisse 2");
    const [deviceId, all] = [device?.id ?? "", device?.capabilities ?? []];
    const fewer = all.filter((capability) => capability !== "sync:write:operations");
    // The expected list is the one just read. The call that gives the right back swaps the two
    // lists, because the reduced one is then in force.
    await request("storeDevices:updateCapabilities", {
      token,
      deviceId,
      capabilities: fewer,
      expectedCapabilities: all,
    });
    await sellTea(b);
    // A sale that may not be sent does not make the run fail. It stays on the second till, and the
    // first still counts one sale.
    expect((await syncTill(b)).success).toBe(true);
    await syncTill(a);
    expect(a.database.count("Sale")).toBe(1);

    await request("storeDevices:updateCapabilities", {
      token,
      deviceId,
      capabilities: all,
      expectedCapabilities: fewer,
    });
    // No retry is needed: once the right is back, an ordinary run sends the sale that was held
    // back, and the count becomes 2.
    await syncTill(b);
    await syncTill(a);
    expect(a.database.count("Sale")).toBe(2);
    await settle([b, a]);
  });

  test("its token is rotated, a reply is lost, and the network is cut and comes back", async () => {
    // Devices are in the order in which they joined, so index 1 is the second till. A function is
    // used because the token has to be read both before and after the rotation.
    const tokenOfB = () => cloud.store.devices[1]?.token;
    const before = tokenOfB();
    await b.request("cloudApi:rotateDeviceToken", { token: b.token });
    expect(tokenOfB()).not.toBe(before);

    await sellTea(b);
    // The second till gets no confirmation for this push, so the same sale may be sent again. The
    // counts below would show a sale that was applied twice.
    cloud.failNext("/sync/push", loseReply);
    await syncTill(b);
    cloud.isOffline = true;
    // Selling must work without a network; only the exchange fails, which the status then reports.
    await sellTea(b);
    await syncTill(b);
    expect(await b.request("cloudApi:getStatus", { token: b.token })).toMatchObject({ status: "ERROR" });

    cloud.isOffline = false;
    // Puts the failed events back into the queue, so that settling does not depend on their retry
    // time.
    await retry(b, "FAILED");
    await settle([b, a]);
    for (const till of [a, b]) {
      // One sale from the start, one that was held back and two from this test make 4, and 20 - 4
      // = 16.
      expect([till.database.count("Sale"), tea(till).stockQuantity]).toEqual([4, 16]);
      expect(await till.request("cloudApi:getStatus", { token: till.token })).toMatchObject({ status: "READY" });
    }
  });

  test("a third till joins later, and gets the sales of the second too", async () => {
    const third = await openOtherTill();
    // Registered right after opening, so the till is closed even if an expectation below fails.
    onTestFinished(() => third.close());
    await third.request("auth:activateInitialDevice", { ...(await newCode()), deviceName: "Caisse 3" });
    // Counted without a sync run in between, so the sales must have arrived with the activation
    // itself.
    expect(third.database.count("Sale")).toBe(4);
    expect(differences(a.database, third.database)).toEqual([]);
  });

  test("no token or code is in a file, an export or a reply, but for the reply that hands the code out", async () => {
    // The answers are not looked at here; the wrapper records them for the search below.
    for (const { request, token } of [a, b]) {
      await request("cloudApi:exportAuditCsv", { token });
      await request("cloudApi:listLogs", { token });
      await request("cloudApi:getSettings", { token });
      await request("storeDevices:list", { token });
    }
    // Log lines may still be waiting in memory, and the search reads only what is on disk.
    await technicalLogger.flush();
    // Latin-1 maps each byte to one character, so plain secrets can be found in binary files such
    // as the database too.
    const files = [first, second]
      .flatMap(({ dataDirectory }) =>
        readdirSync(dataDirectory, { recursive: true, encoding: "utf8" }).map((name) => path.join(dataDirectory, name)),
      )
      .filter((file) => statSync(file).isFile())
      .map((file) => ({ source: file, text: readFileSync(file, "latin1") }));
    // Guards the search itself: the failed activation wrote this log event, so its absence would
    // mean that the log was not among the files read.
    expect(files.some(({ text }) => text.includes("ipc.unexpected_error"))).toBe(true);

    const deviceTokens = new Set(cloud.calls.flatMap(({ body }) => body.deviceToken ?? []));
    // One token for the first till, two for the second because of its rotation, and one for the
    // third.
    expect(deviceTokens.size).toBe(4);
    const secrets = [...deviceTokens, bootstrapToken, ...plainCodes];
    const leaks = [...files, ...replies].filter(({ text }) => secrets.some((secret) => text.includes(secret)));
    // Files are searched before replies, so a leak in a file would add its path in front. Two
    // codes were made, so exactly two entries are expected.
    expect(leaks.map(({ source }) => source)).toEqual(plainCodes.map(() => "activationCodes:generate"));
  });
});
