// File work on backup packages, run in a worker thread through `packages.ts` so that sales are not blocked. A worker
// does not know the running profile, so every path is passed in.
import { createHash } from "node:crypto";
import {
  closeSync,
  constants,
  copyFileSync,
  fsyncSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readSync,
  realpathSync,
} from "node:fs";
import path from "node:path";
import { type Connection, withDatabase } from "../database/connection.ts";
import { AppError } from "../runtime/errors.ts";
import { isOrdinaryFile, lstatIfExists } from "../runtime/files.ts";
import {
  type BackupPackage,
  isAllowedAssetPath,
  type PackagedFile,
  packagedDatabase,
  packagedImages,
  packagedKey,
  packageSuffix,
  readManifest,
} from "./manifest.ts";

export interface DataFiles {
  readonly database: string;
  readonly images: string;
  readonly key: string;
}
type Content = Pick<PackagedFile, "sizeBytes" | "sha256">;

/** At most as large as a package of these files. */
export const sizeOfData = ({ database, images }: DataFiles): number =>
  sizeOf(database) + sizeOf(`${database}-wal`) + (lstatIfExists(images) ? sizeOf(realpathSync(images)) : 0);

/** Follows no links, since one that leads back has no end. A file that disappears meanwhile counts nothing. */
function sizeOf(file: string): number {
  const status = lstatIfExists(file);
  if (!status?.isDirectory()) return status?.size ?? 0;
  return readdirSync(file).reduce((total, name) => total + sizeOf(path.join(file, name)), 0);
}

/** Copies database, images and key into the folder and returns their sizes and digests. */
export function copyData(source: DataFiles, folder: string): { database: Content; assets: PackagedFile[] } {
  const database = path.join(folder, packagedDatabase);
  withDatabase(source.database, (connection) => {
    if (!passesIntegrityCheck(connection)) {
      throw new AppError("BACKUP_INTEGRITY_FAILED", "La base courante ne passe pas la vérification d’intégrité.");
    }
    connection.prepare("VACUUM INTO ?").run(database);
  });
  flush(database);
  mkdirSync(path.join(folder, "assets"));
  if (lstatIfExists(source.images)) copyFolder(source.images, path.join(folder, packagedImages));
  if (isOrdinaryFile(source.key)) copyFile(source.key, path.join(folder, packagedKey));
  const assets = listFiles(folder, "assets").filter(isAllowedAssetPath).sort();
  return {
    database: contentOf(database),
    assets: assets.map((relativePath) => ({ relativePath, ...contentOf(path.join(folder, relativePath)) })),
  };
}

/** Lists packages with a valid manifest, newest first. Their other files are not read. */
export function scanPackages(backupDirectory: string): BackupPackage[] {
  return readdirSync(backupDirectory, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && entry.name.endsWith(packageSuffix))
    .flatMap((entry) => tryReadPackage(path.join(backupDirectory, entry.name)) ?? [])
    .sort((a, b) => b.manifest.createdAt.localeCompare(a.manifest.createdAt));
}

function tryReadPackage(packagePath: string): BackupPackage | null {
  try {
    listFiles(packagePath);
    return { path: packagePath, manifest: readManifest(packagePath) };
  } catch {
    return null;
  }
}

/** Checks every file against the manifest, and that there is no undeclared asset. */
export function validatePackage(packagePath: string): BackupPackage {
  const files = listFiles(packagePath);
  const manifest = readManifest(packagePath);
  const database = path.join(packagePath, packagedDatabase);
  assertUnchanged(database, manifest.database, "Checksum de la base backup invalide.");
  checkDatabaseFile(database);
  for (const asset of manifest.assets) {
    assertUnchanged(path.join(packagePath, asset.relativePath), asset, "Checksum asset backup invalide.");
  }
  const declared = new Set(manifest.assets.map((asset) => asset.relativePath));
  if (files.some((file) => file.startsWith("assets/") && !declared.has(file))) {
    throw new AppError("BACKUP_INVALID", "Asset backup non autorisé.");
  }
  return { path: packagePath, manifest };
}

