/*
 * Builds a backup as a folder under a temporary name, validates it, and only then renames it to
 * its final name, so an unfinished copy does not pass for a backup. The manual entry point checks
 * permissions and writes the request down before it enters the backup operation; code that is
 * already inside one calls the unlocked function directly. One attempt object carries the id, path
 * and user through every step, so the database row and audit entries of a success or a failure
 * agree. Audit and retention come last, and their errors are only logged.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { SessionContext } from "../../access/session.ts";
import { requireSettingsPermissions } from "../../access/settings.ts";
import { backupFileName } from "../../catalog/references.ts";
import { getPromotionCodeCipherKeyPath } from "../../pricing/promotion-code-key.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import {
  ensureRuntimeDirectories,
  getBackupDirectory,
  getDatabasePath,
  getProductImageDirectory,
} from "../../runtime/profile.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { assertBackupIpcAllowed } from "../backup-state.ts";
import { getDatabaseClient } from "../client.ts";
import { durableRename, writeNewFile } from "../migration/files.ts";
import { expectedMigrations } from "../migration/released.ts";
import { backupAuditMetadata, writeBackupAudit } from "./audit.ts";
import { type BackupEntry, backupDtoFromPackage } from "./entry.ts";
import { flushWhile } from "./flush.ts";
import {
  type BackupManifest,
  type BackupPackage,
  type BackupSource,
  manifestPath,
  newManifest,
  packagedDatabase,
  packageSuffix,
  storedSizeBytes,
  totalSizeBytes,
} from "./manifest.ts";
import { withBackupOperation } from "./operation.ts";
import { packageFiles, validateBackupPackage } from "./packages.ts";
import { runBackupRetention } from "./retention.ts";

export async function createBackup(token: string): Promise<BackupEntry> {
  assertBackupIpcAllowed("backup:create");
  const context = requireSettingsPermissions(token, "settings.backup.read", "backup.create");
  const { userId, storeId } = context;
  const metadata = backupAuditMetadata({ session: context, backupStatus: "REQUESTED" });
  // Written before the operation starts, so the request is on record even if the backup then
  // fails.
  writeBackupAudit({ action: "BACKUP_CREATE_REQUESTED", storeId, userId, metadata });
  return withBackupOperation("backup", () =>
    createBackupRecordUnlocked(userId, storeId, { source: "MANUAL", context }),
  );
}

interface CreateOptions {
  /**
   * Counts as AUTOMATIC when left out.
   */
  source?: BackupSource;
  /** Absent when nobody asked for it. */
  context?: SessionContext;
  /**
   * Keeps the older packages; otherwise retention runs after each good backup.
   */
  skipRetention?: boolean;
}
/**
 * Everything decided before the work starts, shared by the success and failure paths.
 */
interface Attempt extends CreateOptions {
  source: BackupSource;
  /**
   * Also part of the temporary folder's name, and the id of the BackupRecord row and the manifest.
   */
  backupId: string;
  packagePath: string;
  userId: string | null;
  storeId: string;
}

/** Only within `withBackupOperation`. */
export async function createBackupRecordUnlocked(
  userId: string | null,
  storeId: string,
  options: CreateOptions = {},
): Promise<BackupEntry> {
  // Must come first: the sweep for leftovers reads the backup directory, and the temporary folder
  // is created in it without creating parents.
  ensureRuntimeDirectories();
  const packagePath = choosePackagePath();
  // The default stands before the spread so that a given source wins. Id and path stand after it,
  // so options cannot replace them.
  const attempt: Attempt = { source: "AUTOMATIC", ...options, backupId: randomUUID(), packagePath, userId, storeId };
  const made = await makePackage(attempt).catch((error) => {
    // recordFailure does not throw; it returns the error for the user, which is thrown here in
    // place of the original.
    throw recordFailure(attempt, error);
  });
  await afterGoodPackage("backup.audit_failed", "The backup was made, but not written in the journal.", () =>
    auditCreated(attempt, made.manifest),
  );
  // Reached only with a good package, so a failed backup never costs an older one.
  if (!options.skipRetention)
    await afterGoodPackage("backup.retention_failed", "The backup was made, but older ones could not be removed.", () =>
      runBackupRetention({ storeId }),
    );
  return backupDtoFromPackage(made, { detectedOnDisk: false });
}

/**
 * Looks at the disk, not at the database. If the stem is taken, it tries stem-2, then stem-3, up
 * to stem-100, and then gives up with an error.
 */
function choosePackagePath(): string {
  const stem = path.basename(backupFileName(), ".db");
  for (let number = 1; number <= 100; number++) {
    const name = number === 1 ? stem : `${stem}-${number}`;
    const packagePath = path.join(getBackupDirectory(), `${name}${packageSuffix}`);
    if (!existsSync(packagePath)) return packagePath;
  }
  throw new AppError("BACKUP_FAILED", "Impossible de générer un nom de backup unique.");
}

