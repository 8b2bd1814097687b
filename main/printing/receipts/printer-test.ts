// The printers block of the settings page.
import { receiptHtml } from "../../../shared/printing/sale-receipt.ts";
import { buildReceiptPreviewSale } from "../../../shared/printing/sample-sale.ts";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { translate } from "../../../shared/translations/index.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { getSettingsForStore, requireSettingsPermissions } from "../../access/settings/settings.ts";
import type { DesktopPrinter } from "../../desktop/desktop.ts";
import { now } from "../../runtime/clock.ts";
import { isTrainingMode } from "../../runtime/profile.ts";
import { printerError } from "../jobs/job-errors.ts";
import { listSystemPrinters, printerNameSchema } from "../jobs/system-printers.ts";
import { logPrinterWarning, type PrintJobResult, printJobResult, recordPrinterAudit } from "../print-audit.ts";
import { printOnReceiptPrinter, receiptDocumentOptions } from "./receipt-printer.ts";

/**
 * The function is not async, so a missing permission throws at the call itself and not through the
 * returned promise.
 */
export function listPrinters(token: string): Promise<DesktopPrinter[]> {
  requireSettingsPermissions(token, "settings.peripherals.read");
  return listSystemPrinters();
}

/** Only the saved configuration is tested: a printer name, when given, must be the saved one. */
export async function testPrinter(token: string, printerName?: string | null): Promise<PrintJobResult> {
  // Both permissions are needed: a session that may read the peripherals can list the printers but
  // gets FORBIDDEN here.
  const { storeId, userId } = requireSettingsPermissions(
    token,
    "settings.peripherals.read",
    "settings.peripherals.printer.test",
  );
  const settings = getSettingsForStore(storeId);
  const savedName = settings.defaultPrinter;
  const requestedName = printerNameSchema.parse(printerName);
  // `undefined` means that the caller named no printer. `null` is compared like a name, so it
  // passes only when no printer is saved: with "Caisse" saved, both `null` and "Bureau" are
  // refused.
  if (requestedName !== undefined && requestedName !== savedName) {
    throw printerError(
      "PRINTER_SETTINGS_UNSAVED",
      "Enregistrez les paramètres de l’imprimante et du reçu avant de lancer le test.",
    );
  }

  const entry = { storeId, userId, action: "printer.tested", entityType: "CompanySettings", entityId: settings.id };
  // Both outcomes go through this closure. It hands back a warning code when the row can't be
  // written, so an audit failure can't replace the result of the print.
  const audit = (metadata: { printerName: string | null; [member: string]: unknown }) =>
    recordPrinterAudit(() => writeAuditLog({ ...entry, metadata }), { storeId, printerName: metadata.printerName });
  // The page is built ahead of the `try`, so an error in building it reaches the caller without a
  // FAILED row: those rows are about printing.
  const html = await testPageHtml(settings);
  try {
    // The explicit `true` overrides the default that `printOnReceiptPrinter` takes from the
    // settings, so no dialog opens even in a store whose receipts show one.
    const sent = await printOnReceiptPrinter(html, settings, true);
    return printJobResult(sent.printerName, audit({ ...sent, status: "SENT", trainingMode: isTrainingMode() }));
  } catch (error) {
    // A thrown value that is no Error, or an Error with an empty message, gets the fallback text,
    // so the row has a message in either case.
    const message = (error instanceof Error && error.message) || "Erreur imprimante inconnue.";
    audit({ printerName: savedName, status: "FAILED", message });
    const data = { storeId, printerName: savedName };
    logPrinterWarning("printer.test_failed", "Printer diagnostic did not complete.", error, data);
    // The original error goes on to the caller, with its code and message intact.
    throw error;
  }
}

async function testPageHtml(settings: SettingsDetail): Promise<string> {
  const { identity } = settings.receiptConfig;
  const notice = translate(settings.displayLanguage, "receiptDocument.printerTest");
  // The notice stays on the first line and the store's own header follows on the next. With an
  // empty header, the notice stands alone without a trailing line break.
  const headerMessage = identity.headerMessage ? `${notice}\n${identity.headerMessage}` : notice;
  // Both spreads copy, so the saved settings stay unchanged. The replaced reference and header
  // have to come after the spreads to win over the values in them.
  return receiptHtml(
    { ...buildReceiptPreviewSale(settings, now()), reference: "TEST-NON-FISCAL" },
    { ...settings, receiptConfig: { ...settings.receiptConfig, identity: { ...identity, headerMessage } } },
    await receiptDocumentOptions(settings),
  );
}
