// Migrates the database to the packaged schema before any other code uses it. The live file is never changed in place:
// a copy is migrated, seeded and verified, and then replaces it.
import { rmSync } from "node:fs";
import path from "node:path";
import { now } from "../../runtime/clock.ts";
import { newCorrelationId } from "../../runtime/correlation.ts";
import { writeNewFile } from "../../runtime/files.ts";
import { getDatabasePath } from "../../runtime/profile.ts";
import { copyDatabaseFile, removeDatabaseFile } from "../database-file.ts";
import { type Classification, verifyCompleteness } from "./checks.ts";
import { mapAndLogFailure } from "./failure.ts";
import { workOn } from "./file-work.ts";
import { watchIdempotencyHardening } from "./hardening.ts";
import { idempotencyHardeningMigrationName } from "./idempotency.ts";
import { acquireMigrationLock } from "./lock.ts";
import { type Log, logFor } from "./log.ts";
import { createRecoveryCopy, getManifestPath, newManifest, newOperationId, writeManifest } from "./manifest.ts";
import { type Migration, readPackagedMigrations } from "./packaged.ts";
import { publishWorkDatabase, type Reached, recoverInterruptedRestore, recoverInterruptedSwap } from "./publication.ts";

export interface MigrationResult {
  readonly classification: Classification["kind"];
  readonly migrationCount: number;
  /**
   * For a legacy database, the number of migrations whose schema it already had, though no journal
   * recorded them.
   */
  readonly appliedBefore: number;
  /**
   * Null when no copy was made, as for a new shop or one that was already up to date. The name
   * comes without its folder.
   */
  readonly recoveryFileName: string | null;
  readonly correlationId: string;
}

export interface MigrationOptions {
  /** Inserts the rows that every shop needs into the given file. */
  readonly seed: (databasePath: string) => Promise<void>;
  /**
   * Called with the name of each point as the run passes it. An exception thrown from it ends the
   * run like any other failure.
   */
  readonly reached?: Reached;
}

interface Run extends Required<MigrationOptions> {
  readonly correlationId: string;
  readonly operationId: string;
  readonly log: Log;
  /**
   * Filled in during the run and kept here, not in a local variable, so that the catch in
   * migrateDatabase can name the copy whichever later step fails.
   */
  recoveryPath: string | null;
}

/**
 * The lock comes first, because the two recoveries rename files that another process could be
 * using. Both must end before bringUpToDate looks at the live file, or a shop that had been moved
 * aside would be taken for a new one.
 */
export async function migrateDatabase({ seed, reached = () => {} }: MigrationOptions): Promise<MigrationResult> {
  const correlationId = newCorrelationId();
  const log = logFor(correlationId);
  const run: Run = { correlationId, operationId: newOperationId(), log, seed, reached, recoveryPath: null };
  // Stays null when the lock is refused, so the finally block doesn't release a lock that belongs
  // to another run.
  let release: (() => void) | null = null;
  try {
    release = acquireMigrationLock(correlationId);
    recoverInterruptedSwap(getManifestPath(), log);
    recoverInterruptedRestore(log);
    return await bringUpToDate(run);
  } catch (failure) {
    throw mapAndLogFailure(failure, correlationId, run.recoveryPath);
  } finally {
    release?.();
  }
}

async function bringUpToDate(run: Run): Promise<MigrationResult> {
  const { items } = readPackagedMigrations();
  const migrationCount = items.length;
  run.log("info", {
    event: "database.migration_inventory_validated",
    message: "Packaged migration inventory and checksums were validated.",
    data: { migrationCount },
  });
  run.reached("after_inventory");
  const { kind: classification, appliedCount: appliedBefore } = await classify(run, items);

  // Both conditions are needed: a legacy database still lacks its journal, even with a full count,
  // and has to go through migrateCopy to get one.
  if (classification === "journaled" && appliedBefore === migrationCount) {
    // With nothing pending there is no work copy, so here the seed writes to the live file.
    await run.seed(getDatabasePath());
    // The file was just verified and only the seed has written since. A second full check would double the wait.
    verifyCompleteness(getDatabasePath(), items);
    run.log("info", {
      event: "database.migration_verified",
      message: "The database journal and schema were verified with no pending migration.",
      data: { migrationCount, classification },
    });
  } else {
    await migrateCopy(run, items, { kind: classification, appliedCount: appliedBefore });
    run.log("info", {
      event: "database.migration_succeeded",
      message: "Database migrations were journaled, validated and published.",
      data: { classification, appliedBefore, migrationCount, recoveryCreated: run.recoveryPath !== null },
    });
  }
  const recoveryFileName = run.recoveryPath && path.basename(run.recoveryPath);
  return { classification, migrationCount, appliedBefore, recoveryFileName, correlationId: run.correlationId };
}

