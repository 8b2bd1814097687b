// From the request to the pixels that a Windows driver gets: the real browser, our rasteriser, and a barcode reader.
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { type Desktop, setDesktop } from "../../main/desktop/desktop.ts";
import type { PrintedDocument, Printers } from "../../main/desktop/system.ts";
import { type PrintArea, paperOf, printHeadOf } from "../../main/desktop/windows/paper.ts";
import { type PlacedRaster, rasterise } from "../../main/desktop/windows/raster.ts";
import { labelFormatIds } from "../../shared/printing/label.ts";
import { openCashDay } from "../fixtures/cash-day.ts";
import { configurePeripherals } from "../fixtures/printers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { sell } from "../fixtures/sales.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import { type PrintedPage, printedPage } from "../spooler/printed-page.ts";
import { printWith } from "../spooler/real-printing.ts";

// A roll of 80 mm whose head reaches 72.
const area: PrintArea = {
  dotsPerInch: { width: 203, height: 203 },
  paper: { width: 639, height: 16_000 },
  reach: { x: 32, y: 0, width: 576, height: 16_000 },
};
/**
 * Filled by `print` and emptied before each test, so a test sees just the pages of its own
 * requests.
 */
let pages: PrintedPage[];
let dialogCount: number;

/**
 * Plays the driver: every raster made from the PDF becomes one page of dots. Pages are appended,
 * so a job sent in several calls would show up as extra pages.
 */
async function print(_: string, { pdf }: PrintedDocument) {
  pages.push(...[...rasterise(pdf, area)].map(toDots));
  return { sent: true } as const;
}
const printers: Printers = {
  list: async () => [{ name: "thermal", displayName: "", description: "", status: 0, isDefault: true }],
  defaultPaper: async () => null,
  // The same `area` serves the layout here and the rasteriser in `print`, so both work with one
  // print head.
  printHead: async (_, rollWidthMicrons) => printHeadOf(area, rollWidthMicrons),
  print,
  dialog: {
    shownBy: "system",
    async print({ layOutAgain, documentFor }) {
      // Counted before anything can fail. The document is requested only once the new layout has
      // given a page, and a missing page fails the test.
      dialogCount++;
      const page = (await layOutAgain?.(printHeadOf(area), paperOf(area))) ?? expect.fail("no page size");
      return print("thermal", await documentFor(page));
    },
  },
};

/** What the head prints of the page. */
function toDots({ width, height, pixels, place }: PlacedRaster): PrintedPage {
  // One bit per dot and no padding: 576 dots make 72 bytes a row. This needs a width that divides
  // by 8.
  const rows = Buffer.alloc((area.reach.width / 8) * height);
  for (let index = 0; index < width * height; index++) {
    const x = (index % width) + place.x;
    // With `x` = 10 in row 2, the dot is 2 × 576 + 10 = 1162: byte 145, and bit 2 from the left,
    // which is the mask 0x20.
    const dot = Math.floor(index / width) * area.reach.width + x;
    // Each pixel takes four bytes, and the first decides between black and white. Without the
    // limits on `x`, a dot beside the head would land in a neighbouring row instead of being lost.
    const isBlack = x >= 0 && x < area.reach.width && (pixels[4 * index] ?? 0) < 128;
    if (isBlack) rows.writeUInt8(rows.readUInt8(dot >> 3) | (0x80 >> (dot & 7)), dot >> 3);
  }
  // The last argument is the size of a dot in millimetres, about 0.125.
  return printedPage(rows, area.reach.width, height, 25.4 / 203);
}

const barcode = "6001234567892";
let shop: TestShop;
let desktop: Desktop;
beforeAll(async () => {
  shop = await openTestShop();
  desktop = printWith(printers);
  // A print dialog is only offered while the till's window is open.
  desktop.hasMainWindow = () => true;
  insertProduct({ id: "rice", name: "Riz parfumé", barcode, salePriceCents: 1_850_000, stockQuantity: 100 });
  await openCashDay(shop);
});
beforeEach(() => {
  pages = [];
  dialogCount = 0;
});
afterAll(async () => {
  setDesktop(null);
  await desktop.stop();
  await shop.close();
});

test.each([
  ["silently", true, "TV-MAGASIN1-CAI1-A1B2C-20261226-000001"],
  // At this length the last digits of the bars' sums once gave some of them another dot.
  ["silently", true, "TV-MAGASIN1-CAI1-A1B"],
  ["through the dialog", false, "TV-MAIN-CAISSE-20261226-000002"],
])("a receipt printed %s has nothing cut and a barcode that scans", async (_, silent, reference) => {
  configurePeripherals(silent ? "thermal" : null, { printer: { mode: "SYSTEM_DIALOG" } });
  const { id: saleId } = await sell(shop, [{ productId: "rice", quantity: 1 }]);
  // The sale gets its reference before the receipt is requested, so that the barcode has exactly
  // the length under test.
  getDatabaseClient().updateOne("Sale", { id: saleId }, { reference });
  await shop.request("printer:printReceipt", { token: shop.token, saleId });
  expect(dialogCount).toBe(silent ? 0 : 1);
  // One page with one barcode: a second page or an unread code fails here.
  expect(pages.map((page) => page.scan())).toEqual([[reference]]);
  // Ink that touches an edge suggests that something was cut off, so every side must keep a
  // margin.
  for (const blankMm of Object.values(pages[0]?.blankMm() ?? expect.fail("no ink")))
    expect(blankMm).toBeGreaterThan(0.5);
});

test("coupons on a roll come out on one page of their length, and scan", async () => {
  const codes = ["NOEL-7K3M-9QW1", "NOEL-7K3M-9QW2"];
  const words = { promotionName: "Noël", batchName: "Décembre", offerLabel: "10 %", couponLabel: "Coupon" };
  const coupons = codes.map((code) => ({ code, ...words, conditions: ["Une fois"] }));
  const job = { title: "Coupons", language: "fr", coupons } as const;
  await shop.request("printer:printPromotionCoupons", { token: shop.token, job });
  // Both codes must be on a single page. The scans are sorted because their order does not matter,
  // and `codes` is already in order.
  expect(pages.map((page) => page.scan().sort())).toEqual([codes]);
  // The paper is 16 000 dots long, about 2 metres, so a page that kept its full length would fail.
  expect(pages[0]?.blankMm()?.bottom).toBeLessThan(5);
});

test.each(labelFormatIds)("a label of the format %s scans", async (format) => {
  const shown = { showCompanyName: true, showProductName: true, showVariant: true, showPrice: true, showSku: true };
  const job = { items: [{ productId: "rice", quantity: 1 }], format, printerName: "thermal", ...shown };
  await shop.request("labels:print", { token: shop.token, job });
  expect(pages.map((page) => page.scan())).toEqual([[barcode]]);
});
