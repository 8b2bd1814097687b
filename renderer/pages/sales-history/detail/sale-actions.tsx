/*
 * Offers what can be done with one sale: cancel it, copy its number, preview or reprint the
 * receipt, start a return or open the audit page. Permissions and the state of the sale decide
 * which buttons are enabled; the audit button is left out altogether without its permission.
 * Cancelling only calls back to the page, which opens the dialog.
 */
import { Clipboard, Printer, RotateCcw, Shield } from "lucide-react";
import { useLocation } from "react-router";
import type { SaleDetail, SaleStatus } from "../../../../shared/sales/sale-detail.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeMode } from "../../../shell/contexts/runtime-mode.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { Button, classNames } from "../../../shell/kit/index.ts";
import { PreviewButton, type ReceiptPrinting } from "../../../shell/receipts.tsx";
import { service } from "../../../shell/service.ts";
import styles from "../sales-history.module.css";

/**
 * A sale that is cancelled already, or of which even a part was refunded, can no longer be
 * cancelled from here.
 */
const lockedStatuses: readonly SaleStatus[] = ["CANCELLED", "REFUNDED", "PARTIALLY_REFUNDED"];
const secondary = { variant: "secondary", size: "sm" } as const;

interface SaleActionsProps {
  sale: SaleDetail;
  failure: Failure;
  printing: ReceiptPrinting;
  onCancel: () => void;
}

export function SaleActions({ sale, failure, printing, onCancel }: SaleActionsProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { isTraining } = useRuntimeMode();
  const notify = useToast();
  const goTo = useGoTo();
  // Where the sale was opened from. It is passed on to the new return, so that the way back is
  // still known after the detour.
  const { state } = useLocation();
  const { id, reference } = sale;
  // Preview and print send the same request, so the preview is also that of a reprint.
  const receipt = { token: useToken(), saleId: id, reprint: true };
  const canReprint = can("sales.reprint_receipt");
  // These are props for the print button. There `disabled` is written after the spread, joining
  // the permission with `print.disabled`; the other way round, the spread would overwrite the
  // permission check.
  const print = printing(
    id,
    () => service.printer.printReceipt(receipt),
    t("sales.detail.toasts.receiptPrinted", { reference }),
  );

  // The clipboard can refuse the write, or be absent outside a secure context. Both end in the
  // catch, where a neutral message tells that copying is unavailable.
  async function copyReference() {
    try {
      await navigator.clipboard.writeText(reference);
      notify(t("sales.detail.toasts.referenceCopied"), "good");
    } catch {
      notify(t("sales.detail.toasts.copyUnavailable"), "neutral");
    }
  }

  return (
    <div className={classNames("row", styles.actions)}>
      <Button
        variant="danger"
        size="sm"
        disabled={!can("sales.cancel") || lockedStatuses.includes(sale.status)}
        onClick={onCancel}
      >
        {t("sales.detail.cancelSale")}
      </Button>
      <Button {...secondary} icon={Clipboard} onClick={copyReference}>
        {t("sales.detail.copyNumber")}
      </Button>
      <PreviewButton
        size="sm"
        disabled={!canReprint}
        failure={failure}
        onPreview={() => service.printer.previewReceipt(receipt)}
      >
        {t("sales.detail.previewReceipt")}
      </PreviewButton>
      <Button {...secondary} icon={Printer} {...print} disabled={!canReprint || print.disabled}>
        {t(isTraining ? "sales.detail.printTrainingReceipt" : "sales.detail.reprint")}
      </Button>
      <Button
        {...secondary}
        icon={RotateCcw}
        disabled={!can("returns.create") || sale.returnableAmountCents <= 0}
        onClick={() => goTo(`/returns/new?sale=${encodeURIComponent(reference)}&id=${id}`, { state })}
      >
        {t("sales.detail.returns")}
      </Button>
      {can("audit.read") && (
        <Button {...secondary} icon={Shield} onClick={() => goTo("/audit")}>
          {t("sales.detail.audit")}
        </Button>
      )}
    </div>
  );
}
