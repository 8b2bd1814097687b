/*
 * Shows a modal form that creates a customer from within the till. What is typed stays in local
 * state until it is submitted; KindFields draws the customer type and the salutation, and the
 * entries table supplies the text fields. A submit runs inside useAction, which checks the email
 * before createQuickCustomer is called. The same failure object is given to useAction and to the
 * fields, while the store's dialogError is shown by the modal itself.
 */
import { useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { hasEdits } from "../../../shell/form-edits.ts";
import { textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { Button, CancelButton, Field, Modal } from "../../../shell/kit/index.ts";
import { checkEmail } from "../../customers/customer-form.ts";
import { KindFields } from "../../customers/kind-fields.tsx";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { emptyQuickCustomerForm, type QuickCustomerForm } from "./customer.ts";
import { createQuickCustomer } from "./customer-actions.ts";

/**
 * Listed in the order on screen. What an entry sets is spread after the default maxLength of 160,
 * so the phone gets 80, the landmark 240 and the others keep 160.
 */
const entries: readonly Entry[] = [
  { name: "lastName", touchLabel: "lastNameTouch", required: true },
  { name: "postName", touchLabel: "postNameTouch" },
  { name: "otherName", touchLabel: "otherNameTouch" },
  { name: "companyName", touchLabel: "companyName", isOptional: true },
  { name: "phone", touchLabel: "phoneTouch", isOptional: true, keyboard: "phone", maxLength: 80 },
  { name: "email", touchLabel: "emailTouch", isOptional: true, keyboard: "email" },
  { name: "district", touchLabel: "districtTouch", isOptional: true },
  { name: "landmark", touchLabel: "landmark", isOptional: true, maxLength: 240 },
];

/**
 * The two excluded names belong to KindFields. isOptional only adds a placeholder and is not
 * passed to the field, whereas required is; postName and otherName have neither and so may stay
 * blank without a hint. The union for touchLabel lets the compiler catch a text key that is
 * misspelt.
 */
interface Entry {
  name: Exclude<keyof QuickCustomerForm, "customerType" | "salutation">;
  touchLabel:
    | "companyName"
    | "landmark"
    | `${"lastName" | "postName" | "otherName" | "phone" | "email" | "district"}Touch`;
  required?: boolean;
  isOptional?: boolean;
  keyboard?: "phone" | "email";
  maxLength?: number;
}

export function QuickCustomerDialog() {
  const { t } = useI18n();
  const till = useTill();
  const error = useTillValue((state) => state.dialogError);
  const [form, setForm] = useState(emptyQuickCustomerForm);
  const failure = useFailure();
  const { isBusy: isCreating, run } = useAction(failure);
  const field = textFields({ form, setForm, failure });
  const close = () => closeDialog(till);
  // Compares with the empty form, so a dialog in which nothing was changed closes without a
  // question. The modal's onClose goes through this guard, while CancelButton is given close
  // itself.
  const leave = useLeaveGuard(hasEdits(emptyQuickCustomerForm, form), unsavedChangesQuestion(t));
  const create = () =>
    run(async () => {
      // The result is not used, so a bad address can stop the creation only by throwing. The check
      // must therefore stay inside run and ahead of the call to the service.
      checkEmail(form.email, t);
      await createQuickCustomer(till, form);
    });

  // firstFocus finds its field by the name attribute, so renaming lastName means changing it here
  // too. The submit button trims that name before it is enabled, because required alone would
  // accept a few spaces.
  return (
    <Modal
      open
      size="xl"
      aria-label={t("sales.posUi.quickCustomer.aria")}
      eyebrow={t("sales.posUi.quickCustomer.eyebrow")}
      title={t("sales.posUi.quickCustomer.title")}
      closeLabel={t("sales.posUi.quickCustomer.closeAria")}
      closesOnEscape={false}
      closesOnOutsidePress={false}
      closeDisabled={isCreating}
      firstFocus="[name=lastName]"
      error={error}
      onSubmit={create}
      onClose={() => leave(close)}
      footer={
        <>
          <CancelButton disabled={isCreating} onClick={close} />
          <Button loading={isCreating} disabled={form.lastName.trim() === ""}>
            {t(isCreating ? "sales.posUi.quickCustomer.creating" : "sales.posUi.quickCustomer.createSelect")}
          </Button>
        </>
      }
    >
      <div className="form-grid">
        <KindFields
          labels={{ type: t("sales.posUi.quickCustomer.type"), salutation: t("sales.posUi.quickCustomer.salutation") }}
          form={form}
          onForm={setForm}
        />
        {entries.map(({ name, touchLabel, isOptional, ...rest }) => (
          <Field
            key={name}
            maxLength={160}
            {...rest}
            {...field(name)}
            label={t(`sales.posUi.quickCustomer.${name}`)}
            placeholder={isOptional ? t("customers.form.optional") : undefined}
            data-touch-label={t(`sales.posUi.quickCustomer.${touchLabel}`)}
          />
        ))}
      </div>
    </Modal>
  );
}
