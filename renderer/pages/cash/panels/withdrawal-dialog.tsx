/*
 * Asks a manager to approve a prepared withdrawal and sends it to the service. Success goes to
 * `onRecorded`; a failure moves the withdrawal to the status given by `statusAfterFailure`, and
 * that status decides what the dialog offers next. While pending it can be confirmed or left;
 * afterwards it can be retried or compared with the history. The withdrawal belongs to the panel,
 * and this dialog keeps just the approval fields and the error.
 */
import { useState } from "react";
import { noApproval, requireApproval, trimApproval, withoutPin } from "../../../shell/approval.ts";
import { ApprovalFields } from "../../../shell/approval-fields.tsx";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import type { Busy } from "../../../shell/hooks/use-busy.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { Button, Ledger, LedgerLine, Modal, Money, Notice } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CashOperationView } from "../records.ts";
import styles from "./panels.module.css";
import { statusAfterFailure, type Withdrawal, type WithdrawalStatus, withdrawalError } from "./withdrawal.ts";

interface WithdrawalDialogProps {
  /** False while the history is looked at; what was typed stays. */
  open: boolean;
  /**
   * Carries the request id made at preparation. The caller must replace nothing but the status
   * between attempts.
   */
  withdrawal: Withdrawal;
  busy: Busy;
  onStatus: (status: WithdrawalStatus) => void;
  onRecorded: (operation: CashOperationView) => Promise<void>;
  onShowHistory: () => void;
  onClose: () => void;
}

export function WithdrawalDialog({ open, withdrawal, busy, ...on }: WithdrawalDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const failure = useFailure();
  const confirming = useAction(failure, busy);
  // Kept in this component, which stays mounted when `open` turns false, so a look at the history
  // doesn't clear it.
  const [form, setForm] = useState(noApproval);
  const { status, operation } = withdrawal;
  const isPending = status === "pending";

  // Each attempt sends the same operation and request id; the approval is the one part that may
  // differ. An approval is demanded while pending, and on a retry the fields may stay empty.
  async function attempt() {
    // The service returns a withdrawal that it has already recorded without a new approval.
    const approval = isPending
      ? requireApproval(form, t("cashOperations.validation.approvalRequired"))
      : trimApproval(form);
    // The catch covers the sending alone. If `onRecorded` fails later, the status is not touched,
    // because the withdrawal is known to be recorded by then.
    const recorded = await service.cashOperations
      .create({ token, operation: { ...operation, ...approval } })
      .catch((error: unknown) => {
        // Worked out from the status before this attempt: a closed pipe turns "pending" into
        // "uncertain", and a refused approval on the next try leaves it "uncertain".
        on.onStatus(statusAfterFailure(status, error));
        // The PIN must be typed again for another attempt. The error below still knows whether one
        // was given, as it reads the `approval` that was sent and not the form.
        setForm(withoutPin);
        // Thrown again so that the action reports it and `onRecorded` is not reached.
        throw withdrawalError(error, approval.managerPin !== "", t);
      });
    await on.onRecorded(recorded);
  }

  return (
    <Modal
      open={open}
      title={t("cashOperations.withdrawal.title")}
      error={failure.text}
      closeDisabled={confirming.isBusy || status === "uncertain"}
      onClose={on.onClose}
      onSubmit={() => confirming.run(attempt)}
      footer={
        <>
          {status === "uncertain" && (
            <Notice tone="warning" role="status" slim>
              {t("cashOperations.withdrawal.uncertain")}
            </Notice>
          )}
          <Button
            type="button"
            variant="secondary"
            disabled={confirming.isBusy}
            onClick={isPending ? on.onClose : on.onShowHistory}
          >
            {t(isPending ? "common.actions.back" : "cashOperations.withdrawal.viewHistory")}
          </Button>
          <Button variant="warning" loading={confirming.isBusy}>
            {t(isPending ? "cashOperations.withdrawal.confirm" : "cashOperations.withdrawal.retry")}
          </Button>
        </>
      }
    >
      <p className="small">{t("cashOperations.withdrawal.description")}</p>
      <p className="small soft">{t("cashOperations.withdrawal.countHint")}</p>
      <WithdrawalSummary {...withdrawal} />
      <ApprovalFields
        field={textFields({ form, setForm, failure })}
        required={isPending}
        disabled={confirming.isBusy}
      />
    </Modal>
  );
}

/** The amounts come last, so that the manager still sees them above the touch keyboard. */
function WithdrawalSummary({ operation, sessionReference }: Withdrawal) {
  const { t } = useI18n();
  // The expected cash is the figure read at preparation, so the summary matches what is sent. With
  // 5000 expected and 1200 taken out, 3800 remain; `prepareWithdrawal` refuses larger amounts than
  // expected, so the remainder is not negative.
  const { amountCents, expectedCashCents, reason, note } = operation;
  return (
    <Ledger className={styles.withdrawal}>
      <LedgerLine label={t("cashOperations.withdrawal.session")}>{sessionReference}</LedgerLine>
      <LedgerLine label={t("cashOperations.form.reason")}>{reason}</LedgerLine>
      {note && <LedgerLine label={t("cashOperations.form.note")}>{note}</LedgerLine>}
      <LedgerLine label={t("cashOperations.withdrawal.expectedCash")}>
        <Money cents={expectedCashCents} />
      </LedgerLine>
      <LedgerLine sum label={t("cashOperations.withdrawal.amount")}>
        <Money cents={amountCents} />
      </LedgerLine>
      <LedgerLine label={t("cashOperations.withdrawal.remainingCash")}>
        <Money cents={expectedCashCents - amountCents} />
      </LedgerLine>
    </Ledger>
  );
}
