/*
 * Edits a supplier in a modal form and sends it to the service: an update when a supplier is
 * passed in, a creation when it is null. toFormState turns the record into strings the inputs can
 * hold and toPayload turns them back, so both must cover the same fields. A save hands the stored
 * record to onSaved and then calls onClose.
 */
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { refusalsAt } from "../../shell/errors.ts";
import { textFields } from "../../shell/form-fields.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../shell/hooks/use-record-form.ts";
import { Badge, Button, CancelButton, Field, Modal, Section, TextAreaField } from "../../shell/kit/index.ts";
import { type PayloadOf, service, type Whole } from "../../shell/service.ts";
import type { SupplierDetail } from "../catalog/records.ts";

/**
 * Inputs hold strings, so a missing value becomes "" here and toPayload makes it null again: a
 * phone goes from null to "" to null. With no supplier the same fallbacks give the empty form.
 */
const toFormState = (supplier: SupplierDetail | null) => ({
  name: supplier?.name ?? "",
  contactName: supplier?.contactName ?? "",
  phone: supplier?.phone ?? "",
  email: supplier?.email ?? "",
  address: supplier?.address ?? "",
  notes: supplier?.notes ?? "",
});

/** As typed: the service trims and checks. */
const toPayload = (form: ReturnType<typeof toFormState>): Whole<PayloadOf<"suppliers:update">["supplier"]> => ({
  name: form.name,
  contactName: form.contactName || null,
  phone: form.phone || null,
  email: form.email || null,
  address: form.address || null,
  notes: form.notes || null,
});

/**
 * Ties a refusal code of the service to the form field it concerns. The values must be field names
 * of toFormState, as the inputs below are built from those names.
 */
const conflictFields = {
  SUPPLIER_NAME_CONFLICT: "name",
  SUPPLIER_PHONE_CONFLICT: "phone",
  SUPPLIER_EMAIL_CONFLICT: "email",
};

interface SupplierDialogProps {
  /** Null for a new one. */
  supplier: SupplierDetail | null;
  /**
   * Called after a successful save as well as when the user closes the dialog without one.
   */
  onClose: () => void;
  /**
   * Gets the saved record, not the typed values, and runs before onClose.
   */
  onSaved: (supplier: SupplierDetail) => void;
}

/**
 * Whether supplier is null decides the service call, the titles, the toast and the button label.
 * The badge with the code appears only for a stored supplier, as a new one has no code to show
 * yet.
 */
export function SupplierDialog({ supplier, onClose, onSaved }: SupplierDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const failure = useFailure();
  const saving = useAction(failure);
  const record = useRecordForm({
    stored: supplier,
    toForm: toFormState,
    // Reads by id, so the form can get the service's current record and not just the copy passed
    // in.
    read: (id) => service.suppliers.get({ token, id }),
    failure,
  });
  // Gives the props of one input by field name. They are spread last in the JSX, so they win over
  // a prop of the same name written before them.
  const field = textFields(record);
  // Wraps the modal's own closing. A successful save calls onClose directly, since its values have
  // been sent and there is nothing left to ask about.
  const leave = useLeaveGuard(record.isEdited, unsavedChangesQuestion(t));

  // Sends the form that record.save passes in. Only a stored supplier has an id to update, hence
  // the two calls.
  const send = () =>
    record.save((form) =>
      supplier
        ? service.suppliers.update({ token, supplierId: supplier.id, supplier: toPayload(form) })
        : service.suppliers.create({ token, supplier: toPayload(form) }),
    );
  // If sending is rejected, neither onSaved nor onClose runs, so the dialog stays open with what
  // was typed.
  const save = () =>
    saving.run(
      async () => {
        // The catch is on send alone, so an error thrown by onSaved is not matched against
        // conflictFields.
        onSaved(await send().catch(refusalsAt(conflictFields)));
        onClose();
      },
      {
        done: t(supplier ? "suppliers.toasts.updated" : "suppliers.toasts.created"),
        failed: t("suppliers.toasts.saveError"),
      },
    );

  const saveLabel = t(supplier ? "common.actions.save" : "suppliers.actions.create");
  return (
    <Modal
      open
      size="lg"
      eyebrow={t(supplier ? "suppliers.form.record" : "suppliers.form.new")}
      title={t(supplier ? "suppliers.form.editTitle" : "suppliers.form.createTitle")}
      error={failure.text}
      closesOnEscape={false}
      closeDisabled={saving.isBusy}
      onClose={() => leave(onClose)}
      onSubmit={save}
      footer={
        <>
          <CancelButton disabled={saving.isBusy} onClick={onClose} />
          <Button loading={saving.isBusy}>{saveLabel}</Button>
        </>
      }
    >
      <Section
        heading={t("suppliers.form.identity")}
        actions={supplier && <Badge>{`${t("suppliers.form.code")} ${supplier.supplierCode}`}</Badge>}
      >
        <div className="form-grid two">
          <Field
            label={t("suppliers.form.name")}
            placeholder={t("suppliers.form.namePlaceholder")}
            required
            maxLength={160}
            {...field("name")}
          />
          <Field
            label={t("suppliers.detail.primaryContact")}
            placeholder={t("suppliers.form.contactPlaceholder")}
            maxLength={160}
            {...field("contactName")}
          />
        </div>
      </Section>
      <Section heading={t("suppliers.form.contact")}>
        <div className="form-grid two">
          <Field
            label={t("suppliers.form.phone")}
            placeholder="(000) 000-0000"
            keyboard="phone"
            maxLength={80}
            {...field("phone")}
          />
          <Field
            label={t("suppliers.form.email")}
            placeholder={t("suppliers.form.emailPlaceholder")}
            keyboard="email"
            maxLength={160}
            {...field("email")}
          />
        </div>
      </Section>
      <Section heading={t("suppliers.form.addressAndNotes")}>
        <div className="form-grid two">
          <TextAreaField
            label={t("suppliers.form.address")}
            placeholder={t("suppliers.form.addressPlaceholder")}
            rows={3}
            maxLength={500}
            {...field("address")}
          />
          <TextAreaField
            label={t("suppliers.form.notes")}
            placeholder={t("suppliers.form.notesPlaceholder")}
            rows={3}
            maxLength={1500}
            {...field("notes")}
          />
        </div>
      </Section>
    </Modal>
  );
}
