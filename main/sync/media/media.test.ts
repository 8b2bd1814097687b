/*
 * Runs a till against a simulated cloud and checks how images and backups are sent, received and
 * repaired. A test changes data through the till's own requests, or appends events to the cloud's
 * journal as another till, then runs a synchronisation and looks at the database rows, the files
 * on disk and the journal. `shop` and `cloud` are shared by all helpers and set anew for each
 * test, so the helpers work only inside one. Faults are queued for a route before the run that
 * should meet them, and waiting is done by moving the till's clock.
 */
import { existsSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { dayMs } from "../../../shared/days.ts";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { modulesJsonOf } from "../../../test/cloud/connect.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import { answering, changingReply, type Fault } from "../../../test/cloud/faults.ts";
import type { Json } from "../../../test/cloud/route.ts";
import { limitDiskRoom, refuseOpeningOf } from "../../../test/fixtures/file-system.ts";
import { imageFileOf, imageLabelOf, png, pngDataUrl } from "../../../test/fixtures/images.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { openSession } from "../../../test/fixtures/users.ts";
import type { TestShop } from "../../../test/shop.ts";
import * as imageChanges from "../../catalog/images/image-changes.ts";
import { getDatabaseClient as db } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { getBackupDirectory, getProductImageDirectory } from "../../runtime/profile.ts";
import { ensureLocalSettings, updateLocalSettings } from "../connection/settings.ts";
import { sha256 } from "../contract/digests.ts";
import { envelopeOf } from "../contract/envelope.ts";
import { type EnvelopedEventType, eventTypes } from "../contract/event-types.ts";
import { probeScheduledCloudSync } from "../run/probe.ts";
import { syncNowFromScheduler } from "../run/sync-run.ts";
import { backupChunkBytes, backupEventType } from "./backup-transfer.ts";
import { decodeSyncImageData } from "./image-payload.ts";
import { reconcileCloudMediaProjections } from "./reconciliation.ts";

let shop: TestShop;
let cloud: TestCloud;
connectShopForEachTest(["receiveProductsCatalog", "syncProductImages", "cloudBackup"], (ready) => {
  ({ shop, cloud } = ready);
});

const imageType = "PRODUCT_IMAGE_ASSET_V1";
const manifestPath = "/sync/media-projections";

const sync = () => shop.request("cloudApi:syncNow", { token: shop.token });
/**
 * Without an id this creates a product, with one it replaces the image of that product. The label
 * is carried by the image itself, so `imageOf` can tell later which image the till holds.
 */
const saveImage = (label: string, id?: string) =>
  shop.request("products:save", {
    token: shop.token,
    product: { id, name: "Riz", salePriceCents: 500, imageData: pngDataUrl(label) },
  });
const pathOf = (id: string) => db().get("Product", { id }).imagePath;
const imageOf = (id: string) => imageLabelOf(db(), pathOf(id));

/**
 * The starting point of most image tests: till and cloud both hold "ours", and nothing is left to
 * send.
 */
async function publishedProduct(): Promise<string> {
  const { id } = await saveImage("ours");
  await sync();
  return id;
}

/** Speaks as another till, and returns a reader of the event's inbox row. */
function append(eventType: EnvelopedEventType, aggregateId: string, rows: Json[], deviceId = "other-till") {
  // Each append lengthens the journal, so its length gives every event a key of its own.
  const { idempotencyKey } = cloud.store.append(deviceId, {
    eventType,
    aggregateType: eventTypes[eventType].aggregateType,
    aggregateId,
    idempotencyKey: `other:${cloud.store.journal.length}`,
    payload: { ...envelopeOf(eventType, cloud.store.id, rows) },
  });
  // A reader and not a row, because the inbox row exists only after a synchronisation, and its
  // status changes with later ones.
  return () => db().get("SyncInbox", { idempotencyKey });
}

/** An image of another till. `stored` is what the storage will hand out. */
function appendImage(entityId: string, stored = png("theirs"), changes: Json = {}) {
  // The event always describes the image "theirs", whatever `stored` is. Other bytes in the
  // storage therefore contradict the size or digest that the event announces.
  const { metadata } = decodeSyncImageData(pngDataUrl("theirs"));
  // The id is the same on every call, so several events share one stored object.
  const asset = { assetId: `asset_${"a".repeat(32)}`, ...metadata };
  cloud.storage.objects.set(asset.assetId, { asset, bytes: stored });
  const id = `product:${entityId}`;
  return append(imageType, id, [{ id, entity: "PRODUCT", entityId, asset, ...changes }]);
}

test("an inline image must be what it says, and at most 5 MiB", () => {
  // The fixture puts the 8 bytes of the PNG signature before the label, so a label of `bytes - 8`
  // gives an image of exactly `bytes`. 5 MiB is 5 × 1024 × 1024 = 5,242,880.
  const ofSize = (bytes: number) => pngDataUrl("\0".repeat(bytes - 8));
  expect(decodeSyncImageData(ofSize(5_242_880)).metadata.sizeBytes).toBe(5_242_880);
  expect(() => decodeSyncImageData(ofSize(5_242_881))).toThrow("trop lourde");
  // `replace` touches the first "png", the one in the MIME type. `image/jpg` has the form of an
  // image type but is not in the accepted list. `image/jpeg` on the next line is in it, and fails
  // only because the bytes are still PNG.
  expect(() => decodeSyncImageData(ofSize(9).replace("png", "jpg"))).toThrow("Formats acceptés");
  expect(() => decodeSyncImageData(ofSize(9).replace("png", "jpeg"))).toThrow("type MIME");
});

test.each<[string, Fault, string]>([
  ["routes Cloudflare R2 requises", answering(404), "FAILED"],
  ["URL ou checksum R2 absent.", changingReply(({ asset }) => ({ checksumSha256Base64: asset.sha256 })), "FAILED"],
  ["refusé l’image (HTTP 403)", changingReply(({ uploadUrl }) => ({ uploadUrl: `${uploadUrl}0` })), "FAILED"],
  ["métadonnées R2 incohérentes", changingReply(({ asset }) => ({ asset: { ...asset, sizeBytes: 1 } })), "QUARANTINED"],
])(
  "an upload that fails with “%s” keeps nothing else back, and the till is not offline",
  async (message, fault, status) => {
    // One save leaves two events to send, the image and the catalogue. Only the first needs an
    // upload, so the fault must leave the second `SYNCED`.
    await saveImage("ours");
    cloud.failNext("/assets/upload-intents", fault);
    expect((await sync()).message).toContain(message);
    expect(db().get("SyncOutbox", { eventType: imageType }).status).toBe(status);
    expect(db().get("SyncOutbox", { eventType: "CATALOG_SNAPSHOT_V1" }).status).toBe("SYNCED");
    expect(ensureLocalSettings().offlineSince).toBeNull();
  },
);

describe("a received image", () => {
  test("that fails its checks keeps nothing else back, and waits for the right bytes", async () => {
    const id = await publishedProduct();
    const received = appendImage(id);
    // Changes what the storage hands out while the event in the journal stays the same. With
    // `announcesLength` false the till can't know the size beforehand and has to notice an overrun
    // while it reads.
    const store = (label: string, announcesLength: boolean) => {
      for (const object of cloud.storage.objects.values()) object.bytes = png(label);
      cloud.storage.announcesLength = announcesLength;
    };
    // A failed event is not tried again at once. An hour later it is due.
    const nextTry = () => shop.setTime(new Date(now().getTime() + 3_600_000));
    // "theirs!" is one byte longer than "theirs": refused by its announced length, or without one
    // while it is read. "THEIRS" has the right length, so only the digest gives it away.
    for (const [label, announcesLength, lastError] of [
      ["theirs!", true, "Taille R2 inattendue."],
      ["theirs!", false, "plus lourde que prévu"],
      ["THEIRS", true, "vérification de taille, type ou SHA-256"],
    ] as const) {
      store(label, announcesLength);
      // A new product in each round gives the till something to send. Finding its id in the newest
      // snapshot proves that sending went on although the image failed.
      const { id: other } = insertProduct({});
      await syncNowFromScheduler();
      expect(received()).toMatchObject({ status: "FAILED", lastError: expect.stringContaining(lastError) });
      const newest = cloud.store.journal.findLast(({ eventType }) => eventType === "CATALOG_SNAPSHOT_V1");
      expect(JSON.stringify(newest?.payload)).toContain(other);
      nextTry();
    }
    // The right bytes are accepted even without an announced length.
    store("theirs", false);
    expect([(await syncNowFromScheduler()).success, imageOf(id)]).toEqual([true, "theirs"]);
  });

  test("stays in the cloud while its module is off, and is fetched once it is on", async () => {
    const id = await publishedProduct();
    // Kept as it was, so that the same set of modules can be put back further down.
    const { modulesJson } = ensureLocalSettings();
    updateLocalSettings({ modulesJson: modulesJsonOf(["receiveProductsCatalog"]) });
    const received = appendImage(id);
    // Forgets the calls of the first synchronisation, so that the check for downloads sees only
    // the next one.
    cloud.calls.length = 0;
    await sync();
    expect(received()).toMatchObject({ status: "SKIPPED", payloadJson: expect.not.stringContaining("imageData") });
    expect(cloud.calls.map((call) => call.path)).not.toContainEqual(expect.stringContaining("/download"));

    updateLocalSettings({ modulesJson });
    // The inbox row kept no image data, so to become `APPLIED` the event has to be fetched again.
    await syncNowFromScheduler();
    expect([received().status, imageOf(id)]).toEqual(["APPLIED", "theirs"]);
  });

  test("that is malformed or too large is refused alone, and stops no other", { timeout: 120_000 }, async () => {
    const id = await publishedProduct();
    // An asset that lacks its digest, type and size, an event without a row, and an inline image
    // of 5,242,880 + 8 bytes, which is 8 over the limit.
    const refused = [
      appendImage(id, undefined, { asset: { assetId: "asset_1" } }),
      append(imageType, "product:x", []),
      appendImage(insertProduct({}).id, undefined, { asset: null, imageData: pngDataUrl("\0".repeat(5_242_880)) }),
    ];
    const other = insertProduct({});
    appendImage(other.id);
    await saveImage("next");
    await sync();
    expect(refused.map((row) => row().status)).toEqual(["QUARANTINED", "QUARANTINED", "FAILED"]);
    // "ours" from the start and "next" from this run: the refused events did not keep the till
    // from sending.
    expect(db().count("SyncOutbox", { eventType: imageType, status: "SYNCED" })).toBe(2);
    expect([imageOf(id), imageOf(other.id)]).toEqual(["ours", "theirs"]);
  });

  test("is held by a change that comes while its file is written, and the old file stays", async () => {
    const id = await publishedProduct();
    const received = appendImage(id);
    // Taken before the spy is set. Otherwise the mock would call itself instead of the real
    // function.
    const write = imageChanges.withCatalogImageChanges;
    const spy = vi.spyOn(imageChanges, "withCatalogImageChanges").mockImplementationOnce((changes, persist) => {
      // A local change that arrives after the run has started on the event but before its file is
      // written. Only the first call does this, so the later `sync` can apply the image.
      insertProduct({});
      return write(changes, persist);
    });
    onTestFinished(() => spy.mockRestore());
    await syncNowFromScheduler({ materializeSnapshots: false });
    // One file means that the received one did not stay behind when the event was held.
    expect([received().status, imageOf(id), readdirSync(getProductImageDirectory()).length]).toEqual([
      "PENDING",
      "ours",
      1,
    ]);
    await sync();
    expect(imageOf(id)).toBe("theirs");
  });

  test("whose product is missing does not keep this till's changes back", async () => {
    const received = appendImage("unknown");
    await saveImage("ours");
    await sync();
    // The event names a product that this till doesn't have, so it fails as a missing dependency
    // while the till's own image still goes out.
    expect(received()).toMatchObject({ status: "FAILED", failureClass: "DEPENDENCY" });
    expect(db().get("SyncOutbox", { eventType: imageType }).status).toBe("SYNCED");
  });
});

describe("the repair", () => {
  const repair = () => reconcileCloudMediaProjections(ensureLocalSettings());

  test("keeps a local change, queued or not, and what is newer than the manifest", async () => {
    const id = await publishedProduct();
    // The event of "ours", kept so that the manifest can offer it again once the till has sent
    // something newer.
    const [old] = cloud.store.journal.filter(({ eventType }) => eventType === imageType);
    const kept = { supported: true, inspectedCount: 1, repairedCount: 0, preservedLocalCount: 1 };
    await saveImage("newer", id);
    // Here the change is only in the product. The failed push below leaves it queued but
    // unconfirmed, and the repair must preserve it in both states.
    expect(await repair()).toMatchObject(kept);
    cloud.failNext("/sync/events", answering(500));
    await sync();
    expect(await repair()).toMatchObject(kept);
    await sync();
    // The manifest answers with the old event after "newer" was confirmed, as one that lags behind
    // would. Going back to "ours" would undo a change that the cloud already has.
    cloud.failNext(manifestPath, answering(200, { ok: true, items: [old] }));
    expect(await repair()).toMatchObject(kept);
    expect([imageOf(id), readdirSync(getProductImageDirectory()).length]).toEqual(["newer", 1]);
  });

  test("leaves the image of a till that may not send it, and sends it once it may", async () => {
    const id = await publishedProduct();
    const [device] = cloud.store.devices;
    // The till may still read but no longer send, so "newer" can't leave it.
    Object.assign(device ?? {}, { capabilities: ["sync:read"] });
    await saveImage("newer", id);
    for (const _ of [1, 2]) expect([(await sync()).success, imageOf(id)]).toEqual([true, "newer"]);
    // With its file gone there is no local image left to protect, so the repair brings back the
    // one that the cloud holds.
    rmSync(imageFileOf(db(), pathOf(id) ?? ""));
    await sync();
    expect(imageOf(id)).toBe("ours");
    await saveImage("newest", id);
    await sync();
    Object.assign(device ?? {}, { capabilities: ["*"] });
    shop.setTime(new Date(now().getTime() + ensureLocalSettings().autoSyncIntervalMinutes * 60_000));
    await syncNowFromScheduler({ materializeSnapshots: false });
    await sync();
    await sync();
    const sent = cloud.store.journal.filter(({ eventType }) => eventType === imageType);
    // The two events are "ours" and "newest". "newer" was never sent, and the image restored from
    // the cloud was not sent back to it.
    expect([imageOf(id), sent.length]).toEqual(["newest", 2]);
  });

  test("does not fail the run that sends a replaced image", async () => {
    await saveImage("newer", await publishedProduct());
    // An image replaced and sent in the same run must not be reported as a preserved local one.
    expect(await sync()).toMatchObject({ success: true, message: expect.not.stringContaining("conservé") });
  });

  test("refuses a manifest that is incoherent, foreign or endless, and does without a missing one", async () => {
    // Gives the manifest an item. An empty page with `hasMore` would be refused as incoherent
    // before its cursor was compared.
    await publishedProduct();
    // Used for two replies in a row: the first puts "0" among the followed cursors, the second
    // names "0" again and is refused.
    const endless = changingReply(() => ({ hasMore: true, nextCursor: "0" }));
    for (const [message, ...faults] of [
      ["incomplet ou incohérent", changingReply(() => ({ nextCursor: "1" }))],
      ["hors magasin", changingReply(({ items }) => ({ items: [{ ...items[0], storeId: "other" }] }))],
      ["n’avance plus", endless, endless],
      ["refusée (HTTP 500)", answering(500)],
    ] as const) {
      for (const fault of faults) cloud.failNext(manifestPath, fault);
      await expect(repair()).rejects.toThrow(message);
    }
    cloud.failNext(manifestPath, answering(501));
    expect((await repair()).supported).toBe(false);
  });

  test("is part of a scheduled run once per heartbeat", async () => {
    const id = await publishedProduct();
    rmSync(imageFileOf(db(), pathOf(id) ?? ""));
    // The interval since the last run has not passed, so the scheduler does nothing and the
    // missing file stays missing.
    expect((await syncNowFromScheduler()).skipped).toBe(true);
    shop.setTime(new Date(now().getTime() + ensureLocalSettings().autoSyncIntervalMinutes * 60_000));
    await syncNowFromScheduler();
    expect(imageOf(id)).toBe("ours");
  });
});

test("a backup that the till may not send gives the scheduler nothing to do, and leaves once it may", async () => {
  // Ten images make the backup large enough for the last check, which wants more than ten chunks.
  for (let count = 0; count < 10; count++) await saveImage(`image ${count}`);
  await sync();
  const [device] = cloud.store.devices;
  Object.assign(device ?? {}, { capabilities: ["sync:read"] });
  // Dated far ahead and with a path that leads to no package. If `createdAt` decided which backup
  // is the newest, this one would hide the real one.
  const madeByWrongClock = { createdAt: new Date("2099-01-01"), fileName: "ahead", path: "ahead", sizeBytes: 1 };
  db().insert("BackupRecord", { ...madeByWrongClock, status: "CREATED" });
  await shop.request("backup:create", { token: shop.token });
  const chunks = () =>
    db()
      .many("SyncOutbox", { eventType: backupEventType })
      .map(({ status }) => status);
  for (const _ of [1, 2]) expect((await sync()).success).toBe(true);
  // No chunk may be queued while the till can't send it. Queued chunks would give the probe a
  // reason to start run after run.
  expect([chunks(), (await probeScheduledCloudSync(ensureLocalSettings(), true)).reason]).toEqual([[], "IDLE"]);

  Object.assign(device ?? {}, { capabilities: ["*"] });
  // Goes on until the probe finds nothing to do, so it also shows that the work comes to an end,
  // however many runs the chunks take.
  while ((await probeScheduledCloudSync(ensureLocalSettings(), true)).shouldSync) await syncNowFromScheduler();
  expect([new Set(chunks()), chunks().length > 10]).toEqual([new Set(["SYNCED"]), true]);
});

test("a newest backup that can't be read does not stop the synchronisation", async () => {
  // The first backup is made normally, but its database file can't be opened when the
  // synchronisation wants to read it.
  refuseOpeningOf("orvela-pos.db");
  await shop.request("backup:create", { token: shop.token });
  expect((await sync()).success).toBe(true);
  const { fileName } = await shop.request("backup:create", { token: shop.token });
  const manifest = path.join(getBackupDirectory(), fileName, "manifest.json");
  rmSync(manifest);
  // A folder in the place of the manifest: the name exists, but reading it as a file fails. The
  // second backup is the newest by then, so it is the one that is tried.
  mkdirSync(manifest);
  expect((await sync()).success).toBe(true);
});

describe("a received backup", () => {
  /** The rows of a package of two files, one chunk each. */
  function chunksOf(backupId: string, manifestId = backupId): [Json, Json] {
    // A `manifestId` other than `backupId` gives a package whose manifest names another backup
    // than its transfer does.
    const manifest = JSON.stringify({ format: "orvela-pos-backup", formatVersion: 1, backupId: manifestId });
    const contents = Object.entries({ "manifest.json": manifest, "orvela-pos.db": "" });
    const files = contents.map(([relativePath, text]) => ({
      relativePath,
      sizeBytes: text.length,
      sha256: sha256(text),
      chunks: 1,
    }));
    const transfer = { backupId, fileName: "shop.backup", sizeBytes: 1, createdAt: now().toISOString(), files };
    const [first = {}, second = {}] = contents.map(([relativePath, text]) => ({
      id: `${backupId}:${relativePath}:0`,
      transfer,
      relativePath,
      chunkIndex: 0,
      content: btoa(text),
    }));
    return [first, second];
  }
  // The aggregate id follows the journal, so the same row appended twice makes two separate
  // events.
  const appendChunk = (row: Json) => append(backupEventType, `chunk-${cloud.store.journal.length}`, [row]);

  test("is recorded when its last chunk arrives, in whatever order, and only once", async () => {
    const [first, second] = chunksOf("one");
    // The database chunk comes before the manifest. Until both files are there no backup may be
    // recorded.
    appendChunk(second);
    await sync();
    expect(db().count("BackupRecord")).toBe(0);
    // The repeated chunk is a new event for the till. It must succeed, yet leave a single record.
    for (const row of [first, first]) appendChunk(row);
    expect((await sync()).success).toBe(true);
    expect(db().many("BackupRecord", {})).toMatchObject([{ id: "one", message: "Backup reçu depuis API Cloud." }]);
  });

  test("stays in the cloud while there is no room for it, and nothing waits with it", async () => {
    const disk = limitDiskRoom({ freeBytes: 50e6, bytesPerFolder: 0 });
    const received = chunksOf("one").map(appendChunk);
    for (const _ of [1, 2]) expect((await sync()).success).toBe(true);
    // Set aside without its content: the inbox keeps the row but not the data for which there is
    // no room.
    const aside = { status: "SKIPPED", payloadJson: expect.not.stringContaining("content") };
    expect(received.map((read) => read())).toMatchObject([aside, aside]);
    const { appliedRevision, remoteHeadRevision } = ensureLocalSettings();
    // The till has advanced to the head of the journal, so later events don't wait behind the
    // backup, and the lack of room is not logged as an error.
    expect([appliedRevision, db().count("SyncLog", { level: "ERROR" })]).toEqual([remoteHeadRevision, 0]);

    disk.freeBytes = 200e6;
    // Room alone is not enough, the clock must move on too before the chunks are fetched again.
    shop.setTime(new Date(now().getTime() + 31 * 60_000));
    await syncNowFromScheduler();
    expect(db().many("BackupRecord", {})).toMatchObject([{ id: "one", status: "CREATED" }]);
  });

  test("replaces those of its till that were cut off, but none of another till", async () => {
    // Sends only the first of two chunks, so the backup stays in staging as if cut off. The
    // function returned appends the other one, and the caller has to synchronise after it.
    const begin = async (backupId: string, deviceId?: string) => {
      const [first, second] = chunksOf(backupId);
      append(backupEventType, first.id, [first], deviceId);
      await sync();
      return () => append(backupEventType, second.id, [second], deviceId);
    };
    const staged = () => readdirSync(path.join(getBackupDirectory(), ".cloud-staging")).sort();
    await begin("monday");
    const goOn = await begin("theirs", "third-till");
    await begin("tuesday");
    // There is room for the next one once Tuesday's has gone.
    limitDiskRoom({ freeBytes: 50e6, bytesPerFolder: 100e6 });
    const finish = await begin("wednesday");
    // Monday, Tuesday and Wednesday come from the same till, so only the last of them is kept.
    // "theirs" has another sender and stays although it is older than Tuesday's.
    expect(staged()).toEqual(["theirs", "wednesday"]);
    finish();
    await sync();
    expect(staged()).toEqual(["theirs"]);
    // The backup of the other till can still be completed after those of the first were replaced.
    goOn();
    await sync();
    expect([
      staged(),
      db()
        .many("BackupRecord", {})
        .map(({ id }) => id),
    ]).toEqual([[], ["wednesday", "theirs"]]);
    // This one is never completed, and no newer backup of its till comes to replace it. Making a
    // local backup 31 days later clears it away.
    await begin("last", "retired-till");
    shop.setTime(new Date(now().getTime() + 31 * dayMs));
    await shop.request("backup:create", { token: openSession() });
    expect(staged()).toEqual([]);
  });

  test("with an unsafe name or a bad chunk writes nothing", async () => {
    const [row] = chunksOf("one");
    // Paths that are empty, absolute, climb out with either kind of slash, have an empty part,
    // name a drive, hold a null character or mean the folder itself.
    const paths = ["", "/etc/passwd", "../x", "a\\..\\..\\x", "a//b", "C:x", "a\0b", "."];
    // Each case changes one field of a row that is otherwise valid, so the message shows which
    // check refused it.
    const cases: [Json, string][] = [
      ...paths.map((relativePath): [Json, string] => [{ relativePath }, "Chemin de fichier"]),
      [{ transfer: { ...row.transfer, backupId: "../one" } }, "Identifiant"],
      [{ chunkIndex: 1 }, "Index de morceau"],
      [{ content: Buffer.alloc(backupChunkBytes + 1).toString("base64") }, "trop volumineux"],
    ];
    const received = cases.map(([changes]) => appendChunk({ ...row, ...changes }));
    await sync();
    expect(received.map((read) => read())).toMatchObject(
      cases.map(([, message]) => ({ status: "QUARANTINED", lastError: expect.stringContaining(message) })),
    );
    // Even the staging folder is missing, so the checks come before anything is written.
    expect(existsSync(path.join(getBackupDirectory(), ".cloud-staging"))).toBe(false);
  });

  test("with a wrong checksum or a foreign manifest leaves no package", async () => {
    const [first, second] = chunksOf("damaged");
    // The first pair has a last chunk that doesn't match the digest in its transfer. The second
    // pair is intact, but its manifest names "other" and not "foreign".
    const received = [first, { ...second, content: "AA==" }, ...chunksOf("foreign", "other")].map(appendChunk);
    await sync();
    // The first chunk of each backup is accepted, and the fault shows at the last one. A wrong
    // checksum ends as `FAILED`, a foreign manifest as `QUARANTINED`.
    expect(received.map((read) => read().status)).toEqual(["APPLIED", "FAILED", "APPLIED", "QUARANTINED"]);
    expect(readdirSync(getBackupDirectory())).toEqual([".cloud-staging"]);
    expect(readdirSync(path.join(getBackupDirectory(), ".cloud-staging")).sort()).toEqual(["damaged", "foreign"]);
  });
});
