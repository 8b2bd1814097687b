import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import { dayMs } from "../../shared/days.ts";
import { now } from "../runtime/clock.ts";
import { lstatIfExists, renameWithTransientRetry } from "../runtime/files.ts";
import { ensureRuntimeDirectories, getBackupDirectory } from "../runtime/profile.ts";
import { writeBackupAudit } from "./audit.ts";
import { type BackupPackage, manifestPath, receivedPackageName, stagingName, totalSizeBytes } from "./manifest.ts";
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
  const surplus = Math.max(0, candidates.length - keptPackages);
  auditRemoval(storeId, await remove(removable(candidates).slice(0, surplus), candidates.length));
}

/** Returns whether so much of the disk is free. */
export async function makeRoom(storeId: string, bytes: number, options?: RoomOptions): Promise<boolean> {
  auditRemoval(storeId, await removeForRoom(bytes, options));
  return (await freeBytes()) >= bytes;
}

interface RoomOptions {
  keptId?: string;
  isAnyOfUse?: boolean;
}

/**
 * Older packages go only if that makes so much of the disk free, unless any room is of use, and never those that somebody
 * has made on this till. The start calls it before there is room to open the database.
 */
export async function removeForRoom(bytes: number, { keptId, isAnyOfUse = false }: RoomOptions = {}): Promise<Removal> {
  ensureRuntimeDirectories();
  await removeLeftovers();
  const missingBytes = bytes - (await freeBytes());
  if (missingBytes <= 0) return null;
  const candidates = onlyPlaced(await scanBackupPackages()).filter(
    (found) =>
      (found.manifest.source === "AUTOMATIC" || isReceived(found)) &&
      !isProtected(found) &&
      found.manifest.backupId !== keptId,
  );
  const old = removable(candidates);
  const oldBytes = old.reduce((total, { manifest }) => total + totalSizeBytes(manifest), 0);
  return isAnyOfUse || oldBytes >= missingBytes ? remove(old, candidates.length, missingBytes) : null;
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

/** The oldest first. */
function removable(newestFirst: readonly BackupPackage[]): BackupPackage[] {
  const oldestFirst = newestFirst.toReversed();
  const own = oldestFirst.filter((found) => !isReceived(found)).slice(-leastOwnPackages);
  // Another till's last one may be the only copy outside that computer. Each till has an id of its own for the store.
  const received = new Map(oldestFirst.filter(isReceived).map((found) => [found.manifest.store.storeId, found]));
  const staying = [...own, ...received.values()];
  return oldestFirst.filter((found) => !staying.includes(found));
}

async function remove(
  oldestFirst: readonly BackupPackage[],
  candidateCount: number,
  missingBytes = Number.POSITIVE_INFINITY,
) {
  const deletedBackupIds: string[] = [];
  let left = missingBytes;
  for (const { path: folder, manifest } of oldestFirst) {
    if (left <= 0) break;
    if (!(await removePackage(folder))) continue;
    deletedBackupIds.unshift(manifest.backupId);
    left -= totalSizeBytes(manifest);
  }
  const deletedCount = deletedBackupIds.length;
  if (deletedCount === 0) return null;
  notePlaced();
  return { deletedCount, deletedBackupIds, policy: { keep: candidateCount - deletedCount } };
}
type Removal = Awaited<ReturnType<typeof remove>>;

export function auditRemoval(storeId: string | null, metadata: Removal): void {
  if (metadata) writeBackupAudit({ action: "BACKUP_RETENTION_CLEANED", storeId, metadata });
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
    // Whoever may not delete this file, as that of another account, may delete no other. The package is still whole.
    await rm(manifestPath(renamed)).catch(async (error) => {
      await renameWithTransientRetry(renamed, packagePath);
      throw error;
    });
    await rm(renamed, { recursive: true, force: true });
  });
}
