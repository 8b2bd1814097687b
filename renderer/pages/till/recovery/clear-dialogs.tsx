// The two questions that stand before the loss of a ticket.
import { TriangleAlert } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, ConfirmDialog, ErrorLine, Modal, Notice } from "../../../shell/kit/index.ts";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillState } from "../store/use-till.ts";
import { leftoversText } from "../ticket/leftovers.ts";
import { clearTicket } from "./recovery-actions.ts";
import { withRefund } from "./refund.ts";
import { clearTicketForReturn, openSuspensionDialog } from "./suspension-actions.ts";

/**
 * leftoversText has the first word; only when it gives null or undefined does the usual
 * description appear, passed through withRefund together with the payments. While the till is busy
 * the dialog is marked so, and dialogError shows up inside it.
 */
export function ClearTicketDialog() {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const { ticket, settings, busy, dialogError } = state;
  // Counts lines and payments, not quantities or amounts.
  const contents = { items: ticket.lines.length, payments: ticket.payments.length };
  return (
    <ConfirmDialog
      open
      aria-label={t("sales.posUi.clearDialog.aria")}
      title={t("sales.posUi.clearDialog.title")}
      icon={TriangleAlert}
      tone="danger"
      confirmLabel={t("sales.posUi.quick.clear")}
      busy={busy !== null}
      error={dialogError}
      onConfirm={() => clearTicket(till)}
      onCancel={() => closeDialog(till)}
    >
      <p>
        {leftoversText(state, t) ??
          withRefund(t("sales.posUi.clearDialog.description", contents), ticket.payments, settings.currency, t)}
      </p>
    </ConfirmDialog>
  );
}

/**
 * Stands between a begun ticket and the return flow, and offers to cancel, to clear or to suspend.
 * A ticket without lines cannot be suspended, so that button is then left out, and with it the
 * autofocus. It passes "return" to openSuspensionDialog, which the suspend panel calls without a
 * second argument.
 */
export function ReturnGuard() {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const { ticket, busy, dialogError } = state;
  const close = () => closeDialog(till);
  // One flag holds back all the buttons, as closeDisabled does for the modal's own, so no second
  // step starts while the first is still running.
  const button = { type: "button", disabled: busy !== null } as const;
  return (
    <Modal
      open
      aria-label={t("sales.posUi.returnGuard.aria")}
      eyebrow={t("sales.posUi.returnGuard.eyebrow")}
      title={t("sales.posUi.returnGuard.title")}
      closesOnEscape={false}
      closeDisabled={busy !== null}
      onClose={close}
      footer={
        <>
          <Button {...button} variant="ghost" onClick={close}>
            {t("common.actions.cancel")}
          </Button>
          <Button {...button} variant="secondary" onClick={() => clearTicketForReturn(till)}>
            {t("sales.posUi.returnGuard.clear")}
          </Button>
          {ticket.lines.length > 0 && (
            <Button {...button} autoFocus onClick={() => openSuspensionDialog(till, "return")}>
              {t("sales.posUi.returnGuard.suspend")}
            </Button>
          )}
        </>
      }
    >
      <Notice tone="warning">{leftoversText(state, t) ?? t("sales.posUi.returnGuard.description")}</Notice>
      <ErrorLine>{dialogError}</ErrorLine>
    </Modal>
  );
}
