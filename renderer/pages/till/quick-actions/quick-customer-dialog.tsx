import { useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import { Button, Field, Modal } from "../../../shell/kit/index.ts";
import { KindFields } from "../../customers/kind-fields.tsx";
import { closeDialog } from "../store/till.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { emptyQuickCustomerForm, type QuickCustomerForm } from "./customer.ts";
import { createQuickCustomer } from "./customer-actions.ts";

const textFields: readonly TextField[] = [
  { name: "lastName", touchLabel: "lastNameTouch", required: true },
  { name: "postName", touchLabel: "postNameTouch" },
  { name: "otherName", touchLabel: "otherNameTouch" },
  { name: "companyName", touchLabel: "companyName", isOptional: true },
  { name: "phone", touchLabel: "phoneTouch", isOptional: true, keyboard: "phone" },
  { name: "email", touchLabel: "emailTouch", isOptional: true, keyboard: "email" },
  { name: "district", touchLabel: "districtTouch", isOptional: true },
  { name: "landmark", touchLabel: "landmark", isOptional: true },
];

interface TextField {
  name: Exclude<keyof QuickCustomerForm, "customerType" | "salutation">;
  touchLabel:
    | "companyName"
    | "landmark"
    | `${"lastName" | "postName" | "otherName" | "phone" | "email" | "district"}Touch`;
  required?: boolean;
  isOptional?: boolean;
  keyboard?: "phone" | "email";
}

/** What was typed stays until a customer has been created from it. */
export function QuickCustomerDialog({ open }: { open: boolean }) {
  const { t } = useI18n();
  const till = useTill();
  const error = useTillValue((state) => state.dialogError);
  const [form, setForm] = useState(emptyQuickCustomerForm);
  const [isCreating, whileCreating] = useBusy();
  const close = () => closeDialog(till);
  const create = () =>
    whileCreating(async () => {
      if (await createQuickCustomer(till, form)) setForm(emptyQuickCustomerForm);
    });

  return (
    <Modal
      open={open}
      size="xl"
      aria-label={t("sales.posUi.quickCustomer.aria")}
      eyebrow={t("sales.posUi.quickCustomer.eyebrow")}
      title={t("sales.posUi.quickCustomer.title")}
      closeLabel={t("sales.posUi.quickCustomer.closeAria")}
      closesOnEscape={false}
      closeDisabled={isCreating}
      firstFocus="[name=lastName]"
      error={error}
      onSubmit={create}
      onClose={close}
      footer={
        <>
          <Button type="button" variant="secondary" disabled={isCreating} onClick={close}>
            {t("common.actions.cancel")}
          </Button>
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
        {textFields.map(({ name, touchLabel, isOptional, ...rest }) => (
          <Field
            {...rest}
            key={name}
            name={name}
            label={t(`sales.posUi.quickCustomer.${name}`)}
            placeholder={isOptional ? t("customers.form.optional") : undefined}
            data-touch-label={t(`sales.posUi.quickCustomer.${touchLabel}`)}
            value={form[name]}
            onValue={(text) => setForm((now) => ({ ...now, [name]: text }))}
          />
        ))}
      </div>
    </Modal>
  );
}
