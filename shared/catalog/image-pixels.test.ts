/*
 * Checks the pixel counts and the size limit against image headers built by hand, with no real
 * pictures. Each builder writes a string with one character per byte, just long enough for the
 * reader to find the size. The counts are read twice, from raw bytes and through a base64 data
 * URL, so both ways of access must agree.
 */
import { describe, expect, test } from "vitest";
import { bytesOf, bytesOfDataUrl, hasTooManyPixels, pixelCount } from "./image-pixels.ts";

/** One character for each byte. */
const file = (...parts: (string | number[])[]) =>
  parts.map((part) => (typeof part === "string" ? part : String.fromCharCode(...part))).join("");
const bytes = (text: string) => bytesOf(Uint8Array.from(text, (character) => character.charCodeAt(0)));
/**
 * Two bytes for each size, so sizes must stay below 65,536: 4000 becomes 15, 160 here and 160, 15
 * in `little`.
 */
const big = (...sizes: number[]) => sizes.flatMap((size) => [size >> 8, size & 255]);
const little = (...sizes: number[]) => sizes.flatMap((size) => [size & 255, size >> 8]);

const png = (width: number, height: number) =>
  file("\x89PNG\r\n\x1a\n", [0, 0, 0, 13], "IHDR", [0, 0], big(width), [0, 0], big(height));
/** With the camera's notes, which hold a small picture of their own. */
const jpeg = (width: number, height: number, notes = 60_000) =>
  file(
    [255, 216, 255, 225],
    big(notes + 2),
    "\xff\xc0".repeat(notes / 2),
    [255, 255, 194, 0, 17, 8],
    big(height, width),
  );
/**
 * The flags 0x80 announce a colour table of 3 * 2 = 6 bytes, which "colour" fills. The comment
 * holds 0x2c, the byte that opens a frame, so a reader that searched for it instead of skipping
 * blocks would stop too early.
 */
const gif = (screen: number[], frame: number[]) =>
  file(
    "GIF89a",
    little(...screen),
    [0x80, 0, 0],
    "colour",
    [0x21, 0xfe, 2, 0x2c, 0x2c, 1, 0x21, 0],
    [0x2c],
    little(...frame),
  );
const webp = (kind: string, ...sizes: number[][]) => file("RIFF", [0, 0, 0, 0], "WEBP", kind, [0, 0, 0, 0], ...sizes);

describe("the pixels of an image", () => {
  test.each<[string, string, number | null]>([
    ["a PNG", png(4000, 3000), 12_000_000],
    ["a JPEG", jpeg(8160, 6144), 50_135_040],
    ["a GIF", gif([40, 30], [0, 0, 40, 30]), 1200],
    ["a GIF whose first frame is larger", gif([1, 1], [0, 10, 23_000, 22_990]), 529_000_000],
    ["a WebP", webp("VP8 ", [0, 0, 0, 0x9d, 1, 0x2a], little(4000, 3000)), 12_000_000],
    ["a lossless WebP", webp("VP8L", [0x2f, 0x9f, 0xcf, 0xed, 2]), 12_000_000],
    ["a WebP with transparency", webp("VP8X", [16, 0, 0, 0], [0x9f, 0x0f, 0], [0xb7, 0x0b, 0]), 12_000_000],
    ["a bitmap", file("BM"), null],
  ])("%s", (_, image, count) => {
    expect(pixelCount(bytes(image))).toBe(count);
    // The URL says PNG for every format, because the count must follow the content.
    expect(pixelCount(bytesOfDataUrl(`data:image/png;base64,${btoa(image)}`))).toBe(count);
  });

  // The limit is 52,000,000 and 8256 x 6192 gives 51,121,152. The endless JPEG uses up all 100,000
  // parts and counts as infinite. The cut PNG keeps its width but not its height, so its count is
  // NaN, which is never above the limit.
  test.each<[string, string, boolean]>([
    ["the photo of a camera with 51 megapixels", jpeg(8256, 6192), false],
    ["a flat picture of 8000 x 8000", png(8000, 8000), true],
    ["a flat picture of 23,000 x 23,000", png(23_000, 23_000), true],
    ["a JPEG that hides its size behind endless parts", file([255, 216], "\xff\xfe\0\x02".repeat(100_000)), true],
    ["a file that is cut off", png(23_000, 23_000).slice(0, 20), false],
  ])("%s: too many is %s", (_, image, isTooMany) => expect(hasTooManyPixels(bytes(image))).toBe(isTooMany));
});
