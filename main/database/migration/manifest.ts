// What a migration was about to do, kept on disk so that the next start can finish or undo it after a crash.
import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { now } from "../../runtime/clock.ts";
import { durableWriteJson, lstatIfExists, privateDirectory } from "../../runtime/files.ts";
import { getBackupDirectory, getDatabasePath, getDataDirectory } from "../../runtime/profile.ts";
import { copyDatabaseFile, isSameDatabase, renameDatabaseFile, sidecarSuffixes } from "../database-file.ts";
import { assertPathInDirectory } from "./packaged.ts";

/**
 * The stage that writeManifest last put on disk. migrateCopy writes "preparing" before the work
 * file exists and hands the same manifest to publishWorkDatabase.
 */
export type Stage = "preparing" | "work_validated" | "original_renamed" | "published";

export interface Manifest {
  readonly format: 1;
  readonly operationId: string;
  readonly correlationId: string;
  /**
   * Changes together with updatedAt, through writeManifest. The other fields keep the values from
   * newManifest, since the paths must go on matching operationId.
   */
  stage: Stage;
  readonly sourceExisted: boolean;
  readonly databasePath: string;
  readonly workPath: string;
  readonly rollbackPath: string;
  readonly recoveryPath: string | null;
  readonly createdAt: string;
  updatedAt: string;
}

export const getManifestPath = (): string => path.join(getDataDirectory(), "orvela-pos.migration.json");

/** A timestamp in milliseconds followed by a unique suffix. */
export const newOperationId = (): string => `${now().toISOString().replace(/\D/g, "")}-${randomUUID()}`;

/**
 * Copies the database into the backup folder before it is migrated, for support. A database that fails at every start is
 * copied once.
 */
export async function createRecoveryCopy(databasePath: string, operationId: string): Promise<string | null> {
  // A shop without a database file has nothing to keep, so the caller gets null in place of a
  // path.
  if (!lstatIfExists(databasePath)) return null;
  const recoveryPath = recoveryPathOf(operationId);
  mkdirSync(getBackupDirectory(), privateDirectory);
  for (const name of readdirSync(getBackupDirectory()).filter((name) => /^migration-recovery-.*\.db$/.test(name))) {
    const earlier = path.join(getBackupDirectory(), name);
    if (!(await isSameDatabase(databasePath, earlier))) continue;
    // The earlier copy takes the name of this operation, because validateManifest accepts just the
    // recovery path that follows from operationId. Three failing starts on the same file so leave
    // one copy, under the newest id.
    renameDatabaseFile(earlier, recoveryPath);
    return recoveryPath;
  }
  // The empty suffix stands for the main file. The sidecars are copied too, because the database
  // may hold changes that haven't reached the main file yet.
  for (const suffix of ["", ...sidecarSuffixes]) {
    if (lstatIfExists(`${databasePath}${suffix}`)) {
      await copyDatabaseFile(`${databasePath}${suffix}`, `${recoveryPath}${suffix}`);
    }
  }
  return recoveryPath;
}

/**
 * These three paths depend on nothing but the folder and the operation id, so validateManifest can
 * work them out again and compare.
 */
const workPathOf = (operationId: string) =>
  path.join(getDataDirectory(), `.orvela-pos.migration-${operationId}.work.db`);
const rollbackPathOf = (operationId: string) =>
  path.join(getDataDirectory(), `.orvela-pos.migration-${operationId}.rollback.db`);
const recoveryPathOf = (operationId: string) => path.join(getBackupDirectory(), `migration-recovery-${operationId}.db`);

export function newManifest(
  begun: Pick<Manifest, "operationId" | "correlationId" | "sourceExisted" | "recoveryPath">,
): Manifest {
  const { operationId, correlationId, sourceExisted, recoveryPath } = begun;
  // Read once, so that createdAt and updatedAt are equal until the first writeManifest.
  const createdAt = now().toISOString();
  return {
    format: 1,
    operationId,
    correlationId,
    stage: "preparing",
    sourceExisted,
    databasePath: getDatabasePath(),
    workPath: workPathOf(operationId),
    rollbackPath: rollbackPathOf(operationId),
    recoveryPath,
    createdAt,
    updatedAt: createdAt,
  };
}

export function writeManifest(manifestPath: string, manifest: Manifest, stage: Stage): void {
  // The caller's object is changed before the write, so it already carries the new stage if the
  // write throws.
  manifest.stage = stage;
  manifest.updatedAt = now().toISOString();
  durableWriteJson(manifestPath, manifest);
}

/**
 * Null means that there is no manifest. One that is not a regular file, can't be parsed or names
 * unexpected paths throws, which stops the start before any file is touched on its word.
 */
export function readManifest(manifestPath: string): Manifest | null {
  const found = lstatIfExists(manifestPath);
  if (!found) return null;
  if (!found.isFile()) throw new Error("Manifeste de migration non sûr.");
  const manifest: Manifest = JSON.parse(readFileSync(manifestPath, "utf8"));
  validateManifest(manifest);
  return manifest;
}

/** The files named in the manifest are renamed and deleted, so their paths are not trusted. */
function validateManifest(manifest: Manifest): void {
  // Object() turns a JSON null into an empty object, which then fails the format check below with
  // a clear message.
  const { format, operationId, correlationId, databasePath, workPath, rollbackPath, recoveryPath } = Object(manifest);
  const texts = [operationId, correlationId, databasePath, workPath, rollbackPath, recoveryPath ?? "none"];
  if (format !== 1 || !texts.every((value) => typeof value === "string" && value !== "")) {
    throw new Error("Manifeste de migration invalide.");
  }
  // Comparing with workPathOf isn't enough, because operationId comes from the same manifest: an
  // id containing "/../" would give a matching path in another folder.
  for (const file of [databasePath, workPath, rollbackPath]) assertPathInDirectory(file, getDataDirectory());
  if (databasePath !== getDatabasePath()) throw new Error("Manifeste associé à une autre base.");
  if (workPath !== workPathOf(operationId)) throw new Error("Chemin de travail divergent dans le manifeste.");
  if (rollbackPath !== rollbackPathOf(operationId)) throw new Error("Chemin de rollback divergent dans le manifeste.");
  if (recoveryPath === null) return;
  assertPathInDirectory(recoveryPath, getBackupDirectory());
  if (recoveryPath !== recoveryPathOf(operationId)) {
    throw new Error("Chemin de récupération divergent dans le manifeste.");
  }
}
