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
import { type BackupPackage, packagedImages, packagedKey } from "./manifest.ts";
import { packageFiles } from "./packages.ts";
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

/**
 * The shop becomes the one of a validated package, or stays as it is. `assertPossible` is asked once more when no other
 * request runs any longer.
 */
export async function replaceCurrentDatabaseFromPackage(
  { path: packagePath }: BackupPackage,
  assertPossible: () => void = () => {},
): Promise<void> {
  ensureRuntimeDirectories();
  const folder = path.join(getBackupDirectory(), `.tmp-restore-assets-${randomUUID()}`);
  const database = newDatabaseCopyPath();
  try {
    const staged = await stageData(packagePath, folder, database);
    const replacement = await withRequestsHeld(async () => {
      assertPossible();
      return withoutCloudSync(() => withDatabaseClosed(() => replaceData(staged)));
    });
    await finishReplacement(replacement);
  } finally {
    removeDatabaseFile(database);
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

async function stageData(packagePath: string, folder: string, database: string): Promise<StagedData> {
  await packageFiles.stagePackage(packagePath, folder, database);
  const staged = (packaged: string) => {
    const file = path.join(folder, path.relative("assets", packaged));
    return existsSync(file) ? file : null;
  };
  return { database, images: staged(packagedImages), key: staged(packagedKey) };
}

/** It opens the database every few seconds, and goes on only with the shop that it knows. */
async function withoutCloudSync<T>(task: () => Promise<T>): Promise<T> {
  stopCloudSyncScheduler();
  await waitForCloudSyncRun();
  try {
    return await task();
  } finally {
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

async function replaceData(staged: StagedData): Promise<Replacement> {
  const replacement = beginReplacement();
  try {
    putDataInPlace(staged, replacement);
    await bootstrapDatabase();
    confirmReplacement(replacement);
  } catch (error) {
    await bringBack(replacement);
    throw error;
  }
  markRestartRequiredAfterRestore();
  return replacement;
}

async function bringBack(replacement: Replacement): Promise<void> {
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
