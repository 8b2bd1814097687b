/*
 * Gives backup operations a common form for their audit entries. backupAuditMetadata turns
 * whatever a caller knows into a fixed set of properties, and writeBackupAudit stores an entry
 * under a store and user that the current database really holds.
 */
import { createHash } from "node:crypto";
import { writeAuditLog } from "../access/audit/audit.ts";
import type { SessionContext } from "../access/session/session.ts";
import { getDatabaseClient } from "../database/client.ts";
import { type BackupManifest, packagedDatabase } from "./manifest.ts";

export type BackupActor = Pick<SessionContext, "userId" | "storeId" | "roleName" | "sessionId">;

/**
 * Only the status is required. What a caller leaves out is taken from the manifest where it has
 * the value, and is null otherwise.
 */
interface BackupAuditDetails {
  session?: BackupActor | undefined;
  manifest?: BackupManifest | undefined;
  backupId?: string;
  backupStatus: "REQUESTED" | "CREATED" | "FAILED" | "DENIED" | "RESTORED";
  backupSize?: number;
  cashSessionOpen?: boolean;
  restartRequired?: boolean;
  reason?: string | null;
  mode?: "NORMAL" | "RECOVERY";
  restoreRequestedAt?: string;
  restoredAt?: string;
  preRestoreBackupId?: string;
  preRestoreFileName?: string;
  sourceFileName?: string;
  /**
   * Recorded only as a SHA-256 digest: entries about the same path can be matched, but the path is
   * not written out.
   */
  packagePath?: string | undefined;
}

/** Every backup audit entry has the same properties, so that entries can be searched and compared. */
export function backupAuditMetadata({ session, manifest, ...given }: BackupAuditDetails) {
  const checksum = manifest?.database.sha256 ?? null;
  return {
    userId: session?.userId ?? manifest?.createdBy.userId ?? null,
    userName: manifest?.createdBy.userName ?? null,
    roleName: session?.roleName ?? manifest?.createdBy.roleName ?? null,
    sessionId: session?.sessionId ?? manifest?.createdBy.sessionId ?? null,
    backupId: given.backupId ?? manifest?.backupId ?? null,
    backupSource: manifest?.source ?? null,
    backupStatus: given.backupStatus,
    backupSize: given.backupSize ?? manifest?.database.sizeBytes ?? null,
    manifestVersion: manifest?.formatVersion ?? null,
    dbChecksum: checksum,
    dbChecksumShort: checksum && shortChecksum(checksum),
    cashSessionOpen: given.cashSessionOpen ?? null,
    restartRequired: given.restartRequired ?? null,
    reason: given.reason ?? null,
    mode: given.mode ?? null,
    restoreRequestedAt: given.restoreRequestedAt ?? null,
    restoredAt: given.restoredAt ?? null,
    preRestoreBackupId: given.preRestoreBackupId ?? null,
    preRestoreFileName: given.preRestoreFileName ?? null,
    sourceFileName: given.sourceFileName ?? null,
    fileName: manifest ? packagedDatabase : null,
    pathHash: given.packagePath ? createHash("sha256").update(given.packagePath).digest("hex") : null,
  };
}

/**
 * The first 12 of the digest's hexadecimal digits, for display; the full checksum is recorded
 * beside it.
 */
export const shortChecksum = (sha256: string): string => sha256.slice(0, 12);

interface BackupAuditEntry {
  action: string;
  storeId: string | null;
  userId?: string | null;
  entityId?: string | null;
  metadata: object;
  after?: object;
}

/** After a restore, the store and the user who acted may be unknown to the database. */
export function writeBackupAudit({ storeId, userId = null, ...entry }: BackupAuditEntry): void {
  const db = getDatabaseClient();
  // An unknown or missing store is replaced by the oldest one in the database.
  const store =
    (storeId && db.one("Store", { id: storeId })) ||
    db.many("Store", {}, { orderBy: { createdAt: "asc" }, take: 1 })[0];
  // A database without any store gets no entry, and the caller is not told.
  if (!store) return;
  // An unknown user becomes null, and the entry is still written.
  const user = userId ? db.one("User", { id: userId }) : null;
  writeAuditLog({ ...entry, storeId: store.id, userId: user?.id ?? null, entityType: "BackupRecord" });
}
