// All that must stand still while a restore replaces the shop's data.
import { withRequestsHeld } from "../../runtime/dispatcher.ts";
import { isQuitting } from "../../runtime/quitting.ts";
import { isRestartRequiredAfterRestore } from "../../runtime/restore-state.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { acquireCartRecoveryDatabaseRestoreLock } from "../../sales/recovery/locks.ts";
import { restartCloudSyncScheduler, stopCloudSyncScheduler, waitForCloudSyncRun } from "../../sync/scheduler.ts";
import { withBackupOperation } from "../operation.ts";

/** Takes the cart recovery lock first, then the lock of backups and restores. */
export async function withRestoreLocked<T>(restore: () => Promise<T>): Promise<T> {
  const release = await acquireCartRecoveryDatabaseRestoreLock();
  try {
    return await withBackupOperation("restore", restore);
  } finally {
    release();
  }
}

/** Runs the task while neither another request nor the cloud synchronisation can write to the database. */
export const withOtherWritersStopped = <T>(task: () => Promise<T>): Promise<T> =>
  withRequestsHeld(() => withoutCloudSync(task));

/** The synchronisation starts again only if the database was not replaced. */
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
