// A page as the print head gets it: one bit for each dot.
import { spawnSync } from "node:child_process";

export interface PrintedPage {
  /** Of the area that the print head reaches. */
  widthMm: number;
  heightMm: number;
  /** The white paper between the ink and each edge of that area. Null for a page without ink. */
  blankMm(): { left: number; right: number; top: number; bottom: number } | null;
  /** What a barcode reader finds on it. */
  scan(): string[];
  /** The longest upright line. A barcode's bars are taller than any letter. */
  tallestStrokeMm(): number;
  /** As a portable bitmap (PBM). */
  image(): Buffer;
}

// CUPS raster, version 3: four bytes that name the format, then a header and the uncompressed rows of each page.
const header = { bytes: 1796, dotsPerInch: 276, width: 372, height: 376, bytesPerRow: 392 };

export function readRaster(raster: Buffer): PrintedPage[] {
  const pages: PrintedPage[] = [];
  for (let start = 4; start < raster.length; ) {
    const field = (name: keyof typeof header) => raster.readUInt32LE(start + header[name]);
    const end = start + header.bytes + field("height") * field("bytesPerRow");
    const rows = raster.subarray(start + header.bytes, end);
    pages.push(printedPage(rows, field("width"), field("height"), 25.4 / field("dotsPerInch")));
    start = end;
  }
  return pages;
}

export function printedPage(rows: Buffer, width: number, height: number, dotMm: number): PrintedPage {
  const bytesPerRow = rows.length / height;
  const isBlack = (x: number, y: number) => (rows.readUInt8(y * bytesPerRow + (x >> 3)) & (0x80 >> (x & 7))) !== 0;
  const columns = [...Array(width).keys()];
  const lines = [...Array(height).keys()];
  const image = () => Buffer.concat([Buffer.from(`P4\n${width} ${height}\n`), rows]);
  return {
    widthMm: width * dotMm,
    heightMm: height * dotMm,
    image,
    blankMm() {
      const inkedColumns = columns.map((x) => lines.some((y) => isBlack(x, y)));
      const inkedLines = lines.map((y) => columns.some((x) => isBlack(x, y)));
      if (!inkedLines.includes(true)) return null;
      const before = (inked: boolean[]) => inked.indexOf(true) * dotMm;
      const after = (inked: boolean[]) => before(inked.toReversed());
      return {
        left: before(inkedColumns),
        right: after(inkedColumns),
        top: before(inkedLines),
        bottom: after(inkedLines),
      };
    },
    tallestStrokeMm() {
      const strokesAt = (x: number) =>
        lines
          .map((y) => (isBlack(x, y) ? "|" : " "))
          .join("")
          .split(" ");
      const tallestAt = (x: number) => Math.max(...strokesAt(x).map(({ length }) => length));
      return Math.max(...columns.map(tallestAt)) * dotMm;
    },
    scan() {
      const { stdout } = spawnSync("zbarimg", ["--quiet", "--raw", "pbm:-"], { input: image(), encoding: "utf8" });
      return stdout.split("\n").filter(Boolean);
    },
  };
}
