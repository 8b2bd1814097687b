// Measures a loaded receipt and gives it a page of exactly its length.
import type { RollGeometry } from "../../../shared/printing/receipt-paper.ts";
import { withinTimeLimit } from "../../../shared/runtime/time-limit.ts";
import type { PrintHead, Size } from "../../desktop/desktop.ts";
import { AppError } from "../../runtime/errors.ts";
import { barcodeLayoutScript } from "./barcode-layout.ts";
import { printerError } from "./job-errors.ts";

export type RunScript = (script: string) => Promise<unknown>;

interface ReceiptPaper {
  roll: RollGeometry | null;
  /** The page of a receipt that isn't on a roll; null keeps the driver's paper. */
  page: Size | null;
  head: PrintHead;
  /** The paper of the print dialog, which a receipt can't choose. */
  sheet: Size | null;
}

const layoutTimeoutMs = 15_000;
const rollLengthMicrons = { min: 10_000, max: 2_000_000 };
// The browser and the driver both round: without some spare paper the last line would start a second page.
const spareMicrons = 2000;

const layoutFailed = (message: string) => printerError("PRINTER_LAYOUT_FAILED", message);

/** The page in microns; null keeps the driver's paper. */
export async function prepareReceiptPrintLayout(run: RunScript, paper: ReceiptPaper): Promise<Size | null> {
  const tooSlow = () => layoutFailed("La préparation du reçu a dépassé le délai autorisé.");
  try {
    return await withinTimeLimit(layOut(run, paper), layoutTimeoutMs, tooSlow);
  } catch (error) {
    throw error instanceof AppError ? error : layoutFailed("Le reçu n’a pas pu être préparé pour l’impression.");
  }
}

async function layOut(run: RunScript, paper: ReceiptPaper): Promise<Size | null> {
  const heightPx = await run(receiptMeasurementScript(paper));
  const page = paper.roll ? await rollPage(run, paper.roll, paper.head, heightPx) : paper.page;
  if (!page) return null;
  const { width, height } = cssPageFor(page, paper.sheet);
  await run(addStyleScript(`@page { size: ${width / 1000}mm ${height / 1000}mm; }`));
  return page;
}

async function rollPage(run: RunScript, roll: RollGeometry, head: PrintHead, heightPx: unknown): Promise<Size> {
  if (typeof heightPx !== "number" || !(heightPx > 0)) {
    throw layoutFailed("Le contenu du reçu n’a pas pu être préparé pour l’impression.");
  }
  const contentMicrons = micronsOf(heightPx);
  const blankMicrons = head.topMicrons + spareMicrons + head.bottomMicrons;
  const isLong = contentMicrons + blankMicrons > rollLengthMicrons.max;
  const tallestMicrons = isLong ? micronsOf(Number(await run(tallestPartScript))) : 0;
  return { width: roll.paperWidthMm * 1000, height: rollPageLength(contentMicrons, tallestMicrons, blankMicrons) };
}

const micronsOf = (px: number) => Math.ceil((px * 25_400) / 96);

/**
 * A document that is too long for one page is shared evenly between several, or the last one would be mostly blank.
 * Each keeps room for the tallest part, which moves to the next page where it would be split.
 */
export function rollPageLength(contentMicrons: number, tallestPartMicrons: number, blankMicrons: number): number {
  const { min, max } = rollLengthMicrons;
  if (contentMicrons + blankMicrons <= max) return Math.max(min, contentMicrons + blankMicrons);
  const roomMicrons = tallestPartMicrons + blankMicrons;
  const pages = Math.ceil(contentMicrons / Math.max(min, max - roomMicrons));
  return Math.min(max, Math.ceil(contentMicrons / pages) + roomMicrons);
}

const tallestPartScript = `Math.max(0, ...[...document.querySelectorAll("tr, li, footer, article, .receipt-scan-code")].map(
  (part) => part.getBoundingClientRect().height,
))`;

/**
 * On a roll that is cut to another length, the print dialog would centre the receipt or shrink it, and its barcode could
 * not be scanned. With pages of that length, a long receipt only continues on the next one.
 */
const cssPageFor = (receipt: Size, sheet: Size | null): Size =>
  sheet && Math.abs(sheet.width - receipt.width) < 2000 ? sheet : receipt;

function receiptMeasurementScript({ roll, head }: ReceiptPaper): string {
  return `(async () => {
  const root = document.querySelector("[data-receipt-root]");
  if (!root) throw new Error("Missing receipt print root");
  ${roll ? `document.documentElement.classList.add("on-roll"); ${addStyleScript(rollStyle(roll))}` : ""}
  ${addStyleScript(marginStyle(head))}
  ${roll || head.dotsPerInch ? barcodeLayoutScript(head) : ""}
  await document.fonts.ready;
  await Promise.allSettled([...document.images].map((image) => image.decode()));
  return Math.max(root.getBoundingClientRect().height, root.scrollHeight);
})()`;
}

/** Takes away what only a screen shows, and moves the receipt to the left edge, where the print head begins. */
const rollStyle = ({ paperWidthMm, layoutWidthMm }: RollGeometry) => `
html, body { min-height: 0 !important; height: auto !important; }
html { width: ${paperWidthMm}mm !important; background: #fff !important; }
body { margin: 0 !important; }
[data-receipt-root] {
  box-sizing: border-box !important;
  width: ${layoutWidthMm}mm !important;
  margin: 0 !important;
  border: 0 !important;
  box-shadow: none !important;
}`;

/**
 * Keeps the document within what the print head reaches, on each of its pages. It gets narrower, and its text keeps its
 * size. The margins belong to the page, because the body of a return receipt is the receipt itself, with a padding of its
 * own. Those at the sides are the padding of the page's root, which counts when the document is measured.
 */
const marginStyle = ({ topMicrons, rightMicrons, bottomMicrons, leftMicrons }: PrintHead) => `
@page { margin: ${topMicrons / 1000}mm 0 ${bottomMicrons / 1000}mm; }
html { box-sizing: border-box !important; padding: 0 ${rightMicrons / 1000}mm 0 ${leftMicrons / 1000}mm !important; }
[data-receipt-root] { max-width: 100% !important; }`;

const addStyleScript = (rules: string) =>
  `document.head.append(Object.assign(document.createElement("style"), { textContent: ${JSON.stringify(rules)} }));`;
