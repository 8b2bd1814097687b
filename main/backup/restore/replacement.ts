// Puts the restored files in the place of the live ones. A state file beside the database tells the next start how far
// the replacement got, so that a crash leaves either the old data or the restored data, never a mix.
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { rm } from "node:fs/promises";
import path from "node:path";
import { z } from "zod";
import { bootstrapDatabase } from "../../app/bootstrap.ts";
import { withDatabaseClosed } from "../../database/client.ts";
import { removeDatabaseFile, sidecarSuffixes } from "../../database/database-file.ts";
import { newId } from "../../database/layer/index.ts";
import { checkpointDatabase } from "../../database/migration/checks.ts";
import {
  getPromotionCodeCipherKeyPath,
  resetPromotionCodeCipherCache,
} from "../../pricing/codes/promotion-code-key.ts";
import { now } from "../../runtime/clock.ts";
import { durableRename, durableWriteJson, writeNewFile } from "../../runtime/files.ts";
import {
  ensureRuntimeDirectories,
  getBackupDirectory,
  getDatabasePath,
  getDataDirectory,
  getProductImageDirectory,
} from "../../runtime/profile.ts";
import { markRestartRequiredAfterRestore } from "../../runtime/restore-state.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { quarantineCartRecoveriesAfterDatabaseRestore } from "../../sales/recovery/locks.ts";
import { packagedImages, packagedKey } from "../manifest.ts";
import { packageFiles, removeIfPossible } from "../packages.ts";
import { type CompletedRestore, type Restore, recordRestore } from "./record-restore.ts";

/** Copies that are ready to be moved into place. If the package has no images or no key, the live ones are kept. */
interface StagedData {
  database: string;
  images: string | null;
  key: string | null;
}

const replacementSchema = z.object({
  id: z.uuid(),
  stage: z.enum(["replacing", "replaced"]),
  databaseExisted: z.boolean(),
  restore: z.custom<CompletedRestore>().optional(),
});
type Replacement = z.output<typeof replacementSchema>;

const statePath = () => path.join(getDataDirectory(), "orvela-pos.restore.json");
const asideSuffix = ".restore-rollback-";
const asideOf = (file: string, { id }: Replacement) => `${file}${asideSuffix}${id}`;
const newDatabaseCopyPath = (): string => `${getDatabasePath()}.restore-${randomUUID()}.tmp`;

/**
 * Replaces database, images and key with those of a validated package, or changes nothing. Call it within
 * `withOtherWritersStopped`.
 */
