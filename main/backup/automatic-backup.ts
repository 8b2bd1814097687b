// Makes one backup a day when enabled. It is tried at start-up and then hourly until one succeeds.
import { resolveOperationalStore } from "../access/operational-store.ts";
import { isSetupRequired } from "../access/users/initial-setup.ts";
import { getDatabaseClient } from "../database/client.ts";
import { now } from "../runtime/clock.ts";
import { getRecoveryModeReason, isRestartRequiredAfterRestore } from "../runtime/restore-state.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { createBackupRecordUnlocked } from "./create.ts";
import { isBackupOperationActive, withBackupOperation } from "./operation.ts";
import { makeRoom } from "./retention.ts";
import { roomToWriteBytes } from "./room.ts";

const automaticBackupIntervalMs = 60 * 60 * 1000;

export async function runAutomaticBackupIfNeeded(): Promise<void> {
  if (isBackupOperationActive() || isRestartRequiredAfterRestore() || getRecoveryModeReason() !== null) return;
  // After a damaged database was set aside, a backup of the empty shop would be offered as the newest one.
  if (isSetupRequired()) return;
  await withBackupOperation("backup", async () => {
    const storeId = resolveOperationalStore().id;
    await makeRoom(storeId, roomToWriteBytes, { isAnyOfUse: true });
    const settings = getDatabaseClient().one("CompanySettings", { storeId });
    if (!settings?.backupEnabled || isToday(settings.lastAutomaticBackupAt)) return;
    await createBackupRecordUnlocked(null, settings.storeId, { source: "AUTOMATIC" });
    getDatabaseClient().update("CompanySettings", { id: settings.id }, { lastAutomaticBackupAt: now() });
  });
}

const utcDay = (date: Date) => date.toISOString().slice(0, 10);
const isToday = (date: Date | null) => date !== null && utcDay(date) === utcDay(now());

/** Returns the function that stops it. */
export function startAutomaticBackupScheduler(): () => void {
  void technicalLogger.info({
    category: "backup",
    event: "backup.scheduler_started",
    message: "Automatic backup scheduler started.",
  });
  const timer = setInterval(() => {
    runAutomaticBackupIfNeeded().catch((error) =>
      technicalLogger.error({
        category: "backup",
        event: "backup.automatic_failed",
        message: "Automatic backup failed.",
        error,
      }),
    );
  }, automaticBackupIntervalMs).unref();
  return () => clearInterval(timer);
}
