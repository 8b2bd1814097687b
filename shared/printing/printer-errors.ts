/** Codes of printing failures and uncertain outcomes. The page has a text for each: `errors.<code>`. */
export const printerErrorCodes = [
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
