/*
 * Makes a backup package and leaves a trail of it in the database, the audit log and the technical
 * log. Under `withBackupOperation`, room is made, the package is written and its row inserted. An
 * error in those steps fails the backup, while trouble with auditing or retention is only logged.
 * If even the failure cannot be stored, its message stays in memory.
 */
import { randomUUID } from "node:crypto";
import path from "node:path";
import type { Row } from "../../schema/tables.ts";
import { backupTexts } from "../../shared/backups/texts.ts";
import { storageTroubles } from "../../shared/runtime/storage-trouble.ts";
import { requireSettingsPermissions } from "../access/settings/settings.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { AppError } from "../runtime/errors.ts";
import { ensureRuntimeDirectories } from "../runtime/profile.ts";
import { storageTroubleOf } from "../runtime/storage-trouble.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { backupAuditMetadata, writeBackupAudit } from "./audit.ts";
import { type BackupEntry, backupDtoFromPackage } from "./entry.ts";
import { type Attempt, type CreateOptions, choosePackagePath, makePackage } from "./make-package.ts";
import { type BackupManifest, type BackupPackage, totalSizeBytes } from "./manifest.ts";
import { withBackupOperation } from "./operation.ts";
import { makeRoom, runBackupRetention } from "./retention.ts";
import { roomForBackup, roomForRestore } from "./room.ts";

export async function createBackup(token: string): Promise<BackupEntry> {
  const context = requireSettingsPermissions(token, "settings.backup.read", "backup.create");
  const { userId, storeId } = context;
  const metadata = backupAuditMetadata({ session: context, backupStatus: "REQUESTED" });
  // A full disk has no room for this row either. The backup then makes some.
  await warnOnFailure("backup.audit_failed", "The request for a backup was not written to the audit log.", () =>
    writeBackupAudit({ action: "BACKUP_CREATE_REQUESTED", storeId, userId, metadata }),
  );
  return withBackupOperation("backup", () =>
    createBackupRecordUnlocked(userId, storeId, { source: "MANUAL", context }),
  );
}

/** Why the last attempt failed, if the disk was too full to record even that. */
let unrecordedFailure: string | null = null;

/** Why the last backup failed, for whoever can make another one; null after one that succeeded. */
export function getLatestBackupFailure(token: string): string | null {
  requireSettingsPermissions(token, "settings.backup.read", "backup.create");
  // `IS NOT` treats NULL as an ordinary value, so successful rows, inserted without a message,
  // still count. With `<>` they would drop out, and an old failure would seem the latest.
  const [latest] = getDatabaseClient().query<Pick<Row<"BackupRecord">, "status" | "message">>(sql`
    SELECT status, message FROM BackupRecord WHERE message IS NOT ${backupTexts.received} ORDER BY rowid DESC LIMIT 1`);
  // The message in memory wins because the database has no complete record of that failure.
  // Otherwise a newest row that is CREATED gives null.
  return unrecordedFailure ?? (latest?.status === "FAILED" ? latest.message : null);
}

/** Call it only within `withBackupOperation`. */
export async function createBackupRecordUnlocked(
  userId: string | null,
  storeId: string,
  options: CreateOptions = {},
): Promise<BackupEntry> {
  ensureRuntimeDirectories();
  const packagePath = choosePackagePath();
  // The order of the spread matters: `options` may replace the AUTOMATIC source, but not the id,
  // path, user or store set after it.
  const attempt: Attempt = { source: "AUTOMATIC", ...options, backupId: randomUUID(), packagePath, userId, storeId };
  // Errors from here are recorded as a failed backup. Once the package and its row exist, the
  // later steps go through `warnOnFailure` and cannot turn success into an error.
  const made = await makeAndRecord(attempt).catch((error) => {
    throw recordFailure(attempt, error);
  });
  unrecordedFailure = null;
  await warnOnFailure("backup.audit_failed", "The backup was made, but not written to the audit log.", () =>
    auditCreated(attempt, made.manifest),
  );
  // Retention receives no package to keep, unlike `makeRoom` with its `keptId`, so it does not run
  // while a restore still depends on one.
  if (!options.restored) {
    await warnOnFailure("backup.retention_failed", "The backup was made, but older ones could not be removed.", () =>
      runBackupRetention(storeId),
    );
  }
  return backupDtoFromPackage(made, { detectedOnDisk: false });
}

