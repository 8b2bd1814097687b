/*
 * Asks for a reason and a manager's approval, then has the service cancel a return. The form state
 * feeds the fields, the approval and the leave guard; the confirm button stays disabled until
 * there is both a reason and an approval. On success the caller's onCancelled runs before the
 * dialog closes. On failure the dialog stays open with its error.
 */
import { useState } from "react";
import { noApproval, wholeApproval, withoutPin } from "../../shell/approval.ts";
import { ApprovalFields } from "../../shell/approval-fields.tsx";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { EarlierMonthNotice } from "../../shell/earlier-month-notice.tsx";
import { textFields } from "../../shell/form-fields.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useDialogFailure } from "../../shell/hooks/use-failure.ts";
import { useIsMounted } from "../../shell/hooks/use-is-mounted.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { Button, Modal, Notice, TextAreaField } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import type { ReturnHeading } from "./records.ts";
import { explainRefusal } from "./return-messages.ts";

interface CancelReturnDialogProps {
  cancelled: ReturnHeading;
  /** The dialog stays busy until this has settled. */
  onCancelled: () => Promise<unknown>;
  /**
   * Called when the user leaves and after a successful cancellation, but not a second time if the
   * dialog has gone in the meantime.
   */
  onClose: () => void;
}

/** It can be closed while it works. The cancellation then goes on, and its outcome is a toast. */
export function CancelReturnDialog({
  cancelled: { id, returnNumber: number, createdAt },
  onCancelled,
  onClose,
}: CancelReturnDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const failure = useDialogFailure();
  const cancelling = useAction(failure);
  const isMounted = useIsMounted();
  const [form, setForm] = useState({ reason: "", ...noApproval });
  const field = textFields({ form, setForm, failure });
  const { reason } = form;
  // Null as long as the approval cannot be used, which keeps the confirm button disabled.
  const approval = wholeApproval(form);
  // Leaving asks a question when a reason has been typed; blanks alone do not count. While the
  // request runs there is no question, since closing then loses nothing.
  const leave = useLeaveGuard(reason.trim() !== "" && !cancelling.isBusy, unsavedChangesQuestion(t));
  const close = () => leave(onClose);

  const cancel = () =>
    cancelling.run(
      async () => {
        // Spreading a null approval adds no fields, so the input is valid in either case.
        const input = { id, reason, ...approval };
        // The handler made by explainRefusal has to throw again. If it returned normally, the
        // steps below would treat a refused cancellation as done.
        await service.returns
          .cancelReturn({ token, input })
          .catch(explainRefusal(t, { managerPinProvided: approval !== null }));
        // Awaited before closing, so a failure here also counts as a failure of the action.
        await onCancelled();
        if (isMounted()) onClose();
      },
      {
        done: t("returns.toasts.cancelled", { number }),
        // Drops the PIN and keeps the reason, so that a new attempt does not start from an empty
        // form.
        onFailure: () => setForm(withoutPin),
      },
    );

  return (
    <Modal
      open
      aria-label={t("returns.cancel.aria")}
      eyebrow={t("returns.cancel.eyebrow")}
      title={t("returns.cancel.title", { number })}
      error={failure.text}
      closesOnEscape={false}
      onClose={close}
      onSubmit={cancel}
      footer={
        <>
          <Button type="button" variant="secondary" onClick={close}>
            {t("common.actions.close")}
          </Button>
          <Button variant="danger" loading={cancelling.isBusy} disabled={!reason.trim() || !approval}>
            {t(cancelling.isBusy ? "returns.cancel.confirming" : "returns.cancel.confirm")}
          </Button>
        </>
      }
    >
      <Notice tone="warning" slim>
        {t("returns.cancel.warning")}
      </Notice>
      <EarlierMonthNotice createdAt={createdAt} />
      <TextAreaField {...field("reason")} label={t("returns.cancel.reason")} required rows={2} maxLength={300} />
      <ApprovalFields field={field} placeholder={t("returns.manager.required")} />
    </Modal>
  );
}