async function classify(run: Run, items: readonly Migration[]): Promise<Classification> {
  const databasePath = getDatabasePath();
  try {
    const found = await workOn(databasePath).classifyDatabase(databasePath, items);
    run.log("info", {
      event: "database.migration_classified",
      message: "The local database state was classified before migration.",
      data: { classification: found.kind, appliedCount: found.appliedCount },
    });
    return found;
  } catch (failure) {
    // Keep a copy of the file for support, if it can be copied at all.
    run.recoveryPath = await createRecoveryCopy(databasePath, run.operationId).catch(() => null);
    // The first failure is the one reported; if the copy fails too, recoveryPath is just null.
    throw failure;
  }
}

/**
 * Prepares a complete work file beside the live one and swaps them at the end. Until
 * publishWorkDatabase runs, a failure leaves the live database with its old schema and rows.
 */
async function migrateCopy(run: Run, items: readonly Migration[], found: Classification): Promise<void> {
  const { log, reached } = run;
  const databasePath = getDatabasePath();
  const sourceExisted = found.kind !== "new";
  if (sourceExisted) {
    // The copy below takes the main file alone, so rows still in the write-ahead log have to be
    // moved into it first.
    await workOn(databasePath).checkpointDatabase(databasePath);
    run.recoveryPath = await createRecoveryCopy(databasePath, run.operationId);
    log("info", {
      event: "database.migration_recovery_created",
      message: "A pre-migration recovery copy was created.",
      data: { recoveryCreated: run.recoveryPath !== null },
    });
  }
  reached("after_recovery_copy");

  const manifestPath = getManifestPath();
  // Must follow the recovery copy, since the spread passes on the current run.recoveryPath.
  const manifest = newManifest({ ...run, sourceExisted });
  const { workPath, rollbackPath } = manifest;
  // Written before the work file exists, so that after a crash the next start can find that file
  // by its path.
  writeManifest(manifestPath, manifest, "preparing");
  reached("before_work_create");
  // SQLite opens an empty file as an empty database, so a new shop runs all the migrations from
  // the first.
  if (sourceExisted) await copyDatabaseFile(databasePath, workPath);
  else writeNewFile(workPath, "");
  reached("after_work_create");

  // With an appliedCount of 33, items 0 to 32 are already in the schema and the run begins at
  // index 33. For a legacy file those first 33 are written to the journal before the others, which
  // keeps it in order.
  const pending = items.slice(found.appliedCount);
  if (found.kind === "legacy") {
    await workOn(workPath).markAsApplied(workPath, items.slice(0, found.appliedCount), now());
  }
  // Null unless that migration is pending, and then the optional calls below do nothing.
  const hardening = pending.some((migration) => migration.name === idempotencyHardeningMigrationName)
    ? await watchIdempotencyHardening(workPath, log)
    : null;
  reached("before_deploy");
  await workOn(workPath).applyMigrations(workPath, pending, now());
  reached("after_deploy");
  await hardening?.applied();
  // Before the verification, so that the seeded rows are checked as well.
  await run.seed(workPath);
  reached("after_seed");
  await workOn(workPath).verifyFinalDatabase(workPath, items);

  // Only the main file is moved into place, so the write-ahead log must be empty.
  await workOn(workPath).checkpointDatabase(workPath);
  publishWorkDatabase(manifestPath, manifest, reached);
  // Checked again at its final path while the rollback file and the manifest still exist, since
  // they are deleted only after this succeeds.
  await workOn(databasePath).verifyFinalDatabase(databasePath, items);
  hardening?.published();
  reached("before_work_cleanup");
  // The manifest goes last: after a crash between these two lines it still names the files of this
  // run. The other way round, a rollback file could remain that nothing refers to.
  removeDatabaseFile(rollbackPath);
  rmSync(manifestPath);
}
