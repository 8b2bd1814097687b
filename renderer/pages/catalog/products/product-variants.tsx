/*
 * Lists a product's variants and offers the form that adds another. `AddVariantForm` leaves the
 * typed values and the saving to its parent, and keeps only what concerns focus. It also exposes
 * `takeBarcode`, by which a code scanned elsewhere can land in the variant being typed. After a
 * successful addition the focus returns to the start for the next variant.
 */
import { Layers } from "lucide-react";
import { type KeyboardEvent, type Ref, useImperativeHandle, useRef, useState } from "react";
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { hasEdits } from "../../../shell/form-edits.ts";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import { Badge, EmptyState, Field, Money, submitOnly, Thumb } from "../../../shell/kit/index.ts";
import { goToNextField } from "../../../shell/next-field.ts";
import { statusTone } from "../../../shell/statuses.ts";
import { codeProps } from "../product-form/barcode-field.tsx";
import lineStyles from "../product-form/product-lines.module.css";
import { VariantImageField, VariantNumberFields } from "../product-form/variant-fields.tsx";
import { emptyVariantForm, type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { ProductDetail } from "../records.ts";

export function VariantList({ product }: { product: ProductDetail }) {
  const { t } = useI18n();
  if (product.variants.length === 0) return <EmptyState icon={Layers} title={t("products.detail.noVariants")} />;
  // A variant without a price of its own shows the product's. The fallback applies to null only,
  // so a variant priced 0 shows 0.
  return (
    <ul className={lineStyles.lines}>
      {product.variants.map((variant) => (
        <li key={variant.id}>
          <Thumb image={variant.imagePath} icon={Layers} />
          <div>
            <b>{variant.name}</b>
            <small>
              {variant.sku ?? t("products.detail.noSku")} · {variant.barcode ?? t("products.detail.noBarcode")}
            </small>
          </div>
          <Badge tone={statusTone("stock", variant.stockStatus)}>{variant.stockQuantity}</Badge>
          <Money cents={variant.priceCents ?? product.salePriceCents} />
        </li>
      ))}
    </ul>
  );
}

export interface AddVariantHandle {
  /** Fills in the barcode of the variant that is being added. False when there is none, or when it has one. */
  takeBarcode: (barcode: string) => boolean;
}

interface AddVariantFormProps extends FormProps<VariantForm> {
  ref: Ref<AddVariantHandle>;
  /** For a submit button that stands elsewhere. */
  id: string;
  /**
   * Supplies the sale price shown as placeholder in the variant's price field, the amount that
   * applies when it is left blank.
   */
  product: ProductDetail;
  /** True when the variant was added. */
  onSubmit: () => Promise<boolean>;
}

export function AddVariantForm({ ref, id, product, onSubmit, ...formProps }: AddVariantFormProps) {
  const { t } = useI18n();
  const { form } = formProps;
  // Puts the variant prefix before the field names, which keeps them apart from the product's
  // fields when an error names one.
  const field = textFields(formProps, variantPrefix);
  const element = useRef<HTMLFormElement>(null);
  // A counter instead of a flag, because each addition must give `useFormFocus` a new value.
  const [timesAdded, setTimesAdded] = useState(0);
  // The next variant begins with its name.
  useFormFocus(element, timesAdded);

  // Without a dependency list the handle is renewed at each render, so `takeBarcode` sees the
  // current form and not the one first mounted.
  useImperativeHandle(ref, () => ({
    takeBarcode(barcode) {
      // Focus inside the form is enough, even before anything is typed.
      const isBegun = hasEdits(emptyVariantForm, form) || element.current?.contains(document.activeElement);
      // A barcode already there is never overwritten; false leaves the code to the caller.
      if (!isBegun || form.barcode) return false;
      // Takes the same path as typing, so the parent's form state is updated.
      field("barcode").onValue(barcode);
      return true;
    },
  }));

  async function submit() {
    // A failed save leaves the count alone, so the focus is not sent back to the name.
    if (await onSubmit()) setTimesAdded((times) => times + 1);
  }
  /** A variant can't be changed any more: Enter adds none before its price and stock. */
  function goOn(event: KeyboardEvent<HTMLFormElement>) {
    const { name } = event.target as HTMLInputElement;
    // The inputs carry prefixed names, so the comparison must take them from `field` and not from
    // the bare keys.
    if ([field("name").name, field("price").name].includes(name)) goToNextField(event);
  }

  return (
    <form id={id} ref={element} noValidate className="form-grid two" onKeyDown={goOn} onSubmit={submitOnly(submit)}>
      <h3 className="wide">{t("products.detail.addVariantTitle")}</h3>
      <Field
        className="wide"
        label={t("products.fields.variantName")}
        required
        maxLength={productTextLimits.variantName}
        {...field("name")}
      />
      <VariantNumberFields isPriceWide field={field} pricePlaceholder={decimalFromCents(product.salePriceCents)} />
      <Field label="SKU" {...codeProps} {...field("sku")} />
      <Field label={t("products.fields.barcode")} {...codeProps} {...field("barcode")} />
      {(["color", "size", "format", "model"] as const).map((name) => (
        <Field
          key={name}
          label={t(`products.fields.${name}`)}
          maxLength={productTextLimits.attribute}
          {...field(name)}
        />
      ))}
      <div className="wide">
        <VariantImageField {...formProps} />
      </div>
    </form>
  );
}
