import { storedKey } from "../../../../shared/translations/index.ts";
import { errorMessage } from "../../../shell/errors.ts";
import { activeRecovery, isOccupied, type TillState } from "../store/state.ts";
import { type Till, watch } from "../store/till.ts";
import { peripheralWarning } from "./peripherals.ts";

type Sale = NonNullable<TillState["lastSale"]>;

/** Resolves to the warning for the cashier. Nothing that fails here undoes the sale. */
export const runPeripherals = (till: Till, request: { saleId: string; receiptOnly?: boolean }) =>
  till.peripherals.request(request).then((result) => peripheralWarning(result, till.t), errorMessage);

/** A sale that is found completed, as after a crash, still gets its automatic receipt. The drawer stays shut. */
export function watchCompletedSale(till: Till): () => void {
  const saleIdOf = (state: TillState) => (isOccupied(state) ? undefined : activeRecovery(state)?.sale?.id);
  return watch(
    till,
    (state) => [saleIdOf(state)],
    (state, signal) => {
      const saleId = saleIdOf(state);
      till.set({ arePeripheralsPending: saleId !== undefined });
      if (saleId === undefined) return;
      void runPeripherals(till, { saleId, receiptOnly: true }).then((receiptError) => {
        if (!signal.aborted) till.set({ arePeripheralsPending: false, receiptError });
      });
    },
  );
}

export const canPrintReceipt = (state: TillState): boolean =>
  state.can("sales.reprint_receipt") && !state.isPrinting && !state.arePeripheralsPending && state.busy !== "checkout";

export const canPreviewReceipt = (state: TillState): boolean =>
  state.can("sales.reprint_receipt") && !state.isPreviewing;

export async function printReceipt(till: Till, { id: saleId, reference }: Sale): Promise<void> {
  if (!canPrintReceipt(till.get())) return;
  till.set({ isPrinting: true, receiptError: null });
  try {
    const { warningCode } = await till.service.printer.printReceipt({ token: till.token, saleId });
    till.peripherals.forget(saleId);
    if (warningCode) warn(till, till.t(storedKey("errors", warningCode)), "neutral");
    else till.notify(till.t("sales.posUi.recovery.receiptPrinted", { reference }), "good");
  } catch (failure) {
    warn(till, errorMessage(failure), "bad");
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
    warn(till, errorMessage(failure), "bad");
  } finally {
    till.set({ isPreviewing: false });
  }
}

/** The toast goes away; the completed sale keeps the text while it is shown. */
function warn(till: Till, receiptError: string, tone: "neutral" | "bad"): void {
  till.set({ receiptError });
  till.notify(receiptError, tone);
}
