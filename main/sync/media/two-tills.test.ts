/*
 * Drives two tills against one test cloud and compares what both hold afterwards: images of
 * products and variants, the store logo and backups. `connectTwoTills` passes the tills, the cloud
 * and `settle` to a callback, which puts them in variables that the helpers and tests share. A
 * test changes something on one till or both, lets them sync, then reads image labels back from
 * the databases or counts events in the cloud's journal. `syncTill` serves where the order or
 * number of runs matters, `settle` where the outcome on both does.
 */
import { randomBytes } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { describe, expect, test } from "vitest";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { changingReply, cutConnection, loseReply } from "../../../test/cloud/faults.ts";
import { connectTwoTills, syncTill, type Till } from "../../../test/cloud/two-tills.ts";
import { imageFileOf, imageLabelOf, png, pngDataUrl } from "../../../test/fixtures/images.ts";
import { validateBackupPackage } from "../../backup/packages.ts";
import { sql } from "../../database/layer/index.ts";
import type { Resolution } from "../conflicts/resolvable.ts";
import { backupChunkBytes, backupEventType } from "./backup-transfer.ts";

let a: Till;
let b: Till;
let cloud: TestCloud;
let settle: () => Promise<void>;
connectTwoTills(["receiveProductsCatalog", "syncProductImages", "syncStoreLogo", "cloudBackup"], async (tills) => {
  ({ a, b, cloud, settle } = tills);
  await syncTill(a);
  await syncTill(b);
  // Conflicts from the first exchange are answered here, so that a test that counts open conflicts
  // on B meets just its own.
  await resolveAll(b, "USE_REMOTE");
  await settle();
});

/**
 * The list is read before the first answer, so a conflict that opens while answering is not
 * counted. The count lets a test assert how many questions the operator got.
 */
async function resolveAll({ request, token, database }: Till, resolution: Resolution): Promise<number> {
  const conflicts = database.many("SyncConflict", { status: "OPEN" });
  for (const { id } of conflicts) await request("cloudApi:resolveConflict", { token, conflictId: id, resolution });
  return conflicts.length;
}

/**
 * The defaults go out with updates too: a save that gives no name sets it back to "Riz".
 */
const saveProduct = ({ request, token }: Till, product: object) =>
  request("products:save", { token, product: { name: "Riz", salePriceCents: 500, ...product } });
/**
 * A null label is sent as null and removes the image. That differs from a save without
 * `imageData`, which leaves the image as it is.
 */
const setImage = (till: Till, id: string, label: string | null) =>
  saveProduct(till, { id, imageData: label && pngDataUrl(label) });

const pathOn = ({ database }: Till, id: string) => database.get("Product", { id }).imagePath;
/**
 * The label on A comes first, then the one on B. Paths are read anew each time, because a new
 * image can change them.
 */
const imagesOf = (id: string) => [a, b].map((till) => imageLabelOf(till.database, pathOn(till, id)));
const fileOn = (till: Till, id: string) => imageFileOf(till.database, pathOn(till, id) ?? "");
/**
 * Images of variants don't show up here, since they travel under another aggregate id.
 */
const imageEventsOf = (id: string) => cloud.store.journal.filter(({ aggregateId }) => aggregateId === `product:${id}`);

async function sharedProduct(label: string): Promise<string> {
  const { id } = await saveProduct(a, { imageData: pngDataUrl(label) });
  await settle();
  return id;
}

