// Tickets in progress are kept as files beside the database. A restore locks them, and then sets them aside: they belong
// to the shop that it replaced.
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, renameSync } from "node:fs";
import path from "node:path";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { getRecoveryDirectory } from "../../runtime/profile.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";

let restoreLocked = false;

export const isCartRecoveryLockedForRestore = (): boolean => restoreLocked;

/** Hands back the release. */
export async function acquireCartRecoveryDatabaseRestoreLock(): Promise<() => void> {
  if (restoreLocked) throw new AppError("RECOVERY_PERSISTENCE_REQUIRED", "Une restauration de base est déjà en cours.");
  restoreLocked = true;
  return () => {
    restoreLocked = false;
  };
}

const recordFile = /^([0-9a-f-]{36})\.[1-9]\d*\.json$/i;

/** Answers how many tickets it set aside. */
export async function quarantineCartRecoveriesAfterDatabaseRestore(): Promise<number> {
  const folder = getRecoveryDirectory();
  const quarantine = path.join(folder, "quarantine");
  const drafts = new Set<string>();
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    const draftId = recordFile.exec(name)?.[1];
    if (!draftId) continue;
    mkdirSync(quarantine, { recursive: true });
    const time = now().toISOString().replaceAll(/[:.]/g, "-");
    renameSync(path.join(folder, name), path.join(quarantine, `${time}-DATABASE_RESTORED-${randomUUID()}.recovery`));
    drafts.add(draftId.toLowerCase());
  }
  void technicalLogger.info({
    category: "cart_recovery",
    event: "cart_recovery.database_restored",
    message: "Cart recoveries were quarantined after database restoration.",
    data: { code: "DATABASE_RESTORED", itemCount: drafts.size },
  });
  return drafts.size;
}
