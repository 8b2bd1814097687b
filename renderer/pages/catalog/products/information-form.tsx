/*
 * Edits the main data of an existing product: name, prices, codes, category, taxes, supplier,
 * threshold, state and image. The form's state belongs to the caller: `textFields` ties each input
 * to it by name, and the image and the active state go through `setForm` directly. The user's
 * permissions decide which inputs are locked and whether the cost is shown. Saving is left to
 * `onSubmit`; links to the product's stock and labels close the form.
 */
import { Boxes, Printer } from "lucide-react";
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import {
  AmountField,
  ask,
  Button,
  Check,
  classNames,
  Fact,
  Facts,
  Field,
  ImageField,
  QuantityField,
  submitOnly,
  TextAreaField,
} from "../../../shell/kit/index.ts";
import { CategoryTreeSelect } from "../category-tree/category-tree-select.tsx";
import { BarcodeField, codeProps } from "../product-form/barcode-field.tsx";
import type { ProductChoices } from "../product-form/product-choices.ts";
import type { ProductForm } from "../product-form/product-form.ts";
import { SupplierSelect } from "../product-form/supplier-select.tsx";
import { TaxTreatmentSelect } from "../product-form/tax-treatment-select.tsx";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import type { ProductDetail } from "../records.ts";
import styles from "./products.module.css";

/**
 * The texts being edited, their setter and the failure come in through `FormProps`, while
 * `product` is the stored state that they are compared with.
 */
interface InformationFormProps extends FormProps<ProductForm> {
  /** For a submit button that stands elsewhere. */
  id: string;
  /**
   * Supplies what the form texts lack: the variants, the supplier's name and whether the product
   * is active as stored.
   */
  product: ProductDetail;
  choices: ProductChoices;
  taxes: TaxCategories;
  onSubmit: () => void;
}

/**
 * `formProps` stays whole because `textFields` needs all of it; the names taken from it below
 * serve the inputs that aren't plain text fields.
 */
export function InformationForm({ id, product, choices, taxes, onSubmit, ...formProps }: InformationFormProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { form, setForm, failure } = formProps;
  const field = textFields(formProps);
  // The updater works on the latest form, so other edits aren't overwritten. Called without an
  // argument, it clears the chosen image.
  const setImage = (imageData?: string) => setForm((now) => ({ ...now, imageData }));
  // Without this permission the purchase price is shown blank and locked. The empty value is
  // spread after the field's own props and so wins, but only on screen: the form keeps its text.
  const seesCost = can("products.cost.view");
  // With variants, the threshold field takes the full width and gets a hint about thresholds per
  // variant.
  const hasVariants = product.variants.length > 0;
  // `noValidate` turns off the browser's own checks, so `required` on a field doesn't block the
  // submit; messages reach the fields through the form's failure instead.
  return (
    <form id={id} noValidate className="form-grid two" onSubmit={submitOnly(onSubmit)}>
      <Field
        className="wide"
        label={t("products.fields.name")}
        required
        maxLength={productTextLimits.name}
        {...field("name")}
      />
      <AmountField
        className="wide"
        label={t("products.fields.salePrice")}
        zero="0.00"
        required
        disabled={!can("products.price.update")}
        {...field("salePrice")}
      />
      <AmountField
        className="wide"
        label={t("products.fields.purchasePrice")}
        hint={taxes.isEnabled && t("products.fields.purchasePriceHint")}
        zero="0.00"
        disabled={!seesCost || !can("products.cost.update")}
        {...field("purchasePrice")}
        {...(!seesCost && { value: "" })}
      />
      <Field className="wide" label="SKU" {...codeProps} {...field("sku")} />
      <BarcodeField className="wide" {...field("barcode")} onFailure={failure.report} />
      <CategoryTreeSelect
        className="wide"
        categories={choices.categories}
        name="categoryId"
        error={field("categoryId").error}
        value={form.categoryId}
        onChange={field("categoryId").onValue}
        label={t("products.fields.category")}
      />
      <TaxTreatmentSelect className="wide" showsInactive taxes={taxes} {...field("taxTreatment")} />
      <SupplierSelect className="wide" suppliers={choices.suppliers} product={product} {...field("supplierId")} />
      <QuantityField
        className={hasVariants ? "wide" : undefined}
        label={t("products.fields.lowThreshold")}
        hint={hasVariants && t("products.create.thresholdPerVariant")}
        zero="0"
        {...field("lowStockThreshold")}
      />
      <ActiveCheck
        product={product}
        isActive={form.active}
        onActive={(active) => setForm((now) => ({ ...now, active }))}
      />
      <TextAreaField
        className="wide"
        label={t("products.fields.description")}
        maxLength={productTextLimits.description}
        {...field("description")}
      />
      <div className="wide">
        <ImageField
          chooseLabel={t("products.actions.chooseImage")}
          hint={t("products.detail.imageHelp")}
          accept="image/*"
          image={form.imageData}
          showsImage={false}
          onImage={setImage}
          onRemove={() => setImage()}
        />
      </div>
      <Facts look="quiet" className="wide">
        <Fact label={t("products.detail.createdUpdated")}>{t("products.detail.currentApiUnavailable")}</Fact>
      </Facts>
      <ProductLinks product={product} />
    </form>
  );
}

/**
 * `product` gives the stored state and `isActive` the one in the form; they differ while a change
 * is unsaved.
 */
interface ActiveCheckProps {
  product: ProductDetail;
  isActive: boolean;
  onActive: (isActive: boolean) => void;
}

/**
 * A checkbox that asks before an active product is switched off. It only changes the form; the
 * product itself changes with the save. Without the "products.disable" permission it is locked in
 * both directions.
 */
function ActiveCheck({ product, isActive, onActive }: ActiveCheckProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // The answer can take a while, so `onActive` must not rely on form values from before the
  // question. The form above passes an updater that changes only `active` in the latest state.
  async function change(next: boolean) {
    // Compared with the stored product, not with the checkbox. A product stored as inactive can be
    // ticked and unticked again without a question, since that takes nothing out of use.
    const isDeactivation = !next && product.active;
    const title = t("products.confirm.deactivateTitle");
    const text = t("products.confirm.deactivateNamed", { name: product.name });
    // `||` skips the question for anything but a deactivation. If the user declines, `onActive`
    // isn't called and the box, which is drawn from `isActive`, stays ticked.
    if (!isDeactivation || (await ask({ title, text, tone: "danger" }))) onActive(next);
  }
  return (
    <Check
      label={t("products.detail.active")}
      checked={isActive}
      disabled={!can("products.disable")}
      className={styles.active}
      onCheck={change}
    />
  );
}

/**
 * Both buttons need `type="button"`: they stand inside the form, where a button submits by
 * default.
 */
function ProductLinks({ product }: { product: ProductDetail }) {
  const { t } = useI18n();
  // Without the "labels.print" permission the label button is left out; for a product stored as
  // inactive it is shown but disabled. The stock button has neither condition here.
  const { can } = useAuth();
  const goTo = useGoTo();
  return (
    <div className={classNames("wide row", styles.links)}>
      <Button
        type="button"
        variant="secondary"
        size="sm"
        icon={Boxes}
        onClick={() => goTo(`/inventory?productId=${product.id}`)}
      >
        {t("products.actions.openStock")}
      </Button>
      {can("labels.print") && (
        <Button
          type="button"
          variant="secondary"
          size="sm"
          icon={Printer}
          disabled={!product.active}
          onClick={() => goTo(`/labels?productId=${encodeURIComponent(product.id)}`)}
        >
          {t("products.actions.printLabels")}
        </Button>
      )}
    </div>
  );
}
