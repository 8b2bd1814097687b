// Starts the background services. The training profile runs neither backups nor cloud synchronisation.
import { runAutomaticBackupIfNeeded, startAutomaticBackupScheduler } from "../backup/automatic-backup.ts";
import { getDesktop } from "../desktop/desktop.ts";
import { isTrainingMode } from "../runtime/profile.ts";
import { stopOnQuit } from "../runtime/quitting.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { restartCloudSyncScheduler, stopCloudSyncScheduler, triggerCloudSyncSoon } from "../sync/scheduler.ts";
import { concludeLastUpdate } from "./updates/updates.ts";

export async function startRuntimeServices(): Promise<void> {
  // Not awaited, so the start doesn't wait for it. It stands before the training check and
  // therefore runs in both profiles.
  void concludeLastUpdate();
  if (isTrainingMode()) {
    await technicalLogger.info({
      category: "training",
      event: "training.runtime_started",
      message: "The isolated training runtime started with cloud and automatic backups disabled.",
    });
    return;
  }
  // The backup runs alongside the rest of the start. Its failure is caught here because nobody
  // awaits it, and an unhandled rejection could end the process.
  runAutomaticBackupIfNeeded().catch((error) =>
    technicalLogger.error({
      category: "backup",
      event: "backup.automatic_failed",
      message: "The startup automatic backup failed.",
      error,
    }),
  );
  // The scheduler starts now, and what it returns is registered for quitting; the cloud scheduler
  // below has a separate stop function instead.
  stopOnQuit(startAutomaticBackupScheduler());
  await restartCloudSyncScheduler();
  stopOnQuit(stopCloudSyncScheduler);
  // Registered after the training return, so waking the computer triggers no synchronisation in
  // that profile.
  getDesktop().onResume(() => {
    triggerCloudSyncSoon().catch((error) =>
      technicalLogger.error({
        category: "cloud-sync",
        event: "cloud_sync.resume_trigger_failed",
        message: "Cloud synchronization could not be scheduled after system resume.",
        error,
      }),
    );
  });
}
