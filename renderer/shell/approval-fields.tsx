/*
 * Renders the two inputs of a manager's approval. The caller's `field` function supplies the props
 * for each, so what is typed stays in the caller's form.
 */
import type { Approval } from "./approval.ts";
import { useI18n } from "./contexts/i18n.tsx";
import type { FormFieldProps } from "./form-fields.ts";
import { Field } from "./kit/index.ts";

interface ApprovalFieldsProps {
  field: (name: keyof Approval) => FormFieldProps;
  required?: boolean;
  disabled?: boolean;
  placeholder?: string;
}

export function ApprovalFields({ field, required = true, ...rest }: ApprovalFieldsProps) {
  const { t } = useI18n();
  // The order of the spreads counts: what `field` returns overrides the shared `disabled` and
  // `placeholder`, while label and `required` are set last and win over both.
  const labelled = (name: keyof Approval) => ({
    ...rest,
    ...field(name),
    label: t(`cashOperations.form.${name}`),
    required,
  });
  return (
    <div className="form-grid two">
      <Field {...labelled("managerUsername")} maxLength={80} data-codes="replace" />
      <Field {...labelled("managerPin")} type="password" staysCovered keyboard="integer" maxLength={32} />
    </div>
  );
}
