/*
 * Checks a restore request, replaces the live database with the data of the chosen backup package
 * and returns an entry describing that backup. Control passes from the confirmation check through
 * the restore lock to the search for a valid package; then other writers stop, a pre-restore
 * backup is made and the data is swapped. The database client is asked for anew at each use,
 * because the database behind it changes halfway. Denials are audited where they arise, while
 * other failures under the lock meet in one place that logs and audits them.
 */
import path from "node:path";
import type { Row } from "../../../schema/tables.ts";
import { restoreConfirmation } from "../../../shared/backups/confirmation.ts";
import { backupTexts } from "../../../shared/backups/texts.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { requireSettingsPermissions } from "../../access/settings/settings.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { getBackupDirectory } from "../../runtime/profile.ts";
import { isRestartRequiredAfterRestore } from "../../runtime/restore-state.ts";
import { storageTroubleOf } from "../../runtime/storage-trouble.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { backupAuditMetadata, writeBackupAudit } from "../audit.ts";
import { createBackupRecordUnlocked } from "../create.ts";
import { type BackupEntry, backupDtoFromPackage } from "../entry.ts";
import type { BackupPackage } from "../manifest.ts";
import { recordedPackagePath, scanBackupPackages, validateBackupPackage } from "../packages.ts";
import { removePackage, runBackupRetention } from "../retention.ts";
import { replaceCurrentDatabaseFromPackage } from "./replacement.ts";
import { type ReadRestoreRequest, type RestoreRequest, readRestoreRequest, refuseConfirmation } from "./request.ts";
import { withOtherWritersStopped, withRestoreLocked } from "./standstill.ts";

/**
 * Serves as audit action and as error code. recordFailure compares codes with it to recognise a
 * refusal that is already audited.
 */
const denied = "BACKUP_RESTORE_DENIED";

/** Replaces the shop's data with that of a backup package. The application must be restarted afterwards. */
export async function restoreBackup(token: string, payload: RestoreRequest): Promise<BackupEntry> {
  const session = requireSettingsPermissions(token, "settings.backup.read", "backup.restore");
  const request = readRestoreRequest(payload);
  // A wrong text is audited and refused before any lock is taken, so it holds up neither backups
  // nor cart recovery.
  if (request.confirmationText !== restoreConfirmation) {
    auditDenial(session, { backupId: request.backupId, reason: "INVALID_CONFIRMATION" });
    return refuseConfirmation();
  }
  // The lock is held until retention or the failure audit is done. The functions named "Unlocked"
  // take no lock themselves and rely on this one.
  return withRestoreLocked(() => restoreUnlocked(session, request));
}

async function restoreUnlocked(session: SessionContext, request: ReadRestoreRequest): Promise<BackupEntry> {
  // Declared outside the try so that the catch can name the package. It stays undefined if the
  // failure came before a valid one was found.
  let chosen: BackupPackage | undefined;
  try {
    assertCashDayClosed(session, request.backupId);
    chosen = await resolveBackupPackageForRestore(request.backupId);
    // Without this await, a rejection would leave the function without passing through the catch,
    // and the failure would not be recorded.
    return await restorePackage(session, request, chosen);
  } catch (error) {
    throw recordFailure(session, chosen, error);
  }
}

async function restorePackage(
  session: SessionContext,
  request: ReadRestoreRequest,
  chosen: BackupPackage,
): Promise<BackupEntry> {
  const { userId, storeId, roleName, sessionId } = session;
  const { manifest, path: packagePath } = chosen;
  // Written before the swap, so this row lands in the database that is about to be replaced.
  writeBackupAudit({
    action: "BACKUP_RESTORE_REQUESTED",
    storeId,
    userId,
    entityId: manifest.backupId,
    metadata: backupAuditMetadata({
      session,
      manifest,
      backupStatus: "REQUESTED",
      cashSessionOpen: false,
      reason: request.reason,
      packagePath,
    }),
  });
  const message = backupTexts.restoredFrom + path.basename(packagePath);
  // Writers stop before the pre-restore backup: a later write would be neither in it nor in the restored database.
  const preRestoreId = await withOtherWritersStopped(async () => {
    // Check again: a cash day may have been opened while the package was validated.
    assertCashDayClosed(session, request.backupId);
    // Has to be complete before the replacement starts, which takes its id and file name. A
    // failure here ends the restore with the data untouched.
    const before = await createBackupRecordUnlocked(userId, storeId, {
      source: "PRE_RESTORE",
      context: session,
      restored: manifest,
    });
    // Read while the old database is still live, since the restored one may not contain this
    // session.
    const signedIn = getDatabaseClient().get("Session", { id: sessionId });
    // The catch belongs to the replacement alone. If it fails before anything was replaced, the
    // fresh pre-restore package is removed, and its record only if the package really went. Once a
    // restart is required, both stay.
    await replaceCurrentDatabaseFromPackage({
      restored: chosen,
      reason: request.reason,
      requestedAt: request.requestedAt,
      message,
      session: { userId, storeId, roleName, sessionId },
      restoredBy: getDatabaseClient().get("User", { id: userId }).fullName,
      preRestore: { preRestoreBackupId: before.id, preRestoreFileName: before.fileName },
    }).catch(async (error) => {
      // Where nothing was replaced there is nothing to undo, and on a full disk the till needs that room to sell.
      const isRemoved =
        !isRestartRequiredAfterRestore() && (await removePackage(path.join(getBackupDirectory(), before.fileName)));
      // The next backup may get its name.
      if (isRemoved) getDatabaseClient().delete("BackupRecord", { id: before.id });
      throw error;
    });
    // Must follow the replacement, because it writes through the client that is current by then.
    keepSignedIn(signedIn);
    return before.id;
  });
  // Other writers may run again by now, but the restore lock is still held, so no other backup
  // operation meets the removal.
  await removeOldPackages(storeId, chosen, preRestoreId);
  return backupDtoFromPackage(chosen, { status: "RESTORED", message, detectedOnDisk: false, restartRequired: true });
}

