import { Layers } from "lucide-react";
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { Badge, EmptyState, Field, Money, submitOnly, Thumb } from "../../../shell/kit/index.ts";
import { statusTone } from "../../../shell/statuses.ts";
import { codeProps } from "../product-form/barcode-field.tsx";
import lineStyles from "../product-form/product-lines.module.css";
import { VariantImageField, VariantNumberFields } from "../product-form/variant-fields.tsx";
import { type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { ProductDetail } from "../records.ts";

export function VariantList({ product }: { product: ProductDetail }) {
  const { t } = useI18n();
  if (product.variants.length === 0) return <EmptyState icon={Layers} title={t("products.detail.noVariants")} />;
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

interface AddVariantFormProps extends FormProps<VariantForm> {
  /** For a submit button that stands elsewhere. */
  id: string;
  product: ProductDetail;
  onSubmit: () => void;
}

export function AddVariantForm({ id, product, onSubmit, ...formProps }: AddVariantFormProps) {
  const { t } = useI18n();
  const field = textFields(formProps, variantPrefix);
  return (
    <form id={id} noValidate className="form-grid two" onSubmit={submitOnly(onSubmit)}>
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
