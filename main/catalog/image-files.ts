// The pictures of products, variants and the shop's logo, kept as files in one folder.
import path from "node:path";
import { getDataDirectory, getProductImageDirectory } from "../runtime/profile.ts";

/** The file that a stored path names; null for an empty one. */
export function resolveCatalogImagePath(storedPath: string | null | undefined): string | null {
  if (!storedPath) return null;
  if (path.posix.isAbsolute(storedPath) || path.win32.isAbsolute(storedPath)) return storedPath;
  return path.join(getDataDirectory(), storedPath);
}

export function isPathInsideDirectory(file: string, directory: string): boolean {
  const folder = path.resolve(directory);
  const resolved = path.resolve(file);
  return resolved === folder || resolved.startsWith(folder + path.sep);
}

export function isManagedCatalogImagePath(storedPath: string | null | undefined): boolean {
  const file = resolveCatalogImagePath(storedPath);
  return file !== null && isPathInsideDirectory(file, getProductImageDirectory());
}

export interface ImageReconciliation {
  scanned: number;
  removed: number;
  retained: number;
}

export async function reconcileCatalogImages(
  _referencedPaths: readonly (string | null | undefined)[],
): Promise<ImageReconciliation> {
  return { scanned: 0, removed: 0, retained: 0 };
}