async function makeAndRecord(attempt: Attempt): Promise<BackupPackage> {
  const { storeId, restored } = attempt;
  const neededBytes = restored ? await roomForRestore(restored) : await roomForBackup();
  // Whoever restores needs it, and so takes the room that there is and all that older backups can make.
  const isAnyOfUse = restored !== undefined;
  const hasRoom = await makeRoom(storeId, neededBytes, { keptId: restored?.backupId, isAnyOfUse });
  // An ordinary backup stops here, before its package is written; one made for a restore goes on
  // and tries with the room there is.
  if (!hasRoom && !restored) throw new AppError("BACKUP_NO_ROOM", storageTroubles.tight);
  const made = await makePackage(attempt);
  // The row comes after the package, so a package that fails midway never gets a CREATED row.
  insertRecord(attempt, { status: "CREATED", sizeBytes: totalSizeBytes(made.manifest) });
  return made;
}

function insertRecord(
  { backupId, packagePath, userId }: Attempt,
  outcome: { status: "CREATED" | "FAILED"; sizeBytes: number; message?: string },
): void {
  getDatabaseClient().insert("BackupRecord", {
    id: backupId,
    fileName: path.basename(packagePath),
    path: packagePath,
    createdById: userId,
    ...outcome,
  });
}

function auditCreated({ context, storeId, userId, source, packagePath }: Attempt, manifest: BackupManifest): void {
  const sizeBytes = totalSizeBytes(manifest);
  writeBackupAudit({
    action: "BACKUP_CREATED",
    storeId,
    userId,
    entityId: manifest.backupId,
    metadata: backupAuditMetadata({
      session: context,
      manifest,
      backupStatus: "CREATED",
      backupSize: sizeBytes,
      packagePath,
    }),
    after: { fileName: path.basename(packagePath), sizeBytes, status: "CREATED", source },
  });
}

async function warnOnFailure(event: string, message: string, task: () => unknown): Promise<void> {
  try {
    await task();
  } catch (error) {
    void technicalLogger.warn({ category: "backup", event, message, error });
  }
}

/** Records the failure and returns the error for the user. */
function recordFailure(attempt: Attempt, error: unknown): AppError {
  const { backupId, packagePath, userId, storeId, source, context } = attempt;
  // An `AppError` keeps its own text, so a lack of room still reads `storageTroubles.tight`. Other
  // errors get a storage message if one fits, else the general one.
  const message = error instanceof AppError ? error.message : (storageTroubleOf(error) ?? "Backup impossible.");
  void technicalLogger.error({
    category: "backup",
    event: "backup.creation_failed",
    message: "Backup creation failed.",
    error,
    data: { source },
  });
  // Both writes share one `try`: if the row fails, the audit entry is not attempted, and either
  // failure keeps the message in memory.
  try {
    insertRecord(attempt, { status: "FAILED", sizeBytes: 0, message });
    writeBackupAudit({
      action: "BACKUP_FAILED",
      storeId,
      userId,
      entityId: backupId,
      metadata: backupAuditMetadata({
        session: context,
        backupId,
        backupStatus: "FAILED",
        reason: message,
        packagePath,
      }),
    });
  } catch (recordError) {
    // On a full disk these rows fail too. The user must still get the backup's own error.
    unrecordedFailure = message;
    void technicalLogger.error({
      category: "backup",
      event: "backup.failure_not_recorded",
      message: "A failed backup could not be written in the database.",
      error: recordError,
    });
  }
  // The code is BACKUP_FAILED whatever the cause, so BACKUP_NO_ROOM never reaches the caller; only
  // its message does.
  return new AppError("BACKUP_FAILED", message);
}