async function makePackage(attempt: Attempt): Promise<BackupPackage> {
  const { backupId, packagePath, userId } = attempt;
  // Lies in the same directory as the final path, so the rename does not have to move data. The
  // prefix is what lets a later run find and remove it after a crash.
  const temporary = path.join(getBackupDirectory(), `.tmp-${path.basename(packagePath)}-${backupId}`);
  try {
    // Before the new folder is made, because the sweep would remove that one as well. It also
    // frees space for the copy.
    await removeLeftovers();
    mkdirSync(temporary);
    // The copy has already started when flushWhile is called, as its promise is an argument.
    const content = await flushWhile(
      path.join(temporary, packagedDatabase),
      packageFiles.copyShop(shopFiles(), temporary),
    );
    const manifest = describePackage(attempt, content, temporary);
    writeNewFile(manifestPath(temporary), `${JSON.stringify(manifest, null, 2)}\n`);
    // A package that fails here never gets its final name.
    await validateBackupPackage(temporary);
    await renameWithTransientRetry(temporary, packagePath);
    // Inserted after the rename, so a CREATED row is not written for a folder that is still
    // temporary.
    getDatabaseClient().insert("BackupRecord", {
      id: backupId,
      fileName: path.basename(packagePath),
      path: packagePath,
      sizeBytes: storedSizeBytes(manifest),
      status: "CREATED",
      createdById: userId,
    });
    return { path: packagePath, manifest };
  } catch (error) {
    // An error of the cleanup is swallowed so that the original one reaches the caller. After a
    // successful rename the folder is gone, and force accepts that.
    await rm(temporary, { recursive: true, force: true }).catch(() => {});
    throw error;
  }
}

/** What a crash left of an unfinished backup or restore can be as large as the shop. */
async function removeLeftovers(): Promise<void> {
  // Takes each entry with the prefix, whoever made it, so no other backup or restore may be
  // writing in the meantime.
  for (const name of await readdir(getBackupDirectory()))
    if (name.startsWith(".tmp-")) await rm(path.join(getBackupDirectory(), name), { recursive: true, force: true });
}

/**
 * A function, so the paths are looked up anew for each backup.
 */
const shopFiles = () => ({
  database: getDatabasePath(),
  images: getProductImageDirectory(),
  key: getPromotionCodeCipherKeyPath(),
});

function describePackage(
  { backupId, source, context, userId, storeId }: Attempt,
  { database, assets }: Awaited<ReturnType<typeof packageFiles.copyShop>>,
  folder: string,
): BackupManifest {
  const db = getDatabaseClient();
  // The session's user goes before the given id; both can be missing, and the manifest then holds
  // null.
  const creatorId = context?.userId ?? userId;
  // The store's oldest register that is active and not deleted; without one, the manifest gets
  // null.
  const [register] = db.many(
    "Register",
    { storeId, active: true, deletedAt: null },
    { orderBy: { createdAt: "asc" }, take: 1 },
  );
  return newManifest({
    backupId,
    createdAt: now().toISOString(),
    source,
    appVersion: technicalLogger.metadata.appVersion,
    schemaVersion: expectedMigrations.at(-1)?.[0] ?? "unknown",
    database: { fileName: packagedDatabase, ...database, integrityCheck: "ok" },
    assets,
    createdBy: {
      userId: creatorId,
      userName: (creatorId && db.one("User", { id: creatorId })?.fullName) || null,
      roleName: context?.roleName ?? null,
      sessionId: context?.sessionId ?? null,
    },
    store: { storeId, registerId: register?.id ?? null },
    warning: isOnSameDisk(getDatabasePath(), folder) ? "Backup stocké sur le même disque que la base locale." : null,
  });
}

/**
 * Compares only the path roots, ignoring case, so C: and c: match. A relative path has an empty
 * root and never counts as the same disk.
 */
function isOnSameDisk(...files: [string, string]): boolean {
  const [one, other] = files.map((file) => path.parse(file).root.toLowerCase());
  return one !== "" && one === other;
}

/**
 * Codes that can pass once another process lets go of the file. An error with another code is
 * thrown at once.
 */
const transientCodes = ["EPERM", "EACCES", "EBUSY"];

/** Virus scanners hold new files for a moment. */
export async function renameWithTransientRetry(
  from: string,
  to: string,
  { rename = durableRename, delaysMs = [50, 100, 200, 400, 800] } = {},
): Promise<void> {
  // The null marks the last try. The default delays allow six tries with 50 + 100 + 200 + 400 +
  // 800 = 1550 ms of waiting in between.
  for (const delayMs of [...delaysMs, null]) {
    try {
      return rename(from, to);
    } catch (error) {
      if (delayMs === null || !transientCodes.includes((error as NodeJS.ErrnoException).code ?? "")) throw error;
      await wait(delayMs);
    }
  }
}

function auditCreated({ context, storeId, userId, source, packagePath }: Attempt, manifest: BackupManifest): void {
  // The BackupRecord row takes storedSizeBytes instead, so the two sizes need not agree.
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

async function afterGoodPackage(event: string, message: string, task: () => unknown): Promise<void> {
  try {
    // Called inside the try, so both a synchronous throw and a rejected promise end as a warning.
    await task();
  } catch (error) {
    void technicalLogger.warn({ category: "backup", event, message, error });
  }
}

/** Writes the failure down and answers what the user is told. */
function recordFailure({ backupId, packagePath, userId, storeId, source, context }: Attempt, error: unknown): AppError {
  // Only an AppError's text is shown to the user; the details of other errors go to the technical
  // log alone.
  const message = error instanceof AppError ? error.message : "Backup impossible.";
  void technicalLogger.error({
    category: "backup",
    event: "backup.creation_failed",
    message: "Backup creation failed.",
    error,
    data: { source },
  });
  try {
    // Reuses the attempt's id with size 0. If this insert throws, the audit entry is skipped too.
    getDatabaseClient().insert("BackupRecord", {
      id: backupId,
      fileName: path.basename(packagePath),
      path: packagePath,
      sizeBytes: 0,
      status: "FAILED",
      createdById: userId,
      message,
    });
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
    // A full disk refuses these rows as well; the user must still hear of the backup.
    void technicalLogger.error({
      category: "backup",
      event: "backup.failure_not_recorded",
      message: "A failed backup could not be written in the database.",
      error: recordError,
    });
  }
  // The code is BACKUP_FAILED whatever the original code was; only the message is carried over.
  return new AppError("BACKUP_FAILED", message);
}
