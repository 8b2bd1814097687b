/*
 * Asks for a reason and cancels a sale through the service, then hands the updated sale to the
 * page and closes. A sale with a payment on an account gets a notice in place of the form, and no
 * confirm button. Closing by hand passes the leave guard once a reason has been typed, whereas
 * closing after success does not.
 */
import { useState } from "react";
import { isAccountPaymentMethod } from "../../../../shared/sales/payments.ts";
import type { SaleDetail } from "../../../../shared/sales/sale-detail.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { EarlierMonthNotice } from "../../../shell/earlier-month-notice.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { Button, Modal, Notice, TextAreaField } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";

interface CancelSaleDialogProps {
  sale: SaleDetail;
  /**
   * Gets the sale as the service returned it, which the page puts in place of the one it shows.
   */
  onCancelled: (sale: SaleDetail) => void;
  onClose: () => void;
}

export function CancelSaleDialog({ sale, onCancelled, onClose }: CancelSaleDialogProps) {
  const { id: saleId, createdAt } = sale;
  const { t } = useI18n();
  const token = useToken();
  const failure = useFailure();
  const cancelling = useAction(failure);
  const [text, setText] = useState("");
  // Spaces alone do not count: "  " becomes "", which keeps the confirm button disabled and the
  // leave guard quiet.
  const reason = text.trim();
  const leave = useLeaveGuard(reason !== "", unsavedChangesQuestion(t));
  const close = () => leave(onClose);
  // The service refuses to cancel it.
  const usesAccounts = sale.payments.some(({ method }) => isAccountPaymentMethod(method));

  const cancel = () =>
    cancelling.run(
      async () => {
        // The modal keeps its submit handler even when the form is replaced by the notice. No
        // reason can be typed then, so this check also stops that case before any request.
        if (!reason) throw new TranslatedError(t("sales.detail.cancelReasonRequired"));
        // If the request fails, neither callback runs, and the dialog stays open with the typed
        // reason.
        onCancelled(await service.sales.cancel({ token, saleId, reason }));
        // Calls `onClose` and not `close`: the reason is still in the field, so the guard would
        // ask about unsaved changes after a successful cancellation.
        onClose();
      },
      { done: t("sales.detail.toasts.cancelled") },
    );

  return (
    <Modal
      open
      title={t("sales.detail.cancelModalTitle")}
      error={failure.text}
      closeDisabled={cancelling.isBusy}
      onClose={close}
      onSubmit={cancel}
      footer={
        <>
          <Button type="button" variant="secondary" disabled={cancelling.isBusy} onClick={close}>
            {t("common.actions.close")}
          </Button>
          {!usesAccounts && (
            <Button variant="danger" loading={cancelling.isBusy} disabled={!reason}>
              {t("sales.detail.confirmCancel")}
            </Button>
          )}
        </>
      }
    >
      {usesAccounts ? (
        <Notice tone="warning" slim>
          {t("sales.detail.cancelNeedsReturn")}
        </Notice>
      ) : (
        <>
          <Notice tone="warning" slim title={t("sales.detail.sensitiveAction")}>
            {`${t("sales.detail.cancelWarning")} ${t("sales.detail.cancelClosedDay")}`}
          </Notice>
          <EarlierMonthNotice createdAt={createdAt} />
          <TextAreaField
            label={t("sales.detail.cancelReason")}
            data-touch-label={t("sales.detail.cancelReasonTouchLabel")}
            placeholder={t("sales.detail.cancelReasonPlaceholder")}
            required
            rows={4}
            maxLength={300}
            value={text}
            onValue={setText}
          />
        </>
      )}
    </Modal>
  );
}
