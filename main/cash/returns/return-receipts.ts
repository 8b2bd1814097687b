// The receipt of a return, cancelled or not: on paper, or in the preview window.
import { returnReceiptHtml } from "../../../shared/printing/return-receipt.ts";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getSettingsForStore } from "../../access/settings/settings.ts";
import { previewHtmlReceipt } from "../../printing/jobs/preview.ts";
import {
  logPrinterWarning,
  type PrintJobResult,
  printJobResult,
  recordPrinterAudit,
} from "../../printing/print-audit.ts";
import { runManualPrintRequest, withReceiptOperation } from "../../printing/receipts/receipt-guards.ts";
import { printOnReceiptPrinter, receiptDocumentOptions } from "../../printing/receipts/receipt-printer.ts";
import { isTrainingMode } from "../../runtime/profile.ts";
import { idSchema } from "../../runtime/schemas.ts";
import { loadReturn, mapReturnDetail, type ReturnDetail } from "./return-detail.ts";

/**
 * Permission, id and data are checked before the print guards are entered, so a refused request
 * takes no hold of the document. Both guards get the same `documentId`, by which requests for one
 * return are recognized.
 */
export async function printReturnReceipt(token: string, id: string): Promise<PrintJobResult> {
  const { session, detail, settings } = readReceipt(token, id);
  const documentId = `return:${detail.id}`;
  return runManualPrintRequest(token, documentId, () =>
    withReceiptOperation(session.storeId, documentId, false, () => print(session, detail, settings)),
  );
}

/**
 * Needs the same permission as printing, but goes through neither the print guards nor the print
 * audit.
 */
export async function previewReturnReceipt(token: string, id: string): Promise<{ ok: true }> {
  const { detail, settings } = readReceipt(token, id);
  await previewHtmlReceipt(await receiptHtml(detail, settings));
  return { ok: true };
}

/**
 * Reads once for the whole request: the print job works with this detail and these settings, even
 * if it has to wait.
 */
function readReceipt(token: string, id: string) {
  const session = requireAuth(token, "returns.read");
  const detail = mapReturnDetail(loadReturn(session.storeId, idSchema.parse(id)));
  return { session, detail, settings: getSettingsForStore(session.storeId) };
}

/**
 * Shared by paper and preview, so that both show the same content.
 */
const receiptHtml = async (detail: ReturnDetail, settings: SettingsDetail): Promise<string> =>
  returnReceiptHtml(detail, settings, await receiptDocumentOptions(settings));

async function print(
  { storeId, userId }: SessionContext,
  detail: ReturnDetail,
  settings: SettingsDetail,
): Promise<PrintJobResult> {
  // Goes with the log entries of a failed print and of a failed audit, so that they can be traced
  // to the return.
  const logged = { storeId, returnId: detail.id };
  try {
    const { printerName } = await printOnReceiptPrinter(await receiptHtml(detail, settings), settings);
    const entry = { storeId, userId, action: "return.receipt_printed", entityType: "SaleReturn", entityId: detail.id };
    // Passed on as a function, not called here, so that `recordPrinterAudit` can turn a failed
    // write into a warning. An error thrown at this point would report a failure for a receipt
    // that is already printed, and invite a second one.
    const audit = () => writeAuditLog({ ...entry, metadata: { printerName, trainingMode: isTrainingMode() } });
    return printJobResult(printerName, recordPrinterAudit(audit, logged));
  } catch (error) {
    // Building the HTML happens inside the `try` too, so its errors are logged like those of the
    // printer. The error is thrown again because the caller must learn that the job did not
    // complete.
    logPrinterWarning("printer.return_receipt_failed", "Return receipt printing did not complete.", error, logged);
    throw error;
  }
}
