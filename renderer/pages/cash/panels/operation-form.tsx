/*
 * Takes in one cash operation, its type fixed by the caller, and hands it on once it has been read
 * from the form. The typed values live with the caller and are changed through setForm, whereas
 * the failure belongs to this form. Two setters guard the approval: changing the amount or the
 * direction drops the PIN, and so does a failed attempt. The type also decides which extra fields
 * appear.
 */
import { useRef } from "react";
import { type CashOperationType, cashOperationRules } from "../../../../shared/cash/cash-operations.ts";
import { withoutPin } from "../../../shell/approval.ts";
import { ApprovalFields } from "../../../shell/approval-fields.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import type { Busy } from "../../../shell/hooks/use-busy.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import {
  AmountField,
  Badge,
  Button,
  CancelButton,
  ErrorLine,
  Field,
  Figure,
  Money,
  Outcome,
  SelectField,
  submitOnly,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import type { CashOperationInput } from "../records.ts";
import { type emptyOperationForm, readOperation } from "./operation-input.ts";
import styles from "./panels.module.css";

/**
 * The failure is left out of the shared form props because the form creates its own.
 */
interface OperationFormProps extends Omit<FormProps<typeof emptyOperationForm>, "failure"> {
  type: CashOperationType;
  /** Absent without an open cash day. */
  expectedCashCents: number | undefined;
  /**
   * Passed in by the caller and used by useAction, so the caller can share one busy state with
   * other actions.
   */
  busy: Busy;
  /**
   * Set on the fieldset, which disables the form controls inside it all at once.
   */
  disabled: boolean;
  /** A rejection is shown in the form. */
  onSubmit: (operation: CashOperationInput) => Promise<void>;
  /**
   * Called without any question about what has been typed; asking would be up to the caller.
   */
  onCancel: () => void;
}

export function OperationForm({
  type,
  form,
  setForm,
  expectedCashCents,
  busy,
  disabled,
  onSubmit,
  onCancel,
}: OperationFormProps) {
  const { t } = useI18n();
  const failure = useFailure();
  const saving = useAction(failure, busy);
  const formElement = useRef<HTMLFormElement>(null);
  useFormFocus(formElement);
  // For the fields that leave an approval standing: reason, note and the approval itself. A new
  // field that alters the sum belongs with sumField instead.
  const field = textFields({ form, setForm, failure });
  // The manager has approved another sum, and has to see what it becomes.
  const sumField = textFields({ form, setForm: (change) => setForm((now) => withoutPin(change(now))), failure });
  // needsApproval sets the badge, while the direction and the approval fields depend on the type
  // being CORRECTION.
  const { needsApproval } = cashOperationRules[type];
  const isCorrection = type === "CORRECTION";

  // The form is read at the moment of saving, inside the action, so onSubmit is not reached when
  // reading throws. On failure withoutPin is passed as an updater: it works on the newest form,
  // and text typed while the request ran is not overwritten by an older copy.
  const save = () => saving.run(() => onSubmit(readOperation(type, form, t)), { onFailure: () => setForm(withoutPin) });
  // The expected cash beside a withdrawal is tested against undefined, so a drawer expected to
  // hold 0 cents still shows its figure, and only a missing cash day leaves it out.
  return (
    <form ref={formElement} onSubmit={submitOnly(save)}>
      <fieldset className="stack" disabled={disabled}>
        <header className="row">
          <h3>{t(`cashOperations.action.${type}`)}</h3>
          <Badge className="push" tone={needsApproval ? "warning" : "neutral"}>
            {t(needsApproval ? "cashOperations.form.managerRequired" : "cashOperations.form.sessionOpen")}
          </Badge>
        </header>
        <div className={styles.amountRow}>
          <AmountField label={t("cashOperations.form.amount")} placeholder="0.00" required {...sumField("amount")} />
          {type === "WITHDRAWAL" && expectedCashCents !== undefined && (
            <Outcome>
              <Figure label={t("cashOperations.withdrawal.expectedCash")}>
                <Money cents={expectedCashCents} />
              </Figure>
            </Outcome>
          )}
          {isCorrection && (
            <SelectField label={t("cashOperations.form.direction")} required {...sumField("direction")}>
              <option value="INCREASE">{t("cashOperations.form.increase")}</option>
              <option value="DECREASE">{t("cashOperations.form.decrease")}</option>
            </SelectField>
          )}
        </div>
        <div className="form-grid two">
          <Field
            label={t("cashOperations.form.reason")}
            placeholder={t("cashOperations.form.reasonPlaceholder")}
            required
            maxLength={300}
            {...field("reason")}
          />
          <TextAreaField
            label={t("cashOperations.form.note")}
            placeholder={t("cashOperations.form.notePlaceholder")}
            rows={2}
            maxLength={500}
            {...field("note")}
          />
        </div>
        {isCorrection && <ApprovalFields field={field} />}
        <div className={styles.formActions}>
          <ErrorLine slim>{failure.text}</ErrorLine>
          <CancelButton onClick={onCancel} />
          <Button variant={isCorrection ? "warning" : "primary"} loading={saving.isBusy}>
            {t(type === "WITHDRAWAL" ? "cashOperations.withdrawal.review" : "common.actions.save")}
          </Button>
        </div>
      </fieldset>
    </form>
  );
}
