// The printers that the system knows. Nothing is cached: a printer can be plugged in at any time.
import { z } from "zod";
import { compareNames } from "../../../shared/name-order.ts";
import { withinTimeLimit } from "../../../shared/runtime/time-limit.ts";
import { type DesktopPrinter, getDesktop } from "../../desktop/desktop.ts";
import { PrinterJobError, printerError } from "./job-errors.ts";

/** A printer named in a request. Left out, it stands for the configured printer; null names none. */
export const printerNameSchema = z.string().trim().min(1).max(200).nullish();

const printerDiscoveryTimeoutMs = 15_000;

/** The default printer first, then by display name. */
export async function listSystemPrinters(): Promise<DesktopPrinter[]> {
  const printers = await withinTimeLimit(getDesktop().listPrinters(), printerDiscoveryTimeoutMs, discoveryTimeout);
  return printers
    .map((printer) => ({ ...printer, displayName: printer.displayName || printer.name }))
    .sort((a, b) => Number(b.isDefault) - Number(a.isDefault) || compareNames(a.displayName, b.displayName));
}

function discoveryTimeout(): PrinterJobError {
  const message =
    "Windows n’a pas répondu à la recherche des imprimantes. Vérifiez le service d’impression puis actualisez la liste.";
  return new PrinterJobError(printerError("PRINTER_DISCOVERY_TIMEOUT", message), "NOT_SENT");
}

/** The system name of the printer for a job. Null leaves the choice to the user, in the print dialog. */
export function selectSystemPrinter(
  printers: readonly DesktopPrinter[],
  requestedName: string | null,
  silent: boolean,
): string | null {
  if (printers.length === 0) {
    throw printerError(
      "PRINTER_NOT_CONFIGURED",
      "Windows ne signale aucune imprimante disponible. Vérifiez l’installation, puis actualisez les imprimantes.",
    );
  }
  const requested = requestedName?.trim();
  // Names are compared here because a spooler would also accept them in another letter case.
  if (requested && printers.some(({ name }) => name === requested)) return requested;
  if (!silent) return null;
  if (requested) throw printerError("PRINTER_NOT_FOUND", `L’imprimante système « ${requested} » est introuvable.`);
  const defaultPrinter = printers.find(({ isDefault }) => isDefault);
  if (defaultPrinter) return defaultPrinter.name;
  throw printerError("PRINTER_NOT_CONFIGURED", "Aucune imprimante par défaut n’est configurée dans Windows.");
}
