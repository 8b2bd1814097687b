/*
 * Exercises backups end to end in one test shop: creating and listing packages, clearing out old
 * ones, making room on a full disk, and the daily automatic run. Most tests empty the backup
 * folder, make one real package as a model and spread copies of it over past days with
 * copyPackage. They then set the clock or the free disk space, start a backup and look at which
 * folders are left. Database records, audit entries and settings carry over between tests unless a
 * test deletes them, so the order of the tests matters in places.
 */
import { createHash } from "node:crypto";
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { dayMs } from "../../shared/days.ts";
import { storageTroubles } from "../../shared/runtime/storage-trouble.ts";
import {
  canMakeLinks,
  hasModes,
  limitDiskRoom,
  makeNamedPipe,
  modeOf,
  refuseRemovalOf,
} from "../../test/fixtures/file-system.ts";
import { pngDataUrl } from "../../test/fixtures/images.ts";
import { giveRootCredentials } from "../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { withDatabase } from "../database/connection.ts";
import { loadPromotionCodeKey } from "../pricing/codes/promotion-code-key.ts";
import { runAutomaticBackupIfNeeded, startAutomaticBackupScheduler } from "./automatic-backup.ts";
import { type BackupManifest, receivedPackageName } from "./manifest.ts";
import { isBackupOperationActive, withBackupOperation } from "./operation.ts";
import { sizeOfData } from "./package-files.ts";
import { notePlaced, onlyPlaced } from "./placed-packages.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  giveRootCredentials();
});
afterAll(() => shop.close());

/**
 * A function, like the one below, because the data folder is known only after the shop has opened.
 */
const backups = () => path.join(shop.dataDirectory, "backups");
const images = () => path.join(shop.dataDirectory, "data/product-images");
const create = () => shop.request("backup:create", { token: shop.token });
const list = () => shop.request("backup:list", { token: shop.token });
const readManifest = (fileName: string): BackupManifest =>
  JSON.parse(readFileSync(path.join(backups(), fileName, "manifest.json"), "utf8"));
/**
 * Newest first, with the id deciding between equal times, so the entry at index 0 is the latest.
 */
const auditEntries = (action: string) =>
  getDatabaseClient()
    .many("AuditLog", { action }, { orderBy: { createdAt: "desc", id: "desc" } })
    .map(({ metadata, ...row }) => ({ ...row, metadata: JSON.parse(metadata ?? "null") }));
/**
 * Clears the folder but not the database: records of earlier backups stay, and tests that count
 * list entries delete those as well.
 */
const emptyBackupFolder = () => {
  rmSync(backups(), { recursive: true });
  mkdirSync(backups());
};

test("a package holds the database, the images and the key, each with its digest", async () => {
  mkdirSync(path.join(images(), "old"), { recursive: true });
  writeFileSync(path.join(images(), "tea.png"), "tea");
  writeFileSync(path.join(images(), "old/cup.png"), "cup");
  loadPromotionCodeKey();
  // With the clock standing still, both backups would get the same name, so the second receives
  // the suffix -2. Months count from 0, which makes 2 March.
  shop.setTime(new Date(2026, 2, 1, 10, 20, 30));
  const backup = await create();
  const second = await create();
  shop.setTime(null);

  expect(second.fileName).toBe("orvela-pos-backup-20260301-102030-2.backup");
  expect(backup).toMatchObject({
    fileName: "orvela-pos-backup-20260301-102030.backup",
    locationLabel: "Dossier local (même disque)",
    message: "Backup stocké sur le même disque que la base locale.",
    status: "CREATED",
    source: "MANUAL",
    integrityStatus: "OK",
    canRestore: true,
    detectedOnDisk: false,
  });
  const manifest = readManifest(backup.fileName);
  expect(manifest.assets.map((asset) => asset.relativePath)).toEqual([
    "assets/product-images/old/cup.png",
    "assets/product-images/tea.png",
    "assets/promotion-code-encryption.key",
  ]);
  // Recomputes size and digest from the files in the package, the database included, and compares
  // them with what the manifest claims.
  for (const { relativePath, sizeBytes, sha256 } of [
    ...manifest.assets,
    { ...manifest.database, relativePath: "orvela-pos.db" },
  ]) {
    const content = readFileSync(path.join(backups(), backup.fileName, relativePath));
    expect([content.length, createHash("sha256").update(content).digest("hex")]).toEqual([sizeBytes, sha256]);
  }
  // The two images have 3 bytes each, which makes 6, and the key file has 44.
  expect(backup.sizeBytes).toBe(manifest.database.sizeBytes + 6 + 44);
  if (hasModes)
    expect(modeOf(path.join(backups(), backup.fileName, "assets/promotion-code-encryption.key"))).toBe(0o600);
  const [created] = auditEntries("BACKUP_CREATED");
  expect(created?.metadata).toMatchObject({ backupId: second.id, backupStatus: "CREATED", manifestVersion: 1 });
  // Properties without a value are present as null, so the number is the same for every entry that
  // backupAuditMetadata builds.
  expect(Object.keys(created?.metadata)).toHaveLength(22);
});

