// The receipt of a sale. Every print or preview that a user asks for counts as a reprint and needs those permissions.
import { dayOf } from "../../../shared/days.ts";
import { receiptHtml } from "../../../shared/printing/sale-receipt.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getSettingsForStore } from "../../access/settings/settings.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { isTrainingMode } from "../../runtime/profile.ts";
import { idSchema } from "../../runtime/schemas.ts";
import { loadSaleToHandOver, mapSale, type StoredSale } from "../../sales/history/sale-records.ts";
import { printerError } from "../jobs/job-errors.ts";
import { previewHtmlReceipt } from "../jobs/preview.ts";
import type { SentJob } from "../jobs/print-job.ts";
import { logPrinterWarning, type PrintJobResult, printJobResult } from "../print-audit.ts";
import { recordReceiptOutcome, sendManualReceipt } from "./receipt-claim.ts";
import { runManualPrintRequest } from "./receipt-guards.ts";
import { printOnReceiptPrinter, receiptDocumentOptions } from "./receipt-printer.ts";

export async function printReceipt(token: string, saleId: string): Promise<PrintJobResult> {
  // The id is checked before it becomes part of the key. A second press in the same session joins
  // the running request here, ahead of the permission check and the claim.
  return runManualPrintRequest(token, `sale:${idSchema.parse(saleId)}`, async () => {
    // Permissions come before the claim: a refused reprint must not cost the sale its automatic receipt.
    const { session, sale } = authorizeReceiptReprint(token, saleId);
    const { storeId, userId } = session;
    // The document is ready before `sendManualReceipt` writes its row, so an error in the settings
    // or the page leaves no attempt on record.
    const receipt = await prepareReceipt(sale, true);
    const context = { storeId, userId, saleId: sale.id, saleReference: sale.reference };
    // If another print of this sale is running, this call is refused with PRINTER_RECEIPT_BUSY,
    // and the callback never runs.
    return sendManualReceipt(context, async () => {
      const { printerName } = await receipt.send();
      // The row is written only after the send has succeeded. If writing it fails, the reply is
      // still `ok` and carries the warning code.
      const warningCode = recordReceiptOutcome(context, "receipt.reprinted", {
        saleId: sale.id,
        saleReference: sale.reference,
        originalCreatedAt: sale.createdAt,
        printerName,
        trainingMode: isTrainingMode(),
      });
      return printJobResult(printerName, warningCode);
    });
  });
}

/**
 * A preview needs the same permissions as a print and shows the page marked as a copy, but it
 * skips the claim and the audit.
 */
export async function previewReceipt(token: string, saleId: string): Promise<{ ok: true }> {
  const { sale } = authorizeReceiptReprint(token, saleId);
  const { html } = await prepareReceipt(sale, true);
  await previewHtmlReceipt(html);
  return { ok: true };
}

/** The first print of a receipt, which is not marked as a copy. Call it through `sendAutomaticReceiptOnce`. */
export async function printAutomaticReceipt(sale: StoredSale): Promise<SentJob> {
  // The page goes out without a permission check, a claim or an outcome row of its own;
  // `sendAutomaticReceiptOnce` adds the last two.
  const receipt = await prepareReceipt(sale, false);
  return receipt.send();
}

/**
 * The HTML is fixed here, with the settings and the time of this moment, and `send` prints exactly
 * that text. A preview takes only `html`, so nothing is sent to a printer.
 */
async function prepareReceipt(sale: StoredSale, reprint: boolean) {
  const settings = getSettingsForStore(sale.storeId);
  const options = { ...(await receiptDocumentOptions(settings)), reprint, printedAt: now() };
  // Both fields are undefined for a sale without a customer. Whether they are printed depends on
  // the receipt settings.
  const contact = { customerPhone: sale.customer?.phone, customerEmail: sale.customer?.email };
  const html = receiptHtml({ ...mapSale(sale), ...contact }, settings, options);
  const send = () =>
    printOnReceiptPrinter(html, settings).catch((error) => {
      const data = { saleId: sale.id, reprint };
      logPrinterWarning("printer.receipt_failed", "Receipt printing did not complete.", error, data);
      // The same error has to go on: the claim code examines it to decide whether to record that
      // the receipt was surely not sent.
      throw error;
    });
  return { html, send };
}

/**
 * The session is checked first, because loading the sale depends on it, and the age of the receipt
 * can only be judged from the loaded sale.
 */
function authorizeReceiptReprint(token: string, saleId: string): { session: SessionContext; sale: StoredSale } {
  const session = requireAuth(token, "sales.reprint_receipt");
  const sale = loadSaleToHandOver(session, idSchema.parse(saleId));
  if (isHistoricalReceipt(sale) && !can(session, "sales.reprint_old_receipt")) {
    throw printerError(
      "RECEIPT_OLD_PERMISSION_REQUIRED",
      "La réimpression d’un reçu d’une session clôturée ou d’un jour précédent exige le droit « Réimprimer un ancien reçu ».",
    );
  }
  return { session, sale };
}

/** A receipt gets old when its cash day closes. Without a cash day, it does at midnight. */
function isHistoricalReceipt({ storeId, cashSessionId, createdAt }: StoredSale): boolean {
  // Calendar days are compared, not elapsed hours: a sale made at 23:50 is already old at 00:10.
  if (cashSessionId === null) return dayOf(createdAt) !== dayOf(now());
  // The age of the sale plays no part here: one made 25 hours ago is still current while its cash
  // day is open. If no open cash day with this id is found in the store, the receipt counts as
  // old.
  return getDatabaseClient().count("CashSession", { id: cashSessionId, storeId, status: "OPEN" }) === 0;
}
