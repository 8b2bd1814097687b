/*
 * Maps backup channel names to the functions that answer them. `satisfies` checks the map against
 * `Operations` but keeps the handlers' own types, so callers of `channels` still see exact
 * parameters and results.
 */
import type { Operations } from "../../bridge/types.ts";
import { createBackup, getLatestBackupFailure } from "./create.ts";
import { getBackupRuntimeStatus, listBackups } from "./list.ts";
import { listRecoveryBackups, restoreBackupInRecovery } from "./restore/recovery-restore.ts";
import { restoreBackup } from "./restore/restore.ts";

export const channels = {
  "backup:status": getBackupRuntimeStatus,
  "backup:list": listBackups,
  "backup:create": createBackup,
  "backup:latestFailure": getLatestBackupFailure,
  "backup:restore": restoreBackup,
  "backup:recoveryList": listRecoveryBackups,
  "backup:recoveryRestore": restoreBackupInRecovery,
} satisfies Operations;
