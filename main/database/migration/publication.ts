// Renames the migrated copy into place. The next start finishes or undoes a swap that a crash interrupted.
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { durableRename, lstatIfExists, privateDirectory } from "../../runtime/files.ts";
import { getBackupDirectory, getDatabasePath } from "../../runtime/profile.ts";
import { removeDatabaseFile, sidecarSuffixes } from "../database-file.ts";
import type { Log } from "./log.ts";
import { type Manifest, newOperationId, readManifest, writeManifest } from "./manifest.ts";

/** Called after each step, so that tests can simulate a crash there. */
export type Reached = (boundary: string) => void;

/**
 * The manifest's stage is written after the rename that it records, so a crash in between leaves
 * the stage one step behind the files. `recoverInterruptedSwap` therefore looks at the files
 * before the stage. Example: killed right after the original's rename, the stage still reads
 * "work_validated" while the database is missing, so the rollback file is moved back.
 */
export function publishWorkDatabase(manifestPath: string, manifest: Manifest, reached: Reached): void {
  const { databasePath, workPath, rollbackPath } = manifest;
  writeManifest(manifestPath, manifest, "work_validated");
  reached("after_work_validated");
  // Without an earlier database there is nothing to keep, and the stage goes from "work_validated"
  // straight to "published".
  if (manifest.sourceExisted) {
    durableRename(databasePath, rollbackPath);
    reached("after_original_rename");
    writeManifest(manifestPath, manifest, "original_renamed");
    reached("after_original_renamed");
  }
  putInPlace(workPath, databasePath);
  reached("after_publish_rename");
  writeManifest(manifestPath, manifest, "published");
  reached("after_publish");
}

export function recoverInterruptedSwap(manifestPath: string, log: Log): void {
  const manifest = readManifest(manifestPath);
  if (!manifest) return;
  const { stage: priorStage, sourceExisted, databasePath, workPath, rollbackPath } = manifest;
  // A database with content means that nothing was moved yet or that the new file has arrived.
  // Both need just the clean-up.
  if (!hasContent(databasePath)) {
    // At this stage the validated copy was ready and the original already aside, so the swap is
    // finished rather than undone.
    if (priorStage === "original_renamed" && hasContent(workPath)) {
      putInPlace(workPath, databasePath);
      writeManifest(manifestPath, manifest, "published");
    } else if (hasContent(rollbackPath)) putInPlace(rollbackPath, databasePath);
    else if (sourceExisted) throw new Error("Base publiée absente et rollback indisponible.");
  }
  // The rollback file can go by now: the database has content, or there was none before the
  // migration.
  removeDatabaseFile(workPath);
  removeDatabaseFile(rollbackPath);
  // Goes last. If the clean-up is cut short, the manifest is still there and the next start
  // repeats it.
  rmSync(manifestPath);
  log("warn", {
    event: "database.migration_swap_recovered",
    message: "An interrupted database publication was recovered.",
    data: { priorStage, sourceExisted },
  });
}

/** A restore briefly moves the live database aside. If it was interrupted at that point, the file is moved back. */
export function recoverInterruptedRestore(log: Log): void {
  const databasePath = getDatabasePath();
  if (hasContent(databasePath)) return;
  const folder = path.dirname(databasePath);
  // Several such files may lie here; the one modified last wins.
  const [newest] = readdirSync(folder)
    .filter((name) => name.startsWith(`${path.basename(databasePath)}.restore-rollback-`))
    .map((name) => path.join(folder, name))
    .filter((file) => !sidecarSuffixes.some((suffix) => file.endsWith(suffix)) && hasContent(file))
    .sort((a, b) => (lstatIfExists(b)?.mtimeMs ?? 0) - (lstatIfExists(a)?.mtimeMs ?? 0));
  if (!newest) return;
  putInPlace(newest, databasePath);
  log("warn", {
    event: "database.restore_rollback_recovered",
    message: "The database that an interrupted restore had moved aside was put back.",
    data: { fileName: path.basename(newest) },
  });
}

/** SQLite would apply a leftover sidecar file to whichever database is moved to this path. */
function putInPlace(file: string, databasePath: string): void {
  const leftovers = sidecarSuffixes.filter((suffix) => lstatIfExists(`${databasePath}${suffix}`));
  if (leftovers.length > 0) {
    mkdirSync(getBackupDirectory(), privateDirectory);
    const kept = path.join(getBackupDirectory(), `migration-leftover-${newOperationId()}.db`);
    // Moved before the database arrives, and under one shared name, so that the sidecars still
    // belong together.
    for (const suffix of leftovers) durableRename(`${databasePath}${suffix}`, `${kept}${suffix}`);
  }
  durableRename(file, databasePath);
}

function hasContent(file: string): boolean {
  const found = lstatIfExists(file);
  // An empty file counts as missing, but a folder or a link counts as content.
  return found !== undefined && (!found.isFile() || found.size > 0);
}
