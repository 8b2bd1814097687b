// Paper that was sent is never reported as a failure because of its audit row: the user would print it again.
import { technicalLogger } from "../runtime/technical-log.ts";

export type PrintWarningCode = "PRINTER_AUDIT_FAILED";

/** The reply of every print request. */
export interface PrintJobResult {
  ok: true;
  /** Null when the user chose the printer in the dialog. */
  printerName: string | null;
  simulated: false;
  warningCode?: PrintWarningCode;
}

export const printJobResult = (printerName: string | null, warningCode?: PrintWarningCode): PrintJobResult => ({
  ok: true,
  printerName,
  simulated: false,
  ...(warningCode && { warningCode }),
});

/** Runs the audit write that follows a print. A failure is logged with `data` and comes back as a warning code. */
export function recordPrinterAudit(
  write: () => void,
  data: Record<string, unknown>,
  message = "The printer operation audit could not be recorded.",
): PrintWarningCode | undefined {
  try {
    write();
    return undefined;
  } catch (error) {
    logPrinterWarning("printer.audit_failed", message, error, data);
    return "PRINTER_AUDIT_FAILED";
  }
}

export function logPrinterWarning(event: string, message: string, error: unknown, data: Record<string, unknown>): void {
  void technicalLogger.warn({ category: "printer", event, message, error, data });
}
