// Labels are too small for the receipt's barcode: theirs packs digits in pairs (Code 128, sets A, B and C).
import JsBarcode from "jsbarcode";
import type { LabelFormat } from "./label.ts";

/** A barcode without quiet zones, for an SVG whose view box is `0 0 <modules> 1`. */
export interface LabelBarcode {
  modules: number;
  /** In modules, from left to right. */
  bars: { x: number; width: number }[];
}

/** Null for a text that a barcode can't hold. */
export function labelBarcode(code: string | null): LabelBarcode | null {
  // The encoder would take "É" and its neighbours for function characters, and a scanner would read another code.
  if (!code || !/^[ -~]+$/.test(code)) return null;
  const drawing: { encodings?: { data: string }[] } = {};
  JsBarcode(drawing, code, { format: "CODE128" });
  const modules = (drawing.encodings ?? []).map(({ data }) => data).join("");
  const bars = [...modules.matchAll(/1+/g)].map(({ index: x, 0: bar }) => ({ x, width: bar.length }));
  return { modules: modules.length, bars };
}

const usualDotMm = 25.4 / 203;
/** The blank beside the bars, as the style sheets of label and preview have it. */
const barcodeMarginMm = 2.5;

/** Each module needs a dot. A barcode without the room for that is not printed. */
export const fitsOnLabel = ({ modules }: LabelBarcode, { widthMm, paddingMm }: LabelFormat): boolean =>
  modules * usualDotMm <= widthMm - 2 * (paddingMm + barcodeMarginMm);
