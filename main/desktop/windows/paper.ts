// Which paper to ask of a driver, and what its print head reaches. No call of Windows: this is tested everywhere.
import type { Bounds, PrintHead, Size } from "../desktop.ts";

/** One of the driver's papers by its number, a size of our own, or both. */
export interface PaperRequest {
  number?: number;
  microns?: Size;
}
export interface NamedPaper extends Size {
  number: number;
}

/** A driver's paper, in its dots. */
export interface PrintArea {
  dotsPerInch: Size;
  paper: Size;
  /** The part of the paper that can be printed on. */
  reach: Bounds;
}

const DMPAPER_USER = 256;
const micronsPerInch = 25_400;
const toleranceMicrons = 1000;
// A roll's driver may offer only the width that it reaches: 72 of 80 mm, or 48 of 58.
const narrowestShare = 0.8;
// A sheet drawn at 1200 dots per inch would take half a gigabyte.
const maxPixelsPerInch = 400;

const isClose = (a: number, b: number) => Math.abs(a - b) <= toleranceMicrons;
const toMicrons = (dots: number, dotsPerInch: number) => Math.round((dots * micronsPerInch) / dotsPerInch);

export const fitsWidth = (paper: Size, wanted: Size): boolean =>
  paper.width <= wanted.width + toleranceMicrons && paper.width >= wanted.width * narrowestShare;

/** A driver that lacks a size takes another one without an error, so `measure` tells what it really took. */
export function choosePaper(
  wanted: Size,
  named: readonly NamedPaper[],
  measure: (request: PaperRequest) => Size | null,
): PaperRequest | null {
  const fitting = named.filter((paper) => fitsWidth(paper, wanted)).sort((a, b) => b.width - a.width);
  const ofItsLength = fitting.filter((paper) => isClose(paper.height, wanted.height));
  const widths = new Set([wanted.width, ...fitting.map(({ width }) => width)]);
  const ownSizes = [...widths].flatMap((width) => {
    const microns = { width, height: wanted.height };
    // Drivers differ in whether a size of our own needs this number.
    return [{ number: DMPAPER_USER, microns }, { microns }];
  });
  const byNumber = (papers: NamedPaper[]) => papers.map(({ number }) => ({ number }));
  const exact = ofItsLength.filter((paper) => isClose(paper.width, wanted.width));
  const isTaken = (request: PaperRequest) => {
    const taken = measure(request);
    return taken !== null && fitsWidth(taken, wanted) && isClose(taken.height, wanted.height);
  };
  return [...byNumber(exact), ...ownSizes, ...byNumber(ofItsLength)].find(isTaken) ?? null;
}

/** In microns. */
export const paperOf = ({ paper, dotsPerInch }: PrintArea): Size => ({
  width: toMicrons(paper.width, dotsPerInch.width),
  height: toMicrons(paper.height, dotsPerInch.height),
});

/** How many of the printer's dots, across and down, one drawn pixel covers. */
export const dotsPerPixel = ({ dotsPerInch }: PrintArea): number =>
  Math.ceil(Math.max(dotsPerInch.width, dotsPerInch.height) / maxPixelsPerInch);

/** The page may be wider than the driver's paper. Both begin at the same left edge. */
export function printHeadOf(area: PrintArea, pageWidthMicrons = paperOf(area).width): PrintHead {
  const { paper, reach, dotsPerInch } = area;
  return {
    dotsPerInch: dotsPerInch.width / dotsPerPixel(area),
    topMicrons: toMicrons(reach.y, dotsPerInch.height),
    rightMicrons: Math.max(0, pageWidthMicrons - toMicrons(reach.x + reach.width, dotsPerInch.width)),
    bottomMicrons: toMicrons(paper.height - reach.y - reach.height, dotsPerInch.height),
    leftMicrons: toMicrons(reach.x, dotsPerInch.width),
    widensShapes: false,
  };
}
