/*
 * Turns any stored value into a complete description of a workstation's devices, with a default
 * for each setting, and answers two questions about using it. Parsing, stringifying and the
 * exported defaults all go through the same normalizer, so they agree on shape and property order.
 * The value lists serve both as types and as the choices accepted at run time.
 */
import { booleanValue, enumValue, integerValue, readJson, recordOrEmpty } from "../untrusted.ts";

/**
 * The interface takes its unions from these lists, so a new value added here is accepted by the
 * type and by the normalizer together.
 */
const printerModeValues = ["SYSTEM_DIALOG", "SYSTEM_SILENT"] as const;
const receipt58ProfileValues = ["STANDARD", "NARROW_48MM"] as const;
const scannerSubmitKeyValues = ["ENTER", "TAB", "ENTER_OR_TAB"] as const;
const cashDrawerDriverValues = ["DISABLED", "PRINTER_DRIVER", "NETWORK_ESC_POS"] as const;
export const cashDrawerPinValues = [2, 5] as const;

/**
 * The normalizer hands these bounds to integerValue next to a default. Keep the defaults inside
 * them: 3, 80, 9100, 120 and 240 all are.
 */
export const peripheralLimits = {
  minCodeLength: { min: 1, max: 120 },
  maxInterKeyDelayMs: { min: 20, max: 500 },
  networkPort: { min: 1, max: 65535 },
  pulseMs: { min: 2, max: 510 },
} as const;

/** How this workstation drives its printers, scanner, keyboard and cash drawer. */
export interface PeripheralConfig {
  printer: {
    /** Applies when no receipt printer is named. */
    mode: (typeof printerModeValues)[number];
    autoPrintReceipt: boolean;
    /** Null: the system's default printer. */
    labelPrinterName: string | null;
    receipt58Profile: (typeof receipt58ProfileValues)[number];
  };
  scanner: {
    enabled: boolean;
    submitKey: (typeof scannerSubmitKeyValues)[number];
    globalCaptureEnabled: boolean;
    minCodeLength: number;
    maxInterKeyDelayMs: number;
  };
  keyboard: { shortcutsEnabled: boolean };
  cashDrawer: {
    driver: (typeof cashDrawerDriverValues)[number];
    autoOpenAfterCashSale: boolean;
    /**
     * Null when no usable host was given, even if the driver is NETWORK_ESC_POS; the normalizer
     * doesn't check one against the other.
     */
    networkHost: string | null;
    networkPort: number;
    /** The pin of the connector that receives the pulse. */
    pin: (typeof cashDrawerPinValues)[number];
    /**
     * Both pulse times share the bounds of pulseMs, 2 to 510, but have different defaults: 120 on
     * and 240 off.
     */
    pulseOnMs: number;
    pulseOffMs: number;
  };
}

/** Returns a complete document for any input. Keep the property order: stored documents are compared as text. */
export function normalizePeripheralConfig(value?: unknown): PeripheralConfig {
  // Each section is unwrapped separately, so a missing scanner section gives scanner defaults
  // without touching the printer's values.
  const root = recordOrEmpty(value);
  const printer = recordOrEmpty(root.printer);
  const scanner = recordOrEmpty(root.scanner);
  const keyboard = recordOrEmpty(root.keyboard);
  const drawer = recordOrEmpty(root.cashDrawer);
  return {
    printer: {
      mode: enumValue(printer.mode, printerModeValues, "SYSTEM_DIALOG"),
      autoPrintReceipt: booleanValue(printer.autoPrintReceipt, false),
      labelPrinterName: printerNameValue(printer.labelPrinterName),
      receipt58Profile: enumValue(printer.receipt58Profile, receipt58ProfileValues, "STANDARD"),
    },
    scanner: {
      enabled: booleanValue(scanner.enabled, true),
      submitKey: enumValue(scanner.submitKey, scannerSubmitKeyValues, "ENTER_OR_TAB"),
      globalCaptureEnabled: booleanValue(scanner.globalCaptureEnabled, false),
      minCodeLength: integerValue(scanner.minCodeLength, 3, peripheralLimits.minCodeLength),
      maxInterKeyDelayMs: integerValue(scanner.maxInterKeyDelayMs, 80, peripheralLimits.maxInterKeyDelayMs),
    },
    keyboard: { shortcutsEnabled: booleanValue(keyboard.shortcutsEnabled, true) },
    cashDrawer: {
      driver: enumValue(drawer.driver, cashDrawerDriverValues, "DISABLED"),
      autoOpenAfterCashSale: booleanValue(drawer.autoOpenAfterCashSale, false),
      networkHost: networkHostValue(drawer.networkHost),
      networkPort: integerValue(drawer.networkPort, 9100, peripheralLimits.networkPort),
      pin: enumValue(drawer.pin, cashDrawerPinValues, 2),
      pulseOnMs: integerValue(drawer.pulseOnMs, 120, peripheralLimits.pulseMs),
      pulseOffMs: integerValue(drawer.pulseOffMs, 240, peripheralLimits.pulseMs),
    },
  };
}

// A name or host that is too long is dropped, because a truncated one could name another device.
function printerNameValue(value: unknown): string | null {
  // Anything but text becomes empty here, and the next line turns empty into null.
  const name = typeof value === "string" ? value.trim() : "";
  // The limit applies after trimming: 200 characters pass, 201 give null.
  return name && name.length <= 200 ? name : null;
}

function networkHostValue(value: unknown): string | null {
  const host = typeof value === "string" ? value.trim() : "";
  // Spaces around the host were trimmed, but one inside rejects it: " printer-1 " gives
  // "printer-1", while "printer 1" gives null.
  return host && host.length <= 253 && !/\s/.test(host) ? host : null;
}

/**
 * Missing text isn't an error here: it leads to the defaults.
 */
export const parsePeripheralConfigJson = (text?: string | null): PeripheralConfig =>
  normalizePeripheralConfig(readJson(text));

export const stringifyPeripheralConfig = (value: unknown): string => JSON.stringify(normalizePeripheralConfig(value));

/**
 * This object is shared by its importers and isn't frozen, so copy it before changing a value.
 */
export const defaultPeripheralConfig = normalizePeripheralConfig();
/**
 * Made by the same route as stringified documents, so an untouched configuration gives exactly
 * this text.
 */
export const defaultPeripheralConfigJson = JSON.stringify(defaultPeripheralConfig);

/** Whether receipts print without a dialog. */
export function shouldPrintReceiptSilently(
  receiptPrinterName: string | null,
  printer: Pick<PeripheralConfig["printer"], "mode">,
): boolean {
  // A named receipt printer wins over the mode. Null or a blank name such as "  " leaves the
  // decision to the mode, so SYSTEM_DIALOG then gives false.
  return Boolean(receiptPrinterName?.trim()) || printer.mode === "SYSTEM_SILENT";
}

/** Whether this key of the keyboard, such as "Enter", ends a scan. */
export function scannerSubmitMatches(submitKey: PeripheralConfig["scanner"]["submitKey"], key: string): boolean {
  // Each half excludes the one setting that rules its key out, so ENTER_OR_TAB passes both.
  // Another key, such as "a", never matches.
  return (key === "Enter" && submitKey !== "TAB") || (key === "Tab" && submitKey !== "ENTER");
}
