/*
 * Offers the choice between person and business and the salutations that fit it, for any form that
 * has the CustomerKind fields. It keeps no state: every choice goes to onForm as a whole new form.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { ChoiceField } from "../../shell/kit/index.ts";
import { type CustomerKind, withCustomerType } from "./customer-identity.ts";

interface KindFieldsProps<Form> {
  labels: { type: string; salutation: string };
  form: Form;
  onForm: (form: Form) => void;
}

/** Whether a customer is a person or a business, and the salutations that go with it. */
export function KindFields<Form extends CustomerKind>({ labels, form, onForm }: KindFieldsProps<Form>) {
  const { t } = useI18n();
  // A business has COMPANY as its one salutation, so that field is locked. A change of type goes
  // through withCustomerType instead of setting the field directly.
  const isBusiness = form.customerType === "BUSINESS";
  return (
    <>
      <ChoiceField<CustomerKind["customerType"]>
        label={labels.type}
        values={["INDIVIDUAL", "BUSINESS"]}
        labelOf={(type) => t(`customers.type.${type}`)}
        value={form.customerType}
        onValue={(type) => onForm(withCustomerType(form, type))}
      />
      <ChoiceField<CustomerKind["salutation"]>
        label={labels.salutation}
        values={isBusiness ? ["COMPANY"] : ["NONE", "MR", "MRS", "MS"]}
        labelOf={(salutation) => t(`customers.salutation.${salutation}`)}
        disabled={isBusiness}
        value={form.salutation}
        onValue={(salutation) => onForm({ ...form, salutation })}
      />
    </>
  );
}