test("the list merges the backup records with the packages on disk", async () => {
  emptyBackupFolder();
  getDatabaseClient().delete("BackupRecord", {});
  // Three situations: kept has record and package, lost has only its record, and found has only
  // its package.
  const [kept, lost, found] = [await create(), await create(), await create()];
  rmSync(path.join(backups(), lost.fileName), { recursive: true });
  getDatabaseClient().delete("BackupRecord", { id: found.id });
  // Neither this folder without a manifest nor the copy with a manifest of another format may
  // appear in the list.
  mkdirSync(path.join(backups(), "foreign.backup"));
  cpSync(path.join(backups(), kept.fileName), path.join(backups(), "other-format.backup"), { recursive: true });
  writeFileSync(path.join(backups(), "other-format.backup/manifest.json"), '{"format":"zip"}');

  const entries = await list();
  expect(
    entries.map(({ id, canRestore, detectedOnDisk, locationLabel }) => [id, canRestore, detectedOnDisk, locationLabel]),
  ).toEqual(
    expect.arrayContaining([
      [kept.id, true, false, "Dossier local (même disque)"],
      [lost.id, false, false, "Non disponible"],
      [found.id, true, true, "Dossier local (même disque)"],
    ]),
  );
  expect(entries).toHaveLength(3);
  // Reading the backup settings is not enough for the list; the right to restore opens it together
  // with that.
  const request = (...rights: Parameters<TestShop["signInWith"]>[0]) =>
    shop.request("backup:list", { token: shop.signInWith(["settings.read", ...rights]) });
  await expect(request("settings.backup.read")).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
  await expect(request("backup.create")).rejects.toThrow("FORBIDDEN: ");
  expect(await request("settings.backup.read", "backup.restore")).toHaveLength(3);
});

test("what is no ordinary file holds up neither the list nor a backup", async () => {
  emptyBackupFolder();
  getDatabaseClient().delete("BackupRecord", {});
  const whole = await create();
  // Copies a package without one of its files and returns the path left vacant, so that something
  // else can be put there.
  const packageWithout = (fileName: string, name: string) => {
    cpSync(path.join(backups(), whole.fileName), path.join(backups(), name), { recursive: true });
    rmSync(path.join(backups(), name, fileName));
    return path.join(backups(), name, fileName);
  };
  // Opening a named pipe for reading waits until somebody writes to it, so code that simply read
  // these files would hang.
  makeNamedPipe(packageWithout("manifest.json", "pipe.backup"));
  makeNamedPipe(packageWithout("orvela-pos.db", "no-database.backup"));
  mkdirSync(packageWithout("manifest.json", "folder.backup"));
  const pipe = path.join(images(), "pipe.png");
  makeNamedPipe(pipe);
  // The image folder is shared by all tests, so the pipe must not outlast this one.
  onTestFinished(() => rmSync(pipe, { force: true }));

  const next = await create();
  expect(readManifest(next.fileName).assets.map(({ relativePath }) => relativePath)).not.toContain("pipe.png");
  expect((await list()).map(({ id }) => id).toSorted()).toEqual([whole.id, next.id].toSorted());
});

