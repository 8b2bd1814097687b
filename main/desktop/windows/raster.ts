// Windows takes no PDF, so its pages become pixels here. No call of Windows: this is tested everywhere.
import { readFileSync } from "node:fs";
import { init } from "@embedpdf/pdfium";
import type { Bounds, Size } from "../desktop.ts";
import { dotsPerPixel, type PrintArea } from "./paper.ts";

interface Raster extends Size {
  /** Rows from the top, with four bytes for each pixel: blue, green, red, unused. */
  pixels: Uint8Array;
}
export interface PlacedRaster extends Raster {
  /** In the printer's dots, from the first one that it reaches. */
  place: Bounds;
}

const library = await init({ wasmBinary: readFileSync(new URL(import.meta.resolve("@embedpdf/pdfium/pdfium.wasm"))) });
library.FPDF_InitLibrary();
const { malloc, free } = library.pdfium.wasmExports;
// The memory moves when it grows, so it is looked up for each use.
const memory = () => (library.pdfium as unknown as { HEAPU8: Uint8Array }).HEAPU8;

const pointsPerInch = 72;
const white = 0xffffff;
const FPDFBitmap_BGRx = 3;
const FPDF_PRINTING = 0x800;
// Text and shapes get hard edges, since a receipt printer would turn grey ones into scattered dots.
const FPDF_RENDER_NO_SMOOTHTEXT = 0x1000;
const FPDF_RENDER_NO_SMOOTHPATH = 0x4000;

/** Draws one page after the other. None is scaled, which would spoil its barcodes. */
export function* rasterise(pdf: Uint8Array, area: PrintArea): Generator<PlacedRaster> {
  const step = dotsPerPixel(area);
  const pixelsPerInch = { width: area.dotsPerInch.width / step, height: area.dotsPerInch.height / step };
  const address = copyIn(pdf);
  const document = library.FPDF_LoadMemDocument(address, pdf.length, "");
  try {
    if (!document) throw new Error("le document est illisible.");
    for (let index = 0; index < library.FPDF_GetPageCount(document); index++) {
      const raster = render(document, index, pixelsPerInch);
      yield { ...raster, place: placeOf(raster, area.reach, step) };
    }
  } finally {
    library.FPDF_CloseDocument(document);
    free(address);
  }
}

function copyIn(bytes: Uint8Array): number {
  const address = malloc(bytes.length);
  memory().set(bytes, address);
  return address;
}

function render(document: number, index: number, pixelsPerInch: Size): Raster {
  const page = library.FPDF_LoadPage(document, index);
  const [across, down] = [pixelsPerInch.width / pointsPerInch, pixelsPerInch.height / pointsPerInch];
  const width = Math.round(library.FPDF_GetPageWidthF(page) * across);
  const height = Math.round(library.FPDF_GetPageHeightF(page) * down);
  const bitmap = library.FPDFBitmap_CreateEx(width, height, FPDFBitmap_BGRx, 0, 0);
  // A matrix keeps the scale exact. Fitting the page to the bitmap would stretch it by a fraction of a pixel.
  const matrix = copyIn(new Uint8Array(Float32Array.of(across, 0, 0, down, 0, 0).buffer));
  const clip = copyIn(new Uint8Array(Float32Array.of(0, 0, width, height).buffer));
  try {
    if (!bitmap) throw new Error("une page n’a pas pu être dessinée.");
    library.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, 0xffffffff);
    const flags = FPDF_PRINTING | FPDF_RENDER_NO_SMOOTHTEXT | FPDF_RENDER_NO_SMOOTHPATH;
    library.FPDF_RenderPageBitmapWithMatrix(bitmap, page, matrix, clip, flags);
    const start = library.FPDFBitmap_GetBuffer(bitmap);
    return { width, height, pixels: memory().slice(start, start + width * height * 4) };
  } finally {
    free(matrix);
    free(clip);
    library.FPDFBitmap_Destroy(bitmap);
    library.FPDF_ClosePage(page);
  }
}

/** The page lies on the paper's corner, and moves only as far as it takes to bring its ink within reach. */
function placeOf(raster: Raster, reach: Bounds, step: number): Bounds {
  const ink = inkOf(raster) ?? { x: 0, y: 0, width: 0, height: 0 };
  const start = (axis: "x" | "y", side: keyof Size) =>
    Math.max(-ink[axis] * step, Math.min(-reach[axis], reach[side] - (ink[axis] + ink[side]) * step));
  return { x: start("x", "width"), y: start("y", "height"), width: raster.width * step, height: raster.height * step };
}

/** The box around everything that is not white; null for a blank page. */
export function inkOf({ width, height, pixels }: Raster): Bounds | null {
  const colours = new Uint32Array(pixels.buffer);
  let [left, right, top, bottom] = [width, 0, height, 0];
  for (let index = 0; index < colours.length; index++) {
    if (((colours[index] as number) & white) === white) continue;
    left = Math.min(left, index % width);
    right = Math.max(right, (index % width) + 1);
    bottom = Math.floor(index / width) + 1;
    top = Math.min(top, bottom - 1);
  }
  return bottom === 0 ? null : { x: left, y: top, width: right - left, height: bottom - top };
}
