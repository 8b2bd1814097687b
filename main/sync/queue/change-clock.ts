// Triggers raise `version` at every change to a synchronised table. `materializedVersion` tells how far those changes
// are in the outbox. Neither ever decreases.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";

const key = { id: "local" };

/** A new clock starts ahead, so that the data which is already there gets sent. */
export function ensureSyncChangeState(): Row<"SyncChangeState"> {
  const db = getDatabaseClient();
  return db.one("SyncChangeState", key) ?? db.insert("SyncChangeState", { ...key, version: 1n });
}

export function hasPendingLocalChanges(): boolean {
  const { version, materializedVersion } = ensureSyncChangeState();
  return version > materializedVersion;
}

/** Takes the version that was read before materializing: what changed meanwhile stays pending. */
export function markLocalChangesMaterialized(capturedVersion: bigint, { isFullPass = true } = {}): void {
  const { materializedVersion } = ensureSyncChangeState();
  const at = now();
  getDatabaseClient().update("SyncChangeState", key, {
    materializedVersion: capturedVersion > materializedVersion ? capturedVersion : materializedVersion,
    lastMaterializedAt: at,
    lastReconciledAt: isFullPass ? at : undefined,
  });
}

/**
 * Runs writes that must not be sent, such as those of a received event, in a transaction. A clock that was caught up
 * stays so. A clock that was ahead is left alone, or the pending changes would be lost.
 */
export const absorbingWrites: typeof transaction = (work) =>
  transaction(() => {
    const wasCaughtUp = !hasPendingLocalChanges();
    const result = work();
    if (wasCaughtUp) {
      getDatabaseClient().update("SyncChangeState", key, { materializedVersion: ensureSyncChangeState().version });
    }
    return result;
  });
