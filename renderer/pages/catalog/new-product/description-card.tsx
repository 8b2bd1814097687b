/*
 * Draws the card for the description and the image of a new product, with both values kept in the
 * form the caller owns.
 */
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { Card, FieldLabel, ImageField, TextAreaField } from "../../../shell/kit/index.ts";
import type { NewProductForm } from "./new-product.ts";

/** What a product can do without. */
export function DescriptionCard(formProps: FormProps<NewProductForm>) {
  const { t } = useI18n();
  const { form, setForm } = formProps;
  // Called without an argument it sets imageData to undefined, which is how onRemove clears the
  // image and brings the hint back. Updating from the current form rather than the rendered one
  // keeps whatever was typed in other fields in the meantime.
  const setImage = (imageData?: string) => setForm((now) => ({ ...now, imageData }));
  return (
    <Card>
      <div className="form-grid two">
        <TextAreaField
          label={t("products.fields.description")}
          rows={3}
          maxLength={productTextLimits.description}
          placeholder={t("products.create.descriptionPlaceholder")}
          {...textFields(formProps)("description")}
        />
        <div className="field">
          <FieldLabel label={t("products.create.optionalImage")} />
          <ImageField
            chooseLabel={t("products.actions.chooseImage")}
            removeLabel={t("products.actions.removeImage")}
            hint={form.imageData ? undefined : t("products.create.noImage")}
            accept="image/*"
            image={form.imageData}
            onImage={setImage}
            onRemove={() => setImage()}
          />
          <small>{t("products.create.optionalImageHelp")}</small>
        </div>
      </div>
    </Card>
  );
}
