// A new till joins a store that another process has published. Attempts fail, or are killed, at every step.
import { cpSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { allPermissionKeys } from "../../../shared/access/permission-catalog.ts";
import { startTestCloud, type TestCloud } from "../../../test/cloud/cloud.ts";
import { answering, changingReply, cutConnection, type Fault, loseReply } from "../../../test/cloud/faults.ts";
import { type IssuingTill, openIssuingTill } from "../../../test/cloud/issuing-till.ts";
import type { Json } from "../../../test/cloud/route.ts";
import { settle, syncTill, type Till } from "../../../test/cloud/two-tills.ts";
import { openCashDay } from "../../../test/fixtures/cash-day.ts";
import type * as crash from "../../../test/fixtures/crash.ts";
import { imageFileOf, imageLabelOf, png, pngDataUrl } from "../../../test/fixtures/images.ts";
import type * as products from "../../../test/fixtures/products.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { password, pin } from "../../../test/fixtures/users.ts";
import { openOtherTill } from "../../../test/other-till.ts";
import { newDataDirectory } from "../../../test/setup.ts";
import { openTestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { ensureLocalSettings } from "../../sync/connection/settings.ts";

/**
 * The tests work with real files, several tills and many requests, so they get two minutes each.
 */
const slow = { timeout: 120_000 };
/** Each product with stock is an event of its own, so the snapshot takes two pages. */
const productCount = 55;

/**
 * One cloud and one publishing till serve all the tests, and their products, devices and journal
 * grow from test to test. Expectations must therefore compare with the present state, and each
 * test that renames a product picks another one.
 */
let cloud: TestCloud;
let owner: IssuingTill;
beforeAll(async () => {
  cloud = await startTestCloud();
  owner = await openIssuingTill(cloud, allPermissionKeys);
  // The fixture is loaded inside the owner's process, so that it writes to the owner's database.
  // The function of the same name that is imported above writes to the database of this process.
  const { insertProduct } = owner.module<typeof products>(
    new URL("../../../test/fixtures/products.ts", import.meta.url),
  );
  for (let number = 1; number <= productCount; number++)
    await insertProduct({ name: `Thé ${number}`, stockQuantity: 3 });
  await addProductWithImage("Café");
  const logoPath = imageFileOf(owner.database, "logo.png");
  writeFileSync(logoPath, png("logo"));
  await owner.request("settings:update", { token: owner.token, settings: { logoPath } });
}, slow.timeout);
afterAll(() => Promise.all([owner.close(), cloud.stop()]));

/**
 * The image is made from the name, so a product's image can later be recognised by its label.
 */
const addProductWithImage = (name: string) =>
  owner.request("products:save", {
    token: owner.token,
    product: { name, salePriceCents: 500, imageData: pngDataUrl(name) },
  });

/**
 * The data directory must be set before the shop opens, and the database client is taken
 * afterwards so that it belongs to this till. The variable is shared by the process, so each test
 * opens its tills one after another.
 */
async function openNewTill() {
  process.env.ORVELA_POS_DATA_DIR = newDataDirectory();
  const shop = await openTestShop();
  onTestFinished(() => shop.close());
  return { ...shop, database: getDatabaseClient() };
}

const exchange = "/activation/exchange";
/**
 * Lets a request through untouched. In a queue of faults it moves the next one on to the following
 * request.
 */
const served: Fault = (serve) => serve();
/**
 * A map keeps the order of insertion, so this is the snapshot published last. It has to be called
 * after the code in question was issued.
 */
const snapshotPath = () => `/sync/bootstrap/${[...cloud.store.snapshots.keys()].at(-1)}`;
const pushCount = () => cloud.calls.filter(({ path }) => path === "/sync/push").length;
const isSetupRequired = async (till: Till) => (await till.request("auth:getSetupStatus")).required;

function foundShop(till: Till) {
  const root = { fullName: "Inês Rocha", username: "ines", password, confirmPassword: password };
  return till.request("auth:completeInitialSetup", root);
}

/** It publishes nothing of what it holds. Once it has an identity in the store, it can't found a shop either. */
async function expectUnfinished(till: Till, { hasIdentity = true } = {}): Promise<void> {
  expect(await isSetupRequired(till)).toBe(true);
  // A till without an identity is still free to found a shop. Trying it there would succeed and
  // end the test's scenario, so the caller has to say which case applies.
  if (hasIdentity) await expect(foundShop(till)).rejects.toThrow(/^CLOUD_ACTIVATION_RECOVERY_REQUIRED/);
  const callCount = cloud.calls.length;
  // The sync is skipped before it reaches the cloud: the number of calls is the same before and
  // after.
  expect(await syncTill(till)).toMatchObject({ skipped: true });
  expect(cloud.calls).toHaveLength(callCount);
}

/** It holds the store with its images, the store's user can sign in, and it has nothing of its own to send. */
async function expectJoined(till: Till): Promise<void> {
  expect(await isSetupRequired(till)).toBe(false);
  await till.request("auth:loginWithPin", { username: "awa", pin });
  // The catalogs are compared by name, stock and the content of the image, since the path of an
  // image file belongs to one till.
  const catalog = ({ database }: Till) =>
    database
      .many("Product", {}, { orderBy: { name: "asc" } })
      .map(({ name, stockQuantity, imagePath }) => [name, stockQuantity, imageLabelOf(database, imagePath)]);
  expect(catalog(till)).toEqual(catalog(owner));
  // Two catalogs that both lack their images would also be equal, so one image is checked by its
  // label.
  expect(catalog(till)).toContainEqual(["Café", 0, "Café"]);
  expect(imageLabelOf(till.database, till.database.get("CompanySettings", {}).logoPath)).toBe("logo");
  // A till that has just joined must not send the store's data back as if it were its own. The
  // sync succeeds without a push and the outbox is empty.
  const pushes = pushCount();
  expect(await syncTill(till)).toMatchObject({ success: true });
  expect(pushCount()).toBe(pushes);
  expect(till.database.count("SyncOutbox")).toBe(0);
}

test("a new till gets the store, and what changed since the code was made", slow, async () => {
  // The code is issued before the two changes below, so the snapshot does not have them. They can
  // reach the new till only through the journal.
  const form = await owner.issueCode();
  owner.database.update("Product", { name: "Thé 1" }, { name: "Thé vert" });
  await addProductWithImage("Cacao");
  await syncTill(owner);
  const till = await openNewTill();
  // The language of the new till differs from the owner's settings, to show at the end that
  // joining keeps it.
  till.desktop.language = "pt";
  const join = (changes: object = {}) => till.requestUnchecked("auth:activateInitialDevice", { ...form, ...changes });
  // The form accepts no session token. This refusal and the next one come before anything is
  // stored, so the state is still IDLE and no address is kept.
  await expect(join({ token: till.token })).rejects.toThrow(/^VALIDATION_ERROR/);
  await expect(join({ apiUrl: "http://pos.example.com" })).rejects.toThrow(/^CLOUD_API_URL_INSECURE/);
  expect(ensureLocalSettings()).toMatchObject({ bootstrapState: "IDLE", apiUrl: null });

  // Both attempts start at once. One joins and the other is told that the till is already set up,
  // so a double click can't enrol it twice. The slash at the end of the first address is not
  // stored.
  const [first, second] = await Promise.allSettled([join({ apiUrl: `${form.apiUrl}/` }), join()]);
  expect(first).toMatchObject({
    value: {
      ok: true,
      deviceId: cloud.store.devices.at(-1)?.id,
      message: expect.stringMatching(/^Poste activé: \d+ /),
    },
  });
  expect(second).toMatchObject({ reason: { message: "INITIAL_ACTIVATION_CLOSED: Ce poste est déjà configuré." } });
  // The applied revision equals the length of the journal, so the till has caught up completely
  // and not just applied the snapshot.
  const settings = ensureLocalSettings();
  expect(settings).toMatchObject({
    bootstrapState: "COMPLETE",
    apiUrl: form.apiUrl,
    autoSyncEnabled: true,
    appliedRevision: String(cloud.store.journal.length),
    bootstrapCompletedAt: settings.lastSuccessfulSyncAt,
  });
  await expectJoined(till);
  expect(till.database.count("Product", { name: "Thé vert" })).toBe(1);
  expect(till.database.get("CompanySettings", {}).displayLanguage).toBe("pt");
});

test("a code still serves when the journal has become too long for one catch-up", slow, async () => {
  const form = await owner.issueCode();
  const entry = { eventType: "AUDIT_LOG_APPENDED_V1", aggregateType: "AuditLog", aggregateId: "1", payload: {} };
  // Each turn adds one event and also queues one shortened reply. The till then gets a single
  // event per request and is told that more follow, so 500 replies bring it only 500 events.
  for (let count = 1; count <= 500; count++) {
    cloud.store.append("other", { ...entry, idempotencyKey: `entry-${count}` });
    // The next revision must be that of the one item kept, or the till would skip the items that
    // were cut from the reply.
    const withOneItem = ({ items: [item] }: Json) => ({
      items: [item],
      nextRevision: item.storeRevision,
      hasMore: true,
    });
    cloud.failNext("/sync/events", changingReply(withOneItem));
  }
  const till = await openNewTill();
  await till.request("auth:activateInitialDevice", form);
  // The activation has to go on until the end of the journal, however many requests that takes.
  expect(ensureLocalSettings().appliedRevision).toBe(String(cloud.store.journal.length));
});

test("attempts that fail at each step in turn leave a till that can still join", slow, async () => {
  const form = await owner.issueCode();
  const till = await openNewTill();
  // The path is kept now, while the newest snapshot is the one that belongs to this code.
  const page = snapshotPath();
  const image = `/assets/${[...cloud.storage.objects.keys()][0]}/download`;
  const unreachable = "CLOUD_ACTIVATION_FAILED: Connexion API Cloud impossible.";
  const changing = (changes: Json) => changingReply(() => changes);
  const changingItems = (change: (item: Json) => Json) =>
    changingReply(({ items }) => ({ items: items.map((item: Json) => ({ ...item, ...change(item) })) }));
  // The payloads stay well formed and only their names change, so nothing but the checksum can
  // reveal it.
  const forgeNames = changingItems(({ payload }) => ({
    payload: JSON.parse(JSON.stringify(payload).replaceAll("Thé", "Faux")),
  }));
  // Here the payloads are genuine and one key is not, which shows that the checksum covers the
  // keys too.
  const forgeKeys = changingReply(({ items: [first, ...others] }) => ({
    items: [{ ...first, idempotencyKey: "forged" }, ...others],
  }));
  // The order matters, because one till goes through all the attempts. The first four fail at the
  // exchange and leave it without an identity, while the later ones get past it. Where a page has
  // two faults, the second meets the second page: a base revision that differs there is a changed
  // snapshot. The last case cuts the exchange for a till that already has its identity.
  const attempts: [path: string, faults: Fault[], refusal: string][] = [
    [exchange, [answering(403, { message: "Code inconnu." })], "CLOUD_ACTIVATION_FAILED: Code inconnu."],
    [exchange, [loseReply], unreachable],
    [exchange, [changing({ bootstrapSnapshotId: null })], "CLOUD_BOOTSTRAP_UNAVAILABLE"],
    [exchange, [changing({ deviceToken: "another" })], "CLOUD_ACTIVATION_RESPONSE_INVALID"],
    [page, [answering(500)], "CLOUD_BOOTSTRAP_DOWNLOAD_FAILED: Téléchargement du magasin refusé (HTTP 500)."],
    [page, [changing({ complete: true })], "CLOUD_BOOTSTRAP_INVALID: Le manifeste"],
    [page, [changing({ itemCount: 20_001 })], "CLOUD_BOOTSTRAP_INVALID: Le manifeste"],
    [page, [changing({ items: [], nextOffset: 0 })], "CLOUD_BOOTSTRAP_INVALID: Le manifeste"],
    [page, [changingItems(() => ({ storeId: "another" }))], "CLOUD_BOOTSTRAP_INVALID: Le snapshot contient"],
    [page, [changingItems(() => ({ idempotencyKey: "same" }))], "CLOUD_BOOTSTRAP_INVALID: Le snapshot contient"],
    [page, [changingItems(() => ({ schemaVersion: 2 }))], "CLOUD_BOOTSTRAP_PROTOCOL_UNSUPPORTED"],
    [page, [forgeNames], "CLOUD_BOOTSTRAP_CHECKSUM_FAILED"],
    [page, [forgeKeys], "CLOUD_BOOTSTRAP_CHECKSUM_FAILED"],
    [page, [forgeNames, changing({ baseRevision: "99999" })], "CLOUD_BOOTSTRAP_CHANGED"],
    [image, [answering(500)], "CLOUD_R2_DOWNLOAD_PREPARE_FAILED"],
    ["/sync/events", [cutConnection], unreachable],
    [page, [served, cutConnection], unreachable],
    [exchange, [cutConnection], unreachable],
  ];
  const deviceCount = cloud.store.devices.length;
  // The calls of earlier tests are dropped, so that the tokens counted at the end all come from
  // this till.
  cloud.calls.length = 0;
  let hasIdentity = false;
  for (const [path, faults, refusal] of attempts) {
    // Once an attempt has got past the exchange, the identity stays, even when a later attempt
    // fails at the exchange again.
    hasIdentity ||= path !== exchange;
    for (const fault of faults) cloud.failNext(path, fault);
    await expect(till.request("auth:activateInitialDevice", form)).rejects.toThrow(refusal);
    expect(ensureLocalSettings()).toMatchObject({ bootstrapState: "FAILED", lastError: expect.any(String) });
    await expectUnfinished(till, { hasIdentity });
  }
  const { message } = await till.request("auth:activateInitialDevice", form);
  // The owner has published nothing since the code was made, so there is nothing to receive after
  // the snapshot.
  expect(message).toMatch(/, 0 reçu\(s\)\.$/);
  await expectJoined(till);
  // The refused page with the forged key must have left no trace in the inbox.
  expect(till.database.count("SyncInbox", { idempotencyKey: "forged" })).toBe(0);
  // Each retry proposes the token of the first attempt. That is why the cloud ends up with one
  // more device, and not one for each exchange it served.
  const proposed = cloud.calls.filter(({ path }) => path === exchange).map(({ body }) => body.deviceToken);
  expect(new Set(proposed).size).toBe(1);
  expect(cloud.store.devices).toHaveLength(deviceCount + 1);
});

test("a backup restored on another computer synchronises again with the address and a new code", slow, async () => {
  const old = await openNewTill();
  await old.request("auth:activateInitialDevice", await owner.issueCode());
  const { fileName, id: backupId } = await old.request("backup:create", { token: old.token });
  await old.close();

  // Nothing but the backup file moves to the new computer.
  const computer = newDataDirectory();
  cpSync(path.join(old.dataDirectory, "backups", fileName), path.join(computer, "backups", fileName), {
    recursive: true,
  });
  // This runs twice on the same directory, because the till is closed and opened again after the
  // restore. Both times it can't decrypt the device token.
  const open = async () => {
    process.env.ORVELA_POS_DATA_DIR = computer;
    const shop = await openTestShop();
    // The token in the backup was protected by the old computer.
    shop.desktop.secrets.available = false;
    return { ...shop, database: getDatabaseClient() };
  };
  const empty = await open();
  const restore = { token: empty.token, backupId, confirmationText: "RESTAURER" };
  await empty.request("backup:restore", restore);
  await empty.close();
  const till = await open();
  onTestFinished(() => till.close());
  // The session of the empty shop is of no use in the restored data, so the store's own user signs
  // in.
  till.token = (await till.request("auth:loginWithPin", { username: "awa", pin })).token;
  await openCashDay(till);
  // The sale is made while the till has no usable token. It must wait in the till and reach the
  // owner once the connection is back.
  const { id: saleId } = await sell(till, [
    { productId: till.database.get("Product", { name: "Thé 3" }).id, quantity: 1 },
  ]);
  expect((await syncTill(till)).message).toContain("Saisissez un nouveau code d’activation.");

  const save = (settings: { apiUrl: string; activationCode?: string }) =>
    till.request("cloudApi:updateSettings", { token: till.token, settings });
  const status = async () => (await till.request("cloudApi:getStatus", { token: till.token })).status;
  const { apiUrl, activationCode } = await owner.issueCode();
  // The restored till still knows which cloud its store belongs to, so another address is refused
  // even with a valid code.
  await expect(save({ apiUrl: "https://clod.test", activationCode })).rejects.toThrow(`relié à ${apiUrl}.`);
  // Without the new code, the right address connects nothing.
  const testing = till.request("cloudApi:testConnection", { token: till.token, apiUrl });
  await expect(testing).rejects.toThrow("CLOUD_API_TOKEN_INVALID");
  // The right address can be saved alone, but that leaves the till without a token.
  expect(await save({ apiUrl })).toMatchObject({ apiUrl, hasDeviceToken: false });
  // A refused code must leave the till disconnected and still able to take the right one.
  await expect(save({ apiUrl, activationCode: "mistyped" })).rejects.toThrow("CLOUD_ACTIVATION_FAILED");
  expect(await status()).toBe("NOT_CONFIGURED");
  await save({ apiUrl, activationCode });
  await settle([till, owner]);
  // READY shows that the new code gave the till a working token, and the count shows that the
  // waiting sale has arrived.
  expect([await status(), owner.database.count("Sale", { id: saleId })]).toEqual(["READY", 1]);
});

// The columns are the expected refusal, whether the shop is founded during the exchange, and the
// cloud's answer. In the last case the cloud accepts the code, but the till has been set up in the
// meantime and must drop the identity.
test.each([
  ["after a refused code", "CLOUD_ACTIVATION_FAILED", false, answering(403)],
  ["while its code is being refused", "CLOUD_ACTIVATION_FAILED", true, answering(403)],
  ["while its code is being accepted", "INITIAL_ACTIVATION_CLOSED", true, served],
])(
  "a till founds a shop of its own %s, and keeps nothing of the attempt",
  slow,
  async (_, code, isMeanwhile, fault) => {
    const form = await owner.issueCode();
    const till = await openNewTill();
    // The two dates may change, so they are taken out of the comparison. The other settings must
    // come back exactly as they were.
    const { createdAt, updatedAt, ...untouched } = ensureLocalSettings();
    // The shop is founded while the exchange is still waiting for its reply, which is the moment
    // when the two ways of setting up a till can collide.
    cloud.failNext(exchange, async (serve) => {
      if (isMeanwhile) await foundShop(till);
      return fault(serve);
    });
    await expect(till.request("auth:activateInitialDevice", form)).rejects.toThrow(code);
    if (!isMeanwhile) await foundShop(till);
    expect(ensureLocalSettings()).toMatchObject(untouched);
    expect(till.database.count("Product")).toBe(0);
    await till.request("auth:loginWithPassword", { username: "ines", password });
  },
);

test("a till whose snapshot could not be applied joins with a new code", slow, async () => {
  const form = await owner.issueCode();
  const till = await openNewTill();
  const refuseStock = "TEMP TRIGGER full_disk BEFORE INSERT ON StockMovement BEGIN SELECT RAISE(ABORT, 'full'); END";
  // The trigger makes the first insert of a stock movement fail, so the error strikes after the
  // download, while the snapshot is being applied.
  till.database.connection.exec(`CREATE ${refuseStock}`);
  await expect(till.request("auth:activateInitialDevice", form)).rejects.toThrow(/^INITIAL_SYNC_FAILED/);
  // The exchange had succeeded, so the till has an identity and can no longer found a shop.
  await expectUnfinished(till);

  till.database.connection.exec("DROP TRIGGER full_disk");
  // The rename makes the second snapshot differ from the first, so the till must end up with the
  // new one and not with what it downloaded before.
  owner.database.update("Product", { name: "Thé 2" }, { name: "Thé noir" });
  await till.request("auth:activateInitialDevice", await owner.issueCode());
  await expectJoined(till);
});

test("a till that is killed at each step in turn joins after its last restart", { timeout: 240_000 }, async () => {
  const form = await owner.issueCode();
  // This till runs in a process of its own, which can be killed without ending the test. `till` is
  // replaced after each restart, and the cleanup closes the last one.
  let till = await openOtherTill();
  onTestFinished(() => till.close());
  /** The cloud does the work of this request, and the till dies before the reply. */
  const dieAt = (path: string, requestsBefore = 0) => {
    for (let count = 0; count < requestsBefore; count++) cloud.failNext(path, served);
    // The cloud finishes its work before the kill, so it has handled a request whose result the
    // till has never seen.
    cloud.failNext(path, async (serve) => {
      serve();
      await till.kill();
      return null;
    });
  };
  const crashes = () => till.module<typeof crash>(new URL("../../../test/fixtures/crash.ts", import.meta.url));
  // Each step names the state that must be found in the database after the crash. The second one
  // lets the first page through and dies at the next. The prepare functions run late, so they act
  // on the till of their own round.
  const steps: [prepare: () => unknown, bootstrapState: string][] = [
    [() => dieAt(exchange), "ACTIVATING"],
    [() => dieAt(snapshotPath(), 1), "APPLYING"],
    [() => crashes().dieOnInsertInto("StockMovement"), "APPLYING"],
    [() => dieAt("/sync/events"), "APPLYING"],
    [() => dieAt("/sync/ack"), "APPLYING"],
  ];
  for (const [prepare, bootstrapState] of steps) {
    await prepare();
    await expect(till.request("auth:activateInitialDevice", form)).rejects.toThrow("ended without an answer");
    await till.kill();
    // The same data directory is opened again, so the till starts from what the killed process had
    // written.
    till = await openOtherTill(till.dataDirectory);
    expect(till.database.get("CloudConnectionSettings", {})).toMatchObject({ bootstrapState });
    // ACTIVATING means that the reply with the identity never came in. From APPLYING on the till
    // has one.
    await expectUnfinished(till, { hasIdentity: bootstrapState === "APPLYING" });
  }
  await till.request("auth:activateInitialDevice", form);
  await expectJoined(till);
});

test("a product that was entered by hand on the new till is the store's own", slow, async () => {
  // The store was published before the product had a barcode.
  await owner.issueCode();
  const barcode = "2000000000015";
  owner.database.update("Product", { name: "Thé 50" }, { barcode });
  // This second code publishes the store again, now with the barcode. The new till uses this form.
  const form = await owner.issueCode();
  const till = await openNewTill();
  // The name differs by its accent and the id is the new till's own. The barcode is what the two
  // products have in common.
  const { id } = insertProduct({ name: "The 50", barcode });
  await till.request("auth:activateInitialDevice", form);
  // The row that was entered by hand keeps its id and takes over the name and stock of the store,
  // so what refers to it on this till still holds.
  expect(till.database.get("Product", { id })).toMatchObject({ name: "Thé 50", stockQuantity: 3 });

  // The last device in the cloud is the till that has just joined. It gets every capability so
  // that its change of price can be accepted.
  cloud.store.devices.at(-1)?.capabilities.push("*");
  till.database.update("Product", { id }, { salePriceCents: 700 });
  // The order matters: the new till has to send its change before the owner can fetch it.
  await syncTill(till);
  await syncTill(owner);
  // The new price must land on the owner's existing product. A second row with this barcode would
  // mean that the till had published its own product.
  expect(owner.database.many("Product", { barcode })).toMatchObject([{ name: "Thé 50", salePriceCents: 700 }]);
  expect(owner.database.count("Product")).toBe(till.database.count("Product"));
});
