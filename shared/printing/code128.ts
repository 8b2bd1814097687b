// Code 128 (ISO/IEC 15417) in code set B: one symbol for each printable ASCII character.
import { escapeHtml } from "./html.ts";

/** Widths of bars and spaces in modules, by symbol value; each pattern begins with a bar. */
export const code128Patterns: readonly string[] = `
  212222 222122 222221 121223 121322 131222 122213 122312 132212 221213
  221312 231212 112232 122132 122231 113222 123122 123221 223211 221132
  221231 213212 223112 312131 311222 321122 321221 312212 322112 322211
  212123 212321 232121 111323 131123 131321 112313 132113 132311 211313
  231113 231311 112133 112331 132131 113123 113321 133121 313121 211331
  231131 213113 213311 213131 311123 311321 331121 312113 312311 332111
  314111 221411 431111 111224 111422 121124 121421 141122 141221 112214
  112412 122114 122411 142112 142211 241211 221114 413111 241112 134111
  111242 121142 121241 114212 124112 124211 411212 421112 421211 212141
  214121 412121 111143 111341 131141 114113 114311 411113 411311 113141
  114131 311141 411131 211412 211214 211232 2331112
`
  .trim()
  .split(/\s+/);

const startB = 104;
const stop = 106;
const quietZoneModules = 10;

export interface Code128Options {
  height?: number;
  moduleWidth?: number;
  className?: string;
  ariaLabel?: string;
}

export interface Code128Layout {
  width: number;
  height: number;
  /** The bars, from left to right. */
  rects: { x: number; y: number; width: number; height: number }[];
}

/** The symbol values, from Start B to Stop. */
export function encodeCode128B(value: string): number[] {
  const characters = [...value.trim()];
  if (characters.length === 0) throw new Error("Barcode value is empty.");
  const data = characters.map((character) => {
    if (character < " " || character > "~") throw new Error("Code 128-B supports printable ASCII values only.");
    return character.charCodeAt(0) - 32;
  });
  const check = data.reduce((sum, symbol, index) => sum + symbol * (index + 1), startB) % 103;
  return [startB, ...data, check, stop];
}

export function code128BarcodeLayout(value: string, options: Code128Options = {}): Code128Layout {
  const height = Math.max(options.height ?? 42, 24);
  const moduleWidth = Math.max(options.moduleWidth ?? 1, 0.7);
  const rects: Code128Layout["rects"] = [];
  let cursor = quietZoneModules;
  for (const symbol of encodeCode128B(value)) {
    const pattern = code128Patterns[symbol];
    if (!pattern) throw new Error(`Unsupported Code 128 pattern: ${symbol}`);
    for (const [index, modules] of [...pattern].map(Number).entries()) {
      const isBar = index % 2 === 0;
      if (isBar) rects.push({ x: cursor * moduleWidth, y: 0, width: modules * moduleWidth, height });
      cursor += modules;
    }
  }
  return { width: (cursor + quietZoneModules) * moduleWidth, height, rects };
}

/** The bars as one SVG element; the document around it gives them their colour and size. */
export function code128BarcodeSvg(value: string, options: Code128Options = {}): string {
  const { width, height, rects } = code128BarcodeLayout(value, options);
  const w = width.toFixed(2);
  // The label stands between double quotes, where an apostrophe needs no escape.
  const label = (options.ariaLabel ?? value).split("'").map(escapeHtml).join("'");
  const bars = rects.map(
    (bar) =>
      `<rect x="${bar.x.toFixed(2)}" y="${bar.y.toFixed(2)}" width="${bar.width.toFixed(2)}" height="${height}"/>`,
  );
  return (
    `<svg class="${options.className ?? "receipt-barcode-svg"}" xmlns="http://www.w3.org/2000/svg" role="img"` +
    ` aria-label="${label}" viewBox="0 0 ${w} ${height}" width="${w}" height="${height}"` +
    ` preserveAspectRatio="xMidYMid meet" shape-rendering="crispEdges">${bars.join("")}</svg>`
  );
}
