// After a sale: its receipt and the drawer. Trouble with either is part of the reply and never fails the request.
import type { CashDrawerHardwareStatus } from "../../shared/cash/cash-drawer.ts";
import { isPrinterErrorCode, type PrinterErrorCode } from "../../shared/printing/printer-errors.ts";
import type { SettingsDetail } from "../../shared/settings/settings.ts";
import { requireAuth, type SessionContext } from "../access/session/session.ts";
import { getSettingsForStore } from "../access/settings/settings.ts";
import type { PrintWarningCode } from "../printing/print-audit.ts";
import { sendAutomaticReceiptOnce } from "../printing/receipts/receipt-claim.ts";
import { printsReceiptsSilently } from "../printing/receipts/receipt-printer.ts";
import { printAutomaticReceipt } from "../printing/receipts/sale-receipts.ts";
import { AppError } from "../runtime/errors.ts";
import { runIdempotentlyInProcess } from "../runtime/idempotency.ts";
import { idempotencyRequestHash } from "../runtime/request-hash.ts";
import { idSchema } from "../runtime/schemas.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { loadSaleToHandOver, type StoredSale } from "../sales/history/sale-records.ts";
import { openCashDrawerForSale } from "./drawer/open-drawer.ts";

/**
 * SENT can still carry a warning code, when the receipt went out but could not be audited. An
 * error code is present just for known printer errors; other failures have a message alone.
 */
interface ReceiptOutcome {
  print: "SKIPPED" | "SENT" | "FAILED";
  printMessage: string | null;
  printErrorCode?: PrinterErrorCode;
  printWarningCode?: PrintWarningCode;
}
/**
 * SKIPPED means that no opening was called for. Otherwise this is the status of the recorded
 * event, which may also be a failure.
 */
interface DrawerOutcome {
  drawer: "SKIPPED" | CashDrawerHardwareStatus;
  drawerMessage: string | null;
}
export type SalePeripheralsResult = ReceiptOutcome & DrawerOutcome;

const drawerSkipped: DrawerOutcome = { drawer: "SKIPPED", drawerMessage: null };

/** `receiptOnly` is for a sale found again after a restart: its customer has left, so the drawer stays shut. */
export async function completeSalePeripherals(
  token: string,
  requestedSaleId: string,
  { receiptOnly }: { receiptOnly: boolean },
): Promise<SalePeripheralsResult> {
  // No permission is named here, because loading the sale decides who may hand it over. Both
  // checks come before the shared run, so a caller who joins a run in progress has passed them
  // too.
  const session = requireAuth(token);
  const { storeId } = session;
  const saleId = idSchema.parse(requestedSaleId).trim();
  const sale = loadSaleToHandOver(session, saleId);
  // The two kinds of request need separate keys: a full request that joined a receipt-only run
  // would get its answer, and the drawer would stay shut.
  const key = `${saleId}:${receiptOnly ? "receipt" : "all"}`;
  const requestHash = idempotencyRequestHash({ saleId, storeId });
  return runIdempotentlyInProcess("complete-sale-peripherals", key, requestHash, async () => {
    if (sale.status !== "PAID") {
      throw new AppError("SALE_NOT_COMPLETED", "Les périphériques de fin de vente exigent une vente payée.");
    }
    const settings = getSettingsForStore(storeId);
    // Not awaited yet, so a network drawer can open while the printer is still busy. Both helpers
    // turn the errors of their work into outcomes, so neither promise is left to reject while the
    // other is awaited.
    const printing = printReceiptOnce(session, sale, settings);
    const opensDrawer = !receiptOnly && settings.peripheralConfig.cashDrawer.autoOpenAfterCashSale;
    const opening = opensDrawer ? openDrawer(session, sale, printing) : drawerSkipped;
    return { ...(await printing), ...(await opening) };
  });
}

async function printReceiptOnce(
  { storeId, userId }: SessionContext,
  sale: StoredSale,
  settings: SettingsDetail,
): Promise<ReceiptOutcome> {
  if (!settings.peripheralConfig.printer.autoPrintReceipt) return { print: "SKIPPED", printMessage: null };
  // Returns before the receipt is claimed, so the sale keeps its one automatic attempt for when
  // silent printing is set up.
  if (!printsReceiptsSilently(settings)) {
    return { print: "FAILED", printMessage: "L’impression automatique exige le mode silencieux." };
  }
  const { id: saleId, reference: saleReference } = sale;
  try {
    // Handed over without being run: the claim decides whether this sale may still print.
    const send = () => printAutomaticReceipt(sale);
    return await sendAutomaticReceiptOnce({ storeId, userId, saleId, saleReference }, send);
  } catch (error) {
    const message = failureMessage(error);
    const event = "printer.automatic_receipt_failed";
    void technicalLogger.warn({ category: "printer", event, message, error, data: { storeId, saleId } });
    const code = error instanceof AppError ? error.code : null;
    // Spreading `false` adds no field, so an error such as "disk full" is answered without a code.
    return { print: "FAILED", printMessage: message, ...(isPrinterErrorCode(code) && { printErrorCode: code }) };
  }
}

async function openDrawer(
  session: SessionContext,
  sale: StoredSale,
  printing: Promise<ReceiptOutcome>,
): Promise<DrawerOutcome> {
  try {
    // The callback awaits the receipt only if it is called, which happens for a printer driver
    // alone. A skipped or failed receipt gives false, and the drawer is then opened by a job of
    // its own.
    const opening = await openCashDrawerForSale(session, sale, async () => (await printing).print === "SENT");
    return opening ? { drawer: opening.hardwareStatus, drawerMessage: opening.hardwareMessage } : drawerSkipped;
  } catch (error) {
    const message = failureMessage(error);
    const event = "cash_drawer.automatic_flow_failed";
    void technicalLogger.warn({
      category: "cash_drawer",
      event,
      message,
      error,
      data: { storeId: sale.storeId, saleId: sale.id },
    });
    return { drawer: "FAILED", drawerMessage: message };
  }
}

/**
 * An error with a blank message, or a thrown value that is not an `Error`, gets the general text,
 * so a failed outcome has something to show.
 */
const failureMessage = (error: unknown): string =>
  error instanceof Error && error.message.trim() ? error.message : "Erreur périphérique inconnue.";
