/*
 * Checks which paper is asked of a driver, which margins a receipt gets and where a page's ink
 * lands, with plain functions and objects playing the printers. Paper sizes are in microns, while
 * print areas and page places count printer dots: at 10 dots per mm, 58 mm are 580 dots.
 */
import { expect, test } from "vitest";
import { mm, pdfWithBox } from "../../../test/fixtures/pdf.ts";
import { choosePaper, type PaperRequest, type PrintArea, printHeadOf } from "./paper.ts";
import { inkOf, rasterise } from "./raster.ts";

const a4 = { number: 9, ...mm(210, 297) };
const roll = { number: 257, ...mm(72, 297) };
/**
 * Grants a size up to the widest, otherwise answers with the 72 mm roll. With a limit of 72,000, a
 * request for 80 mm gets the roll, so 72 by 120 mm is expected.
 */
const ownSizesUpTo =
  (widest: number) =>
  ({ microns }: PaperRequest) =>
    microns && microns.width <= widest ? microns : roll;

test.each([
  ["its own paper where it has one", mm(210, 297), [a4], () => a4, { number: 9 }],
  ["a size of ours", mm(80, 120), [roll], ownSizesUpTo(80_000), { number: 256, microns: mm(80, 120) }],
  ["the width that its roll reaches", mm(80, 120), [roll], ownSizesUpTo(72_000), { number: 256, microns: mm(72, 120) }],
  ["nothing if it takes another paper unasked", mm(80, 120), [a4], () => a4, null],
])("a driver is asked for %s", (_, wanted, named, measure, expected) => {
  expect(choosePaper(wanted, named, measure)).toEqual(expected);
});

/** A roll in millimetres, with a margin at the left and at the top. */
function areaOf(width: number, margin: number, reach: number, dotsPerMm = 10): PrintArea {
  const dots = (length: number) => length * dotsPerMm;
  return {
    dotsPerInch: { width: dots(25.4), height: dots(25.4) },
    paper: { width: dots(width), height: dots(120) },
    reach: { x: dots(margin), y: dots(margin), width: dots(reach), height: dots(120 - margin) },
  };
}

// The right margin is what remains of the receipt's 80 mm: 80 - 4 - 72 = 4 mm, or 80 - 0 - 72 = 8
// mm on the narrow paper.
test.each([
  [
    "margins on both sides",
    areaOf(80, 4, 72),
    { dotsPerInch: 254, topMicrons: 4000, bottomMicrons: 0, leftMicrons: 4000, rightMicrons: 4000 },
  ],
  ["a paper as narrow as its head", areaOf(72, 0, 72), { dotsPerInch: 254, leftMicrons: 0, rightMicrons: 8000 }],
  ["more dots than are drawn", areaOf(80, 0, 80, 20), { dotsPerInch: 254, leftMicrons: 0, rightMicrons: 0 }],
])("a receipt of 80 mm is laid out for a driver with %s", (_, area, head) => {
  expect(printHeadOf(area, 80_000)).toMatchObject(head);
});

// Places count from the first reachable dot, 5 mm in, so an unmoved page lies at -50. Ink from 18
// to 58 mm overshoots the reach, which ends at 53 mm, so the page shifts 50 dots left, to -100.
test.each([
  ["stays in its place on the paper", { x: 10, y: 10, width: 30 }, { x: -50, y: -50 }],
  ["moves right and down to be reached", { x: 0, y: 1, width: 48 }, { x: 0, y: -10 }],
  ["moves left to be reached", { x: 18, y: 10, width: 40 }, { x: -100, y: -50 }],
])("a page keeps its size, and its ink %s", (_, box, corner) => {
  const [page] = rasterise(pdfWithBox(mm(58, 120), { ...box, height: 100 }), areaOf(58, 5, 48));
  const near = (dots: number) => expect.toSatisfy((value) => Math.abs(value - dots) <= 1);
  expect(page?.place).toEqual({ x: near(corner.x), y: near(corner.y), width: 580, height: 1200 });
  expect(page && inkOf(page)).toMatchObject({ width: near(box.width * 10), height: near(1000) });
});
