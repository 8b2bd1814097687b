import { isDrawableDataUrl } from "../catalog/image-pixels.ts";

const remoteUrlPattern = /^https?:\/\//i;

/** Returns the logo source that a receipt may embed: a data URL or a local file, never a remote address. */
export function receiptLogoSrcFromPath(logoPath: string | null | undefined): string | null {
  const source = logoPath?.trim();
  if (!source) return null;
  if (/^data:/i.test(source)) return isDrawableDataUrl(source) ? source : null;
  if (remoteUrlPattern.test(source)) return null;
  if (/^file:\/\//i.test(source)) return source;
  const path = source.replaceAll("\\", "/");
  if (/^[a-z]:\//i.test(path)) return `file:///${encodePathUrl(path)}`;
  if (path.startsWith("//")) return `file:${encodePathUrl(path)}`;
  return path.startsWith("/") ? `file://${encodePathUrl(path)}` : null;
}

/** Also encodes the characters that would end the path of a URL. */
const encodePathUrl = (path: string): string => encodeURI(path).replaceAll("#", "%23").replaceAll("?", "%3F");

/**
 * The service shows the saved logo of the store under this address, because a page may not load a file. Whatever follows
 * only keeps the browser from showing an earlier logo again.
 */
export const storeLogoAddress = "orvela-pos-image://store-logo/";

/** The logo of a preview in the interface. A file can be shown only once its path is saved. */
export function previewLogoSrc(logoPath: string | null, savedLogoPath: string | null): string | null {
  const source = receiptLogoSrcFromPath(logoPath);
  if (source !== null && /^data:/i.test(source)) return source;
  const path = logoPath?.trim();
  return path && path === savedLogoPath && !remoteUrlPattern.test(path) ? storeLogoAddress : null;
}
