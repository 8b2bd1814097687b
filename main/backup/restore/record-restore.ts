import path from "node:path";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { type BackupActor, backupAuditMetadata, writeBackupAudit } from "../audit.ts";
import { type BackupPackage, totalSizeBytes } from "../manifest.ts";

/** Plain data, so that it can be saved as JSON and recorded after a crash. */
export interface Restore {
  restored: BackupPackage;
  reason: string | null;
  requestedAt: string;
  message: string;
  /** Absent in recovery mode, where nobody signs in. */
  session?: BackupActor;
  /** The restored database may not know this user, and the package names the one who made it. */
  restoredBy?: string;
  preRestore?: { preRestoreBackupId: string; preRestoreFileName: string };
}

export interface CompletedRestore extends Restore {
  recordId: string;
  restoredAt: string;
}

/** Writes the backup record and the audit entry into the restored database, unless it has them already. */
export function recordRestore(restore: CompletedRestore): void {
  transaction(() => {
    if (!getDatabaseClient().one("BackupRecord", { id: restore.recordId })) insertRows(restore);
  });
}

function insertRows(restore: CompletedRestore): void {
  const { recordId, restored, reason, requestedAt, restoredAt, message, session, restoredBy, preRestore } = restore;
  const { manifest, path: packagePath } = restored;
  const db = getDatabaseClient();
  const mode = session ? "NORMAL" : "RECOVERY";
  const fileName = path.basename(packagePath);
  const user = session && db.one("User", { id: session.userId });
  const { id, sizeBytes, status } = db.insert("BackupRecord", {
    id: recordId,
    fileName,
    path: packagePath,
    sizeBytes: totalSizeBytes(manifest),
    status: "RESTORED",
    createdById: user?.id ?? null,
    message,
  });
  writeBackupAudit({
    action: "BACKUP_RESTORE_SUCCESS",
    storeId: session?.storeId ?? manifest.store.storeId,
    userId: user?.id ?? null,
    entityId: id,
    metadata: backupAuditMetadata({
      session,
      manifest,
      backupStatus: "RESTORED",
      restartRequired: true,
      ...(session && { cashSessionOpen: false }),
      reason,
      mode,
      restoreRequestedAt: requestedAt,
      restoredAt,
      ...preRestore,
      sourceFileName: fileName,
      packagePath,
    }),
    after: {
      fileName,
      sizeBytes,
      status,
      restartRequired: true,
      ...(preRestore ? { preRestoreBackupId: preRestore.preRestoreBackupId, restoredBy } : { mode }),
    },
  });
}
