// A barcode whose modules are between one and two dots wide prints unevenly and can't be scanned.
import type { PrintHead } from "../../desktop/desktop.ts";
import { callText } from "../../runtime/page-function.ts";

interface PageElement {
  clientWidth: number;
  getBoundingClientRect(): { left: number; width: number; height: number };
  getAttribute(name: string): string | null;
  setAttribute(name: string, value: string): void;
}
interface Barcode extends PageElement {
  parentElement: PageElement;
  viewBox: { baseVal: { width: number; height: number } };
  style: { overflow: string };
  querySelectorAll(selector: "rect"): Iterable<PageElement>;
  remove(): void;
}
declare const document: {
  querySelector(selector: string): PageElement | null;
  querySelectorAll(selector: string): Iterable<Barcode>;
};

const usualDotsPerInch = 203;

export const barcodeLayoutScript = ({ dotsPerInch, widensShapes }: PrintHead): string =>
  callText(layOutBarcodes, dotsPerInch ?? usualDotsPerInch, widensShapes);

/**
 * Runs in the page. It gives the modules of a receipt's, a label's or a coupon's barcode a whole number of the printer's
 * dots: as many as its box holds. To reach two dots, or at least one, a receipt's barcode may take the whole width of the
 * receipt. One that is still too wide is left out: its text stands beside it.
 */
function layOutBarcodes(dotsPerInch: number, widensShapes: boolean): void {
  const dotPx = 96 / dotsPerInch;
  // Never quite a whole dot, or nothing would be left of the narrowest bar. On Windows a bar's width is rounded up to
  // whole dots: one that came out wider by the last digit of its sum would get another dot.
  const trimDots = widensShapes ? 0.98 : 0.05;
  const receipt = document.querySelector("[data-receipt-root]");
  // The margins of a print head are rounded to its dots, so the outermost dots of a receipt may be lost.
  const receiptPx = receipt && receipt.clientWidth - 4 * dotPx;
  const barcodes = document.querySelectorAll(".receipt-barcode-svg, .label-barcode, .promotion-coupon-barcode-svg");
  // All are measured before the first one changes: a sheet of 500 labels is then laid out twice, not 500 times.
  const measured = [...barcodes].map((svg) => ({
    svg,
    box: svg.getBoundingClientRect(),
    roomPx: receiptPx ?? svg.parentElement.clientWidth,
  }));
  for (const { svg, box, roomPx } of measured) {
    const view = svg.viewBox.baseVal;
    const bars = [...svg.querySelectorAll("rect")].map((bar) => ({
      bar,
      x: Number(bar.getAttribute("x")),
      width: Number(bar.getAttribute("width")),
    }));
    const firstX = bars[0]?.x ?? 0;
    const module = Math.min(...bars.map(({ width }) => width));
    const dotsWithin = (widthPx: number) => Math.floor(widthPx / (view.width / module) / dotPx);
    const dots = Math.max(1, dotsWithin(box.width), Math.min(2, dotsWithin(roomPx)));
    const unitPx = (dots * dotPx) / module;
    // The quiet zones may leave the receipt, since the paper beside it is blank too. The bars may not.
    if ((view.width - 2 * firstX) * unitPx > roomPx) {
      svg.remove();
      continue;
    }
    for (const { bar, width } of bars) bar.setAttribute("width", String(width - (trimDots * module) / dots));
    // The browser rounds a box to whole pixels. The view box takes up the difference, so the modules keep their width.
    const widthPx = Math.min(roomPx, Math.ceil(view.width * unitPx));
    let viewLeft = (view.width - widthPx / unitPx) / 2;
    svg.setAttribute("preserveAspectRatio", "none");
    // The paper may be narrower than the window.
    const marginInline = `calc(50% - ${widthPx / 2}px)`;
    Object.assign(svg.style, { width: `${widthPx}px`, maxWidth: "none", height: `${box.height}px`, marginInline });
    if (receipt && widensShapes) {
      // The print dialog enlarges a page by less than a dot. Bars that begin early in a dot stay within theirs.
      const firstBarPx = Math.round(svg.getBoundingClientRect().left) + (firstX - viewLeft) * unitPx;
      viewLeft += (((firstBarPx / dotPx + 0.9) % 1) * dotPx) / unitPx;
      svg.style.overflow = "visible";
    }
    svg.setAttribute("viewBox", [viewLeft, 0, widthPx / unitPx, view.height].join(" "));
  }
}
