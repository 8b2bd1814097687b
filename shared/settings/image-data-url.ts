import { bytesOfDataUrl, hasTooManyPixels } from "../catalog/image-pixels.ts";

export const imageMimeTypes = ["image/png", "image/jpeg", "image/webp"] as const;
export const maxImageBytes = 512 * 1024;
const maxImageUrlLength = Math.ceil((maxImageBytes * 4) / 3) + 64;

const dataUrl = /^data:(image\/(?:png|jpeg|webp));base64,([a-z0-9+/]+(={0,2}))$/i;

/** Why an image kept as a data URL can't be accepted; null when it can. */
export function imageDataUrlError(value: unknown): "INVALID_FORMAT" | "TOO_LARGE" | null {
  if (typeof value !== "string") return "INVALID_FORMAT";
  if (value.length > maxImageUrlLength) return "TOO_LARGE";
  const [, mimeType = "", body = "", padding = ""] = dataUrl.exec(value) ?? [];
  if (!body || body.length % 4 !== 0) return "INVALID_FORMAT";
  const byteCount = (body.length / 4) * 3 - padding.length;
  if (byteCount > maxImageBytes) return "TOO_LARGE";
  // The first and last bytes show the format and whether the image is complete, so the rest is not decoded.
  const image = { start: atob(body.slice(0, 16)), end: atob(body.slice(-16)), byteCount };
  const isSound = hasExpectedImageSignature(mimeType.toLowerCase(), image) && !hasTooManyPixels(bytesOfDataUrl(value));
  return isSound ? null : "INVALID_FORMAT";
}

/** The first and the last bytes, one character each. */
interface ImageEnds {
  start: string;
  end: string;
  byteCount: number;
}

function hasExpectedImageSignature(mimeType: string, { start, end, byteCount }: ImageEnds): boolean {
  switch (mimeType) {
    case "image/png":
      return byteCount >= 20 && start.startsWith("\x89PNG\r\n\x1a\n") && end.slice(-8, -4) === "IEND";
    case "image/jpeg":
      return byteCount >= 5 && start.startsWith("\xff\xd8\xff") && end.endsWith("\xff\xd9");
    case "image/webp":
      return start.startsWith("RIFF") && start.slice(8, 12) === "WEBP" && littleEndian(start, 4) + 8 === byteCount;
    default:
      return false;
  }
}

const littleEndian = (bytes: string, at: number) =>
  [0, 1, 2, 3].reduce((sum, index) => sum + bytes.charCodeAt(at + index) * 256 ** index, 0);
