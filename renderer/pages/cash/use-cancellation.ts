import { useState } from "react";
import { explainRefusedApproval, noApproval, requireApproval, withoutPin } from "../../shell/approval.ts";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useFailureToast, useToast } from "../../shell/contexts/toast.tsx";
import { FieldError } from "../../shell/errors.ts";
import { textFields } from "../../shell/form-fields.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Busy } from "../../shell/hooks/use-busy.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { useIsMounted } from "../../shell/hooks/use-is-mounted.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { service } from "../../shell/service.ts";
import type { CashOperationView } from "./records.ts";

export interface CancellationProps {
  operation: CashOperationView;
  /** Shared with the screen behind the dialog, which outlives it. */
  busy: Busy;
  onClose: () => void;
  /** Called even when the dialog was closed before the reply came. */
  onCancelled: () => Promise<unknown>;
}

/** The form of a dialog that cancels a cash operation, at the till and on the cash control page. */
export function useCancellation({ operation, busy, onClose, onCancelled }: CancellationProps) {
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  const notifyFailure = useFailureToast();
  const isMounted = useIsMounted();
  const failure = useFailure();
  const cancelling = useAction(failure, busy);
  const [form, setForm] = useState({ reason: "", ...noApproval });

  async function send() {
    const reason = form.reason.trim();
    if (!reason) throw new FieldError("reason", t("cashOperations.validation.cancelReason"));
    const approval = requireApproval(form, t("cashOperations.validation.cancelManager"));
    await service.cashOperations
      .cancel({ token, input: { operationId: operation.id, reason, ...approval } })
      .catch(explainRefusedApproval(t));
    notify(t("cashOperations.toasts.cancelled"), "good");
    if (isMounted()) onClose();
    await onCancelled();
  }
  const onFailure = (error: unknown) => (isMounted() ? setForm(withoutPin) : notifyFailure(error));

  // It can be closed while it works: then nothing is lost.
  const leave = useLeaveGuard(form.reason.trim() !== "" && !cancelling.isBusy, unsavedChangesQuestion(t));

  return {
    close: () => leave(onClose),
    field: textFields({ form, setForm, failure }),
    error: failure.text,
    isBusy: cancelling.isBusy,
    submit: () => cancelling.run(send, { onFailure }),
  };
}
