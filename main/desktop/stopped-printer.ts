import { getPrinterStatusDiagnostics } from "../../shared/printing/printer-status.ts";
import { translate } from "../../shared/translations/index.ts";
import type { PrintOutcome } from "./desktop.ts";

/** The outcome of a job for a printer that has stopped, with the reasons that its status bits give. */
export function stoppedPrinter(printer: string, status: number): PrintOutcome {
  const reasons = getPrinterStatusDiagnostics(status).map(({ key }) =>
    translate("fr", `settings.devices.printerStatus.${key}`),
  );
  return { sent: false, reason: `L’imprimante « ${printer} » est arrêtée : ${reasons.join(" · ")}.` };
}
