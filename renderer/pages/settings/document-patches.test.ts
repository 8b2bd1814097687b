/*
 * Checks which settings a patch of the receipt or peripheral document takes along and which it
 * leaves alone. Each test hands a draft to a patch builder and compares the patch that comes back.
 * `toMatchObject` is used where only some members matter, and `toEqual` where the patch may hold
 * nothing more.
 */
import { expect, test } from "vitest";
import { normalizePeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import { normalizeReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import { sampleSettings } from "../../../test/fixtures/settings.ts";
import { peripheralPatch, receiptDefaultsPatch, receiptPatch, receiptPrinterPatch } from "./document-patches.ts";

test("the cashier and tax flags follow the receipt's content, and an emptied message stays empty", () => {
  // The blank message is raw input that the normalizer turns into null. The flags are in the patch
  // only because the changes have a `content` group.
  const changes = { content: { showCashier: false }, identity: { thankYouMessage: " " } };
  expect(receiptPatch(sampleSettings, changes)).toMatchObject({
    receiptConfig: { content: { showCashier: false, showSku: true }, identity: { thankYouMessage: null } },
    showCashierOnReceipt: false,
    showTaxOnReceipt: true,
  });
});

test("the defaults reach only what the user may edit, and never the shop's identity", () => {
  // What must survive the reset: no default touches the email, and the width belongs to the
  // permission refused below.
  const kept = { identity: { email: "a@b.bj" }, appearance: { width: "58MM" } };
  const receiptConfig = normalizeReceiptConfig({
    ...kept,
    identity: { ...kept.identity, headerMessage: "Bonjour", thankYouMessage: null },
    content: { showCashier: false },
  });
  const draft = { ...sampleSettings, receiptConfig, showCashierOnReceipt: false };
  // Normalizing `kept` alone gives the expected receipt, so both messages and `showCashier` must
  // be back at their defaults.
  expect(receiptDefaultsPatch(draft, (key) => key !== "settings.receipt.appearance.update")).toEqual({
    receiptConfig: normalizeReceiptConfig(kept),
    showCashierOnReceipt: true,
    showTaxOnReceipt: true,
  });
  // The logo's permission has no defaults of its own, so nothing is left to reset.
  expect(receiptDefaultsPatch(draft, (key) => key === "settings.receipt.logo.update")).toBeNull();
});

test("automatic printing and opening end with what they depend on", () => {
  const peripheralConfig = normalizePeripheralConfig({
    printer: { mode: "SYSTEM_SILENT", autoPrintReceipt: true },
    cashDrawer: { driver: "PRINTER_DRIVER", autoOpenAfterCashSale: true, pulseOnMs: 60 },
  });
  const draft = { ...sampleSettings, peripheralConfig };
  expect(peripheralPatch(draft, { printer: { mode: "SYSTEM_DIALOG" } }).peripheralConfig).toMatchObject({
    printer: { autoPrintReceipt: false },
    cashDrawer: { autoOpenAfterCashSale: true },
  });
  // The pulse length shows that disabling the drawer clears its automatic opening but not its
  // other settings.
  expect(peripheralPatch(draft, { cashDrawer: { driver: "DISABLED" } }).peripheralConfig).toMatchObject({
    printer: { autoPrintReceipt: true },
    cashDrawer: { autoOpenAfterCashSale: false, pulseOnMs: 60 },
  });
});

test("a chosen printer prints directly, and the default printer leaves the mode alone", () => {
  expect(receiptPrinterPatch(sampleSettings, "Caisse").peripheralConfig?.printer.mode).toBe("SYSTEM_SILENT");
  // `toEqual` also proves that the patch brings no peripheral document, which would carry a
  // printer mode.
  expect(receiptPrinterPatch(sampleSettings, "")).toEqual({ defaultPrinter: null });
});
