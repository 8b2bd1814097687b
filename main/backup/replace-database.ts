/*
 * Swaps database, images and key for those of a package while the application runs. The package is
 * first copied to staging places, and only then is the database closed and the data exchanged. The
 * new database has to start before the replacement is confirmed; a failure up to that point brings
 * the old data back. The restart mark links the steps: it is set after a confirmed replacement or
 * a failed rollback, and while it is set the cloud synchronisation stays stopped.
 */
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import path from "node:path";
import { bootstrapDatabase } from "../app/bootstrap.ts";
import { withDatabaseClosed } from "../database/client.ts";
import { removeDatabaseFile } from "../database/database-file.ts";
import { withRequestsHeld } from "../runtime/dispatcher.ts";
import { ensureRuntimeDirectories, getBackupDirectory } from "../runtime/profile.ts";
import { isQuitting } from "../runtime/quitting.ts";
import { isRestartRequiredAfterRestore, markRestartRequiredAfterRestore } from "../runtime/restore-state.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { restartCloudSyncScheduler, stopCloudSyncScheduler, waitForCloudSyncRun } from "../sync/scheduler.ts";
import { packagedImages, packagedKey } from "./manifest.ts";
import { packageFiles } from "./packages.ts";
import type { Restore } from "./record-restore.ts";
import {
  beginReplacement,
  confirmReplacement,
  finishReplacement,
  newDatabaseCopyPath,
  putDataInPlace,
  type Replacement,
  type StagedData,
  undoReplacement,
} from "./replacement.ts";

/** Runs the task while neither another request nor the cloud synchronisation can write to the database. */
export const withOtherWritersStopped = <T>(task: () => Promise<T>): Promise<T> =>
  withRequestsHeld(() => withoutCloudSync(task));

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
    // Comes before the database is closed: `stagePackage` checks the copied database, so a damaged
    // package is refused while the current data are still untouched.
    const staged = await stageData(restore.restored.path, folder, database);
    const replacement = await withDatabaseClosed(() => replaceData(staged, restore));
    // `replaceData` has returned by now, so its rollback no longer covers an error from here.
    await finishReplacement(replacement, onRecordFailure);
  } finally {
    // Runs after success as well as failure, so that no staged copy stays behind. An error in
    // removing the folder must not hide the outcome of the restore.
    removeDatabaseFile(database);
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

function rethrow(error: unknown): never {
  throw error;
}

async function stageData(packagePath: string, folder: string, database: string): Promise<StagedData> {
  await packageFiles.stagePackage(packagePath, folder, database);
  // `stagePackage` copies the contents of `assets` straight into `folder`, so that part of the
  // path is dropped: `assets/product-images` becomes `product-images` below `folder`. What the
  // package lacks gives null.
  const staged = (packaged: string) => {
    const file = path.join(folder, path.relative("assets", packaged));
    return existsSync(file) ? file : null;
  };
  return { database, images: staged(packagedImages), key: staged(packagedKey) };
}

/** The synchronisation starts again only if the database was not replaced. */
async function withoutCloudSync<T>(task: () => Promise<T>): Promise<T> {
  // Stopping comes first. If the wait came first, another run could start between the two.
  stopCloudSyncScheduler();
  await waitForCloudSyncRun();
  try {
    return await task();
  } finally {
    // Also runs when the task has failed: after a successful rollback the mark is not set, and the
    // synchronisation resumes. The restart is not awaited, so its failure is only logged and
    // leaves the task's result alone.
    if (!isRestartRequiredAfterRestore() && !isQuitting()) {
      restartCloudSyncScheduler().catch((error) =>
        technicalLogger.error({
          category: "cloud-sync",
          event: "cloud_sync.scheduler_restart_failed",
          message: "Cloud sync scheduler restart failed.",
          error,
        }),
      );
    }
  }
}

async function replaceData(staged: StagedData, restore: Restore): Promise<Replacement> {
  // Outside the `try`, because if this throws there is no replacement to undo.
  const replacement = beginReplacement();
  try {
    putDataInPlace(staged, replacement);
    // Comes before the confirmation, so that a restored database that can't be started is still
    // rolled back.
    await bootstrapDatabase();
    const confirmed = confirmReplacement(replacement, restore);
    markRestartRequiredAfterRestore();
    return confirmed;
  } catch (error) {
    // `rollBack` deals with its own failure, so the caller gets the error that made the restore
    // fail.
    await rollBack(replacement);
    throw error;
  }
}

async function rollBack(replacement: Replacement): Promise<void> {
  try {
    // The old files must be back before the bootstrap, which would otherwise open the wrong
    // database.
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
