/*
 * Draws the inputs for everything in a promotion except its targets and the manager check. It
 * keeps no state: each input is bound by name to the form that the caller passes in. Two of the
 * form's own values steer the layout, as the scope changes the wording of the conditions and the
 * discount type decides which input takes the value. Nothing is checked here beyond text lengths;
 * the dialog's save button skips the browser's validation, so `required` doesn't stop a save and
 * `readPromotionForm` does the checking.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import {
  AmountField,
  classNames,
  DateField,
  Field,
  QuantityField,
  Section,
  SelectField,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import styles from "./form.module.css";
import type { PromotionForm } from "./promotion-form.ts";

/** `isArchived`: that status can be kept here, but not chosen. */
export function PromotionFields({ isArchived, ...formProps }: FormProps<PromotionForm> & { isArchived: boolean }) {
  const { t } = useI18n();
  // The names given to `field` are keys of `PromotionForm`. The same names come back in a
  // `FieldError` and from the dialog's search for half-typed dates, so an input under another name
  // would lose both.
  const field = textFields(formProps);
  // Changes labels and a hint, not the data: `minCartSubtotal` and `minQuantity` hold the
  // condition for the cart as well as the one for a single line.
  const isForCart = formProps.form.scope === "CART";
  // Both discount inputs edit the same `discountValue` text, and the type decides on saving how it
  // is read: "10" is either 10 percent or an amount of 10.00. The archived option is there so that
  // the select has an entry matching the stored status. The end may stay empty, unlike the start,
  // and an emptied priority is saved as the default.
  return (
    <>
      <div className="form-grid four">
        <Field className="triple" label={t("promotions.form.name")} required maxLength={180} {...field("name")} />
        <SelectField label={t("promotions.form.status")} required {...field("status")}>
          <option value="DRAFT">{t("promotions.status.DRAFT")}</option>
          <option value="ACTIVE">{t("promotions.status.ACTIVE")}</option>
          <option value="PAUSED">{t("promotions.status.PAUSED")}</option>
          {isArchived && <option value="ARCHIVED">{t("promotions.status.ARCHIVED")}</option>}
        </SelectField>
        <TextAreaField
          className="triple"
          label={t("promotions.form.description")}
          rows={3}
          maxLength={500}
          {...field("description")}
        />
        <p className={classNames("small soft", styles.note)}>
          <b>{t("promotions.form.stackV1")}</b>
          <br />
          {t("promotions.form.stackDescription")}
        </p>
      </div>
      <Section>
        <div className="form-grid four">
          <SelectField className="double" label={t("promotions.form.trigger")} required {...field("triggerType")}>
            <option value="AUTOMATIC">{t("promotions.trigger.AUTOMATIC")}</option>
            <option value="CODE">{t("promotions.trigger.CODE")}</option>
          </SelectField>
          <SelectField className="double" label={t("promotions.form.scope")} required {...field("scope")}>
            <option value="CART">{t("promotions.scope.CART")}</option>
            <option value="PRODUCT">{t("promotions.form.productSpecific")}</option>
            <option value="VARIANT">{t("promotions.form.variantSpecific")}</option>
            <option value="CATEGORY">{t("promotions.scope.CATEGORY")}</option>
          </SelectField>
          <SelectField label={t("promotions.form.discountType")} required {...field("discountType")}>
            <option value="PERCENTAGE">{t("promotions.type.PERCENTAGE")}</option>
            <option value="FIXED_AMOUNT">{t("promotions.type.FIXED_AMOUNT")}</option>
          </SelectField>
          {formProps.form.discountType === "PERCENTAGE" ? (
            <Field
              label={t("promotions.form.valuePercent")}
              keyboard="numeric"
              selectsOnEntry
              required
              {...field("discountValue")}
            />
          ) : (
            <AmountField
              label={t("promotions.form.value")}
              hint={isForCart ? undefined : t("promotions.preview.oncePerLine")}
              required
              {...field("discountValue")}
            />
          )}
          <AmountField
            label={t(isForCart ? "promotions.form.minCart" : "promotions.form.minLine")}
            {...field("minCartSubtotal")}
          />
          <QuantityField
            label={t(isForCart ? "promotions.form.minQuantity" : "promotions.form.minLineQuantity")}
            {...field("minQuantity")}
          />
          <DateField className="double" withTime label={t("promotions.form.start")} required {...field("startsAt")} />
          <DateField className="double" withTime label={t("promotions.form.end")} {...field("endsAt")} />
          <QuantityField
            className={classNames("wide", styles.priority)}
            label={t("promotions.form.priority")}
            hint={t("promotions.form.priorityHint")}
            {...field("priority")}
          />
        </div>
      </Section>
    </>
  );
}
