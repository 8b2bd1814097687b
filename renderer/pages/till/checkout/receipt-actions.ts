import { storedKey } from "../../../../shared/translations/index.ts";
import { askAfterUnlock } from "../../../shell/after-unlock.ts";
import { applicationErrorCode, errorMessage, hasSessionEnded } from "../../../shell/errors.ts";
import { activeRecovery, type TillState } from "../store/state.ts";
import { type Till, watch } from "../store/till.ts";
import { peripheralWarning } from "./peripherals.ts";

type Sale = NonNullable<TillState["lastSale"]>;

/** Until the cashier begins the next sale. */
const isStillOpen = (till: Till, saleId: string) => till.get().record?.saleId === saleId;

/**
 * Nothing that fails here undoes the sale. A failure shows beside the sale, or in a toast once the next has begun. A till
 * that is locked while it records the sale, by its page or by the service alone, prints once it is unlocked.
 */
export async function runPeripherals(till: Till, { id: saleId, reference }: Sale, receiptOnly = false): Promise<void> {
  const { t, peripherals } = till;
  const ask = (onlyReceipt: boolean) => askAfterUnlock(() => peripherals.request({ saleId, receiptOnly: onlyReceipt }));
  let error: string | null;
  try {
    // The failed request may have opened the drawer. The service prints an automatic receipt once, however often it is asked.
    const result = await ask(receiptOnly).catch((failure) => {
      if (receiptOnly || hasSessionEnded(failure)) throw failure;
      return ask(true);
    });
    error = peripheralWarning(result, t);
  } catch (failure) {
    // The next session of this user finds the sale completed and prints its receipt.
    if (hasSessionEnded(failure)) return;
    // Goods of the sale have come back since it was paid, so it misses no receipt.
    if (receiptOnly && applicationErrorCode(failure) === "SALE_NOT_COMPLETED") return;
    error = errorMessage(failure);
  }
  if (!error) return;
  if (isStillOpen(till, saleId)) till.set({ receiptError: error });
  else till.notify(t("sales.posUi.toasts.lateFailure", { reference, error }), "bad");
}

/** A sale that is found completed, as after a crash, still gets its automatic receipt. The drawer stays shut. */
export function watchCompletedSale(till: Till): () => void {
  const foundSale = (state: TillState) => (state.isLocked ? null : activeRecovery(state)?.sale);
  return watch(
    till,
    (state) => [foundSale(state)?.id],
    (state) => {
      const sale = foundSale(state);
      if (!sale || sale.id === state.lastSale?.id) return;
      till.set({ lastSale: sale });
      void runPeripherals(till, sale, true);
    },
  );
}

export const canPrintReceipt = (state: TillState): boolean =>
  state.can("sales.reprint_receipt") && !state.isPrinting && state.busy !== "checkout";

export const canPreviewReceipt = (state: TillState): boolean =>
  state.can("sales.reprint_receipt") && !state.isPreviewing;

export async function printReceipt(till: Till, { id: saleId, reference }: Sale): Promise<void> {
  if (!canPrintReceipt(till.get())) return;
  till.set({ isPrinting: true, receiptError: null });
  try {
    const { warningCode } = await till.service.printer.printReceipt({ token: till.token, saleId });
    till.peripherals.forget(saleId);
    if (warningCode) warn(till, saleId, till.t(storedKey("errors", warningCode)), "neutral");
    else till.notify(till.t("sales.posUi.recovery.receiptPrinted", { reference }), "good");
  } catch (failure) {
    warn(till, saleId, errorMessage(failure), "bad");
  } finally {
    till.set({ isPrinting: false });
  }
}

/** Offered in the training profile only. */
export async function previewReceipt(till: Till, { id: saleId }: Sale): Promise<void> {
  if (!canPreviewReceipt(till.get())) return;
  till.set({ isPreviewing: true });
  try {
    await till.service.printer.previewReceipt({ token: till.token, saleId });
  } catch (failure) {
    warn(till, saleId, errorMessage(failure), "bad");
  } finally {
    till.set({ isPreviewing: false });
  }
}

/** The toast goes away; the completed sale keeps the text while it is shown. */
function warn(till: Till, saleId: string, receiptError: string, tone: "neutral" | "bad"): void {
  if (isStillOpen(till, saleId)) till.set({ receiptError });
  till.notify(receiptError, tone);
}
