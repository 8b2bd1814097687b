// Restore in recovery mode. Nobody can sign in and the database may be damaged, so only the packages on disk are used.
import path from "node:path";
import { dataLossConfirmation, restoreConfirmation } from "../../../shared/backups/confirmation.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { clearBackupRecoveryMode, getRecoveryModeReason } from "../../runtime/restore-state.ts";
import { storageTroubleOf } from "../../runtime/storage-trouble.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { shortChecksum } from "../audit.ts";
import { type BackupEntry, backupDtoFromPackage } from "../entry.ts";
import type { BackupPackage } from "../manifest.ts";
import { scanBackupPackages } from "../packages.ts";
import { replaceCurrentDatabaseFromPackage } from "./replacement.ts";
import { type ReadRestoreRequest, type RestoreRequest, readRestoreRequest, refuseConfirmation } from "./request.ts";
import { resolveDiskBackupPackageForRestore } from "./restore.ts";
import { withOtherWritersStopped, withRestoreLocked } from "./standstill.ts";

/**
 * Throws outside recovery mode. The entries come from the scanned packages, without a look at any
 * backup record.
 */
export async function listRecoveryBackups(): Promise<BackupEntry[]> {
  assertRecoveryMode();
  return (await scanBackupPackages()).map((found) => backupDtoFromPackage(found, { detectedOnDisk: true }));
}

/**
 * The mode, the request and both phrases are checked before the lock is taken, so a refused
 * request never reaches the code that replaces files.
 */
export async function restoreBackupInRecovery(
  payload: RestoreRequest & { dataLossConfirmationText: string },
): Promise<BackupEntry> {
  assertRecoveryMode();
  const request = readRestoreRequest(payload);
  const { backupId, confirmationText, dataLossConfirmationText } = request;
  // Both comparisons are exact: a difference in case or a trailing space is enough to refuse.
  if (confirmationText !== restoreConfirmation || dataLossConfirmationText !== dataLossConfirmation) {
    writeRecoveryTrace("BACKUP_RESTORE_DENIED", { backupId, reason: "INVALID_CONFIRMATION" });
    return refuseConfirmation();
  }
  return withRestoreLocked(() => restoreUnlocked(request));
}

function assertRecoveryMode(): void {
  if (getRecoveryModeReason() === null) {
    throw new AppError("BACKUP_RECOVERY_INACTIVE", "Le mode récupération n’est pas actif.");
  }
}

/**
 * Logs a failure and gives it a code the caller can rely on. An AppError passes through unchanged;
 * any other error becomes BACKUP_RESTORE_FAILED with the logged reason as its message.
 */
async function restoreUnlocked(request: ReadRestoreRequest): Promise<BackupEntry> {
  // Declared outside the try block so that the catch block can tell which package was found. It is
  // still undefined if the search itself failed, and the trace then has a null resolvedBackupId.
  let chosen: BackupPackage | undefined;
  try {
    chosen = await resolveDiskBackupPackageForRestore(request.backupId);
    // The await is needed: without it, a rejection from restorePackage would bypass the catch
    // block below.
    return await restorePackage(request, chosen);
  } catch (error) {
    // Storage trouble takes precedence over the error's own message. An Error with an empty
    // message also gets the fixed text, because || skips empty strings.
    const reason = storageTroubleOf(error) ?? ((error instanceof Error && error.message) || "Restauration impossible.");
    const resolvedBackupId = chosen?.manifest.backupId ?? null;
    writeRecoveryTrace("BACKUP_RESTORE_FAILED", { backupId: request.backupId, resolvedBackupId, reason });
    throw error instanceof AppError ? error : new AppError("BACKUP_RESTORE_FAILED", reason);
  }
}

async function restorePackage(request: ReadRestoreRequest, chosen: BackupPackage): Promise<BackupEntry> {
  const { backupId, database } = chosen.manifest;
  const fileName = path.basename(chosen.path);
  const dbChecksumShort = shortChecksum(database.sha256);
  writeRecoveryTrace("BACKUP_RESTORE_REQUESTED", { backupId, fileName, dbChecksumShort, reason: request.reason });
  const message = `Restauré en mode récupération depuis ${fileName}`;
  // With no session in it, recordRestore stores the mode as RECOVERY, takes the store from the
  // manifest and leaves the creator null.
  const restore = { restored: chosen, reason: request.reason, requestedAt: request.requestedAt, message };
  // The callback replaces the default, which rethrows. The data is already in place when recording
  // fails, so the failure is only logged and the restore still counts as a success.
  await withOtherWritersStopped(() =>
    replaceCurrentDatabaseFromPackage(restore, (error) => {
      const reason = (error instanceof Error && error.message) || "Audit DB impossible.";
      writeRecoveryTrace("BACKUP_RESTORE_AUDIT_FAILED", { backupId, reason });
    }),
  );
  writeRecoveryTrace("BACKUP_RESTORE_SUCCESS", {
    backupId,
    fileName,
    restoredAt: now().toISOString(),
    restoreRequestedAt: request.requestedAt,
    restartRequired: true,
    dbChecksumShort,
  });
  // Reached only once the replacement has succeeded. If it throws, this line is skipped and
  // another package can be tried.
  clearBackupRecoveryMode();
  return backupDtoFromPackage(chosen, { status: "RESTORED", message, detectedOnDisk: true, restartRequired: true });
}

/**
 * Not awaited, so a restore never waits for its log entry. BACKUP_RESTORE_FAILED, for example, is
 * logged as the event backup.recovery.backup_restore_failed.
 */
function writeRecoveryTrace(action: string, fields: object): void {
  void technicalLogger.info({
    category: "backup",
    event: `backup.recovery.${action.toLowerCase()}`,
    message: "Backup recovery event.",
    data: { action, mode: "RECOVERY", ...fields },
  });
}
