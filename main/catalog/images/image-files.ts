// The images of products, variants and the shop's logo, kept as files in one folder.
import { lstat, readdir, rm } from "node:fs/promises";
import path from "node:path";
import { dayMs } from "../../../shared/days.ts";
import { now } from "../../runtime/clock.ts";
import { isInside } from "../../runtime/files.ts";
import { getDataDirectory, getProductImageDirectory } from "../../runtime/profile.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";

type StoredPath = string | null | undefined;

const managedFile = /^(product|variant|logo)-\d+-[0-9a-f-]+\.(png|jpg|webp|gif)$/i;
const temporaryFile = /^\.catalog-image-[0-9a-f-]+\.tmp$/i;
const orphanGraceMs = dayMs;

/** The file that a stored path names; null for an empty one. */
export function resolveCatalogImagePath(storedPath: StoredPath): string | null {
  if (!storedPath) return null;
  if (path.posix.isAbsolute(storedPath) || path.win32.isAbsolute(storedPath)) return storedPath;
  // A shop that was restored from Windows may have paths with backslashes.
  return path.join(getDataDirectory(), ...storedPath.split(/[\\/]/));
}

/** Like `resolveCatalogImagePath`, but null outside the image folder: other files must never be deleted or served. */
export function managedAbsolutePath(storedPath: StoredPath): string | null {
  const file = resolveCatalogImagePath(storedPath);
  return file !== null && isInside(file, getProductImageDirectory()) ? path.resolve(file) : null;
}

export const isManagedCatalogImagePath = (storedPath: StoredPath): boolean => managedAbsolutePath(storedPath) !== null;

let postponedRemovals: (() => Promise<unknown>)[] | null = null;

/** Deletes image files. A failure is logged, and the reconciliation at a later start removes the file. */
export async function removeImageFiles(files: readonly string[], event: string, message: string): Promise<void> {
  const remove = () => Promise.all(files.map((file) => removeImageFile(file, event, message)));
  if (postponedRemovals) postponedRemovals.push(remove);
  else await remove();
}

/**
 * Postpones every deletion of an image file until the task has ended. A backup copies the database first and the images
 * afterwards, and needs the files that its copy of the database names. One task at a time.
 */
export async function withImageFilesKept<T>(task: () => Promise<T>): Promise<T> {
  const removals: (() => Promise<unknown>)[] = [];
  postponedRemovals = removals;
  try {
    return await task();
  } finally {
    postponedRemovals = null;
    await Promise.all(removals.map((remove) => remove()));
  }
}

async function removeImageFile(file: string, event: string, message: string): Promise<boolean> {
  try {
    await rm(file, { force: true });
    return true;
  } catch (error) {
    const data = { file: path.basename(file) };
    void technicalLogger.warn({ category: "catalog-image", event, message, error, data });
    return false;
  }
}

export interface ImageReconciliation {
  scanned: number;
  removed: number;
  retained: number;
}

/** Deletes unreferenced images that are too old to belong to a save in progress. */
export async function reconcileCatalogImages(referencedPaths: readonly StoredPath[]): Promise<ImageReconciliation> {
  const referenced = new Set(referencedPaths.map((storedPath) => managedAbsolutePath(storedPath)?.toLowerCase()));
  const youngest = now().getTime() - orphanGraceMs;
  const counts = { scanned: 0, removed: 0, retained: 0 };
  for (const name of await listImageFolder()) {
    if (!managedFile.test(name) && !temporaryFile.test(name)) continue;
    counts.scanned++;
    const file = path.resolve(getProductImageDirectory(), name);
    const isOrphan = !referenced.has(file.toLowerCase()) && (await isFileUntouchedSince(file, youngest));
    if (isOrphan && (await removeOrphan(file))) counts.removed++;
    else counts.retained++;
  }
  return counts;
}

async function listImageFolder(): Promise<string[]> {
  try {
    return await readdir(getProductImageDirectory());
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return [];
    throw error;
  }
}

async function isFileUntouchedSince(file: string, timeMs: number): Promise<boolean> {
  try {
    const status = await lstat(file);
    return status.isFile() && status.mtimeMs <= timeMs;
  } catch {
    return false;
  }
}

const removeOrphan = (file: string) =>
  removeImageFile(
    file,
    "catalog_image.orphan_cleanup_failed",
    "An unreferenced catalog image could not be removed during reconciliation.",
  );
