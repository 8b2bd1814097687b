/*
 * These tests send `printer:test` and `printer:list` to one shop that stays open for the whole
 * file, then read the pages that the test desktop received and the audit rows. The printers are
 * reset before each test, so a test that needs another saved printer configures it first and then
 * asks for the page.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { auditedAs } from "../../../test/fixtures/audit.ts";
import { configurePeripherals, printedBy, resetPrinters } from "../../../test/fixtures/printers.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
beforeEach(() => resetPrinters(shop.desktop));
afterAll(() => shop.close());

/**
 * Leaving the name out sends `undefined`, which skips the comparison with the saved printer.
 * `null` is a value of its own and is compared.
 */
const testPage = (printerName?: string | null, token = shop.token) =>
  shop.request("printer:test", { token, printerName });

test("the test page prints without a dialog, even where receipts have one, and both outcomes are audited", async () => {
  expect(await testPage()).toEqual({ ok: true, printerName: "Bureau", simulated: false });
  const [page] = printedBy(shop.desktop);
  expect(page).toMatchObject({ silent: true, paperMicrons: { width: 80_000, height: 266_584 } });
  expect(page?.html).toMatch(/TEST D’IMPRESSION — AUCUNE VALEUR FISCALE.*TEST-NON-FISCAL/s);

  configurePeripherals("Débranchée");
  const message = "L’imprimante système « Débranchée » est introuvable.";
  // The padded name gets past the comparison with the saved one only because the schema trims it
  // first.
  await expect(testPage(" Débranchée ")).rejects.toThrow(`PRINTER_NOT_FOUND: ${message}`);
  expect(auditedAs("printer.tested")).toEqual([
    { printerName: "Bureau", status: "SENT", trainingMode: false },
    { printerName: "Débranchée", status: "FAILED", message },
  ]);
});

test("only the saved printer is tested, and only with the permission to test", async () => {
  configurePeripherals("Caisse");
  await expect(testPage("Bureau")).rejects.toThrow("PRINTER_SETTINGS_UNSAVED");
  await expect(testPage(null)).rejects.toThrow("PRINTER_SETTINGS_UNSAVED");
  // A blank name fails in the schema, before any comparison.
  await expect(testPage(" ")).rejects.toThrow("VALIDATION_ERROR");
  const reader = shop.signInWith(["settings.read", "settings.peripherals.read"]);
  await expect(testPage("Caisse", reader)).rejects.toThrow("FORBIDDEN");
  expect(await shop.request("printer:list", { token: reader })).toHaveLength(3);
  // Each refusal came before a page was sent.
  expect(shop.desktop.printPages).toEqual([]);
});