test("a backup that can be restored is listed behind any number of failed ones", async () => {
  emptyBackupFolder();
  getDatabaseClient().delete("BackupRecord", {});
  const { id } = await create();
  // The real backup is older than these 200 records, so a list cut off at a fixed number of newest
  // entries would lose it.
  for (let number = 0; number < 200; number++) {
    const failure = { path: "", fileName: `failed-${number}`, status: "FAILED" } as const;
    getDatabaseClient().insert("BackupRecord", failure);
  }
  const entries = await list();
  expect(entries).toHaveLength(201);
  expect(entries.at(-1)).toMatchObject({ id, canRestore: true, detectedOnDisk: false });
});

test("a backup that fails leaves a record, a row in the audit log and no package", async () => {
  emptyBackupFolder();
  if (canMakeLinks) {
    // Whoever follows them finds no end.
    const links = ["all", "new"].map((name) => path.join(images(), name));
    // Both links lead back to the folder that holds them, so following them would descend without
    // end.
    for (const link of links) symlinkSync(images(), link);
    await expect(create()).rejects.toThrow("BACKUP_FAILED: Backup invalide: lien symbolique non autorisé.");
    // Removed before the next attempt, which would otherwise fail for the links and not for the
    // file name.
    for (const link of links) rmSync(link);
  }
  // The name contains two dots in a row and is refused for that, although the file lies in the
  // proper folder.
  writeFileSync(path.join(images(), "a..b.png"), "");
  await expect(create()).rejects.toThrow("BACKUP_FAILED: Asset backup non autorisé.");
  rmSync(path.join(images(), "a..b.png"));

  expect(readdirSync(backups())).toEqual([]);
  expect(auditEntries("BACKUP_FAILED")[0]?.metadata).toMatchObject({ reason: "Asset backup non autorisé." });
  expect((await list())[0]).toMatchObject({
    status: "FAILED",
    integrityStatus: "FAILED",
    canRestore: false,
    message: "Asset backup non autorisé.",
  });
  const latestFailure = () => shop.request("backup:latestFailure", { token: shop.token });
  expect(await latestFailure()).toBe("Asset backup non autorisé.");
  // One successful backup is enough for the earlier failure no longer to be reported.
  await create();
  expect(await latestFailure()).toBeNull();
});

test.runIf(canMakeLinks)("pictures that lie on another disk count for the room that a backup needs", () => {
  const [disk, link] = ["pictures", "linked"].map((name) => path.join(shop.dataDirectory, name)) as [string, string];
  mkdirSync(disk);
  writeFileSync(path.join(disk, "tea.png"), "tea");
  symlinkSync(disk, link);
  // The folder and a link to it must give the same size, so the link has to be followed and not
  // measured itself.
  const sizes = [disk, link].map((folder) => sizeOfData({ database: "", images: folder, key: "" }));
  expect(sizes[1]).toBe(sizes[0]);
});

