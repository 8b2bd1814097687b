import { type Translate, translate } from "../translations/index.ts";
import { printerStatusBits, printerStatusText } from "./printer-status.ts";

/** Codes of printing failures and uncertain outcomes. The page has a text for each: `errors.<code>`. */
const printerErrorCodes = [
  "PRINTER_AUDIT_FAILED",
  "PRINTER_SETTINGS_UNSAVED",
  "PRINTER_RECEIPT_BUSY",
  "RECEIPT_OLD_PERMISSION_REQUIRED",
  "RECEIPT_AUTOMATIC_UNCONFIRMED",
  "RECEIPT_AUTOMATIC_NOT_SENT",
  "PRINTER_LAYOUT_FAILED",
  "PRINTER_DISCOVERY_TIMEOUT",
  "PRINTER_PREPARATION_TIMEOUT",
  "PRINTER_LOAD_FAILED",
  "PRINTER_TIMEOUT",
  "PRINTER_DIALOG_TIMEOUT",
  "PRINTER_NOT_CONFIGURED",
  "PRINTER_NOT_FOUND",
  "PRINTER_SETTINGS_INVALID",
  "PRINTER_JOB_CANCELLED",
  "PRINTER_JOB_FAILED",
  "PRINTER_WINDOW_UNAVAILABLE",
  "PRINTER_WINDOW_CLOSED",
  "PRINTER_RENDERER_FAILED",
] as const;
export type PrinterErrorCode = (typeof printerErrorCodes)[number];

export const isPrinterErrorCode = (value: unknown): value is PrinterErrorCode =>
  printerErrorCodes.some((code) => code === value);

const inFrench: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

/** The service's message about a printer that has stopped. The page recognises it, to say it in its own language. */
export const stoppedPrinterMessage = (printer: string, status: number, t = inFrench): string =>
  t("errors.printerStopped", { printer, reasons: printerStatusText(status, t) });

function readStoppedPrinter(message: string): { printer: string; status: number } | null {
  const [, printer, reasons] = /^L’imprimante « (.*) » est arrêtée : (.*)\.$/.exec(message) ?? [];
  if (printer === undefined || reasons === undefined) return null;
  const named = reasons.split(" · ");
  const bits = Object.values(printerStatusBits).filter((bit) => named.includes(printerStatusText(bit, inFrench)));
  return { printer, status: bits.reduce((all, bit) => all | bit, 0) };
}

/** What people read about a failed print. A paused, jammed or empty printer shares one code, so its reason comes first. */
export function printerErrorText(code: PrinterErrorCode, message: string, t: Translate): string {
  const stopped = readStoppedPrinter(message);
  const advice = t(`errors.${code}`);
  return stopped ? `${stoppedPrinterMessage(stopped.printer, stopped.status, t)} ${advice}` : advice;
}
