/*
 * Edits a customer's record, or creates one, in a modal form. The record form holds the typed
 * values and the fields are bound to it; on submit these values are checked, turned into a payload
 * and sent to the update or the create call. Loading, saving and the modal's error text share one
 * failure state. The parent learns the customer's id once the service has accepted the save.
 */
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { refusalsAt } from "../../shell/errors.ts";
import { type TextFieldOf, textFields } from "../../shell/form-fields.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useDialogFailure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../shell/hooks/use-record-form.ts";
import { AmountField, Button, CancelButton, Field, Modal, TextAreaField } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { buildUpdatePayload, type CustomerForm, checkEmail, maySetCreditLimit, toForm } from "./customer-form.ts";
import { CustomerCodeBadge } from "./customer-marks.tsx";
import { KindFields } from "./kind-fields.tsx";
import type { CustomerRecord } from "./records.ts";

/**
 * Ties the service's refusals of a duplicate to the form field that holds the repeated value, so
 * that save can report them there.
 */
const conflictFields = { CUSTOMER_EMAIL_DUPLICATE: "email", CUSTOMER_PHONE_DUPLICATE: "phone" };

interface CustomerDialogProps {
  /** Null for a new one. */
  customer: CustomerRecord | null;
  onClose: () => void;
  onSaved: (customerId: string) => void;
}

export function CustomerDialog({ customer, onClose, onSaved }: CustomerDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  const canManageCredit = useAuth().can("customers.credit.update");
  // False without the permission, and also when an existing limit is masked as null. A new
  // customer has no limit to hide, so the permission alone decides. The same value disables the
  // field and leaves the limit out of the payload, which keeps the two in step.
  const setsCreditLimit = maySetCreditLimit(customer, canManageCredit);
  const failure = useDialogFailure();
  const saving = useAction(failure);
  // The three name parts are declared as belonging together because they are cut from one stored
  // full name and joined again on saving. The credit limit is listed as an amount because the form
  // holds it as typed text while the record has cents.
  const record = useRecordForm({
    stored: customer,
    toForm,
    read: (customerId) => service.customers.getById({ token, customerId }),
    failure,
    together: ["lastName", "postName", "otherName"],
    amounts: ["creditLimit"],
  });
  const { form, setForm } = record;
  const field = textFields(record);
  // Closing the modal goes through this guard, which is told whether the form has been edited.
  const leave = useLeaveGuard(record.isEdited, unsavedChangesQuestion(t));
  // Notes are excluded because their label is that of the tab and has another key. The other text
  // fields find their label by their own name.
  const labelled = (name: Exclude<TextFieldOf<CustomerForm>, "notes">) => ({
    ...field(name),
    label: t(`customers.detail.labels.${name}`),
  });

  // Builds the request from the values that record.save hands over, not from the rendered form.
  // The email check and the reading of the credit limit can both throw, and they come before the
  // service call, so a faulty form sends nothing.
  const send = () =>
    record.save((current) => {
      checkEmail(current.email, t);
      const profile = buildUpdatePayload(current, setsCreditLimit, t);
      return customer
        ? service.customers.update({ token, customerId: customer.id, customer: profile })
        : service.customers.create({ token, customer: { ...profile, quickCreate: false } });
    });
  // The order matters: a refused save leaves at the first statement, so there is no toast, the
  // dialog stays open and the typed values remain. The id comes from the reply because a new
  // customer has none before it.
  const save = () =>
    saving.run(async () => {
      const { id, customerCode: code } = await send().catch(refusalsAt(conflictFields));
      notify(t(customer ? "customers.toasts.updated" : "customers.toasts.created", { code }), "good");
      onClose();
      onSaved(id);
    });

  const optional = t("customers.form.optional");
  const saveLabel = customer ? "common.actions.save" : "customers.actions.create";
  // The save button needs a last name that is more than blanks, for a business too. KindFields
  // hands back a whole form, which replaces the current one, since a change of type can change the
  // salutation with it. A limit that may not be set is disabled and has a placeholder saying that
  // it is masked.
  return (
    <Modal
      open
      size="xl"
      aria-label={t(customer ? "customers.form.editAria" : "customers.form.createAria")}
      eyebrow={t(customer ? "customers.form.recordTitle" : "customers.form.newTitle")}
      title={t(customer ? "customers.form.editTitle" : "customers.form.createTitle")}
      error={failure.text}
      closesOnEscape={false}
      onClose={() => leave(onClose)}
      onSubmit={save}
      footer={
        <>
          <CancelButton onClick={onClose} />
          <Button loading={saving.isBusy} disabled={form.lastName.trim() === ""}>
            {t(saving.isBusy ? "customers.form.saving" : saveLabel)}
          </Button>
        </>
      }
    >
      {customer && (
        <p className="row small">
          <span className="soft">{t("customers.detail.labels.customerCode")}</span>
          <CustomerCodeBadge code={customer.customerCode} />
        </p>
      )}
      <div className="form-grid four">
        <KindFields
          labels={{
            type: t("customers.detail.labels.customerType"),
            salutation: t("customers.detail.labels.salutation"),
          }}
          form={form}
          onForm={(next) => setForm(() => next)}
        />
        <Field {...labelled("lastName")} required maxLength={160} />
        <Field {...labelled("postName")} maxLength={160} />
        <Field {...labelled("otherName")} maxLength={160} />
        <Field {...labelled("companyName")} placeholder={optional} maxLength={160} />
        <Field {...labelled("phone")} keyboard="phone" maxLength={80} />
        <Field {...labelled("email")} keyboard="email" maxLength={160} />
        <Field {...labelled("district")} maxLength={160} />
        <Field {...labelled("city")} maxLength={120} />
        <Field {...labelled("country")} maxLength={120} />
        <AmountField
          {...labelled("creditLimit")}
          zero="0.00"
          disabled={!setsCreditLimit}
          placeholder={setsCreditLimit ? undefined : t("customers.form.masked")}
        />
        <Field {...labelled("landmark")} className="wide" placeholder={optional} maxLength={240} />
        <TextAreaField {...labelled("address")} className="double" rows={2} maxLength={500} />
        <TextAreaField
          {...field("notes")}
          label={t("customers.detail.tabs.notes")}
          className="double"
          rows={2}
          maxLength={1500}
        />
      </div>
    </Modal>
  );
}
