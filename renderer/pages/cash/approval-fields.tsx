/*
 * Draws the username and PIN inputs for a manager's approval, while the values and their handlers
 * stay with the form that uses them.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import type { FormFieldProps } from "../../shell/form-fields.ts";
import { Field } from "../../shell/kit/index.ts";
import type { Approval } from "./approval.ts";

interface ApprovalFieldsProps {
  /**
   * Binds an input by its key in `Approval`. The result is spread last, so a property it returns
   * overrides the one set here.
   */
  field: (name: keyof Approval) => FormFieldProps;
  required?: boolean;
  disabled?: boolean;
}

export function ApprovalFields({ field, required = true, disabled }: ApprovalFieldsProps) {
  const { t } = useI18n();
  return (
    <div className="form-grid two">
      <Field
        label={t("cashOperations.form.managerUsername")}
        required={required}
        disabled={disabled}
        maxLength={80}
        {...field("managerUsername")}
      />
      <Field
        type="password"
        keyboard="integer"
        label={t("cashOperations.form.managerPin")}
        required={required}
        disabled={disabled}
        maxLength={32}
        {...field("managerPin")}
      />
    </div>
  );
}
