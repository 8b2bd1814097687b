// From the request to the dots at the print head: the real browser, a real spooler, and a barcode reader.
import { randomBytes } from "node:crypto";
import { readFileSync, readlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { printHtmlWithSystemPrinter } from "../../main/printing/jobs/print-job.ts";
import { labelFormatIds, productLabelFormats } from "../../shared/printing/label.ts";
import type { ReceiptWidth } from "../../shared/printing/receipt-paper.ts";
import { openCashDay } from "../fixtures/cash-day.ts";
import { configurePeripherals } from "../fixtures/printers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { addManager, returnGoods } from "../fixtures/returns.ts";
import { sell } from "../fixtures/sales.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import type { PrintedPage } from "../spooler/printed-page.ts";
import { startRealPrinting } from "../spooler/real-printing.ts";
import type { Spooler } from "../spooler/spooler.ts";
import { startDisplay } from "./display.ts";

/**
 * The labels of "rice" must scan as this code, while receipts scan as the reference of their sale.
 * The tests share one shop, one spooler and the company settings, and a chosen printer stays
 * chosen until another test changes it. So a test sets what it depends on, prints, and takes its
 * pages from the spooler, where they are measured in millimetres.
 */
const barcode = "6001234567892";
let shop: TestShop;
let printing: Awaited<ReturnType<typeof startRealPrinting>>;
let spooler: Spooler;
let manager: ReturnType<typeof addManager>;
beforeAll(startDisplay);
beforeAll(async () => {
  shop = await openTestShop();
  printing = await startRealPrinting();
  spooler = printing.spooler;
  // The printers differ in unprintable margin, widest paper and resolution, which together decide
  // how wide a receipt can be and whether its barcode fits.
  spooler.addPrinter("thermal");
  spooler.addPrinter("margins", { marginMm: 4 });
  spooler.addPrinter("small", { marginMm: 4, maxWidthMm: 58 });
  spooler.addPrinter("sheets", { marginMm: 4.2, maxWidthMm: 210, dotsPerInch: 150 });
  spooler.addPrinter("coarse", { marginMm: 4, dotsPerInch: 180 });
  spooler.addPrinter("fine", { dotsPerInch: 300 });
  const name = "Riz parfumé long grain, qualité supérieure, sac de 25 kg";
  // The tests sell 181 of these one by one, so 300 last to the end even if no returned goods go
  // back into stock. A new test with many lines has to fit into the rest.
  insertProduct({ id: "rice", name, sku: "RIZ-25", barcode, salePriceCents: 1_850_000, stockQuantity: 300 });
  await openCashDay(shop);
  manager = addManager();
});
afterAll(async () => {
  // Printing stops before the shop closes, the reverse of the order in which they were started.
  await printing.stop();
  await shop.close();
});

/**
 * With `null` no receipt printer is set, and the tests that do so choose the system's default
 * printer instead. `narrow` selects the profile for a 48 mm receipt on 58 mm paper. The stored
 * receipt settings are replaced as a whole, so nothing of an earlier test's appearance remains.
 */
function chooseReceiptPrinter(printer: string | null, width: ReceiptWidth = "80MM", narrow = false): void {
  configurePeripherals(printer, {
    printer: { autoPrintReceipt: true, receipt58Profile: narrow ? "NARROW_48MM" : "STANDARD" },
  });
  getDatabaseClient().update("CompanySettings", {}, { receiptConfig: JSON.stringify({ appearance: { width } }) });
}

async function completeSale(reference?: string) {
  const { id: saleId } = await sell(shop, [{ productId: "rice", quantity: 1 }]);
  // The reference must be replaced before the sale is completed, because completing it prints the
  // receipt that carries the reference.
  if (reference) getDatabaseClient().updateOne("Sale", { id: saleId }, { reference });
  return shop.request("peripherals:completeSale", { token: shop.token, saleId });
}

async function printReturn(): Promise<void> {
  const sale = await sell(shop, [{ productId: "rice", quantity: 1 }]);
  const { returnId: id } = await returnGoods(shop, sale, [1], manager);
  await shop.request("returns:printReceipt", { token: shop.token, id });
}

/**
 * Takes `undefined` so that a caller can pass the first page of a list unchecked: a missing page
 * fails here just as one without ink does. Ink within half a millimetre of a side counts as cut.
 */
function expectWholeWidth(page: PrintedPage | undefined): void {
  const { left, right } = page?.blankMm() ?? expect.fail("no ink");
  expect(Math.min(left, right)).toBeGreaterThan(0.5);
}

describe("a receipt is one page of its own length, with nothing cut and a barcode that scans", () => {
  // A till that is enrolled in the cloud has references of 43 characters.
  test.each([
    ["thermal", "80MM", false, 80, "TV-MAIN-REG001D0123456789AB-20261226-000001"],
    ["thermal", "58MM", false, 58, "TV-MAIN-CAISSE-20261226-000002"],
    ["thermal", "58MM", true, 48, "TV-MAIN-CAISSE-20261226-000003"],
    ["margins", "80MM", false, 72, "TV-MAIN-REG001D0123456789AB-20261226-000004"],
    ["fine", "80MM", false, 80, "TV-MAIN-CAISSE-20261226-000005"],
  ] as const)("on %s, %s, narrow: %s", async (printer, width, narrow, receiptMm, reference) => {
    // `receiptMm` is the width of the receipt, not of the paper. The "margins" printer leaves 80 −
    // 2 × 4 = 72 mm, and the narrow profile puts 48 mm on a page of 58 mm.
    chooseReceiptPrinter(printer, width, narrow);
    expect(await completeSale(reference)).toMatchObject({ print: "SENT" });
    const [page = expect.fail("no page"), ...more] = await spooler.takePages(printer);
    expect(more).toEqual([]);
    // With 0 digits, `toBeCloseTo` accepts a difference of less than half a millimetre.
    expect(page.widthMm).toBeCloseTo(narrow ? 58 : receiptMm, 0);
    expect(page.scan()).toEqual([reference]);
    const { left, right, top, bottom } = page.blankMm() ?? expect.fail("no ink");
    // Paper beside the receipt does not count as its margin. On the narrow profile 58 − 48 = 10 mm
    // are taken off, so 12 mm of blank paper on the right would be a margin of 2 mm.
    const rightOfReceipt = right - (page.widthMm - receiptMm);
    // Too little blank means that something may be cut. Too much means that the page is longer
    // than its receipt or that the content does not fill the width.
    for (const blankMm of [left, rightOfReceipt, top, bottom]) {
      expect(blankMm).toBeGreaterThan(0.5);
      expect(blankMm).toBeLessThan(8);
    }
  });
});

test.each([
  ["thermal", "58MM"],
  ["coarse", "80MM"],
] as const)("a barcode that does not fit on %s, %s, is left out, and its text stays", async (printer, width) => {
  chooseReceiptPrinter(printer, width);
  // The reference has 43 characters, as many as one that fits on "thermal" at 80 mm above. Here
  // the paper is narrower or the dots are coarser. The digits of the width keep the two references
  // apart: they end in 000058 and 000080.
  const reference = `TV-MAIN-REG001D0123456789AB-20261226-0000${width.slice(0, 2)}`;
  await completeSale(reference);
  const [page] = await spooler.takePages(printer);
  // The bars of a barcode would be taller than this, while the strokes of letters stay below it.
  expect(page?.tallestStrokeMm()).toBeLessThan(4);
  // Three pieces mean that the reference stands in the text twice. Spaces are removed first, so
  // that gaps inside the printed reference do not hide it.
  expect(spooler.documents().at(-1)?.replaceAll(" ", "").split(reference)).toHaveLength(3);
});

test("a return receipt keeps its distance from the edges on a driver with margins", async () => {
  chooseReceiptPrinter("margins");
  await printReturn();
  const [page] = await spooler.takePages("margins");
  expectWholeWidth(page);
  expect(page?.blankMm()?.top).toBeGreaterThan(0.5);
});

test("on sheets, each page of a sale or return receipt has its width, and nothing cut", async () => {
  chooseReceiptPrinter("sheets", "A4_COMPACT");
  const { token } = shop;
  // These are 40 separate lines of one piece each, not one line of 40, to make the receipt long
  // enough for three sheets.
  const sale = await sell(shop, Array(40).fill({ productId: "rice", quantity: 1 }));
  const { returnId: id } = await returnGoods(shop, sale, Array(40).fill(1), manager);
  // These are functions so that the second receipt is printed only after the pages of the first
  // have been taken and counted.
  for (const print of [
    () => shop.request("printer:printReceipt", { token, saleId: sale.id }),
    () => shop.request("returns:printReceipt", { token, id }),
  ]) {
    await print();
    const pages = await spooler.takePages("sheets");
    expect(pages).toHaveLength(3);
    for (const page of pages) {
      const { left, top, bottom } = page.blankMm() ?? expect.fail("no ink");
      // A receipt stretched over the whole sheet would begin near its left edge.
      expect(left).toBeGreaterThan(25);
      expect(Math.min(top, bottom)).toBeGreaterThan(0.5);
    }
  }
});

test("on the driver's own narrow paper, the barcode is whole", async () => {
  chooseReceiptPrinter("small", "AUTO");
  const reference = "TV-MAIN-REG001-20261226-000006";
  await completeSale(reference);
  const pages = await spooler.takePages("small");
  // The receipt may take more than one page here. What counts is that its barcode is found once
  // and in one piece.
  expect(pages.flatMap((page) => page.scan())).toEqual([reference]);
});

test("on narrow paper, the large words of a return receipt stay whole", async () => {
  const speak = (displayLanguage: "fr" | "pt") =>
    getDatabaseClient().update("CompanySettings", {}, { displayLanguage });
  speak("pt");
  // The language belongs to the shop that all tests share, so it is set back even when this test
  // fails.
  onTestFinished(() => void speak("fr"));
  chooseReceiptPrinter("thermal", "58MM", true);
  await printReturn();
  await spooler.takePages("thermal");
  // The phrase is found only if its words reached the document unbroken.
  expect(spooler.documents().at(-1)).toContain("Total da devolução");
});

test("on narrow paper, a total of millions is written smaller and not cut", async () => {
  // The price is 123,456,789.50 in cents, far wider than the other totals.
  insertProduct({ id: "generator", name: "Groupe électrogène", salePriceCents: 12_345_678_950, stockQuantity: 1 });
  chooseReceiptPrinter("thermal", "58MM", true);
  const { id: saleId } = await sell(shop, [{ productId: "generator", quantity: 1 }]);
  await shop.request("peripherals:completeSale", { token: shop.token, saleId });
  const [page] = await spooler.takePages("thermal");
  // 10 mm of the 58 mm paper lie beside the 48 mm receipt, so more than 10.5 mm means that the
  // total ends at least half a millimetre inside it.
  expect(page?.blankMm()?.right).toBeGreaterThan(10.5);
});

test("a receipt printed through the dialog, as in a new shop, has nothing cut and a barcode that scans", async () => {
  const place = () => ({ bounds: { x: 0, y: 40, width: 1200, height: 800 }, minimumSize: { width: 900, height: 600 } });
  await printing.desktop.openMainWindow({ title: "Orvela POS", icon: "", place });
  // The second receipt is longer than the driver's paper.
  for (const [printer, width, lines] of [
    ["margins", "80MM", 1],
    ["margins", "80MM", 12],
    ["small", "58MM", 1],
  ] as const) {
    // No receipt printer is set below, so the system's default decides where the pages come out.
    spooler.makeDefault(printer);
    chooseReceiptPrinter(null, width);
    const { id: saleId } = await sell(shop, Array(lines).fill({ productId: "rice", quantity: 1 }));
    // Adding 10 keeps the number of lines at two digits, so the references end in 008011, 008022
    // and 005811.
    const reference = `TV-MAIN-REG001-20261226-00${width.slice(0, 2)}${lines + 10}`;
    getDatabaseClient().updateOne("Sale", { id: saleId }, { reference });
    await shop.request("printer:printReceipt", { token: shop.token, saleId });
    const pages = await spooler.takePages(printer);
    for (const page of pages) expectWholeWidth(page);
    // Only the first page is checked at the top, since a long receipt may run on at the upper edge
    // of the next one.
    expect(pages[0]?.blankMm()?.top).toBeGreaterThan(0.5);
    expect(pages.flatMap((page) => page.scan())).toEqual([reference]);
  }
});

test("a receipt that is too long for one page is shared evenly between two", async () => {
  chooseReceiptPrinter("thermal");
  const { id: saleId } = await sell(shop, Array(110).fill({ productId: "rice", quantity: 1 }));
  await shop.request("peripherals:completeSale", { token: shop.token, saleId });
  const pages = await spooler.takePages("thermal");
  expect(pages).toHaveLength(2);
  // If the first page were simply filled up, the second would hold a short remainder above a long
  // blank. Less than 60 mm on both shows that the lines were divided.
  for (const page of pages) expect(page.blankMm()?.bottom).toBeLessThan(60);
});

test("coupons stand in one column on a roll and in two on a sheet, and each one scans", async () => {
  spooler.addPrinter("office", { marginMm: 4, maxWidthMm: 210, dotsPerInch: 600 });
  const codes = ["NOEL-7K3M-9QW1", "NOEL-7K3M-9QW2"];
  const words = { promotionName: "Fêtes de fin d’année", batchName: "Décembre", offerLabel: "10 %" };
  const coupons = codes.map((code) => ({ code, ...words, couponLabel: "Coupon", conditions: ["Usage unique"] }));
  const job = { title: "Coupons", language: "fr", coupons } as const;
  for (const [printer, tallestMm] of [
    ["margins", 200],
    ["small", 200],
    ["office", 100],
  ] as const) {
    spooler.makeDefault(printer);
    chooseReceiptPrinter(null);
    await shop.request("printer:printPromotionCoupons", { token: shop.token, job });
    const [page = expect.fail("no page"), ...more] = await spooler.takePages(printer);
    // The reader may find the codes in any order, so they are sorted; `codes` is already in that
    // order.
    expect([more, page.scan().sort()]).toEqual([[], codes]);
    // This is how far down the page the ink reaches: on a page of 297 mm with 210 mm blank at the
    // bottom, 87 mm. Two coupons side by side end higher than two in a column, hence the lower
    // limit for the sheet.
    expect(page.heightMm - (page.blankMm()?.bottom ?? 0)).toBeLessThan(tallestMm);
  }
});

test("the largest logo prints", async () => {
  chooseReceiptPrinter("thermal");
  const printTestPage = async () => {
    await shop.request("printer:test", { token: shop.token });
    return (await spooler.takePages("thermal"))[0]?.heightMm ?? 0;
  };
  const withoutLogoMm = await printTestPage();
  const picture = readFileSync("resources/branding/orvela-pos-logo.png");
  const logoPath = path.join(shop.dataDirectory, "logo.png");
  // Random bytes after the end of the picture bring the file to exactly 2 MiB. Image decoders
  // ignore what follows the end of a PNG, so the logo looks the same. The picture itself must be
  // smaller than that, or `randomBytes` throws on a negative size.
  writeFileSync(logoPath, Buffer.concat([picture, randomBytes(2 * 1024 * 1024 - picture.length)]));
  getDatabaseClient().update("CompanySettings", {}, { logoPath });
  // The logo makes the test page longer, so a page of nearly the same height would mean that it
  // was left out.
  expect(await printTestPage()).toBeGreaterThan(withoutLogoMm + 10);
  getDatabaseClient().update("CompanySettings", {}, { logoPath: null });
});

test.each(labelFormatIds)("full labels of the format %s have their size and scan", async (format) => {
  const shown = { showCompanyName: true, showProductName: true, showVariant: true, showPrice: true, showSku: true };
  // The job names its printer, so it does not depend on the receipt printer that the test before
  // has chosen. A quantity of 2 must give two pages, each with one barcode.
  const job = { items: [{ productId: "rice", quantity: 2 }], format, printerName: "thermal", ...shown };
  await shop.request("labels:print", { token: shop.token, job });
  const pages = await spooler.takePages("thermal");
  expect(pages.map((page) => page.scan())).toEqual([[barcode], [barcode]]);
  for (const page of pages) {
    expect(page.widthMm).toBeCloseTo(productLabelFormats[format].widthMm, 0);
    expect(page.heightMm).toBeCloseTo(productLabelFormats[format].heightMm, 0);
    // A page without ink has no blank edges to measure; the 0 put in their place makes it fail.
    expect(Math.min(...Object.values(page.blankMm() ?? { none: 0 }))).toBeGreaterThan(1);
  }
});

test("a printer that is stopped, refuses jobs or lacks the paper says so, and keeps no job for later", async () => {
  for (const name of ["paused", "refusing"]) spooler.addPrinter(name);
  // The receipt is 80 mm wide by default, which this printer has no paper for.
  spooler.addPrinter("narrow", { maxWidthMm: 58 });
  spooler.pause("paused");
  spooler.refuseJobs("refusing");
  for (const [printer, printErrorCode, message] of [
    ["paused", "PRINTER_JOB_FAILED", "L’imprimante « paused » est arrêtée : Impression en pause."],
    ["refusing", "PRINTER_JOB_FAILED", "L’imprimante « refusing » refuse le travail"],
    ["narrow", "PRINTER_SETTINGS_INVALID", "Les paramètres de l’imprimante sont invalides."],
    ["THERMAL", "PRINTER_NOT_FOUND", "introuvable"],
  ] as const) {
    // "THERMAL" is not found although "thermal" exists: the case of a printer's name counts.
    chooseReceiptPrinter(printer);
    const printMessage = expect.stringContaining(message);
    // The request itself succeeds although nothing was printed: the sale is completed, and the
    // failure comes back in the reply.
    expect(await completeSale()).toMatchObject({ print: "FAILED", printErrorCode, printMessage });
    expect(spooler.waitingJobs(printer)).toBe(0);
  }
});

test("a slow printer does not hold up the till, and a jam is named", async () => {
  spooler.addPrinter("slow", {}, "slow");
  chooseReceiptPrinter("slow");
  expect(await completeSale()).toMatchObject({ print: "SENT" });
  // The reply has come while the job is still waiting, so the till did not wait for the paper.
  expect(spooler.waitingJobs("slow")).toBe(1);

  spooler.addPrinter("jamming", {}, "jams");
  chooseReceiptPrinter("jamming");
  // This sale only brings on the jam. The next one is made once the printer reports it, and that
  // one must fail with the cause.
  await completeSale();
  const status = async () =>
    (await shop.request("printer:list", { token: shop.token })).find(({ name }) => name === "jamming")?.status;
  // 1 | 8 is 9: both bits must be set, and no others.
  await expect.poll(status).toBe(1 | 8);
  expect(await completeSale()).toMatchObject({ print: "FAILED", printMessage: expect.stringContaining("Bourrage") });
});

test("a job that arrives while the print browser is closing gets a new one", async () => {
  const print = () => printHtmlWithSystemPrinter({ html: "<p>.", deviceName: "thermal", silent: true });
  await print();
  // Takes the first job's page away, so that the count at the end is that of the second job alone.
  await spooler.takePages("thermal");
  // `stop()` is called first and not awaited, so `print()` begins while the browser is still
  // closing.
  await Promise.all([printing.desktop.stop(), print()]);
  expect(await spooler.takePages("thermal")).toHaveLength(1);
});

test("a print browser that hangs is ended with its job, and the next job gets a new one", async () => {
  const print = () => printHtmlWithSystemPrinter({ html: "<p>.", deviceName: "thermal", silent: true });
  await print();
  const page = await printing.desktop.openPrintPage();
  // Chromium's lock is a link whose target is the host name, a dash and the process number. The
  // host name may contain dashes itself, so the last part is taken: "till-2-4711" gives 4711.
  const lock = readlinkSync(path.join(shop.dataDirectory, "window", "printing", "SingletonLock"));
  // SIGSTOP freezes the process without ending it: it still exists but no longer answers, unlike a
  // browser that has crashed.
  process.kill(Number(lock.split("-").at(-1)), "SIGSTOP");
  await page.close();
  await spooler.takePages("thermal");
  await print();
  expect(await spooler.takePages("thermal")).toHaveLength(1);
});

test("a receipt without its root element is not printed, whatever the paper", async () => {
  // The same HTML prints in the two tests above. `receiptWidth` makes this job a receipt, and a
  // receipt needs its root element.
  const job = printHtmlWithSystemPrinter({ html: "<p>.", deviceName: "thermal", silent: true, receiptWidth: "AUTO" });
  await expect(job).rejects.toThrow("Le reçu n’a pas pu être préparé pour l’impression.");
});
