import { useI18n } from "../../../shell/contexts/i18n.tsx";
import type { FormProps, textFields } from "../../../shell/form-fields.ts";
import { AmountField, ImageField, QuantityField } from "../../../shell/kit/index.ts";
import type { VariantForm } from "./variant-form.ts";

// What the forms of a variant have in common, on the page of a new product and at an existing one.

export function VariantImageField({ form, setForm }: FormProps<VariantForm>) {
  const { t } = useI18n();
  const setImage = (imageData?: string) => setForm((now) => ({ ...now, imageData }));
  return (
    <ImageField
      chooseLabel={t("products.create.optionalVariantImage")}
      accept="image/*"
      image={form.imageData}
      showsImage={form.imageData !== undefined}
      onImage={setImage}
      onRemove={() => setImage()}
    />
  );
}

interface VariantNumberFieldsProps {
  field: ReturnType<typeof textFields<VariantForm>>;
  /** Shown while the variant has no price of its own. */
  pricePlaceholder: string;
  /** In a narrow panel a large price needs the whole row. */
  isPriceWide?: boolean;
}

export function VariantNumberFields({ field, pricePlaceholder, isPriceWide }: VariantNumberFieldsProps) {
  const { t } = useI18n();
  return (
    <>
      <AmountField
        className={isPriceWide ? "wide" : undefined}
        label={t("products.fields.specificPrice")}
        placeholder={pricePlaceholder}
        {...field("price")}
      />
      <QuantityField label={t("products.fields.initialStock")} zero="0" {...field("stockQuantity")} />
      <QuantityField label={t("products.fields.lowThreshold")} zero="0" {...field("lowStockThreshold")} />
    </>
  );
}