describe("images", () => {
  test("an image arrives, is replaced and removed, and travels only when its bytes change", async () => {
    const id = await sharedProduct("first");
    expect(imagesOf(id)).toEqual(["first", "first"]);
    // Taken before the replacement: afterwards `fileOn` would give the new file, and the test
    // could not see that the old one is gone.
    const replaced = fileOn(b, id);
    // Neither the same bytes given again nor a new name may add an image event, so the journal
    // still holds one.
    await setImage(a, id, "first");
    await saveProduct(a, { id, name: "Riz long" });
    await settle();
    expect(imageEventsOf(id)).toHaveLength(1);

    await setImage(a, id, "second");
    await settle();
    expect([...imagesOf(id), existsSync(replaced)]).toEqual(["second", "second", false]);
    await setImage(b, id, null);
    await settle();
    expect(imagesOf(id)).toEqual([null, null]);
    // One event each for "first", "second" and the removal.
    expect(imageEventsOf(id)).toHaveLength(3);
    expect(JSON.stringify(cloud.store.journal)).not.toContain("base64");
    for (const { database } of [a, b]) {
      expect(database.many("SyncInbox").filter(({ payloadJson }) => payloadJson.includes("base64"))).toEqual([]);
    }
  });

  test("bytes that two variants share are uploaded and downloaded once", async () => {
    // Empties the array in place, so that uploads from the set-up don't count and the storage goes
    // on recording into the same array.
    cloud.storage.calls.length = 0;
    const variants = ["S", "M"].map((name) => ({ name, imageData: pngDataUrl("shirt") }));
    const { id: productId } = await saveProduct(a, { variants });
    await syncTill(a);
    // `splice(0)` also empties the record, which leaves B's download alone in the next check.
    expect(cloud.storage.calls.splice(0).filter((method) => method === "PUT")).toHaveLength(1);
    await syncTill(b);
    expect(cloud.storage.calls).toEqual(["GET"]);
    const received = b.database.many("ProductVariant", { productId });
    expect(received.map(({ imagePath }) => imageLabelOf(b.database, imagePath))).toEqual(["shirt", "shirt"]);
    expect(imageEventsOf(productId)).toEqual([]);
  });

  test("a logo travels as what its bytes are, and one that is no image does not travel", async () => {
    const logoPath = imageFileOf(a.database, "logo.jpg");
    const logoOnB = () => b.database.get("CompanySettings", {}).logoPath;
    // The PNG bytes under a .jpg name must arrive as .png. In the second turn the bytes are no
    // image, so B has to keep the logo of the first turn, and the expectation stays the same.
    for (const bytes of [png("logo"), Buffer.from("not an image")]) {
      writeFileSync(logoPath, bytes);
      await a.request("settings:update", { token: a.token, settings: { logoPath } });
      await settle();
      expect([imageLabelOf(b.database, logoOnB()), path.extname(logoOnB() ?? "")]).toEqual(["logo", ".png"]);
    }
  });

  test("a logo that the owner replaces, or keeps elsewhere, is not put back", async () => {
    const file = imageFileOf(a.database, "logo.png");
    writeFileSync(file, png("old"));
    // The first turn changes the file behind a path after it was sent, the second has an address
    // instead of a file. In both, a repair would show as a changed `logoPath`.
    for (const logoPath of [file, "https://boutique.example/logo.png"]) {
      await a.request("settings:update", { token: a.token, settings: { logoPath } });
      await settle();
      writeFileSync(file, png("new"));
      await settle();
      expect(a.database.get("CompanySettings", {}).logoPath).toBe(logoPath);
    }
  });

  test("the same logo and image given to both tills need no operator", async () => {
    const id = await sharedProduct("first");
    // No sync runs inside the loop, so both tills hold a change of their own when they first meet.
    for (const till of [a, b]) {
      const logoPath = imageFileOf(till.database, "own-logo.png");
      writeFileSync(logoPath, png("same"));
      await till.request("settings:update", { token: till.token, settings: { logoPath } });
      await setImage(till, id, "same");
    }
    await settle();
    expect(b.database.count("SyncConflict", { status: "OPEN" })).toBe(0);
    expect(imagesOf(id)).toEqual(["same", "same"]);
    for (const { database } of [a, b]) {
      expect(imageLabelOf(database, database.get("CompanySettings", {}).logoPath)).toBe("same");
    }
  });

  test.each([
    ["KEEP_LOCAL", "from B"],
    ["USE_REMOTE", "from A again"],
  ] as const)("%s decides between two new images", async (resolution, winner) => {
    // B's image waits unsent while A pushes two, one after the other. B then receives two changes
    // against its one, which must still make a single question.
    const id = await sharedProduct("old");
    await setImage(b, id, "from B");
    for (const label of ["from A", "from A again"]) {
      await setImage(a, id, label);
      await syncTill(a);
    }
    await syncTill(b);
    // Until the conflict is answered, each till keeps its own image.
    expect(imagesOf(id)).toEqual(["from A again", "from B"]);
    const [question] = (await b.request("cloudApi:listConflicts", { token: b.token })).items;
    expect(question?.comparison.differences).toMatchObject([{ name: "Riz" }]);
    expect(await resolveAll(b, resolution)).toBe(1);
    await settle();
    expect(imagesOf(id)).toEqual([winner, winner]);
  });

  test("a lost reply and a further change are no conflict", async () => {
    const id = await sharedProduct("old");
    await setImage(a, id, "unconfirmed");
    cloud.failNext("/sync/push", loseReply);
    await syncTill(a);
    // A changes the image again before it knows what became of "unconfirmed". Its own earlier push
    // must not count as a change by someone else.
    await setImage(a, id, "newest");
    await settle();
    expect(imagesOf(id)).toEqual(["newest", "newest"]);
  });

  test("an image that was removed, or given back, is sent although its right was missing for one answer", async () => {
    const [removed, restored] = [await sharedProduct("old"), await sharedProduct("old")];
    for (const [till, label] of [
      [b, "own"],
      [a, "other"],
    ] as const) {
      // B sends "own" and then receives "other". When B later gives "own" back, the image equals
      // one it has sent before, yet it is a change against the latest and has to go out.
      await setImage(till, restored, label);
      await settle();
    }
    await setImage(b, removed, null);
    await setImage(b, restored, "own");
    cloud.failNext("/sync/push", cutConnection);
    await syncTill(b);
    // For this one answer B has no rights at all. The two changes that the cut push left behind
    // must outlast it.
    cloud.failNext(
      "/sync/events",
      changingReply(() => ({ capabilities: [] })),
    );
    await syncTill(b);
    await settle();
    expect([imagesOf(removed), imagesOf(restored)]).toEqual([
      [null, null],
      ["own", "own"],
    ]);
  });

  test("a lost or damaged file is repaired, and the repair is not sent", async () => {
    const id = await sharedProduct("precious");
    // A has lost the file and B has wrong bytes in it, so each till has one repair to report.
    rmSync(fileOn(a, id));
    writeFileSync(fileOn(b, id), png("damaged"));
    for (const till of [a, b]) expect((await syncTill(till)).message).toContain("1 média(s) Cloud réparé(s)");
    await settle();
    expect([...imagesOf(id), imageEventsOf(id).length]).toEqual(["precious", "precious", 1]);
  });

  // One SKU under two ids gives the cloud two aggregates for one image. After "two" arrives under
  // B's id, "one" still stands under A's and must not be put back. The last step checks the same
  // for a removal.
  test("a product that both tills created ends with the latest image, whichever id it came under", async () => {
    const { id: onA } = await saveProduct(a, { sku: "TWICE" });
    const { id: onB } = await saveProduct(b, { sku: "TWICE" });
    await syncTill(a);
    await syncTill(b);
    await resolveAll(b, "KEEP_LOCAL");
    await settle();
    for (const [till, id, label] of [
      [a, onA, "one"],
      [b, onB, "two"],
      [a, onA, "three"],
      [b, onB, null],
    ] as const) {
      await setImage(till, id, label);
      await settle();
      const labels = [imageLabelOf(a.database, pathOn(a, onA)), imageLabelOf(b.database, pathOn(b, onB))];
      expect(labels).toEqual([label, label]);
    }
  });
});

