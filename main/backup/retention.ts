import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import { dayMs } from "../../shared/days.ts";
import { now } from "../runtime/clock.ts";
import { renameWithTransientRetry } from "../runtime/files.ts";
import { ensureRuntimeDirectories, getBackupDirectory } from "../runtime/profile.ts";
import { writeBackupAudit } from "./audit.ts";
import { type BackupPackage, receivedPackageName } from "./manifest.ts";
import { removeIfPossible, scanBackupPackages } from "./packages.ts";
import { keptPackages, notePlaced, onlyPlaced } from "./placed-packages.ts";
import { isFree } from "./room.ts";

/** So many of this till's own stay, however full the disk is and however many come from other tills. */
const leastOwnPackages = 7;
/** Pre-restore backups are kept 14 days so that a restore can be undone. */
const preRestoreRetentionMs = 14 * dayMs;

/** Removes all but the packages made last. Their records stay, and so does a package that can't be removed. */
export async function runBackupRetention(storeId: string, excludedIds: readonly string[] = []): Promise<void> {
  const candidates = (await scanBackupPackages()).filter(
    (found) => !excludedIds.includes(found.manifest.backupId) && !isProtected(found),
  );
  await removeOldestUntil((left) => left <= keptPackages, candidates, storeId);
}

/** Removes automatic backups until so much of the disk is free, and returns whether it is in the end. */
export async function makeRoom(storeId: string, bytes: number, keptId?: string): Promise<boolean> {
  ensureRuntimeDirectories();
  await removeLeftovers();
  if (await isFree(bytes)) return true;
  const automatic = (await scanBackupPackages()).filter(
    ({ manifest }) => manifest.source === "AUTOMATIC" && manifest.backupId !== keptId,
  );
  await removeOldestUntil(() => isFree(bytes), automatic, storeId);
  return isFree(bytes);
}

/** Deletes temporary folders left by a crashed backup or restore, which can be as large as the database. */
async function removeLeftovers(): Promise<void> {
  for (const name of await readdir(getBackupDirectory())) {
    const folder = path.join(getBackupDirectory(), name);
    if (name.startsWith(".tmp-")) await removeIfPossible(folder, () => rm(folder, { recursive: true, force: true }));
  }
}

async function removeOldestUntil(
  isEnough: (left: number) => boolean | Promise<boolean>,
  candidates: readonly BackupPackage[],
  storeId: string,
): Promise<void> {
  const newestFirst = onlyPlaced(candidates);
  const staying = newestFirst.filter((found) => !isReceived(found)).slice(0, leastOwnPackages);
  const removed: BackupPackage[] = [];
  let left = newestFirst.length;
  for (const found of newestFirst.filter((found) => !staying.includes(found)).reverse()) {
    if (await isEnough(left--)) break;
    if (await removePackage(found.path)) removed.unshift(found);
  }
  if (removed.length === 0) return;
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

const isReceived = ({ path: folder, manifest }: BackupPackage) =>
  path.basename(folder) === receivedPackageName(manifest.backupId);

function isProtected({ manifest: { source, createdAt } }: BackupPackage): boolean {
  return source === "PRE_RESTORE" && !(now().getTime() - Date.parse(createdAt) > preRestoreRetentionMs);
}

/** Renames the folder first, so that a half-deleted package is never offered for a restore. */
function removePackage(packagePath: string): Promise<boolean> {
  const renamed = path.join(path.dirname(packagePath), `.tmp-${path.basename(packagePath)}-removed`);
  return removeIfPossible(packagePath, async () => {
    await renameWithTransientRetry(packagePath, renamed);
    await rm(renamed, { recursive: true, force: true });
  });
}
