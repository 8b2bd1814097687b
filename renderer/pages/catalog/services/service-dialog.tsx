/*
 * Creates or edits a service in a modal form. The record hook holds what is typed, and the fields,
 * the tax select and the image field all read and change that one form. Saving turns it into a
 * payload with `readServiceForm`, which can refuse it, and then sends it. It has to wait until a
 * chosen image has been read and, where taxes are on, until the tax categories have arrived. After
 * a save `onSaved` is called, and closing is left to the parent.
 */
import { useState } from "react";
import { productTextLimits } from "../../../../shared/product-limits.ts";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency, useRuntimeSettings } from "../../../shell/contexts/runtime-settings.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { type FormFieldProps, type FormProps, textFields } from "../../../shell/form-fields.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../../shell/hooks/use-record-form.ts";
import {
  AmountField,
  Button,
  CancelButton,
  Check,
  Field,
  FieldLabel,
  ImageField,
  Modal,
  NamedOptions,
  SelectField,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import { NO_TAX_TREATMENT, productTaxTreatmentFromValues } from "../product-form/tax-treatment.ts";
import { type TaxCategories, useTaxCategories } from "../product-form/use-tax-categories.ts";
import type { ProductDetail } from "../records.ts";
import {
  emptyForm,
  imageFault,
  readServiceForm,
  type ServiceForm,
  serviceForm,
  unassignedSection,
} from "./service-form.ts";
import { ServiceImage } from "./service-image.tsx";
import styles from "./services.module.css";
import { readService, type ServiceSection, saveService } from "./services-client.ts";
import type { SectionFilter } from "./use-services.ts";

interface ServiceDialogProps {
  /** Null for a new one. */
  service: ProductDetail | null;
  /** Null while they are loading, and when they could not be loaded. */
  sections: readonly ServiceSection[] | null;
  /** A new service starts in the section that the page shows. */
  shownSectionId: SectionFilter;
  canSave: boolean;
  onClose: () => void;
  onSaved: () => void;
}

/**
 * What a new service starts from: taxable, with no category named. The treatment that this gives
 * is worked out from the loaded options.
 */
const taxedByDefault = { taxable: true, taxCategoryId: null };

export function ServiceDialog({ service, sections, shownSectionId, canSave, onClose, onSaved }: ServiceDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const currency = useCurrency();
  const { isSessionLocked } = useAuth();
  // While the settings are not there, taxes count as enabled, so saving waits for the tax
  // categories instead of going ahead without a treatment.
  const taxesEnabled = useRuntimeSettings().settings?.taxesEnabled ?? true;
  const taxes = useTaxCategories(taxesEnabled && !isSessionLocked);
  const failure = useFailure(taxes.error);
  const saving = useAction(failure);
  const record = useRecordForm({
    stored: service,
    // The treatment depends on options that arrive later than the dialog opens, which is why they
    // are also passed as `basis`. A new service takes the section shown on the page, or an empty
    // string, which selects the "choose" entry.
    toForm: (stored): ServiceForm => ({
      ...(stored ? serviceForm(stored) : { ...emptyForm, sectionId: shownSectionId ?? "" }),
      taxTreatment: productTaxTreatmentFromValues(stored ?? taxedByDefault, taxes.options),
    }),
    basis: taxes.options,
    read: (id) => readService({ token, id }),
    failure,
    amounts: ["price"],
  });
  const { form, setForm } = record;
  const [isReadingImage, setReadingImage] = useState(false);
  const field = textFields(record);
  const leave = useLeaveGuard(record.isEdited, unsavedChangesQuestion(t));

  // With taxes off the state of the categories is ignored, so a failure to load them cannot block
  // a save. While an image is still being read, a save would send the form without it.
  const isReady = canSave && !isReadingImage && (!taxesEnabled || taxes.state === "ready");
  const save = () =>
    saving.run(
      async () => {
        // `readServiceForm` throws at the first wrong field, so then nothing is sent and `onSaved`
        // is not reached. It needs the stored record as well, for the codes and tax fields that
        // the form does not show.
        await record.save((typed, stored) => saveService({ token, service: readServiceForm(typed, stored, taxes, t) }));
        onSaved();
      },
      { done: t("services.saved") },
    );

  // The submit handler repeats the check behind the disabled button, so a submit does nothing
  // until the form is ready. `formNoValidate` turns off the browser's own messages, leaving the
  // refusals to `readServiceForm`. Until the sections are there their select is disabled, but the
  // form keeps its value.
  return (
    <Modal
      open
      title={t(service ? "services.edit" : "services.create")}
      error={failure.text}
      closeDisabled={saving.isBusy}
      onClose={() => leave(onClose)}
      onSubmit={() => isReady && save()}
      footer={
        <>
          <CancelButton disabled={saving.isBusy} onClick={onClose} />
          <Button formNoValidate loading={saving.isBusy} disabled={!isReady}>
            {t("common.actions.save")}
          </Button>
        </>
      }
    >
      <div className="form-grid two">
        <Field
          className="wide"
          label={t("services.name")}
          required
          autoFocus
          maxLength={productTextLimits.name}
          data-codes="refuse"
          {...field("name")}
        />
        <AmountField label={`${t("services.fixedPrice")} (${currency})`} required {...field("price")} />
        <SelectField label={t("services.section")} disabled={!sections} {...field("sectionId")}>
          <option value="" disabled>
            {t("services.chooseSection")}
          </option>
          <option value={unassignedSection}>{t("services.unsectioned")}</option>
          <NamedOptions of={sections ?? []} />
        </SelectField>
        <p className="wide small soft">{t("services.priceHelp")}</p>
        {taxesEnabled && <ServiceTaxSelect taxes={taxes} {...field("taxTreatment")} />}
        <Check
          className={styles.availability}
          label={t("services.active")}
          checked={form.active}
          onCheck={(active) => setForm((now) => ({ ...now, active }))}
        />
        <TextAreaField
          className="wide"
          label={t("services.details")}
          rows={3}
          maxLength={productTextLimits.description}
          {...field("description")}
        />
      </div>
      <ServiceImageField
        {...record}
        storedPath={service?.imagePath ?? null}
        disabled={saving.isBusy}
        isReading={isReadingImage}
        onReading={setReadingImage}
      />
    </Modal>
  );
}

function ServiceTaxSelect({ taxes, value, ...rest }: FormFieldProps & { taxes: TaxCategories }) {
  const { t } = useI18n();
  // Inactive categories cannot be chosen anew.
  const options = taxes.options.filter(({ active }) => active);
  // A service may still have a category that is no longer offered. The select then shows its empty
  // entry, so the user sees that a choice is needed; the value in the form stays until one is
  // made. For example, "old" with no active options is shown as "".
  const isOffered = value === NO_TAX_TREATMENT || options.some(({ id }) => id === value);
  return (
    <SelectField
      {...rest}
      label={t("products.fields.taxTreatment")}
      required
      disabled={taxes.state !== "ready"}
      value={isOffered ? value : ""}
    >
      <option value="">
        {t(taxes.state === "loading" ? "products.options.taxCategoriesLoading" : "services.chooseTax")}
      </option>
      <option value={NO_TAX_TREATMENT}>{t("services.noTax")}</option>
      <NamedOptions of={options} />
    </SelectField>
  );
}

/**
 * Extends the form's own props, so the dialog can pass its whole record. `isReading` is held by
 * the dialog because it also blocks saving.
 */
interface ServiceImageFieldProps extends FormProps<ServiceForm> {
  storedPath: string | null;
  disabled: boolean;
  isReading: boolean;
  onReading: (isReading: boolean) => void;
}

function ServiceImageField({
  form,
  setForm,
  failure,
  storedPath,
  disabled,
  isReading,
  onReading,
}: ServiceImageFieldProps) {
  const { t } = useI18n();
  // Undefined means untouched and null means removed, so `??` would not do: after removing a
  // stored "a.png", `null ?? "a.png"` would show the picture again.
  const image = form.imageData === undefined ? storedPath : form.imageData;
  // Null passes through and clears the message that is showing.
  const report = (fault: LabelKey | null) => failure.report(fault && new TranslatedError(t(fault)));

  // Judges the file by type and size before it is used. An admitted file also clears the refusal
  // of the one before.
  function admits(file: File) {
    const fault = imageFault(file);
    report(fault);
    return fault === null;
  }
  // Serves both a new image and, with null, its removal. Reading a file takes time, so the change
  // is applied to the latest form, which keeps what was typed meanwhile.
  function setImage(imageData: string | null) {
    report(null);
    setForm((now) => ({ ...now, imageData }));
  }

  // The preview is drawn by `ServiceImage`, so the field's own is turned off. During a read the
  // field is disabled, so a second file cannot overtake the first.
  return (
    <div className="banner">
      <ServiceImage imagePath={image} name={form.name || t("services.singular")} className="photo" />
      <div className="field">
        <FieldLabel label={t("services.imageLabel")} />
        <ImageField
          chooseLabel={t(image ? "services.changeImage" : "services.chooseImage")}
          removeLabel={t("services.removeImage")}
          hint={isReading ? <span role="status">{t("services.imageLoading")}</span> : t("services.imageHelp")}
          image={image}
          showsImage={false}
          disabled={disabled || isReading}
          admits={admits}
          onReading={onReading}
          onImage={setImage}
          onUnreadable={() => report("services.imageReadFailed")}
          onRemove={() => setImage(null)}
        />
      </div>
    </div>
  );
}
