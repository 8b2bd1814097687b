import { forbidden } from "../access/identity.ts";
import { can } from "../access/session/session.ts";
import { requireSettingsPermissions } from "../access/settings/settings.ts";
import { getDatabaseClient } from "../database/client.ts";
import { is } from "../database/layer/index.ts";
import { getRecoveryModeReason, isRestartRequiredAfterRestore } from "../runtime/restore-state.ts";
import { type BackupEntry, backupDtoFromPackage, unavailableBackupDto } from "./entry.ts";
import { packageFiles, recordedPackagePath, scanBackupPackages } from "./packages.ts";

const maxEntries = 200;

export interface BackupRuntimeStatus {
  restartRequiredAfterRestore: boolean;
  recoveryMode: boolean;
  recoveryReason: string | null;
}

export function getBackupRuntimeStatus(): BackupRuntimeStatus {
  const recoveryReason = getRecoveryModeReason();
  return {
    restartRequiredAfterRestore: isRestartRequiredAfterRestore(),
    recoveryMode: recoveryReason !== null,
    recoveryReason,
  };
}

/** Merges the backup records of the database with the packages on disk. */
export async function listBackups(token: string): Promise<BackupEntry[]> {
  const session = requireSettingsPermissions(token, "settings.backup.read");
  if (!can(session, "backup.create") && !can(session, "backup.restore")) throw forbidden();

  // Copies of one backup are one entry, and a restore takes a sound one.
  const onDisk = new Map((await scanBackupPackages()).map((found) => [found.manifest.backupId, found]));
  const records = readRecords([...onDisk.keys()]);
  // The record of a restore has its own id, and the file name of the package that was restored.
  const others = records.filter(({ id }) => !onDisk.has(id));
  const otherPaths = new Map(others.map((record) => [record, recordedPackagePath(record)]));
  const paths = [...new Set(otherPaths.values())].filter((path) => path !== null);
  const valid = paths.length > 0 ? await packageFiles.findValidPackages(paths) : [];
  const byPath = new Map(valid.map((found) => [found.path, found]));

  const recorded = records.map((record) => {
    const found = onDisk.get(record.id) ?? byPath.get(otherPaths.get(record) ?? "");
    const { status, message } = record;
    return found
      ? backupDtoFromPackage(found, { status, message, detectedOnDisk: false })
      : unavailableBackupDto(record);
  });
  const known = new Set(records.map(({ id }) => id));
  const detected = [...onDisk.values()]
    .filter(({ manifest }) => !known.has(manifest.backupId))
    .map((found) => backupDtoFromPackage(found, { detectedOnDisk: true }));
  return [...recorded, ...detected]
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
    .filter(({ canRestore }, index) => canRestore || index < maxEntries);
}

/** The newest, and those of the packages on disk: hundreds of failed backups must not hide the one to restore. */
function readRecords(packageIds: readonly string[]) {
  const db = getDatabaseClient();
  const newest = db.many("BackupRecord", {}, { orderBy: { createdAt: "desc" }, take: maxEntries });
  const known = new Set(newest.map(({ id }) => id));
  return [...newest, ...db.many("BackupRecord", { id: is({ in: packageIds.filter((id) => !known.has(id)) }) })];
}
