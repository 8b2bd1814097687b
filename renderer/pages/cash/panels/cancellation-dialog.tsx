/*
 * Asks for a reason and an approval before a cash operation is cancelled. The state, the sending
 * and the failures are held by useCancellation; only the layout is here.
 */
import { ApprovalFields } from "../../../shell/approval-fields.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Field, Modal } from "../../../shell/kit/index.ts";
import { SettlementNotice } from "../settlement-notice.tsx";
import { type CancellationProps, useCancellation } from "../use-cancellation.ts";

/**
 * The keep button is of type button, so it leaves without submitting, and it calls the caller's
 * onClose directly, while the modal's own closing goes through close from the hook. The confirm
 * button has no click handler and works through the modal's onSubmit.
 */
export function CancellationDialog(props: CancellationProps) {
  const { t } = useI18n();
  const { close, field, error, isBusy, submit } = useCancellation(props);
  // Lower case because the name is placed inside a sentence.
  const operation = t(`cashOperations.action.${props.operation.type}`).toLowerCase();
  return (
    <Modal
      open
      title={t("cashOperations.cancel.title")}
      error={error}
      closeDisabled={isBusy}
      onClose={close}
      onSubmit={submit}
      footer={
        <>
          <Button type="button" variant="secondary" disabled={isBusy} onClick={props.onClose}>
            {t("cashOperations.cancel.keep")}
          </Button>
          <Button variant="danger" loading={isBusy}>
            {t("cashOperations.cancel.confirm")}
          </Button>
        </>
      }
    >
      <p>{t("cashOperations.cancel.description", { operation })}</p>
      <SettlementNotice operation={props.operation} />
      <Field label={t("cashOperations.cancel.reason")} required maxLength={300} {...field("reason")} />
      <ApprovalFields field={field} />
    </Modal>
  );
}
