import { rm } from "node:fs/promises";
import path from "node:path";
import { dayMs } from "../../shared/days.ts";
import { now } from "../runtime/clock.ts";
import { renameWithTransientRetry } from "../runtime/files.ts";
import { writeBackupAudit } from "./audit.ts";
import type { BackupPackage } from "./manifest.ts";
import { scanBackupPackages } from "./packages.ts";

const keptPackages = 30;
/** Pre-restore backups are kept 14 days so that a restore can be undone. */
const preRestoreRetentionMs = 14 * dayMs;

interface RetentionOptions {
  storeId: string;
  /** The package just made counts as the newest, even if the clock was set back. */
  newBackupId?: string;
  excludeBackupIds?: readonly string[];
  excludePaths?: readonly string[];
}

/** Removes all but the newest packages. Their records stay. */
export async function runBackupRetention({
  storeId,
  newBackupId,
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
  const isNew = ({ manifest }: BackupPackage) => manifest.backupId === newBackupId;
  const surplus = [...candidates.filter(isNew), ...candidates.filter((found) => !isNew(found))].slice(keptPackages);
  if (surplus.length === 0) return;
  for (const { path: packagePath } of surplus) await removePackage(packagePath);
  writeBackupAudit({
    action: "BACKUP_RETENTION_CLEANED",
    storeId,
    metadata: {
      deletedCount: surplus.length,
      deletedBackupIds: surplus.map(({ manifest }) => manifest.backupId),
      policy: { keep: keptPackages },
    },
  });
}

function isProtected({ manifest: { source, createdAt } }: BackupPackage): boolean {
  return source === "PRE_RESTORE" && !(now().getTime() - Date.parse(createdAt) > preRestoreRetentionMs);
}

/** Renames the folder first, so that a half-deleted package is never offered for a restore. */
async function removePackage(packagePath: string): Promise<void> {
  const renamed = path.join(path.dirname(packagePath), `.tmp-${path.basename(packagePath)}-removed`);
  try {
    await renameWithTransientRetry(packagePath, renamed);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
  await rm(renamed, { recursive: true, force: true });
}
