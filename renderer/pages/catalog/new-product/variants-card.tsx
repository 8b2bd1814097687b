/*
 * Lists the variants added to a new product and opens a form for typing one more. Both the list
 * and the typed variant belong to the caller, and changes go back through callbacks. A variant
 * starts as the empty form, is edited as text, and joins the list once the caller has accepted it
 * on onAdd. Only one can be typed at a time, since the opening button is hidden while the form is
 * shown.
 */
import { Layers, Plus } from "lucide-react";
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { useFocusReturn } from "../../../shell/hooks/use-focus-return.ts";
import { Badge, Button, Card, classNames, Field, Thumb } from "../../../shell/kit/index.ts";
import { codeProps } from "../product-form/barcode-field.tsx";
import lineStyles from "../product-form/product-lines.module.css";
import { VariantImageField, VariantNumberFields } from "../product-form/variant-fields.tsx";
import { emptyVariantForm, type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { VariantSaveInput } from "../records.ts";
import styles from "./new-product.module.css";
import { variantAttributeLabels } from "./new-product.ts";

interface VariantsCardProps {
  variants: readonly VariantSaveInput[];
  /**
   * Gets the very object from the list, and the page removes it by identity. Two variants with
   * equal values can therefore be told apart, which a comparison of names could not do.
   */
  onRemove: (variant: VariantSaveInput) => void;
  /** The variant that is being typed; null while its form is closed. */
  variant: VariantForm | null;
  /**
   * Takes an updater rather than a value, so each change builds on the latest variant. Changes
   * from the form pass null through: one that arrives after the form was closed has no effect and
   * does not open it again.
   */
  setVariant: (change: (variant: VariantForm | null) => VariantForm | null) => void;
  /**
   * Carries no variant, because the page reads the one it holds. On success the page sets it to
   * null, which closes the form; on a mistake the form stays open.
   */
  onAdd: () => void;
  failure: Failure;
}

export function VariantsCard({ variants, onRemove, variant, setVariant, onAdd, failure }: VariantsCardProps) {
  const { t } = useI18n();
  // Without the right to create variants the opening button is disabled, so no form can be started
  // from here.
  const { can } = useAuth();
  return (
    <Card
      heading={t("products.create.variantsTitle")}
      description={t("products.create.variantsHelp")}
      actions={
        <Button
          type="button"
          variant="secondary"
          icon={Plus}
          hidden={variant !== null}
          disabled={!can("variants.create")}
          onClick={() => setVariant(() => emptyVariantForm)}
        >
          {t("products.actions.addSizeColor")}
        </Button>
      }
    >
      {variants.length === 0 && <p className="small soft">{t("products.create.noVariants")}</p>}
      <ul className={lineStyles.lines}>
        {variants.map((added, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two variants may be alike in everything
          <VariantLine key={index} variant={added} onRemove={() => onRemove(added)} />
        ))}
      </ul>
      {variant && (
        <NewVariantForm
          form={variant}
          setForm={(change) => setVariant((now) => now && change(now))}
          failure={failure}
          onCancel={() => setVariant(() => null)}
          onAdd={onAdd}
        />
      )}
    </Card>
  );
}

function VariantLine({ variant, onRemove }: { variant: VariantSaveInput; onRemove: () => void }) {
  const { t } = useI18n();
  // Empty when the variant has no attributes, and then the line for them is left out. A variant
  // with colour Rouge and size M shows both, joined by a dot.
  const attributes = variantAttributeLabels(variant, t);
  return (
    <li>
      <Thumb image={variant.imageData} icon={Layers} />
      <div>
        <b>{variant.name}</b>
        <small>
          {variant.sku ?? t("products.detail.noSku")} · {variant.barcode ?? t("products.detail.noBarcode")}
        </small>
        {attributes.length > 0 && <small>{attributes.join(" · ")}</small>}
      </div>
      <Badge>{variant.stockQuantity}</Badge>
      <Button type="button" variant="ghost" size="sm" onClick={onRemove}>
        {t("common.actions.remove")}
      </Button>
    </li>
  );
}

interface NewVariantFormProps extends FormProps<VariantForm> {
  /**
   * Closing this way drops what was typed, as the next opening starts from the empty form again.
   */
  onCancel: () => void;
  onAdd: () => void;
}

/**
 * Mounted only while a variant is being typed. What it edits lives in the page, so the page can
 * still include it when the product is created without onAdd having been pressed.
 */
function NewVariantForm({ onCancel, onAdd, ...formProps }: NewVariantFormProps) {
  const { t } = useI18n();
  // The product form on the same page also has a name, sku and barcode. The prefix keeps the field
  // names apart, and readNewVariant uses the same one for its error, so the message shows up at
  // this form's input.
  const field = textFields(formProps, variantPrefix);
  useFocusReturn();
  return (
    <div className={classNames("form-grid three", styles.variant)}>
      <h3 className="wide">{t("products.create.newVariant")}</h3>
      <Field
        className="wide"
        label={t("products.fields.variantNameLong")}
        placeholder={t("products.create.variantNamePlaceholder")}
        required
        autoFocus
        maxLength={productTextLimits.variantName}
        data-codes="refuse"
        {...field("name")}
      />
      <VariantNumberFields field={field} pricePlaceholder={t("products.create.optional")} />
      {(["color", "size", "format", "model"] as const).map((name) => (
        <Field
          key={name}
          label={t(`products.fields.${name}`)}
          placeholder={t(`products.create.${name}Placeholder`)}
          maxLength={productTextLimits.attribute}
          {...field(name)}
        />
      ))}
      <Field
        label={t("products.fields.variantSku")}
        placeholder={t("products.create.variantSkuPlaceholder")}
        {...codeProps}
        {...field("sku")}
      />
      <Field
        label={t("products.fields.variantBarcode")}
        placeholder={t("products.create.variantBarcodePlaceholder")}
        {...codeProps}
        {...field("barcode")}
      />
      <div className="wide">
        <VariantImageField {...formProps} />
      </div>
      <div className="wide row">
        <Button type="button" variant="ghost" className="push" onClick={onCancel}>
          {t("common.actions.cancel")}
        </Button>
        <Button type="button" variant="secondary" icon={Plus} onClick={onAdd}>
          {t("products.actions.addVariation")}
        </Button>
      </div>
    </div>
  );
}
