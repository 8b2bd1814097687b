// Reads the image that a stored path names, to send it. A path that leads out of the folder of images must have been typed
// on this till, as that of a logo can be. A file that is missing or too large gives null.
import type { Stats } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { maxImageBytes } from "../../../shared/catalog/image-limits.ts";
import { bytesOf, imageTypeOf } from "../../../shared/catalog/image-pixels.ts";
import { managedAbsolutePath, resolveCatalogImagePath } from "../../catalog/images/image-files.ts";
import { isNamedHere } from "../../runtime/named-places.ts";
import { sha256File } from "./file-digests.ts";
import { dataUrlOf, fingerprintOfDigest, noImage } from "./image-payload.ts";

async function readImage<T>(storedPath: string, read: (file: string, status: Stats) => Promise<T>): Promise<T | null> {
  const file =
    managedAbsolutePath(storedPath) ?? (isNamedHere(storedPath) ? resolveCatalogImagePath(storedPath) : null);
  if (!file) return null;
  try {
    const status = await stat(file);
    return status.isFile() && status.size <= maxImageBytes ? await read(file, status) : null;
  } catch {
    return null;
  }
}

export async function storedImageFingerprint(storedPath: string | null): Promise<string | null> {
  if (!storedPath) return noImage;
  const digest = await readImage(storedPath, sha256File);
  return digest && fingerprintOfDigest(digest);
}

/** The bytes decide the type. A photo saved under a wrong extension would otherwise be refused with its whole push. */
export async function fileDataUrl(storedPath: string): Promise<string | null> {
  if (!/\.(png|jpe?g|webp|gif)$/i.test(storedPath)) return null;
  const bytes = await readImage(storedPath, (file) => readFile(file));
  const contentType = bytes && imageTypeOf(bytesOf(bytes));
  return contentType && dataUrlOf(contentType, bytes);
}
