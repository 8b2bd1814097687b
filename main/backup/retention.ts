import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import { dayMs } from "../../shared/days.ts";
import { now } from "../runtime/clock.ts";
import { lstatIfExists, renameWithTransientRetry } from "../runtime/files.ts";
import { ensureRuntimeDirectories, getBackupDirectory } from "../runtime/profile.ts";
import { writeBackupAudit } from "./audit.ts";
import { type BackupPackage, receivedPackageName, stagingName, totalSizeBytes } from "./manifest.ts";
import { removeIfPossible, scanBackupPackages } from "./packages.ts";
import { keptPackages, notePlaced, onlyPlaced } from "./placed-packages.ts";
import { freeBytes } from "./room.ts";

/** So many of this till's own stay, however full the disk is and however many come from other tills. */
const leastOwnPackages = 7;
/** Pre-restore backups are kept 14 days so that a restore can be undone. */
const preRestoreRetentionMs = 14 * dayMs;
/** The rest of a backup that another till has begun to send may wait until the shop is open again. */
const longestArrivalMs = 30 * dayMs;

/** Removes all but the packages made last. Their records stay, and so does a package that can't be removed. */
export async function runBackupRetention(storeId: string, excludedIds: readonly string[] = []): Promise<void> {
  const candidates = onlyPlaced(await scanBackupPackages()).filter(
    (found) => !excludedIds.includes(found.manifest.backupId) && !isProtected(found),
  );
  await removeOldest(candidates, candidates.length - keptPackages, () => 1, storeId);
}

/**
 * Returns whether so much of the disk is free. Older packages go only if that makes it so, unless any room is of use, and
 * never those that somebody has made on this till.
 */
export async function makeRoom(
  storeId: string,
  bytes: number,
  { keptId, isAnyOfUse = false }: { keptId?: string; isAnyOfUse?: boolean } = {},
): Promise<boolean> {
  ensureRuntimeDirectories();
  await removeLeftovers();
  const missingBytes = bytes - (await freeBytes());
  if (missingBytes <= 0) return true;
  const candidates = onlyPlaced(await scanBackupPackages()).filter(
    (found) => (found.manifest.source === "AUTOMATIC" || isReceived(found)) && found.manifest.backupId !== keptId,
  );
  return removeOldest(candidates, missingBytes, ({ manifest }) => totalSizeBytes(manifest), storeId, isAnyOfUse);
}

/** What a crashed backup or restore has left can be as large as the database, and so can what has never arrived whole. */
async function removeLeftovers(): Promise<void> {
  const pathsIn = async (folder: string) => (await readdir(folder)).map((name) => path.join(folder, name));
  const isForgotten = (folder: string) => now().getTime() - Number(lstatIfExists(folder)?.mtimeMs) > longestArrivalMs;
  const leftovers = [
    ...(await pathsIn(getBackupDirectory())).filter((folder) => path.basename(folder).startsWith(".tmp-")),
    ...(await pathsIn(path.join(getBackupDirectory(), stagingName)).catch(() => [])).filter(isForgotten),
  ];
  for (const folder of leftovers) {
    await removeIfPossible(folder, () => rm(folder, { recursive: true, force: true }));
  }
}

/** Removes the oldest packages until they measure up to the surplus. If all of them would not, all or none go. */
async function removeOldest(
  newestFirst: readonly BackupPackage[],
  surplus: number,
  measure: (found: BackupPackage) => number,
  storeId: string,
  isAnyOfUse = false,
): Promise<boolean> {
  const oldestFirst = newestFirst.toReversed();
  const own = oldestFirst.filter((found) => !isReceived(found)).slice(-leastOwnPackages);
  // Another till's last one may be the only copy outside that computer. Each till has an id of its own for the store.
  const received = new Map(oldestFirst.filter(isReceived).map((found) => [found.manifest.store.storeId, found]));
  const staying = [...own, ...received.values()];
  const removable = oldestFirst.filter((found) => !staying.includes(found));
  if (!isAnyOfUse && removable.reduce((total, found) => total + measure(found), 0) < surplus) return false;
  const removed: BackupPackage[] = [];
  let left = surplus;
  for (const found of removable) {
    if (left <= 0) break;
    if (!(await removePackage(found.path))) continue;
    removed.unshift(found);
    left -= measure(found);
  }
  if (removed.length > 0) {
    notePlaced();
    writeBackupAudit({
      action: "BACKUP_RETENTION_CLEANED",
      storeId,
      metadata: {
        deletedCount: removed.length,
        deletedBackupIds: removed.map(({ manifest }) => manifest.backupId),
        policy: { keep: newestFirst.length - removed.length },
      },
    });
  }
  return left <= 0;
}

const isReceived = ({ path: folder, manifest }: BackupPackage) =>
  path.basename(folder) === receivedPackageName(manifest.backupId);

function isProtected({ manifest: { source, createdAt } }: BackupPackage): boolean {
  return source === "PRE_RESTORE" && !(now().getTime() - Date.parse(createdAt) > preRestoreRetentionMs);
}

/** Renames the folder first, so that a half-deleted package is never offered for a restore. */
export function removePackage(packagePath: string): Promise<boolean> {
  const renamed = path.join(path.dirname(packagePath), `.tmp-${path.basename(packagePath)}-removed`);
  return removeIfPossible(packagePath, async () => {
    await renameWithTransientRetry(packagePath, renamed);
    await rm(renamed, { recursive: true, force: true });
  });
}