export async function replaceCurrentDatabaseFromPackage(
  restore: Restore,
  onRecordFailure: (error: unknown) => void = rethrow,
): Promise<void> {
  ensureRuntimeDirectories();
  const folder = path.join(getBackupDirectory(), `.tmp-restore-assets-${randomUUID()}`);
  const database = newDatabaseCopyPath();
  try {
    const staged = await stageData(restore.restored.path, folder, database);
    const replacement = await withDatabaseClosed(() => replaceData(staged, restore));
    await finishReplacement(replacement, onRecordFailure);
  } finally {
    removeDatabaseFile(database);
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

function rethrow(error: unknown): never {
  throw error;
}

async function stageData(packagePath: string, folder: string, database: string): Promise<StagedData> {
  await packageFiles.stagePackage(packagePath, folder, database);
  const staged = (packaged: string) => {
    const file = path.join(folder, path.relative("assets", packaged));
    return existsSync(file) ? file : null;
  };
  return { database, images: staged(packagedImages), key: staged(packagedKey) };
}

async function replaceData(staged: StagedData, restore: Restore): Promise<Replacement> {
  const replacement = beginReplacement();
  try {
    putDataInPlace(staged, replacement);
    await bootstrapDatabase();
    const confirmed = confirmReplacement(replacement, restore);
    markRestartRequiredAfterRestore();
    return confirmed;
  } catch (error) {
    await rollBack(replacement);
    throw error;
  }
}

async function rollBack(replacement: Replacement): Promise<void> {
  try {
    await undoReplacement(replacement);
    await bootstrapDatabase();
  } catch (error) {
    // The next start tries again, before anything opens the database.
    markRestartRequiredAfterRestore();
    void technicalLogger.error({
      category: "backup",
      event: "backup.rollback_failed",
      message: "The shop could not be brought back after a failed restore; the next start tries again.",
      error,
    });
  }
}

function beginReplacement(): Replacement {
  const replacement: Replacement = {
    id: randomUUID(),
    stage: "replacing",
    databaseExisted: existsSync(getDatabasePath()),
  };
  durableWriteJson(statePath(), replacement);
  return replacement;
}

function putDataInPlace(staged: StagedData, replacement: Replacement): void {
  const database = getDatabasePath();
  if (replacement.databaseExisted) {
    settleDatabaseFile(database);
    durableRename(database, asideOf(database, replacement));
  }
  durableRename(staged.database, database);
  if (staged.images) {
    const images = getProductImageDirectory();
    if (existsSync(images)) durableRename(images, asideOf(images, replacement));
    durableRename(staged.images, images);
  }
  if (staged.key) {
    const key = getPromotionCodeCipherKeyPath();
    if (existsSync(key)) copyKey(key, asideOf(key, replacement));
    copyKey(staged.key, key);
    resetPromotionCodeCipherCache();
  }
}

/** Checkpoints the write-ahead log, because only the main file is moved aside. */
function settleDatabaseFile(database: string): void {
  try {
    checkpointDatabase(database);
  } catch (error) {
    // A corrupt database must not prevent the restore. Any other error, such as a lock, must.
    if (!["SQLITE_CORRUPT", "SQLITE_NOTADB"].includes((error as { code?: string }).code ?? "")) throw error;
  }
  removeSidecars(database);
}

function removeSidecars(database: string): void {
  for (const suffix of sidecarSuffixes) rmSync(`${database}${suffix}`, { force: true });
}

/** Copies the key atomically, readable by its owner only. */
function copyKey(from: string, to: string): void {
  const temporary = `${to}.restore.tmp`;
  mkdirSync(path.dirname(to), { recursive: true });
  rmSync(temporary, { force: true });
  writeNewFile(temporary, readFileSync(from), 0o600);
  durableRename(temporary, to);
}

/** Moves the previous files back. May be interrupted and called again. */
async function undoReplacement(replacement: Replacement): Promise<void> {
  const database = getDatabasePath();
  if (existsSync(asideOf(database, replacement))) {
    removeSidecars(database);
    durableRename(asideOf(database, replacement), database);
  } else if (!replacement.databaseExisted) removeDatabaseFile(database);

  const images = getProductImageDirectory();
  if (existsSync(asideOf(images, replacement))) {
    await rm(images, { recursive: true, force: true });
    durableRename(asideOf(images, replacement), images);
  }

  const key = getPromotionCodeCipherKeyPath();
  if (existsSync(asideOf(key, replacement))) {
    copyKey(asideOf(key, replacement), key);
    rmSync(asideOf(key, replacement));
    resetPromotionCodeCipherCache();
  }
  rmSync(statePath());
}

/** From here on a crash no longer undoes the restore: the next start completes it. */
function confirmReplacement(replacement: Replacement, restore: Restore): Replacement {
  const confirmed: Replacement = {
    ...replacement,
    stage: "replaced",
    restore: { ...restore, recordId: newId(), restoredAt: now().toISOString() },
  };
  durableWriteJson(statePath(), confirmed);
  return confirmed;
}

/** May be interrupted and called again. The restore stands even if it can't be recorded. */
async function finishReplacement(replacement: Replacement, onRecordFailure: (error: unknown) => void): Promise<void> {
  await quarantineCartRecoveriesAfterDatabaseRestore();
  try {
    if (replacement.restore) recordRestore(replacement.restore);
  } catch (error) {
    onRecordFailure(error);
  } finally {
    removeDatabaseFile(asideOf(getDatabasePath(), replacement));
    rmSync(statePath());
  }
  await removeReplacedFiles();
}

/** Runs at start-up, before anything opens the database. */
export async function undoInterruptedRestore(): Promise<void> {
  removeUnusedCopies();
  const replacement = readInterruptedReplacement();
  if (replacement?.stage !== "replacing") return;
  await undoReplacement(replacement);
  warn("backup.interrupted_restore_settled", "An interrupted restore was undone; the data is as it was before.");
}

/** The former images and keys are in the pre-restore backup. What can't be removed now goes at the next start. */
async function removeReplacedFiles(): Promise<void> {
  for (const name of readdirSync(getDataDirectory())) {
    const file = path.join(getDataDirectory(), name);
    if (name.includes(asideSuffix)) await removeIfPossible(file, () => rm(file, { recursive: true }));
  }
}

/** Runs at start-up, once the database is ready. */
export async function completeInterruptedRestore(): Promise<void> {
  const replacement = readInterruptedReplacement();
  if (!replacement) return removeReplacedFiles();
  if (replacement.stage !== "replaced") return;
  await finishReplacement(replacement, (error) =>
    warn("backup.restore_not_recorded", "A completed restore could not be written to the database.", error),
  );
  warn("backup.interrupted_restore_settled", "A restore that was interrupted near its end was completed.");
}

const readInterruptedReplacement = (): Replacement | null =>
  existsSync(statePath()) ? replacementSchema.parse(JSON.parse(readFileSync(statePath(), "utf8"))) : null;

const warn = (event: string, message: string, error?: unknown) =>
  void technicalLogger.warn({ category: "backup", event, message, error });

function removeUnusedCopies(): void {
  const folder = getDataDirectory();
  const copy = /\.restore.*\.tmp$/;
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    if (copy.test(name)) removeDatabaseFile(path.join(folder, name));
  }
}
