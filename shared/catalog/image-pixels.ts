// How many pixels an image has. A file of a few kilobytes can unfold to gigabytes, and would freeze every page that shows
// it. Only the headers are read, in each of the four formats.
import { type ImageType, imageTypes } from "./image-limits.ts";

/**
 * Ordinary cameras take up to 51 million. A browser decodes images up to this size beside the page, but with a page full
 * of larger ones the till's product cards stand still for many seconds.
 */
const maxImagePixels = 52_000_000;

/** Not a number past the end. */
type ByteAt = (index: number) => number;

/** Headers have far fewer parts, padding included. An image with more is refused rather than searched for long. */
const maxParts = 100_000;

const textAt = (byteAt: ByteAt, at: number, length: number): string =>
  String.fromCharCode(...Array.from({ length }, (_, index) => byteAt(at + index)));

const signatures: Record<ImageType, (head: string) => boolean> = {
  "image/png": (head) => head.startsWith("\x89PNG\r\n\x1a\n"),
  "image/jpeg": (head) => head.startsWith("\xff\xd8\xff"),
  "image/webp": (head) => /^RIFF.{4}WEBP/s.test(head),
  "image/gif": (head) => /^GIF8[79]a/.test(head),
};

/** What the first bytes say, whatever the file is called. Null if it is none of the four formats. */
export function imageTypeOf(byteAt: ByteAt): ImageType | null {
  const head = textAt(byteAt, 0, 12);
  return imageTypes.find((type) => signatures[type](head)) ?? null;
}

/** Null if it is none of the four formats, and not a number if the file ends too early to be shown. */
export function pixelCount(byteAt: ByteAt): number | null {
  switch (imageTypeOf(byteAt)) {
    case "image/png":
      return bigEndian(byteAt, 16, 4) * bigEndian(byteAt, 20, 4);
    case "image/jpeg":
      return jpegPixels(byteAt);
    case "image/webp":
      return webpPixels(byteAt, textAt(byteAt, 12, 4));
    case "image/gif":
      return gifPixels(byteAt);
    case null:
      return null;
  }
}

export const hasTooManyPixels = (byteAt: ByteAt): boolean => (pixelCount(byteAt) ?? 0) > maxImagePixels;

/** A browser goes by the content, and would also draw formats whose size nobody has looked at. */
export const mayBeDrawn = (byteAt: ByteAt): boolean => pixelCount(byteAt) !== null && !hasTooManyPixels(byteAt);

const imageDataUrl = /^data:image\/(png|jpg|jpeg|webp|gif);base64,[a-z0-9+/=\s]+$/i;

export const isDrawableDataUrl = (text: string): boolean =>
  imageDataUrl.test(text) && mayBeDrawn(bytesOfDataUrl(text.replaceAll(/\s/g, "")));

export const bytesOf =
  (bytes: Uint8Array): ByteAt =>
  (index) =>
    bytes[index] ?? Number.NaN;

const base64Digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/** The bytes of a base64 data URL, without decoding all of it. */
export function bytesOfDataUrl(dataUrl: string): ByteAt {
  const start = dataUrl.indexOf(",") + 1;
  const digit = (at: number) => base64Digits.indexOf(dataUrl[at] ?? "=");
  return (index) => {
    const place = index % 3;
    const at = start + ((index - place) / 3) * 4 + place;
    const [left, right] = [digit(at), digit(at + 1)];
    if (left < 0 || right < 0) return Number.NaN;
    return ((left << (2 + 2 * place)) | (right >> (4 - 2 * place))) & 255;
  };
}

const bigEndian = (byteAt: ByteAt, at: number, length: number): number =>
  Array.from({ length }, (_, index) => byteAt(at + index)).reduce((sum, byte) => sum * 256 + byte, 0);
const littleEndian = (byteAt: ByteAt, at: number, length: number): number =>
  Array.from({ length }, (_, index) => byteAt(at + index)).reduceRight((sum, byte) => sum * 256 + byte, 0);

/** The size stands in the frame's segment, behind those of the camera. */
function jpegPixels(byteAt: ByteAt): number {
  let at = 2;
  for (let part = 0; part < maxParts; part++) {
    const marker = byteAt(at) === 0xff ? byteAt(at + 1) : 0xff;
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return bigEndian(byteAt, at + 5, 2) * bigEndian(byteAt, at + 7, 2);
    if (Number.isNaN(byteAt(at))) return Number.NaN;
    // Other bytes may stand before a marker, and some markers stand alone.
    if (marker === 0xff || marker === 0) at += 1;
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else at += 2 + bigEndian(byteAt, at + 2, 2);
  }
  return Number.POSITIVE_INFINITY;
}

/** A browser enlarges the picture to its first frame, which stands behind any number of comments. */
function gifPixels(byteAt: ByteAt): number {
  const flags = byteAt(10);
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  let isInComment = false;
  for (let part = 0; part < maxParts; part++) {
    const byte = byteAt(at);
    if (Number.isNaN(byte)) return Number.NaN;
    if (isInComment) {
      isInComment = byte > 0;
      at += byte + 1;
    } else if (byte === 0x21) {
      isInComment = true;
      at += 2;
    } else {
      const [left = 0, top = 0, width = 0, height = 0] = [1, 3, 5, 7].map((part) => littleEndian(byteAt, at + part, 2));
      return Math.max(littleEndian(byteAt, 6, 2), left + width) * Math.max(littleEndian(byteAt, 8, 2), top + height);
    }
  }
  return Number.POSITIVE_INFINITY;
}

function webpPixels(byteAt: ByteAt, kind: string): number {
  const number = (at: number, length: number) => littleEndian(byteAt, at, length);
  if (kind === "VP8X") return (number(24, 3) + 1) * (number(27, 3) + 1);
  if (kind === "VP8 ") return (number(26, 2) & 0x3fff) * (number(28, 2) & 0x3fff);
  const sizes = number(21, 4);
  return kind === "VP8L" ? ((sizes & 0x3fff) + 1) * (((sizes >>> 14) & 0x3fff) + 1) : Number.NaN;
}
