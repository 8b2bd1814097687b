import { printerErrorText } from "../../../../shared/printing/printer-errors.ts";
import { storedKey, type Translate } from "../../../../shared/translations/index.ts";
import { serviceSentence } from "../../../shell/errors.ts";
import type { SalePeripheralsResult } from "../store/records.ts";

interface PeripheralRequest {
  saleId: string;
  receiptOnly?: boolean;
}

export type PeripheralDispatcher = ReturnType<typeof createCompletedSalePeripheralDispatcher>;

/** Asks for the receipt and the drawer of a sale once. Whoever asks again gets the same answer, unless it failed. */
export function createCompletedSalePeripheralDispatcher(
  invoke: (request: PeripheralRequest) => Promise<SalePeripheralsResult>,
) {
  let last: { saleId: string; answer: Promise<SalePeripheralsResult> } | null = null;
  return {
    request(request: PeripheralRequest): Promise<SalePeripheralsResult> {
      if (last?.saleId === request.saleId) return last.answer;
      const answer = invoke(request);
      last = { saleId: request.saleId, answer };
      answer.catch(() => {
        if (last?.answer === answer) last = null;
      });
      return answer;
    },
    forget(saleId: string): void {
      if (last?.saleId === saleId) last = null;
    },
  };
}

/** What went wrong with the receipt or the drawer; null when all went well. */
export function peripheralWarning(result: SalePeripheralsResult, t: Translate): string | null {
  const { print, printErrorCode, printMessage, printWarningCode, drawer, drawerMessage } = result;
  const parts = [
    print === "FAILED" && (printErrorCode ? printerErrorText(printErrorCode, printMessage ?? "", t) : printMessage),
    printWarningCode && t(storedKey("errors", printWarningCode)),
    (drawer === "FAILED" || drawer === "NOT_CONFIGURED") &&
      drawerMessage &&
      serviceSentence(drawerMessage, t("cashDrawer.toasts.failed")),
  ];
  return parts.filter(Boolean).join(" · ") || null;
}
