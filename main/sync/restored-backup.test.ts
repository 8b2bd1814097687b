// A backup can come from anywhere, so its database decides neither where this till's data go nor which files are read. Nor does
// it decide against what was sent after it.
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import type { TestCloud } from "../../test/cloud/cloud.ts";
import { connectShopForEachTest } from "../../test/cloud/connected-shop.ts";
import type { Json } from "../../test/cloud/route.ts";
import { changePackagedDatabase } from "../../test/fixtures/backups.ts";
import { startHttpServer } from "../../test/fixtures/http-server.ts";
import { png, pngDataUrl } from "../../test/fixtures/images.ts";
import { newDataDirectory } from "../../test/setup.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { getBackupDirectory } from "../runtime/profile.ts";
import { syncNowFromScheduler } from "./run/sync-run.ts";

/**
 * Both are replaced whenever the callback of connectShopForEachTest runs, and restart replaces
 * shop once more. Read them inside a test; a copy taken earlier would point to a closed shop.
 */
let shop: TestShop;
let cloud: TestCloud;
const modules = [
  "syncStoreSettings",
  "receiveProductsCatalog",
  "syncProductImages",
  "syncStoreLogo",
  "cloudBackup",
] as const;
connectShopForEachTest(modules, (ready) => {
  ({ shop, cloud } = ready);
});

/**
 * The old shop is closed before the new one opens, and the variable is reassigned so that later
 * requests reach the new one.
 */
const restart = async () => {
  await shop.close();
  shop = await openTestShop();
};

/** Restores a backup of this till whose database was changed, and synchronises as the next start does. */
async function restoreChanged(sql: string) {
  const { id: backupId, fileName } = await shop.request("backup:create", { token: shop.token });
  // The package is changed between its creation and its restoration, so the restore reads the
  // altered database from the till's own backup folder under a valid id.
  changePackagedDatabase(path.join(getBackupDirectory(), fileName), sql);
  await shop.request("backup:restore", { token: shop.token, backupId, confirmationText: "RESTAURER" });
  await restart();
  // The array is emptied in place, after the restart, so what a test finds in it comes from the
  // synchronisation below alone.
  cloud.calls.length = 0;
  return syncNowFromScheduler();
}

// The product is saved after the restore, so its name in the cloud's journal proves that the
// restored till can still send.
test("an ordinary restore goes on with the connection", async () => {
  expect(await restoreChanged("")).toMatchObject({ success: true });
  await shop.request("products:save", { token: shop.token, product: { name: "Riz", salePriceCents: 500 } });
  await syncNowFromScheduler();
  expect(JSON.stringify(cloud.store.journal)).toContain("Riz");
});

// The backup holds footer C and also the older change to B, and B is typed again after it. That
// older B has the same content as the later one but must not pass for it. If C was sent before the
// backup, the till takes B and asks nothing: ["B", "B"], 0. If C was still unsent, the till keeps
// C, the cloud keeps B and one conflict is open: ["C", "B"], 1.
test.each([
  ["takes what was sent after the backup", true, ["B", "B"], 0],
  ["asks about it where the backup has a change that was never sent", false, ["C", "B"], 1],
])("a till that had typed the same setting once before %s", async (_, isSentBefore, footers, questions) => {
  const setFooter = async (receiptFooterMessage: string) => {
    await shop.request("settings:update", { token: shop.token, settings: { receiptFooterMessage } });
    await syncNowFromScheduler();
  };
  // While the cloud is offline, the synchronisation inside setFooter delivers nothing, so B and C
  // both stay local.
  cloud.isOffline = true;
  for (const footer of ["B", "C"]) await setFooter(footer);
  cloud.isOffline = false;
  // This run alone separates the two cases: with it, the backup knows C as sent.
  if (isSentBefore) await syncNowFromScheduler();
  const { id: backupId } = await shop.request("backup:create", { token: shop.token });
  await setFooter("B");
  await shop.request("backup:restore", { token: shop.token, backupId, confirmationText: "RESTAURER" });
  await restart();
  // The result must still hold after a second run, when the first has already received and sent.
  for (const _ of [1, 2]) await syncNowFromScheduler();
  const sent = cloud.store.newestOf({ aggregateType: "StoreSettings", aggregateId: cloud.store.id })?.payload.settings;
  // The local value comes first and the cloud's newest second, in the order of the expected
  // footers.
  const both = [getDatabaseClient().get("CompanySettings", {}), sent] as Json[];
  expect(both.map(({ receiptFooterMessage }) => receiptFooterMessage)).toEqual(footers);
  expect(getDatabaseClient().count("SyncConflict", { status: "OPEN" })).toBe(questions);
});

// Each fragment continues the SET clause of the UPDATE below, hence the leading comma.
test.each([
  ["with this till's token", ""],
  ["without a token", ", encryptedDeviceToken = NULL"],
  ["without a token, and past the first versions", ", encryptedDeviceToken = NULL, checkpointBaselineRevision = '1'"],
])("a database that names another cloud %s sends it nothing", async (_, changes) => {
  // The stranger answers every request with success, so a till that wrongly trusted it would go on
  // and leave its requests in the list.
  const stranger = await startHttpServer(() => [200, { ok: true, items: [], hasMore: false }]);
  const run = await restoreChanged(`UPDATE CloudConnectionSettings SET apiUrl = '${stranger.url}'${changes}`);
  // The run must fail before any contact: neither the stranger nor the real cloud may get a
  // request.
  expect([run.success, stranger.requests, cloud.calls]).toEqual([false, [], []]);
});

// Both files are made from a text with the word "private", so one search at the end covers the
// two.
test("no file outside the shop's own folders is sent", async () => {
  const folder = path.join(newDataDirectory(), "documents");
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, "letter.txt"), "private letter");
  const photo = path.join(folder, "photo.png");
  writeFileSync(photo, png("private photo"));
  await shop.request("products:save", {
    token: shop.token,
    product: { name: "Riz", salePriceCents: 500, imageData: pngDataUrl("rice") },
  });
  // Three stored paths are turned to the foreign folder: a product's image, the logo, and the
  // place of a backup.
  await restoreChanged(`
    UPDATE Product SET imagePath = '${photo}';
    UPDATE CompanySettings SET logoPath = '${photo}';
    INSERT INTO BackupRecord (id, fileName, path, sizeBytes, status, createdAt)
    VALUES ('planted', 'planted.backup', '${folder}', 1, 'CREATED', ${Date.now()})`);
  await shop.request("backup:create", { token: shop.token });
  await syncNowFromScheduler();
  // With latin1 each byte becomes one character, so plain text can be found inside binary files.
  // The atob below gives the same form for the chunks in the journal.
  const files = [...cloud.storage.objects.values()].map(({ bytes }) => bytes?.toString("latin1"));
  const chunks = cloud.store.journal.flatMap(({ payload }) => (payload.rows as { content?: string }[]) ?? []);
  const sent = [...files, ...chunks.map(({ content }) => atob(content ?? ""))].join();
  // This shows that a backup was sent and could be decoded. Without it, the next check would also
  // pass if nothing had been sent.
  expect(sent).toContain("orvela-pos-backup");
  expect(sent).not.toContain("private");
});
