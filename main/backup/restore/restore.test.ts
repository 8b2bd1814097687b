/*
 * Exercises a restore by a signed-in user against a real shop folder: the refusals, the way back
 * after a failure, and a success while other writes are going on. The tests share one shop and run
 * in order, so each has to leave it usable for the next; the last one ends with a restart
 * required, after which ordinary requests are refused. Results are checked in the database as well
 * as in the files on disk, since a restore replaces both.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { dayMs } from "../../../shared/days.ts";
import { changePackagedDatabase } from "../../../test/fixtures/backups.ts";
import { hasModes, limitDiskRoom, makeNamedPipe, modeOf } from "../../../test/fixtures/file-system.ts";
import { giveRootCredentials, openSession } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { withDatabase } from "../../database/connection.ts";
import { getPromotionCodeCipherKeyPath, loadPromotionCodeKey } from "../../pricing/codes/promotion-code-key.ts";
import { now } from "../../runtime/clock.ts";
import { generateSaleReference } from "../../sales/checkout/sale-reference.ts";
import { runAutomaticBackupIfNeeded } from "../automatic-backup.ts";
import type { BackupEntry } from "../entry.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  giveRootCredentials();
});
afterAll(() => shop.close());

const inData = (...names: string[]) => path.join(shop.dataDirectory, "data", ...names);
const inPackage = ({ fileName }: BackupEntry, ...names: string[]) =>
  path.join(shop.dataDirectory, "backups", fileName, ...names);
const create = () => shop.request("backup:create", { token: shop.token });
/**
 * Takes any value as the id, so that a test can also send a malformed one.
 */
const restore = (backupId: unknown, confirmationText = "RESTAURER", token = shop.token) =>
  shop.requestUnchecked("backup:restore", { token, backupId, confirmationText, reason: " Essai " });
const rename = (name: string) => getDatabaseClient().update("Store", {}, { name });
const shopName = () => getDatabaseClient().many("Store")[0]?.name;
function nextReference(): string {
  const { storeId, code } = getDatabaseClient().get("Register", {});
  return generateSaleReference(storeId, code, now());
}
const reasons = (action: string) =>
  getDatabaseClient()
    .many("AuditLog", { action }, { orderBy: { id: "asc" } })
    .map(({ metadata }) => JSON.parse(metadata ?? "{}").reason);

/**
 * Saves suppliers one after another until the shop demands a restart, and returns how many were
 * reported as saved. Any other error fails the test.
 */
async function saveSuppliersUntilRefused(token: string): Promise<number> {
  for (let saved = 0; ; saved++) {
    try {
      await shop.request("suppliers:create", { token, supplier: { name: `Grossiste ${saved}` } });
    } catch (error) {
      expect(String(error)).toContain("APP_RESTART_REQUIRED");
      return saved;
    }
    // Gives the event loop a turn, so that the restore running in the same process can advance
    // between two writes.
    await setImmediate();
  }
}

