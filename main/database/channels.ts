/*
 * Ties each backup channel name to the function that carries it out. `satisfies Operations` checks
 * the map against the bridge's type and still keeps every function's own exact signature.
 */
import type { Operations } from "../../bridge/types.ts";
import { createBackup } from "./backup/create.ts";
import { getBackupRuntimeStatus, listBackups } from "./backup/list.ts";
import { listRecoveryBackups, restoreBackupInRecovery } from "./backup/recovery-restore.ts";
import { restoreBackup } from "./backup/restore.ts";

export const channels = {
  "backup:status": getBackupRuntimeStatus,
  "backup:list": listBackups,
  "backup:create": createBackup,
  "backup:restore": restoreBackup,
  "backup:recoveryList": listRecoveryBackups,
  "backup:recoveryRestore": restoreBackupInRecovery,
} satisfies Operations;