test("one backup at a time", async () => {
  // The second request is turned away at once and does not queue behind the first.
  const outcomes = await Promise.allSettled([create(), create()]);
  expect(outcomes.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  await withBackupOperation("restore", () =>
    expect(create()).rejects.toThrow("BACKUP_BUSY: Restauration déjà en cours."),
  );
});

const daysFromNow = (days: number) => new Date(Date.now() + days * dayMs);

/**
 * The size that each copied manifest claims for its database, and that the simulated disk counts
 * per folder. Round numbers keep the sums in the disk tests easy to follow.
 */
const bytesPerCopy = 10e6;

/** Puts a copy of the package into the folder, as one that the till made some days ago. */
function copyPackage(
  model: string,
  backupId: string,
  ageDays: number,
  source = "AUTOMATIC",
  fileName = `${backupId}.backup`,
): void {
  // The copy consists of a manifest alone, which is enough for the clearing of old packages. The
  // first letter of backupId becomes the store's id, so "a-3" and "a-4" come from the same till
  // and "b-3" from another.
  const folder = path.join(backups(), fileName);
  mkdirSync(folder);
  const manifest = readManifest(model);
  const createdAt = daysFromNow(-ageDays).toISOString();
  const database = { ...manifest.database, sizeBytes: bytesPerCopy };
  // Each till has an id of its own for the store.
  const store = { ...manifest.store, storeId: backupId.charAt(0) };
  writeFileSync(
    path.join(folder, "manifest.json"),
    JSON.stringify({ ...manifest, backupId, createdAt, source, database, store }),
  );
  const timeOf = (name: string) => readManifest(name).createdAt;
  // Notes all packages in the folder as placed by the till, oldest first. That order matters,
  // because the clearing goes by it and not just by dates.
  notePlaced(...readdirSync(backups()).sort((one, other) => timeOf(one).localeCompare(timeOf(other))));
}

test("the 30 newest packages stay, and recent pre-restore backups", async () => {
  emptyBackupFolder();
  const { fileName: model } = await create();
  for (let age = 1; age <= 28; age++) copyPackage(model, `day-${age}`, age);
  copyPackage(model, "young", 13, "PRE_RESTORE");
  copyPackage(model, "old", 40, "PRE_RESTORE");
  copyPackage(model, "oldest", 50);
  await create();
  const left = readdirSync(backups());
  // There were 33 packages: two real ones, 28 daily ones and three more. The 30 newest ordinary
  // ones reach down to day-28, and the pre-restore backup of 13 days ago stays in addition,
  // without using up one of those places.
  expect(left).toHaveLength(31);
  expect(left).toContain("young.backup");
  expect(left).toContain("day-28.backup");
  expect(auditEntries("BACKUP_RETENTION_CLEANED").map(({ metadata }) => metadata)).toEqual([
    { deletedCount: 2, deletedBackupIds: ["old", "oldest"], policy: { keep: 30 } },
  ]);
});

test("what a person has brought, or moved away and back, makes way for no newer backup", async () => {
  emptyBackupFolder();
  const { fileName: model } = await create();
  for (let age = 1; age <= 32; age++) copyPackage(model, `day-${age}`, age);
  // The folder is moved out before the next backup and comes back in three ways: as a copy under a
  // new name, as a copy under the name of a removed package, and by moving it back.
  const [moved, stick] = [path.join(backups(), "day-32.backup"), path.join(shop.dataDirectory, "stick")];
  renameSync(moved, stick);
  await create();
  cpSync(stick, path.join(backups(), "copy.backup"), { recursive: true });
  // The till has just removed its own package of that name.
  cpSync(stick, path.join(backups(), "day-31.backup"), { recursive: true });
  renameSync(stick, moved);
  // Some programs do this to every folder.
  chmodSync(path.join(backups(), "day-28.backup"), 0o755);
  await create();
  const left = readdirSync(backups());
  // The till's own 30 are three real packages and day-1 to day-27; the three that a person brought
  // come on top. day-28 has gone in spite of its changed mode, so a new mode does not make a
  // package foreign.
  expect(left).toHaveLength(33);
  expect(left).toEqual(expect.arrayContaining(["copy.backup", "day-32.backup", "day-31.backup", "day-27.backup"]));
});

test.each([
  ["kept no list, the 30 newest", null, 30],
  ["listed their names, only those", ["day-1.backup", "day-0.backup"], 2],
])("of the backups of an earlier version, which %s make way", (_, names, count) => {
  emptyBackupFolder();
  getDatabaseClient().delete("BackupRecord", {});
  const list = path.join(shop.dataDirectory, "data/placed-packages.json");
  // One case replaces the list with a plain array of names; the other removes it, so that only the
  // database records can tell what the till made.
  if (names) writeFileSync(list, JSON.stringify(names));
  else rmSync(list);
  const packages = Array.from({ length: 31 }, (_, age) => ({ path: path.join(backups(), `day-${age}.backup`) }));
  // After a restore the database knows none of those that were made since.
  for (const [age, { path: folder }] of names ? [] : packages.entries()) {
    // Records are made for all 31 ages, from 0 to 30 days, yet only the 30 newest are accepted as
    // the till's own.
    const record = { fileName: path.basename(folder), path: folder, createdAt: daysFromNow(-age) };
    getDatabaseClient().insert("BackupRecord", { ...record, status: "CREATED" });
  }
  // The packages are ordered from newest to oldest, so the expected ones are the first of them.
  expect(onlyPlaced(packages)).toEqual(packages.slice(0, count));
});

test("a backup disk that was missing for some mornings lets no backups pile up", async () => {
  emptyBackupFolder();
  const { fileName: model } = await create();
  for (let age = 1; age <= 29; age++) copyPackage(model, `day-${age}`, age);
  // Thirty packages leave with the disk: the model and 29 copies.
  renameSync(backups(), `${backups()}-disk`);
  // The empty folder on which the disk is mounted.
  mkdirSync(backups());
  // Two backups go into the empty folder meanwhile. They must not make the till forget which
  // packages on the missing disk are its own.
  for (const day of [-2, -1]) {
    shop.setTime(daysFromNow(day));
    await runAutomaticBackupIfNeeded();
  }
  shop.setTime(null);
  rmSync(backups(), { recursive: true });
  renameSync(`${backups()}-disk`, backups());
  await create();
  // With the new backup there are 31, so day-29 makes way. Had the till lost track of the older
  // ones, they would all have stayed.
  expect(readdirSync(backups())).toHaveLength(30);
});

test("what comes back from a folder that somebody has moved away makes way for no newer backup", async () => {
  emptyBackupFolder();
  const { fileName } = await create();
  const stick = `${backups()}-stick`;
  renameSync(backups(), stick);
  mkdirSync(backups());
  // An automatic backup needs a day other than that of the last one, and the test before this one
  // ended with yesterday's.
  shop.setTime(daysFromNow(-3));
  await runAutomaticBackupIfNeeded();
  shop.setTime(null);
  const [next] = readdirSync(backups());
  // Unlike a disk that is mounted again, this is a copy made by a person, even though it has its
  // old name. Only the backup made since then counts as the till's own.
  cpSync(path.join(stick, fileName), path.join(backups(), fileName), { recursive: true });
  const packages = [fileName, String(next)].map((name) => ({ path: path.join(backups(), name) }));
  expect(onlyPlaced(packages)).toEqual(packages.slice(1));
  rmSync(stick, { recursive: true });
});

test("automatic backups go only where that makes the room that the shop lacks, and without it no backup is made", async () => {
  emptyBackupFolder();
  const { fileName: model } = await create();
  for (let age = 1; age <= 12; age++) copyPackage(model, `day-${age}`, age);
  copyPackage(model, "by-hand", 20, "MANUAL");
  copyPackage(model, "restore", 20, "PRE_RESTORE");
  // Counts the copied packages only; backups made during the test have names that start
  // differently.
  const automatic = () => readdirSync(backups()).filter((name) => name.startsWith("day-"));

  const disk = limitDiskRoom({ freeBytes: 200e6, bytesPerFolder: bytesPerCopy });
  await runAutomaticBackupIfNeeded();
  // With enough room nothing goes, although the run is free to delete automatic backups.
  expect(automatic()).toHaveLength(12);
  disk.freeBytes = 95e6;
  await create();
  // The two oldest automatic copies make way, and the older packages made by hand or before a
  // restore stay.
  expect(automatic()).toHaveLength(10);
  disk.freeBytes = 50e6;
  await expect(create()).rejects.toThrow(`BACKUP_FAILED: ${storageTroubles.tight}`);
  expect(await shop.request("backup:latestFailure", { token: shop.token })).toBe(storageTroubles.tight);
  // Deleting what may go would not have made enough room for the backup, so it is refused and
  // nothing is deleted in vain.
  expect(automatic()).toHaveLength(10);
  expect(readdirSync(backups())).toEqual(expect.arrayContaining(["day-1.backup", "by-hand.backup", "restore.backup"]));
  expect(auditEntries("BACKUP_RETENTION_CLEANED")[0]?.metadata.policy).toEqual({ keep: 11 });
  // Nobody could sell any more.
  disk.freeBytes = 0;
  await runAutomaticBackupIfNeeded();
  expect(automatic()).toHaveLength(9);
  // All that may go is too little, but better than nothing.
  disk.freeBytes = -100e6;
  await runAutomaticBackupIfNeeded();
  expect(automatic()).toHaveLength(6);

  disk.freeBytes = 200e6;
  // Makes the database refuse the audit entry of the request, as a full disk would. The backup
  // must go through without it.
  const refuseRequest = `TEMP TRIGGER full_disk BEFORE INSERT ON AuditLog WHEN NEW.action = 'BACKUP_CREATE_REQUESTED'
    BEGIN SELECT RAISE(ABORT, 'full'); END`;
  // A temporary trigger belongs to this connection and is not written into the shop's database
  // file, but it has to be dropped for the tests that follow.
  getDatabaseClient().connection.exec(`CREATE ${refuseRequest}`);
  await create();
  getDatabaseClient().connection.exec("DROP TRIGGER full_disk");
});

test.each([
  ["a full disk", -1e9],
  ["a disk with room", Number.MAX_SAFE_INTEGER],
])("on %s, seven of this till's own backups stay, and the last one of each other till", async (_, freeBytes) => {
  emptyBackupFolder();
  const { fileName: model } = await create();
  for (let age = 1; age <= 12; age++) {
    copyPackage(model, `day-${age}`, age);
    for (const till of "abcde") {
      const received = receivedPackageName(`${till}-${age}`);
      // Half a day younger than the till's own copy of the same age. Going by age alone, the 60
      // received packages would push out the till's own.
      copyPackage(model, `${till}-${age}`, age - 0.5, "AUTOMATIC", received);
    }
  }
  const preRestore = receivedPackageName("a-restore");
  copyPackage(model, "a-restore", 13, "PRE_RESTORE", preRestore);
  limitDiskRoom({ freeBytes, bytesPerFolder: 0 });
  // On the full disk the backups may fail. What counts here is which packages are left, so the
  // outcome of both attempts is ignored.
  await runAutomaticBackupIfNeeded().catch(() => {});
  await Promise.allSettled([create()]);
  const left = readdirSync(backups());
  // Packages received from other tills have names that begin with "cloud-"; the rest are the
  // till's own.
  expect(left.filter((name) => !name.startsWith("cloud-")).length).toBeGreaterThanOrEqual(7);
  const last = [..."abcde"].map((till) => receivedPackageName(`${till}-1`));
  // Counting the model, day-5 is the sixth newest of the till's own, so it is among the seven even
  // after one more backup.
  expect(left).toEqual(expect.arrayContaining(["day-5.backup", preRestore, ...last]));
});

test.each([
  ["back", -365],
  ["ahead", 365],
])("the packages made last stay when the clock was a year %s for some days", async (_, wrongByDays) => {
  emptyBackupFolder();
  const { fileName: model } = await create();
  for (let age = 1; age <= 29; age++) copyPackage(model, `day-${age}`, age);
  const before = readdirSync(backups());
  // Three days with the wrong clock are followed by three with dates close to the real one, each
  // bringing an automatic backup.
  for (const day of [wrongByDays, wrongByDays + 1, wrongByDays + 2, 3, 4, 5]) {
    shop.setTime(daysFromNow(day));
    await runAutomaticBackupIfNeeded();
  }
  shop.setTime(null);
  const left = readdirSync(backups());
  expect(left).toHaveLength(30);
  // From 30 packages and six new ones, 30 remain, and all six are among them, even those dated a
  // year back. The order of placing decides, not the date.
  expect(left.filter((name) => !before.includes(name))).toHaveLength(6);
});

test("an old package that can't be deleted stays on the list, and takes no other with it", async () => {
  emptyBackupFolder();
  const { fileName: model } = await create();
  for (let age = 1; age <= 31; age++) copyPackage(model, `day-${age}`, age);
  refuseRemovalOf("day-31");
  // The second backup tries the removal again and must not fail because of it either.
  for (let day = 0; day < 2; day++) expect(await create()).toMatchObject({ status: "CREATED" });
  const left = readdirSync(backups());
  expect(left).toContain("day-31.backup");
  // The till keeps its 30 newest, and the package that cannot be removed is the 31st. No other
  // package is deleted in its stead.
  expect(left).toHaveLength(31);
  expect(auditEntries("BACKUP_RETENTION_CLEANED")[0]?.metadata.deletedBackupIds).not.toContain("day-31");
});

test("an image replaced during a backup is in the package, and is deleted afterwards", async () => {
  // Copying these takes long enough for the image to be replaced several times.
  for (let number = 0; number < 100; number++) writeFileSync(path.join(images(), `filler-${number}.png`), "filler");
  const product = { name: "Thé", salePriceCents: 500, taxable: false, imageData: pngDataUrl("tea") };
  const { id } = await shop.request("products:save", { token: shop.token, product });
  let isDone = false;
  const creating = create().finally(() => {
    isDone = true;
  });
  // Saves the same product over and over while the backup runs, and each save replaces its image.
  while (!isDone) await shop.request("products:save", { token: shop.token, product: { ...product, id } });

  const folder = path.join(backups(), (await creating).fileName);
  // Asks the packaged database, not the live one, which image it refers to; exactly that file has
  // to be in the package.
  const imagePath = withDatabase(path.join(folder, "orvela-pos.db"), (connection) =>
    connection.prepare("SELECT imagePath FROM Product").pluck().get(),
  );
  expect(existsSync(path.join(folder, "assets", String(imagePath)))).toBe(true);
  // Replaced images must not vanish while a backup may still copy them, but once it is over, just
  // the current one may be left.
  expect(readdirSync(images()).filter((name) => name.startsWith("product-"))).toHaveLength(1);
});

test("one automatic backup a day, counted in UTC", async () => {
  emptyBackupFolder();
  const made = async (time: string) => {
    shop.setTime(new Date(time));
    await runAutomaticBackupIfNeeded();
    return readdirSync(backups()).length;
  };
  // The first two times fall on the same UTC day and give one backup. The third is only 11 minutes
  // after the second but on the next UTC day, so it gives another.
  expect(await made("2026-05-01T23:50:00Z")).toBe(1);
  expect(await made("2026-05-01T23:59:00Z")).toBe(1);
  expect(await made("2026-05-02T00:10:00Z")).toBe(2);
  getDatabaseClient().update("CompanySettings", {}, { backupEnabled: false });
  expect(await made("2026-05-03T00:10:00Z")).toBe(2);
  shop.setTime(null);
  const automatic = auditEntries("BACKUP_CREATED").filter(({ metadata }) => metadata.backupSource === "AUTOMATIC");
  // Without this, the check below would also pass if there were no automatic backups at all.
  expect(automatic.length).toBeGreaterThan(0);
  // The metadata takes a missing user from the manifest, so a null there shows that the manifest
  // names no user either.
  expect(automatic.filter(({ userId, metadata }) => userId !== null || metadata.userId !== null)).toEqual([]);
});

test("the scheduler tries every hour until it is stopped", async () => {
  // Only the interval functions are faked; the backup itself uses files and promises, which need
  // real time to finish.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const stop = startAutomaticBackupScheduler();
  vi.advanceTimersByTime(60 * 60 * 1000);
  // The run takes the operation before its first wait, so this holds right after the tick. The
  // test above has switched automatic backups off, but that setting is read only inside the
  // operation.
  expect(isBackupOperationActive()).toBe(true);
  stop();
  expect(vi.getTimerCount()).toBe(0);
  // Stopping ends the timer and not a run in progress, so the test waits for that before the shop
  // is closed.
  await expect.poll(isBackupOperationActive).toBe(false);
});