function assertCashDayClosed(session: SessionContext, backupId: string): void {
  // A single open cash session of this store is enough to refuse.
  if (getDatabaseClient().count("CashSession", { storeId: session.storeId, status: "OPEN" }) === 0) return;
  auditDenial(session, { backupId, reason: "CASH_SESSION_OPEN", cashSessionOpen: true });
  throw new AppError(denied, "Restauration impossible pendant une journée caisse ouverte. Fermez d’abord la caisse.");
}

async function resolveBackupPackageForRestore(backupId: string): Promise<BackupPackage> {
  // A backup without a record can still be restored if its package is found on disk. A record with
  // a status other than CREATED refuses even then.
  const record = getDatabaseClient().one("BackupRecord", { id: backupId });
  if (record && record.status !== "CREATED") {
    throw new AppError("BACKUP_INVALID", "Ce backup ne peut pas être restauré.");
  }
  return resolveDiskBackupPackageForRestore(backupId, record && recordedPackagePath(record));
}

/** There may be several copies of a backup, some of them damaged. */
export async function resolveDiskBackupPackageForRestore(
  backupId: string,
  recordedPath: string | null = null,
): Promise<BackupPackage> {
  // Matched by the id in the manifest, so the folder's name doesn't matter.
  const copies = (await scanBackupPackages()).filter(({ manifest }) => manifest.backupId === backupId);
  let failure: unknown = new AppError("NOT_FOUND", "Backup introuvable.");
  // The recorded path is tried first, and the Set keeps it from being validated twice when the
  // scan finds it too. With a damaged recorded package and one good copy, the first error is kept,
  // then the copy is returned. If both are damaged, the error of the second is thrown.
  for (const packagePath of new Set([recordedPath, ...copies.map((copy) => copy.path)])) {
    try {
      if (packagePath) return await validateBackupPackage(packagePath);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

/** Copies the session into the restored database, if the user exists there, so that the backup list still loads. */
function keepSignedIn({ id, ...session }: Row<"Session">): void {
  const db = getDatabaseClient();
  if (db.one("User", { id: session.userId })) db.upsert("Session", ["id"], { id, ...session }, session);
}

async function removeOldPackages(storeId: string, restored: BackupPackage, preRestoreId: string): Promise<void> {
  try {
    // Retention leaves both ids out before it counts, so neither package can be removed or push
    // out another.
    await runBackupRetention(storeId, [restored.manifest.backupId, preRestoreId]);
  } catch (error) {
    // Only logged: the data is already replaced, and a failed clean-up must not make the restore
    // look failed.
    void technicalLogger.warn({
      category: "backup",
      event: "backup.retention_failed_after_restore",
      message: "Backup retention failed after a successful restore.",
      error,
    });
  }
}

function auditDenial(
  session: SessionContext,
  details: { backupId: string; reason: string; cashSessionOpen?: true },
): void {
  writeBackupAudit({
    action: denied,
    storeId: session.storeId,
    userId: session.userId,
    entityId: details.backupId,
    metadata: backupAuditMetadata({ session, backupStatus: "DENIED", ...details }),
  });
}

/** Audits the failure in whichever database is live, and returns the error for the user. */
function recordFailure(session: SessionContext, chosen: BackupPackage | undefined, error: unknown): AppError {
  const message = storageTroubleOf(error) ?? "Restauration impossible.";
  // An AppError reaches the user unchanged. Anything else is wrapped in a general message, and its
  // details go to the technical log.
  const refusal = error instanceof AppError ? error : new AppError("BACKUP_RESTORE_FAILED", message);
  if (refusal.code === denied) return refusal;
  void technicalLogger.error({
    category: "backup",
    event: "backup.restore_failed",
    message: "Backup restore failed.",
    error,
    data: { mode: "NORMAL" },
  });
  try {
    writeBackupAudit({
      action: "BACKUP_RESTORE_FAILED",
      storeId: session.storeId,
      userId: session.userId,
      entityId: chosen?.manifest.backupId ?? null,
      metadata: backupAuditMetadata({
        session,
        manifest: chosen?.manifest,
        backupStatus: "FAILED",
        reason: refusal.message,
        cashSessionOpen: false,
        packagePath: chosen?.path,
      }),
    });
  } catch (auditError) {
    // A failing audit must not hide why the restore failed, so the first error is still returned.
    void technicalLogger.error({
      category: "backup",
      event: "backup.failure_not_recorded",
      message: "A failed restore could not be written to the audit log.",
      error: auditError,
    });
  }
  return refusal;
}