/** Returns the packages that pass validation. */
export function findValidPackages(packagePaths: readonly string[]): BackupPackage[] {
  return packagePaths.flatMap((packagePath) => {
    try {
      return validatePackage(packagePath);
    } catch {
      return [];
    }
  });
}

/** Copies the package's files to where a restore takes them from. The package is not changed. */
export function stagePackage(packagePath: string, assetsFolder: string, databaseCopy: string): void {
  listFiles(packagePath);
  const assets = path.join(packagePath, "assets");
  if (lstatIfExists(assets)) copyFolder(assets, assetsFolder);
  copyFile(path.join(packagePath, packagedDatabase), databaseCopy);
  checkDatabaseFile(databaseCopy);
}

function checkDatabaseFile(file: string): void {
  if (!withDatabase(file, passesIntegrityCheck)) {
    throw new AppError("BACKUP_INTEGRITY_FAILED", "Le fichier backup ne passe pas la vérification d’intégrité.");
  }
}

const passesIntegrityCheck = (connection: Connection) =>
  connection.pragma("integrity_check", { simple: true }) === "ok";

const invalidFile = () => new AppError("BACKUP_INVALID", "Fichier backup invalide.");

function assertUnchanged(file: string, declared: Content, message: string): void {
  if (!lstatSync(file).isFile()) throw invalidFile();
  const found = contentOf(file);
  if (found.sizeBytes !== declared.sizeBytes || found.sha256 !== declared.sha256) {
    throw new AppError("BACKUP_CHECKSUM_FAILED", message);
  }
}

/**
 * Lists all files below a folder, with forward slashes. Symbolic links are refused, since they could lead anywhere, and
 * named pipes, since SQLite would wait for ever at one that lies beside the database.
 */
function listFiles(root: string, folder = ""): string[] {
  return readdirSync(path.join(root, folder), { withFileTypes: true }).flatMap((entry) => {
    const file = path.posix.join(folder, entry.name);
    refuseLink(entry);
    if (entry.isDirectory()) return listFiles(root, file);
    if (!entry.isFile()) throw invalidFile();
    return [file];
  });
}

function refuseLink(entry: { isSymbolicLink(): boolean }): void {
  if (entry.isSymbolicLink()) throw new AppError("BACKUP_INVALID", "Backup invalide: lien symbolique non autorisé.");
}

function copyFolder(from: string, to: string): void {
  mkdirSync(to, { recursive: true });
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    refuseLink(entry);
    const [original, copy] = [path.join(from, entry.name), path.join(to, entry.name)];
    if (entry.isDirectory()) copyFolder(original, copy);
    else if (entry.isFile()) copyFile(original, copy);
  }
}

/** Copies the file with its mode and flushes it to disk. */
function copyFile(from: string, to: string): void {
  mkdirSync(path.dirname(to), { recursive: true });
  try {
    copyFileSync(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
  } catch (error) {
    // The temporary file of an image that was being saved has been renamed since the folder was listed.
    if ((error as NodeJS.ErrnoException).code === "ENOENT" && !lstatIfExists(from)) return;
    throw error;
  }
  flush(to);
}

/** Blocks its thread, which only a worker may do. The service itself uses `fsyncFile`. */
function flush(file: string): void {
  const handle = openSync(file, "r+");
  try {
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
}

const chunk = Buffer.allocUnsafe(1024 * 1024);

function contentOf(file: string): Content {
  const hash = createHash("sha256");
  const handle = openSync(file, "r");
  try {
    let sizeBytes = 0;
    for (let read = readSync(handle, chunk); read > 0; read = readSync(handle, chunk)) {
      hash.update(chunk.subarray(0, read));
      sizeBytes += read;
    }
    return { sizeBytes, sha256: hash.digest("hex") };
  } finally {
    closeSync(handle);
  }
}
