// Saves images that arrive as data URLs. Files and database change together: a failed write removes the new files, and
// a committed one removes the old files.
import { randomUUID } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { maxImageBytes } from "../../../shared/catalog/image-limits.ts";
import { bytesOf, hasTooManyPixels, pixelCount } from "../../../shared/catalog/image-pixels.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { renameWithTransientRetry } from "../../runtime/files.ts";
import { getProductImageDirectory } from "../../runtime/profile.ts";
import { managedAbsolutePath, removeImageFiles } from "./image-files.ts";

/**
 * Case is ignored, but the payload may hold only base64 characters up to the very end, so a line
 * break or a space inside it makes the whole text invalid.
 */
const dataUrlPattern = /^data:(image\/(?:png|jpeg|jpg|webp|gif));base64,([a-z0-9+/=]+)$/i;
/**
 * The keys are in lower case because decodeImage lowers the type first. The values must stay among
 * the extensions that managedFile in image-files.ts accepts, or reconciliation would skip the
 * files.
 */
const extensions: Record<string, string> = {
  "image/png": "png",
  "image/jpeg": "jpg",
  "image/jpg": "jpg",
  "image/webp": "webp",
  "image/gif": "gif",
};

export interface CatalogImageChange {
  /** Absent keeps the image, null removes it, a data URL replaces it. */
  imageData?: string | null | undefined;
  /**
   * Becomes the start of the file name. The managedFile pattern in image-files.ts lists the same
   * three words, so a new scope has to be added there too.
   */
  scope: "product" | "variant" | "logo";
  /** The path currently stored in the database. */
  currentPath?: string | null | undefined;
}

/** The path to store; undefined keeps the current one. */
export type NextImagePath = string | null | undefined;

/**
 * What one change has already done on disk and what it may still delete: publishedPath is the file
 * to remove after a failure, previousPath the one to remove after success.
 */
interface StagedImage {
  nextPath: NextImagePath;
  publishedPath: string | null;
  previousPath: string | null;
}

/**
 * Text that doesn't match the pattern yields an empty type, which has no extension, and so ends as
 * IMAGE_INVALID.
 */
export function decodeImage(imageData: string): { buffer: Buffer; extension: string } {
  const [, type = "", base64 = ""] = dataUrlPattern.exec(imageData) ?? [];
  const extension = extensions[type.toLowerCase()];
  const buffer = Buffer.from(base64, "base64");
  // Counts the decoded bytes, not the longer base64 text. An image of exactly the limit passes.
  if (buffer.length > maxImageBytes) throw new AppError("IMAGE_TOO_LARGE", "Image trop lourde. Limite: 5 Mo.");
  // A browser goes by the content, and would also show formats whose size nobody has looked at.
  if (!extension || pixelCount(bytesOf(buffer)) === null) {
    throw new AppError("IMAGE_INVALID", "Format image invalide. Utilisez PNG, JPG, WebP ou GIF.");
  }
  // Needed besides the limit on bytes, as a small compressed file can unfold into a huge picture.
  if (hasTooManyPixels(bytesOf(buffer))) {
    throw new AppError("IMAGE_TOO_LARGE", "Image trop grande. Limite: 52 millions de pixels.");
  }
  return { buffer, extension };
}

async function stageCatalogImage({ imageData, scope, currentPath }: CatalogImageChange): Promise<StagedImage> {
  // Null for a file outside the image folder, which therefore never reaches the deletion of
  // superseded files.
  const previousPath = managedAbsolutePath(currentPath);
  // Undefined and null write no file, but stay distinct in nextPath, because superseded spares the
  // old file only for undefined.
  if (typeof imageData !== "string") return { nextPath: imageData, publishedPath: null, previousPath };
  const { buffer, extension } = decodeImage(imageData);
  const id = randomUUID();
  const name = `${scope}-${now().getTime()}-${id}.${extension}`;
  const directory = getProductImageDirectory();
  const publishedPath = path.join(directory, name);
  await mkdir(directory, { recursive: true });
  // The temporary file lies in the same folder, so that the rename stays within one file system.
  // Its name fits temporaryFile in image-files.ts, so reconciliation can clear what a crash leaves
  // behind.
  await publish(buffer, path.join(directory, `.catalog-image-${id}.tmp`), publishedPath);
  // Relative to the data directory and with a forward slash on every platform. It resolves
  // correctly only while the image folder lies directly in the data directory.
  return { nextPath: `${path.basename(directory)}/${name}`, publishedPath, previousPath };
}

async function publish(buffer: Buffer, temporaryPath: string, publishedPath: string): Promise<void> {
  try {
    // The flag wx refuses to overwrite an existing file, and flush brings the content to disk
    // before the rename gives it its final name.
    await writeFile(temporaryPath, buffer, { flag: "wx", flush: true });
    await renameWithTransientRetry(temporaryPath, publishedPath, { isDurable: false });
  } catch (error) {
    // A failure of this cleanup is swallowed so that the caller gets the error that caused it.
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

/** Writes the new images, then calls `persist` with the paths to store, in the order of the changes. */
export async function withCatalogImageChanges<T>(
  changes: readonly CatalogImageChange[],
  persist: (nextPaths: readonly NextImagePath[]) => T,
): Promise<T> {
  const staged = await stageAll(changes);
  let result: T;
  try {
    // The write must be finished when persist returns. Its result is not awaited here, so a
    // rejected promise would miss the catch and the old files would be deleted.
    result = persist(staged.map((image) => image.nextPath));
  } catch (error) {
    await removeImageFiles(
      published(staged),
      "catalog_image.rollback_cleanup_failed",
      "A newly published catalog image became orphaned after database rollback.",
    );
    throw error;
  }
  await removeImageFiles(
    superseded(staged),
    "catalog_image.superseded_cleanup_failed",
    "The database references the new catalog image, but the superseded image could not be removed.",
  );
  return result;
}

async function stageAll(changes: readonly CatalogImageChange[]): Promise<StagedImage[]> {
  const staged: StagedImage[] = [];
  try {
    // One after another, so that on a failure the list holds each file published so far and no
    // other write is still running.
    for (const change of changes) staged.push(await stageCatalogImage(change));
    return staged;
  } catch (error) {
    await removeImageFiles(
      published(staged),
      "catalog_image.stage_cleanup_failed",
      "A staged catalog image could not be removed after another image failed to publish.",
    );
    throw error;
  }
}

const published = (staged: readonly StagedImage[]) => staged.flatMap((image) => image.publishedPath ?? []);
/**
 * Both null and a new path give up the previous file.
 */
const superseded = (staged: readonly StagedImage[]) =>
  staged.flatMap(({ nextPath, previousPath }) => (nextPath === undefined ? [] : (previousPath ?? [])));
