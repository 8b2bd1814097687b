/*
 * Checks the pattern table, the encoding of text into symbols, and the layout and SVG drawn from
 * them. The table is tested for its structure, since one wrong digit would otherwise go unnoticed
 * until a scan fails.
 */
import { expect, test } from "vitest";
import { code128BarcodeLayout, code128BarcodeSvg, code128Patterns, encodeCode128B } from "./code128.ts";

test("every pattern is one that a scanner can tell from the others", () => {
  const widths = code128Patterns.map((pattern) => [...pattern].map(Number));
  const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
  expect(new Set(code128Patterns).size).toBe(107);
  // Stop is left out because it has seven elements and 13 modules instead of six and 11.
  expect(widths.slice(0, 106).every((pattern) => pattern.length === 6 && sum(pattern) === 11)).toBe(true);
  // The bars of a symbol always cover an even number of modules: its parity.
  expect(widths.slice(0, 106).every((pattern) => sum(pattern.filter((_, index) => index % 2 === 0)) % 2 === 0)).toBe(
    true,
  );
  expect(code128Patterns[106]).toBe("2331112");
});

// The symbol before the last is the checksum. For "ABC" it is 104 + 33 + 2 × 34 + 3 × 35 = 310,
// and 310 modulo 103 is 1.
test.each([
  ["A", [104, 33, 34, 106]],
  ["ABC", [104, 33, 34, 35, 1, 106]],
  [" A\n", [104, 33, 34, 106]],
  ["~ ~", [104, 94, 0, 94, 68, 106]],
])("%j becomes %j", (value, symbols) => {
  expect(encodeCode128B(value)).toEqual(symbols);
});

test.each([
  ["", "Barcode value is empty."],
  ["  \u00a0", "Barcode value is empty."],
  ["a\tb", "printable ASCII"],
  ["caf\u00e9", "printable ASCII"],
  ["\u007f", "printable ASCII"],
  ["5 \u20ac", "printable ASCII"],
])("%j is refused", (value, message) => {
  expect(() => encodeCode128B(value)).toThrow(message);
});

test("the bars stand between quiet zones of ten modules", () => {
  const layout = code128BarcodeLayout("A", { height: 10 });
  // Three symbols of 11 modules, a stop of 13 and two quiet zones of 10 make 66. The height of 10
  // is raised to 24.
  expect(layout).toMatchObject({ width: 66, height: 24, rects: expect.objectContaining({ length: 13 }) });
  expect(layout.rects[0]).toEqual({ x: 10, y: 0, width: 2, height: 24 });
  expect(code128BarcodeLayout("A", { moduleWidth: 0.5 }).width).toBeCloseTo(66 * 0.7);
});

test("the drawing names its value without breaking out of the markup", () => {
  const svg = code128BarcodeSvg(` A"<&>' `, { moduleWidth: 1.2, height: 44 });
  // The label keeps the outer spaces that the encoder trims from the bars.
  expect(svg).toContain(`aria-label=" A&quot;&lt;&amp;&gt;' "`);
  expect(svg).toContain('viewBox="0 0 145.20 44" width="145.20" height="44"');
  expect(svg).toContain('<rect x="12.00" y="0.00" width="2.40" height="44"/>');
  expect(code128BarcodeSvg("R".repeat(30))).toContain('width="385.00"');
});
