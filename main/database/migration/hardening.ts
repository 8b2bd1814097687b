// Logs the state before and after the migration that gives old sales and returns their idempotency keys.
import { now } from "../../runtime/clock.ts";
import { workOn } from "./file-work.ts";
import { idempotencyHardeningMigrationName as migrationName } from "./idempotency.ts";
import type { Log } from "./log.ts";

/**
 * The caller reports two moments: applied once the migrations have run on the working copy, then
 * published once that copy has become the live database.
 */
export interface HardeningWatch {
  applied(): Promise<void>;
  published(): void;
}

/** Refuses to go on when a key that the migration will write is already taken. */
export async function watchIdempotencyHardening(workPath: string, log: Log): Promise<HardeningWatch> {
  const startedAt = now().getTime();
  // Must run before the migration. Afterwards no row lacks a key, and the number of rows to fill
  // would come out as zero.
  const statistics = await workOn(workPath).inspectIdempotencyHardening(workPath);
  const { saleRows, saleBackfillRows, returnRows, returnBackfillRows, saleCollisions, returnCollisions } = statistics;
  const rows = { migrationName, saleRows, saleBackfillRows, returnRows, returnBackfillRows };
  log("info", {
    event: "database.migration.idempotency_hardening_started",
    message: "Sale and return idempotency key hardening started on the migration working copy.",
    data: rows,
  });
  // The start has been logged by now, so a refused migration leaves its row counts in the log
  // beside the collisions.
  if (saleCollisions > 0 || returnCollisions > 0) {
    log("error", {
      event: "database.migration.idempotency_collision_detected",
      message: "A deterministic legacy idempotency key would collide with an existing key.",
      data: { migrationName, saleCollisionRows: saleCollisions, returnCollisionRows: returnCollisions },
    });
    throw new Error("Collision de clé legacy déterministe détectée avant migration.");
  }

  // Both functions keep using the counts and the start time taken above, so the later entries
  // describe the rows as they were before the migration.
  return {
    async applied() {
      try {
        // Asks workOn again, because the migration may have changed the file's size and with it
        // the choice between a direct call and a thread.
        await workOn(workPath).assertIdempotencyHardening(workPath);
      } catch (error) {
        log("error", {
          event: "database.migration.idempotency_validation_failed",
          message: "Idempotency key hardening validation failed on the migration working copy.",
          error,
          data: { migrationName },
        });
        // Passes the same error on after logging it, so the caller stops and the completed entry
        // below is not written.
        throw error;
      }
      log("info", {
        event: "database.migration.idempotency_backfill_completed",
        message: "Legacy sale and return idempotency keys were backfilled on the migration working copy.",
        data: { migrationName, saleBackfillRows, returnBackfillRows },
      });
    },
    published() {
      log("info", {
        event: "database.migration.idempotency_hardening_completed",
        message: "Sale and return idempotency key hardening was validated and published.",
        data: { ...rows, durationMs: now().getTime() - startedAt },
      });
    },
  };
}
