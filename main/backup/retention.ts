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
import { type BackupPackage, receivedPackageName } from "./manifest.ts";
import { removeIfPossible, scanBackupPackages } from "./packages.ts";

const keptPackages = 30;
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

/** Removes automatic backups while the shop lacks the room that they take. */
export async function makeRoomForShop(storeId: string): Promise<void> {
  if (await hasRoomForShop()) return;
  const automatic = (await scanBackupPackages()).filter(({ manifest }) => manifest.source === "AUTOMATIC");
  await removeOldestUntil(hasRoomForShop, automatic, storeId);
}

/**
 * The next backup takes as much as the last one, and the next update copies the database twice. Measured by the shop's own
 * size, that is also room for its sales until then, and a few backups make it.
 */
async function hasRoomForShop(): Promise<boolean> {
  const [last] = getDatabaseClient().query<{ sizeBytes: number }>(
    sql`SELECT sizeBytes FROM BackupRecord WHERE status = 'CREATED' ORDER BY rowid DESC LIMIT 1`,
  );
  const neededBytes = (last?.sizeBytes ?? 0) + 2 * statSync(getDatabasePath()).size;
  // A disk that doesn't tell its room is no reason to remove anything.
  const disk = await statfs(getBackupDirectory()).catch(() => null);
  return disk === null || disk.bavail * disk.bsize >= neededBytes;
}

async function removeOldestUntil(
  isEnough: (left: number) => boolean | Promise<boolean>,
  packages: readonly BackupPackage[],
  storeId: string,
): Promise<void> {
  const newestFirst = madeLastFirst(packages);
  const staying = newestFirst.filter((found) => !isReceived(found)).slice(0, leastOwnPackages);
  const removed: BackupPackage[] = [];
  let left = packages.length;
  for (const found of newestFirst.filter((found) => !staying.includes(found)).reverse()) {
    if (await isEnough(left--)) break;
    if (await removePackage(found.path)) removed.unshift(found);
  }
  if (removed.length === 0) return;
  writeBackupAudit({
    action: "BACKUP_RETENTION_CLEANED",
    storeId,
    metadata: {
      deletedCount: removed.length,
      deletedBackupIds: removed.map(({ manifest }) => manifest.backupId),
      policy: { keep: packages.length - removed.length },
    },
  });
}

const isReceived = ({ path: folder, manifest }: BackupPackage) =>
  path.basename(folder) === receivedPackageName(manifest.backupId);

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
