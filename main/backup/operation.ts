// One backup or restore at a time, and none while the database is being migrated.

import { isDatabaseMigrationActive } from "../database/migration/lock.ts";
import { AppError } from "../runtime/errors.ts";
import { finishBeforeQuit } from "../runtime/quitting.ts";

type BackupOperation = "backup" | "restore";

let active: BackupOperation | null = null;

export const isBackupOperationActive = (): boolean => active !== null;

/** Runs the operation, or refuses at once if another is active. There is no queue. */
export async function withBackupOperation<T>(operation: BackupOperation, run: () => Promise<T>): Promise<T> {
  if (isDatabaseMigrationActive()) {
    throw new AppError("DATABASE_MIGRATION_BUSY", "Migration de base en cours. Réessayez après le démarrage.");
  }
  if (active) {
    throw new AppError("BACKUP_BUSY", active === "restore" ? "Restauration déjà en cours." : "Backup déjà en cours.");
  }
  active = operation;
  try {
    return await finishBeforeQuit(run());
  } finally {
    active = null;
  }
}
