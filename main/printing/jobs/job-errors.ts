// Every failure of a print job says whether paper may have come out.
import type { PrinterErrorCode } from "../../../shared/printing/printer-errors.ts";
import { AppError } from "../../runtime/errors.ts";

/** NOT_SENT: printing again is safe. UNKNOWN: somebody has to look at the printer first. */
export type SubmissionState = "NOT_SENT" | "UNKNOWN";

export class PrinterJobError extends AppError {
  readonly submissionState: SubmissionState;

  constructor(error: AppError, submissionState: SubmissionState) {
    super(error.code, error.message);
    this.name = "PrinterJobError";
    this.cause = error;
    this.submissionState = submissionState;
  }
}

export const printerError = (code: PrinterErrorCode, message: string) => new AppError(code, message);

const failuresBeforeSending: ReadonlySet<string> = new Set<PrinterErrorCode>([
  "PRINTER_NOT_CONFIGURED",
  "PRINTER_NOT_FOUND",
  "PRINTER_WINDOW_UNAVAILABLE",
  "PRINTER_LAYOUT_FAILED",
  "PRINTER_SETTINGS_INVALID",
  "PRINTER_DISCOVERY_TIMEOUT",
  "PRINTER_PREPARATION_TIMEOUT",
  "PRINTER_LOAD_FAILED",
  "PRINTER_RECEIPT_BUSY",
]);

export function isPrinterJobDefinitelyNotSent(error: unknown): error is AppError {
  if (error instanceof PrinterJobError) return error.submissionState === "NOT_SENT";
  return error instanceof AppError && failuresBeforeSending.has(error.code);
}

export const jobFailed = (message = "") =>
  printerError("PRINTER_JOB_FAILED", message.trim() || "Le travail d’impression a échoué.");

/** Translates the reason that the desktop gives for a document it was handed but did not print. */
export function printerJobFailureError(reason: string): PrinterJobError {
  if (/cancel|annul/i.test(reason)) {
    return new PrinterJobError(printerError("PRINTER_JOB_CANCELLED", "Impression annulée."), "NOT_SENT");
  }
  if (/invalid printer settings/i.test(reason)) {
    const message = "Les paramètres de l’imprimante sont invalides. Actualisez les imprimantes, puis réessayez.";
    return new PrinterJobError(printerError("PRINTER_SETTINGS_INVALID", message), "NOT_SENT");
  }
  return new PrinterJobError(jobFailed(reason), "UNKNOWN");
}
