// A barcode whose modules are between one and two dots wide prints unevenly and can't be scanned.
import type { PrintHead } from "../../desktop/desktop.ts";

const usualDotsPerInch = 203;

/**
 * A script that gives the modules of a receipt's or a label's barcode a whole number of the printer's dots: as many as
 * its box holds. To reach two dots, or at least one, a receipt's barcode may take the whole width of the receipt. One
 * that is still too wide is left out: its text stands beside it.
 */
export const barcodeLayoutScript = ({ dotsPerInch, widensShapes }: PrintHead): string => `{
  const dotPx = 96 / ${dotsPerInch ?? usualDotsPerInch};
  // Never quite a whole dot, or nothing would be left of the narrowest bar. On Windows a bar's width is rounded up to
  // whole dots: one that came out wider by the last digit of its sum would get another dot.
  const trimDots = ${widensShapes ? 0.98 : 0.05};
  const receipt = document.querySelector("[data-receipt-root]");
  // The margins of a print head are rounded to its dots, so the outermost dots of a receipt may be lost.
  const receiptPx = receipt && receipt.clientWidth - 4 * dotPx;
  // All are measured before the first one changes: a sheet of 500 labels is then laid out twice, not 500 times.
  const barcodes = [...document.querySelectorAll(".receipt-barcode-svg, .label-barcode, .promotion-coupon-barcode-svg")].map((svg) => ({
    svg,
    box: svg.getBoundingClientRect(),
    parentPx: svg.parentElement.clientWidth,
    roomPx: receiptPx ?? svg.parentElement.clientWidth,
  }));
  for (const { svg, box, parentPx, roomPx } of barcodes) {
    const view = svg.viewBox.baseVal;
    const bars = [...svg.querySelectorAll("rect")];
    const valueOf = (bar, name) => Number(bar.getAttribute(name));
    const module = Math.min(...bars.map((bar) => valueOf(bar, "width")));
    const dotsWithin = (widthPx) => Math.floor(widthPx / (view.width / module) / dotPx);
    const dots = Math.max(1, dotsWithin(box.width), Math.min(2, dotsWithin(roomPx)));
    const unitPx = (dots * dotPx) / module;
    // The quiet zones may leave the receipt, since the paper beside it is blank too. The bars may not.
    if ((view.width - 2 * valueOf(bars[0], "x")) * unitPx > roomPx) {
      svg.remove();
      continue;
    }
    for (const bar of bars) bar.setAttribute("width", valueOf(bar, "width") - (trimDots * module) / dots);
    // The browser rounds a box to whole pixels. The view box takes up the difference, so the modules keep their width.
    const widthPx = Math.min(roomPx, Math.ceil(view.width * unitPx));
    let viewLeft = (view.width - widthPx / unitPx) / 2;
    svg.setAttribute("preserveAspectRatio", "none");
    const marginInline = (parentPx - widthPx) / 2 + "px";
    Object.assign(svg.style, { width: widthPx + "px", maxWidth: "none", height: box.height + "px", marginInline });
    if (receipt && ${widensShapes}) {
      // The print dialog enlarges a page by less than a dot. Bars that begin early in a dot stay within theirs.
      const firstBarPx = Math.round(svg.getBoundingClientRect().left) + (valueOf(bars[0], "x") - viewLeft) * unitPx;
      viewLeft += (((firstBarPx / dotPx + 0.9) % 1) * dotPx) / unitPx;
      svg.style.overflow = "visible";
    }
    svg.setAttribute("viewBox", [viewLeft, 0, widthPx / unitPx, view.height].join(" "));
  }
}`;