test("a backup arrives whole, ten chunks at a time, is not sent back and does not stay in the queues", async () => {
  const folder = imageFileOf(a.database, "product-images");
  // One byte more than a chunk holds, so the file has to be split and joined again.
  writeFileSync(path.join(folder, "large.png"), randomBytes(backupChunkBytes + 1));
  for (let number = 0; number < 12; number++) writeFileSync(path.join(folder, `empty-${number}.png`), "");
  const { id } = await a.request("backup:create", { token: a.token });
  cloud.isOffline = true;
  // The second run must not queue ten more while the first ten still wait.
  for (const _ of [1, 2]) await syncTill(a);
  expect(a.database.count("SyncOutbox", { eventType: backupEventType })).toBe(10);
  cloud.isOffline = false;
  for (const _ of [1, 2]) await syncTill(a);
  await settle();

  const record = b.database.get("BackupRecord", { id });
  expect(record).toMatchObject({ fileName: `cloud-${id}.backup`, status: "CREATED", createdById: null });
  expect((await validateBackupPackage(record.path)).manifest.backupId).toBe(id);
  const large = readFileSync(path.join(record.path, "assets/product-images/large.png"));
  expect(large.equals(readFileSync(path.join(folder, "large.png")))).toBe(true);
  expect(readdirSync(path.join(record.path, "../.cloud-staging"))).toEqual([]);

  // A write by another connection makes the till look at all its records.
  b.database.update("BackupRecord", { id }, { message: null });
  await settle();
  expect(b.database.count("SyncOutbox", { eventType: backupEventType })).toBe(0);
  for (const { database } of [a, b]) {
    const queued = sql`(SELECT payloadJson FROM SyncOutbox UNION ALL SELECT payloadJson FROM SyncInbox)`;
    // Once the backup has arrived, neither queue on either till may still hold the content of a
    // chunk.
    expect(database.countFrom(sql`${queued} WHERE payloadJson GLOB '*"content"*'`)).toBe(0);
  }
});
