/*
 * Prints each sample receipt in each language and saves one picture with all paper widths side by
 * side. A single browser page is reused, so each sheet must be laid out and photographed before
 * the next begins. Layout takes two passes: one to measure the receipts, one to give their frames
 * the measured heights.
 */
import path from "node:path";
import type { Page } from "playwright-core";
import { type Html, html } from "../../shared/printing/html.ts";
import { supportedLanguageCodes } from "../../shared/translations/index.ts";
import { openBrowser } from "../../test/interface.ts";
import { receiptSamples } from "./receipt-samples.ts";

/**
 * The order ties a receipt to its paper, as layOut finds the width by index. Together they are 456
 * mm, about 1724 px, and with gaps and margins about 1820 px, which fits the 1840 px viewport.
 */
const papers = [
  { width: "58MM", paperMm: 58, peripheralConfig: { printer: { receipt58Profile: "NARROW_48MM" } } },
  { width: "58MM", paperMm: 58 },
  { width: "80MM", paperMm: 80 },
  { width: "AUTO", paperMm: 100 },
  { width: "A4_COMPACT", paperMm: 160 },
] as const;

/** One screenshot for each receipt and language: all papers side by side, as they come out of the printer. */
export async function shootReceipts(folder: string): Promise<void> {
  const browser = await openBrowser();
  try {
    const page = await browser.newPage({ deviceScaleFactor: 2, viewport: { width: 1840, height: 600 } });
    // Set before any layout, so that heights are measured with the print styles too.
    await page.emulateMedia({ media: "print" });
    for (const sample of receiptSamples) {
      for (const language of supportedLanguageCodes) {
        await layOut(
          page,
          papers.map((paper) => sample.print(language, paper)),
        );
        await page.screenshot({ path: path.join(folder, `receipt-${sample.name}-${language}.png`), fullPage: true });
      }
    }
  } finally {
    await browser.close();
  }
}

async function layOut(page: Page, receipts: readonly string[]): Promise<void> {
  const sheet = (heights: readonly number[]): Html => html`<!doctype html>
<body style="display: flex; align-items: start; gap: 16px; margin: 16px; background: #777">
${receipts.map(
  (receipt, index) =>
    html`<iframe srcdoc="${receipt}" style="flex: none; border: 0; width: ${papers[index]?.paperMm}mm; height: ${heights[index] ?? 100}px"></iframe>`,
)}`;
  await page.setContent(sheet([]).markup);
  const roots = receipts.map((_, index) => page.frameLocator("iframe").nth(index).locator("[data-receipt-root]"));
  // Frames start 100 px high; a receipt of 210.2 px then gets 211, so its last line is not cut.
  const boxes = await Promise.all(roots.map((root) => root.boundingBox()));
  await page.setContent(sheet(boxes.map((box) => Math.ceil(box?.height ?? 0))).markup);
}
