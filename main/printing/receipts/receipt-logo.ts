// A receipt carries its logo inside: the page that prints it can't read files.
import { readFile, stat } from "node:fs/promises";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { bytesOf, imageTypeOf, mayBeDrawn } from "../../../shared/catalog/image-pixels.ts";
import { receiptLogoSrcFromPath } from "../../../shared/printing/receipt-logo.ts";
import { managedAbsolutePath } from "../../catalog/images/image-files.ts";
import { isNamedHere } from "../../runtime/named-places.ts";

const maxLogoBytes = 2 * 1024 * 1024;

/** The image source for the logo of the settings. Null for any problem: a receipt never fails because of its logo. */
export async function resolveReceiptLogoSrc(logoPath: string | null): Promise<string | null> {
  const setting = logoPath?.trim() ?? "";
  // A logo received from the cloud is stored as a path relative to the data directory.
  const location = managedAbsolutePath(setting) ?? setting;
  const source = receiptLogoSrcFromPath(location);
  if (source === null) return null;
  if (/^data:/i.test(source)) return source.length <= 2 * maxLogoBytes ? source : null;
  const file = localFilePath(location);
  return file === null || isForeignLogo(setting) ? null : readAsDataUrl(file).catch(() => null);
}

/**
 * Whether the logo lies on another computer, and nobody has typed its path here. Windows signs in to the computer that
 * such a path names, so a restored backup must not choose it.
 */
export const isForeignLogo = (setting: string): boolean =>
  /^[\\/]{2}/.test(localFilePath(setting) ?? "") && !isNamedHere(setting);

function localFilePath(location: string): string | null {
  if (!/^file:/i.test(location)) return path.isAbsolute(location) ? location : null;
  try {
    return fileURLToPath(location);
  } catch {
    return null;
  }
}

async function readAsDataUrl(file: string): Promise<string | null> {
  const status = await stat(file);
  if (!status.isFile() || status.size === 0 || status.size > maxLogoBytes) return null;
  const bytes = await readFile(file);
  const byteAt = bytesOf(bytes);
  return mayBeDrawn(byteAt) ? `data:${imageTypeOf(byteAt)};base64,${bytes.toString("base64")}` : null;
}
