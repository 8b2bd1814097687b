/*
 * Checks that stored receipt and peripheral settings are always readable: whatever is missing or
 * invalid is replaced by a default, a limit or null, and the rest is kept. Both documents are
 * first read from unusable texts, then each is repaired from objects with single bad fields. The
 * last test covers the choice between silent printing and the system dialog.
 */
import { describe, expect, test } from "vitest";
import {
  defaultPeripheralConfig,
  normalizePeripheralConfig,
  parsePeripheralConfigJson,
  shouldPrintReceiptSilently,
} from "./peripheral-config.ts";
import {
  defaultReceiptConfig,
  normalizeReceiptConfig,
  parseReceiptConfigJson,
  stringifyReceiptConfig,
} from "./receipt-config.ts";

// "[]" and "42" are valid JSON but not objects, so parsing without an error is not enough.
test.each([undefined, null, "", "null", "[]", "42", "{broken"])(
  "a stored %j reads as the default documents",
  (text) => {
    expect(parseReceiptConfigJson(text)).toEqual(defaultReceiptConfig);
    expect(parsePeripheralConfigJson(text)).toEqual(defaultPeripheralConfig);
  },
);

describe("the receipt document", () => {
  test("is repaired field by field", () => {
    // The email is trimmed first and then cut to 160 characters, so the space before "yz" survives
    // as the last one. The text "false" is no boolean, so showSku keeps its default, and unknown
    // keys such as "extra" disappear.
    const repaired = normalizeReceiptConfig({
      version: 2,
      identity: { email: ` ${"x".repeat(159)} yz `, website: "  ", headerMessage: "one\ntwo", thankYouMessage: null },
      appearance: { width: "58mm", fontSize: "LARGE", extra: 1 },
      content: { showSku: "false", showTaxDetails: false },
      scannableCode: { type: "QR" },
    });
    expect(repaired).toEqual({
      identity: {
        email: `${"x".repeat(159)} `,
        website: null,
        taxIdentifier: null,
        headerMessage: "one\ntwo",
        thankYouMessage: null,
      },
      appearance: { ...defaultReceiptConfig.appearance, fontSize: "LARGE" },
      content: { ...defaultReceiptConfig.content, showTaxDetails: false },
      scannableCode: { ...defaultReceiptConfig.scannableCode, type: "QR" },
    });
  });

  test("is stored as one fixed text", () => {
    const defaultReceiptConfigJson = JSON.stringify(defaultReceiptConfig);
    expect(stringifyReceiptConfig({ scannableCode: {}, identity: {} })).toBe(defaultReceiptConfigJson);
    // The length changes with almost any new field, renamed key or different default, so such a
    // change to the stored text shows up here.
    expect(defaultReceiptConfigJson).toHaveLength(564);
  });
});

describe("the peripheral document", () => {
  // Whole numbers outside a range move to its nearest end, but a number given as text falls back
  // to the default. The pin is a choice, not a range: 3 becomes 2, while 5 stays.
  test.each([
    [{ networkPort: 0 }, { networkPort: 1 }],
    [{ networkPort: 70000 }, { networkPort: 65535 }],
    [{ networkPort: "80" }, { networkPort: 9100 }],
    [
      { pulseOnMs: 1, pulseOffMs: 1000 },
      { pulseOnMs: 2, pulseOffMs: 510 },
    ],
    [{ pin: 3 }, { pin: 2 }],
    [{ pin: 5 }, { pin: 5 }],
    [{ pin: "5" }, { pin: 2 }],
    [{ networkHost: " 10.0.0.7 " }, { networkHost: "10.0.0.7" }],
    [{ networkHost: "two words" }, { networkHost: null }],
    [{ networkHost: "h".repeat(254) }, { networkHost: null }],
  ])("reads the drawer %j as %j", (given, read) => {
    expect(normalizePeripheralConfig({ cashDrawer: given }).cashDrawer).toEqual({
      ...defaultPeripheralConfig.cashDrawer,
      ...read,
    });
  });

  test("drops a label printer name that is too long, as it would name another printer when cut", () => {
    const name = (labelPrinterName: string) =>
      normalizePeripheralConfig({ printer: { labelPrinterName } }).printer.labelPrinterName;
    // The two spaces inside the name must survive, since only an exact name finds the printer.
    expect(name("Zebra  GK 420")).toBe("Zebra  GK 420");
    expect(name("x".repeat(201))).toBeNull();
  });

  test("receipts print silently on a named printer or in silent mode", () => {
    // A name of spaces only counts as no printer, so the mode decides.
    expect(shouldPrintReceiptSilently("  ", { mode: "SYSTEM_DIALOG" })).toBe(false);
    expect(shouldPrintReceiptSilently("Epson", { mode: "SYSTEM_DIALOG" })).toBe(true);
    expect(shouldPrintReceiptSilently(null, { mode: "SYSTEM_SILENT" })).toBe(true);
  });
});