test("refuses what must not be restored, and changes nothing", async () => {
  const backup = await create();
  await expect(restore(" ")).rejects.toThrow("BACKUP_INVALID: Backup introuvable.");
  await expect(restore(backup.id, "restaurer")).rejects.toThrow("BACKUP_CONFIRMATION_REQUIRED: ");
  const db = getDatabaseClient();
  const { id: registerId, storeId } = db.get("Register", {});
  const openedById = db.get("User", { isRootSuperAdmin: true }).id;
  const day = db.insert("CashSession", {
    registerId,
    storeId,
    openedById,
    reference: "Z-1",
    openingAmountCents: 0,
    status: "OPEN",
  });
  // The id is unknown too, yet the open cash session is what gets reported, so that check comes
  // before the search for the package. Once the session is deleted, the same id gives NOT_FOUND.
  await expect(restore("unknown")).rejects.toThrow("BACKUP_RESTORE_DENIED: Restauration impossible pendant");
  db.delete("CashSession", { id: day.id });
  // The blank id left no entry here; only the wrong phrase and the open cash session did.
  expect(reasons("BACKUP_RESTORE_DENIED")).toEqual(["INVALID_CONFIRMATION", "CASH_SESSION_OPEN"]);
  expect(reasons("BACKUP_RESTORE_FAILED")).toEqual([]);
  await expect(restore("unknown")).rejects.toThrow("NOT_FOUND: Backup introuvable.");

  const original = readFileSync(inPackage(backup, "orvela-pos.db"));
  // Overwrites just the last byte, because fill starts at original.length - 1. The size stays the
  // same, so only the checksum can reveal the change, and the list still offers the backup.
  writeFileSync(inPackage(backup, "orvela-pos.db"), Buffer.from(original).fill(1, original.length - 1));
  expect((await shop.request("backup:list", { token: shop.token }))[0]?.canRestore).toBe(true);
  await expect(restore(backup.id)).rejects.toThrow("BACKUP_CHECKSUM_FAILED: Checksum de la base backup invalide.");
  // The intact database goes back first, so that the next refusal is due to the extra image and
  // not to the checksum.
  writeFileSync(inPackage(backup, "orvela-pos.db"), original);
  mkdirSync(inPackage(backup, "assets/product-images"), { recursive: true });
  writeFileSync(inPackage(backup, "assets/product-images/more.png"), "");
  await expect(restore(backup.id)).rejects.toThrow("BACKUP_INVALID: Asset backup non autorisé.");
  // Opening a pipe to read blocks until something writes to it, so a restore that tried to read
  // this entry would hang instead of refusing.
  makeNamedPipe(inPackage(backup, "orvela-pos.db-journal"));
  await expect(restore(backup.id)).rejects.toThrow("BACKUP_INVALID: ");
  // No pre-restore backup and no temporary folder may be left behind by the refused attempts.
  expect(readdirSync(path.join(shop.dataDirectory, "backups"))).toEqual([backup.fileName]);
});

test("brings the previous database back when the restored one can't be opened", async () => {
  writeFileSync(inData("product-images/tea.png"), "old tea");
  loadPromotionCodeKey();
  const backup = await create();
  // A valid SQLite file with a schema that this application does not know.
  changePackagedDatabase(inPackage(backup), "DROP TABLE MigrationJournal; CREATE TABLE Foreigner (id)");
  // The live name and image now differ from the packaged ones, so finding the new values
  // afterwards proves that the live data survived.
  rename("Chez Ana");
  writeFileSync(inData("product-images/tea.png"), "new tea");
  const listed = async () => (await shop.request("backup:list", { token: shop.token })).map(({ id }) => id);
  const before = await listed();

  await expect(restore(backup.id)).rejects.toThrow("BACKUP_RESTORE_FAILED: Restauration impossible.");
  expect(shopName()).toBe("Chez Ana");
  expect(readFileSync(inData("product-images/tea.png"), "utf8")).toBe("new tea");
  // The backup that was made before has gone again, with its room.
  expect(await listed()).toEqual(before);
  // The list is exact, so a leftover state file, staged copy or file moved aside would fail the
  // test.
  expect(readdirSync(inData()).sort()).toEqual([
    "orvela-pos.db",
    "orvela-pos.db-shm",
    "orvela-pos.db-wal",
    "placed-packages.json",
    "product-images",
    "promotion-code-encryption.key",
  ]);
  // replaceData sets this mark after the restored database has opened, and rollBack sets it only
  // if the way back fails too. After a clean rollback the shop can go on working.
  expect(await shop.request("backup:status")).toMatchObject({ restartRequiredAfterRestore: false });
});

