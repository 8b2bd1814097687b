// The `orvela-pos-image:` scheme serves the shop's images to the page, and no other file.

import { readFile } from "node:fs/promises";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { bytesOf, mayBeDrawn } from "../../shared/catalog/image-pixels.ts";
import { storeLogoAddress } from "../../shared/printing/receipt-logo.ts";
import { resolveOperationalStore } from "../access/operational-store.ts";
import { getSettingsForStore } from "../access/settings/settings.ts";
import { isManagedCatalogImagePath, resolveCatalogImagePath } from "../catalog/images/image-files.ts";
import { getDesktop, type ImageAnswer } from "../desktop/desktop.ts";
import { resolveReceiptLogoSrc } from "../printing/receipts/receipt-logo.ts";
import { isOrdinaryFile } from "../runtime/files.ts";

const mimeTypes: Record<string, string> = {
  ".gif": "image/gif",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".png": "image/png",
  ".webp": "image/webp",
};
/**
 * One answer for each kind of refusal, so the page can't tell a forbidden file from a missing one.
 */
const notFound: ImageAnswer = {
  status: 404,
  headers: { "content-type": "text/plain; charset=utf-8" },
  body: "Image catalogue introuvable.",
};

export function registerCatalogImageProtocol(): void {
  getDesktop().serveImages(answerImage);
}

async function answerImage(address: string): Promise<ImageAnswer> {
  // The logo has its own path because its file may lie outside the folder of managed images.
  if (address.startsWith(storeLogoAddress)) return answerStoreLogo().catch(() => notFound);
  const file = resolveProtocolImagePath(address);
  if (!file || !isManagedCatalogImagePath(file)) return notFound;
  try {
    // Folders and the like are turned away before anything is read.
    if (!isOrdinaryFile(file)) return notFound;
    // The extension alone decides the type, whatever its case; an unlisted one is sent as plain
    // bytes.
    const contentType = mimeTypes[path.extname(file).toLowerCase()] ?? "application/octet-stream";
    const body = await readFile(file);
    // A restored backup brings its images as files.
    if (!mayBeDrawn(bytesOf(body))) return notFound;
    // The page may keep the image for 86,400 seconds, which is one day.
    return { status: 200, headers: { "cache-control": "public, max-age=86400", "content-type": contentType }, body };
  } catch {
    return notFound;
  }
}

/** The address names no file: only the logo of the saved settings can be read through it. */
async function answerStoreLogo(): Promise<ImageAnswer> {
  const source = await resolveReceiptLogoSrc(getSettingsForStore(resolveOperationalStore().id).logoPath);
  // "data:image/png;base64,AAAA" gives "image/png" and "AAAA". A null source or another form
  // matches nothing, leaves both undefined and ends in the refusal.
  const [, contentType, base64] = /^data:([^;]+);base64,(.*)$/s.exec(source ?? "") ?? [];
  if (contentType === undefined || base64 === undefined) return notFound;
  // The logo's address stays the same when the setting changes, so a stored copy would show the
  // old one.
  const headers = { "cache-control": "no-store", "content-type": contentType };
  return { status: 200, headers, body: Buffer.from(base64, "base64") };
}

function resolveProtocolImagePath(address: string): string | null {
  try {
    const { host, pathname } = new URL(address);
    // Both "//local/product-images/a.png" and "//product-images/a.png" give
    // "product-images/a.png": in the second form the first folder was parsed as the host.
    const encoded = host === "local" ? pathname.slice(1) : host + pathname;
    // Decoding throws on a broken escape, as new URL does on a broken address; both become null.
    const decoded = decodeURIComponent(encoded);
    return resolveCatalogImagePath(decoded.startsWith("file:") ? fileURLToPath(decoded) : decoded);
  } catch {
    return null;
  }
}
