import { stoppedPrinterMessage } from "../../shared/printing/printer-errors.ts";
import type { PrintOutcome } from "./desktop.ts";

/** The outcome of a job for a printer that has stopped, with the reasons that its status bits give. */
export function stoppedPrinter(printer: string, status: number): PrintOutcome {
  return { sent: false, reason: stoppedPrinterMessage(printer, status) };
}