test("a restore brings back the data, loses no concurrent write and requires a restart", async () => {
  const key = loadPromotionCodeKey();
  rename("Chez Ana");
  writeFileSync(inData("product-images/tea.png"), "old tea");
  const backup = await create();
  rename("Chez Zoé");
  writeFileSync(inData("product-images/tea.png"), "new tea");
  // With the live key file gone, the key compared at the end has to come from the package. It also
  // covers the case where there is no former key to set aside.
  rmSync(getPromotionCodeCipherKeyPath());
  mkdirSync(path.join(shop.dataDirectory, "recovery"));
  const draft = "0b9b1c1e-6c1f-4b55-9d6c-0d1f6f6f0a11";
  writeFileSync(path.join(shop.dataDirectory, "recovery", `${draft}.3.json`), "{}");
  // This session is newer than the backup, so the restored database does not contain it.
  const { userId } = getDatabaseClient().get("Session", {});
  const token = openSession(userId);
  // The backup still holds the former name, so the restoredBy value expected below has to be read
  // before the database is replaced.
  getDatabaseClient().update("User", { id: userId }, { fullName: "Zoé" });
  // As on a new computer, where a damaged copy was tried first.
  getDatabaseClient().delete("BackupRecord", { id: backup.id });
  // Both copies carry the same backup id as the intact package. Their names lie at opposite ends
  // of the alphabet, so that success does not hinge on the order in which folders are read.
  for (const name of ["a.backup", "z.backup"]) {
    cpSync(inPackage(backup), inPackage(backup, "..", name), { recursive: true });
    writeFileSync(inPackage(backup, "..", name, "orvela-pos.db"), "damaged");
  }
  // Taken before the restore, to be compared with the next reference afterwards.
  const printed = nextReference();
  // Runs the automatic backup at nine points in time, from 9 days ago to 1 day ago, oldest first.
  // Seven automatic entries are expected at the end.
  for (let ageDays = 9; ageDays > 0; ageDays--) {
    shop.setTime(new Date(Date.now() - ageDays * dayMs));
    await runAutomaticBackupIfNeeded();
  }
  shop.setTime(null);
  // Too little for another backup, but a shop may have nothing left to sell with.
  limitDiskRoom({ freeBytes: 0, bytesPerFolder: 0 });

  // Deliberately not awaited: the second restore and the supplier writes below have to happen
  // while this one is running.
  const restoring = restore(backup.id, "RESTAURER", token);
  await expect(restore(backup.id, "RESTAURER", token)).rejects.toThrow(
    "RECOVERY_PERSISTENCE_REQUIRED: Une restauration de base est déjà en cours.",
  );
  const suppliersSaved = await saveSuppliersUntilRefused(token);
  expect(await restoring).toMatchObject({
    id: backup.id,
    status: "RESTORED",
    restartRequired: true,
    message: `Restauré depuis ${backup.fileName}`,
  });

  expect(shopName()).toBe("Chez Ana");
  // The restored database dates from before the printed reference, so a counter read from it alone
  // could repeat a number. The comparison is between strings.
  expect(nextReference() > printed).toBe(true);
  const entry = getDatabaseClient().get("AuditLog", { action: "BACKUP_RESTORE_SUCCESS" });
  expect(JSON.parse(entry.after ?? "")).toMatchObject({ restoredBy: "Zoé" });
  expect(readFileSync(inData("product-images/tea.png"), "utf8")).toBe("old tea");
  expect(loadPromotionCodeKey()).toEqual(key);
  if (hasModes) expect(modeOf(getPromotionCodeCipherKeyPath())).toBe(0o600);
  // finishReplacement has the cart drafts quarantined, so the draft no longer lies directly in
  // this folder.
  expect(readdirSync(path.join(shop.dataDirectory, "recovery"))).toEqual(["quarantine"]);
  // Matches files moved aside, staged copies and the state file. The live orvela-pos.db-wal
  // passes, since a hyphen follows "db" there, not a dot.
  expect(readdirSync(inData()).some((name) => /orvela-pos\.db\.|restore/.test(name))).toBe(false);
  await expect(shop.request("settings:get", { token })).rejects.toThrow("APP_RESTART_REQUIRED: ");
  await expect(shop.request("backup:create", { token })).rejects.toThrow("APP_RESTART_REQUIRED: ");
  const entries = await shop.request("backup:list", { token });
  // One entry is the package itself, the other is the record of the restore.
  const statuses = entries.filter(({ id }) => id === backup.id).map(({ status }) => status);
  expect(statuses.sort()).toEqual(["CREATED", "RESTORED"]);
  // All that may go went, although it was too little.
  expect(entries.filter(({ source }) => source === "AUTOMATIC")).toHaveLength(7);
  const preRestore = entries.find(({ source }) => source === "PRE_RESTORE") as BackupEntry;
  expect(preRestore).toMatchObject({ detectedOnDisk: true, canRestore: true });
  // Every write that was reported as saved during the restore is in the pre-restore backup.
  const suppliersKept = withDatabase(inPackage(preRestore, "orvela-pos.db"), (connection) =>
    connection.prepare("SELECT count(*) FROM Supplier").pluck().get(),
  );
  // A smaller count would mean a lost write, a larger one a write that was kept but reported as
  // refused. This relies on the shop having no suppliers before the loop.
  expect(suppliersKept).toBe(suppliersSaved);
});
