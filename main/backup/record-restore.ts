/*
 * Leaves two traces of a restore in the database: a `BackupRecord` with status `RESTORED`, and an
 * audit entry that refers to it by id. The restored database must already be the open one, or the
 * traces would go into the one that is given up. The record comes first, since the audit entry
 * needs its id, size and status.
 */
import path from "node:path";
import type { SessionContext } from "../access/session/session.ts";
import { getDatabaseClient } from "../database/client.ts";
import { now } from "../runtime/clock.ts";
import { backupAuditMetadata, writeBackupAudit } from "./audit.ts";
import { type BackupPackage, storedSizeBytes } from "./manifest.ts";
import type { ReadRestoreRequest } from "./restore-request.ts";

interface Restore {
  restored: BackupPackage;
  request: ReadRestoreRequest;
  message: string;
  /** Absent in recovery mode, where nobody signs in. */
  session?: SessionContext;
  preRestore?: { preRestoreBackupId: string; preRestoreFileName: string };
}

/** Tells the restored database where it comes from. */
export function recordRestore({ restored, request, message, session, preRestore }: Restore): void {
  const { manifest, path: packagePath } = restored;
  const db = getDatabaseClient();
  const mode = session ? "NORMAL" : "RECOVERY";
  const fileName = path.basename(packagePath);
  // The session began in the earlier database, so its user may not exist in the restored one. The
  // record and the audit entry then name no user.
  const user = session && db.one("User", { id: session.userId });
  const { id, sizeBytes, status } = db.insert("BackupRecord", {
    fileName,
    path: packagePath,
    sizeBytes: storedSizeBytes(manifest),
    status: "RESTORED",
    createdById: user?.id ?? null,
    message,
  });
  // Without a session, the store is taken from the manifest. `after` names the pre-restore backup
  // if there is one, and otherwise the mode.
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
      reason: request.reason,
      mode,
      restoreRequestedAt: request.requestedAt,
      restoredAt: now().toISOString(),
      ...preRestore,
      sourceFileName: fileName,
      packagePath,
    }),
    after: {
      fileName,
      sizeBytes,
      status,
      restartRequired: true,
      ...(preRestore ? { preRestoreBackupId: preRestore.preRestoreBackupId } : { mode }),
    },
  });
}
