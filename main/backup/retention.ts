import { statSync } from "node:fs";
import { rm, statfs } from "node:fs/promises";
import path from "node:path";
import { dayMs } from "../../shared/days.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { now } from "../runtime/clock.ts";
import { renameWithTransientRetry } from "../runtime/files.ts";
import { getBackupDirectory, getDatabasePath } from "../runtime/profile.ts";
import { writeBackupAudit } from "./audit.ts";
import type { BackupPackage } from "./manifest.ts";
import { removeIfPossible, scanBackupPackages } from "./packages.ts";

const keptPackages = 30;
/** So many automatic ones stay however full the disk is. */
const leastAutomaticPackages = 7;
/** Pre-restore backups are kept 14 days so that a restore can be undone. */
const preRestoreRetentionMs = 14 * dayMs;

interface RetentionOptions {
  storeId: string;
  excludeBackupIds?: readonly string[];
  excludePaths?: readonly string[];
}

/** Removes all but the packages made last. Their records stay, and so does a package that can't be removed. */
export async function runBackupRetention({
  storeId,
  excludeBackupIds = [],
  excludePaths = [],
}: RetentionOptions): Promise<void> {
  const excluded = new Set(excludePaths.map((excludedPath) => path.resolve(excludedPath)));
  const candidates = (await scanBackupPackages()).filter(
    (found) =>
      !excludeBackupIds.includes(found.manifest.backupId) &&
      !excluded.has(path.resolve(found.path)) &&
      !isProtected(found),
  );
  const removed: BackupPackage[] = [];
  for (const found of madeLastFirst(candidates).slice(keptPackages)) {
    if (await removePackage(found.path)) removed.push(found);
  }
  auditRemoval(storeId, removed, keptPackages);
}

/**
 * On a disk that gets short of room for the shop itself, the oldest automatic backups go. Those that somebody made, or
 * that a restore left, stay.
 */
export async function makeRoomForShop(storeId: string): Promise<void> {
  if (await hasRoomForShop()) return;
  const automatic = (await scanBackupPackages()).filter(({ manifest }) => manifest.source === "AUTOMATIC");
  const removed: BackupPackage[] = [];
  for (const found of madeLastFirst(automatic).slice(leastAutomaticPackages).reverse()) {
    if (await removePackage(found.path)) removed.push(found);
    if (await hasRoomForShop()) break;
  }
  auditRemoval(storeId, removed, leastAutomaticPackages);
}

/** The next update copies the database twice, and the next backup once. The rest is for the sales until then. */
async function hasRoomForShop(): Promise<boolean> {
  const neededBytes = 3 * statSync(getDatabasePath()).size + 1024 ** 3;
  // A disk that doesn't tell its room is no reason to remove anything.
  const disk = await statfs(getBackupDirectory()).catch(() => null);
  return disk === null || disk.bavail * disk.bsize >= neededBytes;
}

function auditRemoval(storeId: string, removed: readonly BackupPackage[], keep: number): void {
  if (removed.length === 0) return;
  writeBackupAudit({
    action: "BACKUP_RETENTION_CLEANED",
    storeId,
    metadata: {
      deletedCount: removed.length,
      deletedBackupIds: removed.map(({ manifest }) => manifest.backupId),
      policy: { keep },
    },
  });
}

function isProtected({ manifest: { source, createdAt } }: BackupPackage): boolean {
  return source === "PRE_RESTORE" && !(now().getTime() - Date.parse(createdAt) > preRestoreRetentionMs);
}

/**
 * A wrong clock misdates packages, so the order of their records counts. A package without a record, as a restore leaves
 * them, stands where its date puts it. What is dated in the future comes last.
 */
function madeLastFirst(packages: readonly BackupPackage[]): BackupPackage[] {
  const records = getDatabaseClient().query<{ id: string }>(sql`SELECT id FROM BackupRecord ORDER BY rowid DESC`);
  const places = new Map(records.map(({ id }, place) => [id, place]));
  const placeOf = ({ manifest }: BackupPackage) => places.get(manifest.backupId);
  const ordered = packages
    .filter((found) => placeOf(found) !== undefined)
    .sort((a, b) => Number(placeOf(a)) - Number(placeOf(b)));
  for (const found of packages.filter((found) => placeOf(found) === undefined)) {
    const older = ordered.findIndex(({ manifest }) => manifest.createdAt <= found.manifest.createdAt);
    ordered.splice(older < 0 ? ordered.length : older, 0, found);
  }
  const isInFuture = ({ manifest }: BackupPackage) => Date.parse(manifest.createdAt) > now().getTime();
  return [...ordered.filter((found) => !isInFuture(found)), ...ordered.filter(isInFuture)];
}

/** Renames the folder first, so that a half-deleted package is never offered for a restore. */
function removePackage(packagePath: string): Promise<boolean> {
  const renamed = path.join(path.dirname(packagePath), `.tmp-${path.basename(packagePath)}-removed`);
  return removeIfPossible(packagePath, async () => {
    await renameWithTransientRetry(packagePath, renamed);
    await rm(renamed, { recursive: true, force: true });
  });
}
