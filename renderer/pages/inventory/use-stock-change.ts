/*
 * Carries a stock change from a form to the stock service. The target's present stock is fetched
 * first, the preview is worked out from it and the typed form, and sending is possible only when
 * target, permission and preview all allow it. After a successful send the form's own callback
 * runs and the stock is fetched again, which renews the preview. Failures of fetching and of
 * sending both end up in the Failure that the caller hands in.
 */
import { targetKey } from "../../../shared/catalog/stock-target-key.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useRuntimeSettings } from "../../shell/contexts/runtime-settings.tsx";
import { useAction } from "../../shell/hooks/use-action.ts";
import { type Failure, useReportedError } from "../../shell/hooks/use-failure.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { service } from "../../shell/service.ts";
import { type ChangeMode, previewChange, type StockChangeForm } from "./stock-change.ts";
import type { InventoryTarget } from "./stock-targets.ts";

/**
 * A count needs two permissions, while a delta needs only the first of them, so a user may be
 * allowed DELTA and still be refused COUNTED.
 */
export function useAllowedModes(): Record<ChangeMode, boolean> {
  const { can } = useAuth();
  return {
    SUPPLY: can("stock.receive"),
    COUNTED: can("stock.adjust") && can("stock.correct_inventory"),
    DELTA: can("stock.adjust"),
  };
}

/** One form that changes stock: the present stock of its target, what the typed amount leads to, and its sending. */
export function useStockChange(target: InventoryTarget | undefined, form: StockChangeForm, failure: Failure) {
  const { t } = useI18n();
  const token = useToken();
  const isAllowed = useAllowedModes()[form.mode];
  const isEnrolled = useRuntimeSettings().settings?.isEnrolled;
  const saving = useAction(failure);
  const { stock, reload } = useSnapshot(target, failure);
  const preview = previewChange(form, stock, t);
  // The callers use this to enable their button, and send checks it again before it does anything.
  const canSend = target !== undefined && isAllowed && preview.isComplete;

  async function send(onSent: () => void): Promise<boolean> {
    const { amount } = preview;
    // The test for null also narrows the type, since sendChange takes a plain number. False is
    // returned without a request.
    if (!canSend || amount === null) return false;
    const done = t(form.mode === "SUPPLY" ? "inventory.toasts.supplied" : "inventory.toasts.adjusted");
    return saving.run(
      async () => {
        // Must be awaited first: if it rejects, neither onSent nor the reload runs, so the form
        // keeps what was typed. The reload itself is not awaited, so saving does not stay busy for
        // it.
        await sendChange(token, target, form, amount);
        onSent();
        void reload();
      },
      { done },
    );
  }
  // The sales of another till that arrive after a count would be taken off a second time.
  const countHint = form.mode === "COUNTED" && isEnrolled ? t("inventory.validation.countedClosed") : undefined;
  return { ...preview, stock, countHint, canSend, isSaving: saving.isBusy, send };
}

/** Asked again when the page learns of another stock, as after a change through another form. */
function useSnapshot(target: InventoryTarget | undefined, { report }: Failure) {
  const token = useToken();
  const { data, error, reload } = useLatest(
    target
      ? () => service.stock.getProductStock({ token, productId: target.productId, variantId: target.variantId })
      : null,
    [token, target?.key, target?.stockQuantity],
  );
  useReportedError(error, report);
  // While the target changes, the data at hand can still be that of the former one. Comparing the
  // keys gives null until the right answer is there, so no preview is reckoned from another
  // product's stock.
  return { stock: data && targetKey(data) === target?.key ? data.stockQuantity : null, reload };
}

/**
 * An empty reference is sent as null in every mode. An empty reason becomes null only for a
 * supply; an adjustment sends it as typed.
 */
function sendChange(token: string, { productId, variantId }: InventoryTarget, form: StockChangeForm, amount: number) {
  const { mode, reason } = form;
  const change = { productId, variantId, reference: form.reference || null };
  if (mode === "SUPPLY") {
    return service.stock.supplyStock({ token, supply: { ...change, quantity: amount, reason: reason || null } });
  }
  // The same amount means two things: 12 in COUNTED is sent as a countedStock of 12, the new
  // level, while 12 in DELTA is sent as a delta of 12, a difference.
  const counted = mode === "COUNTED" ? { countedStock: amount } : { delta: amount };
  return service.stock.adjustStock({ token, adjustment: { ...change, ...counted, reason } });
}
