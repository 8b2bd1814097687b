/*
 * Lays out the main inputs of a new product: its name, prices and stock, then codes, category, tax
 * treatment and supplier. No value is kept here; inputs read from and write to the form passed in,
 * through the props that textFields builds for a field name. The price and stock inputs sit in a
 * component of their own but return a fragment, so they land in the same grid as the rest.
 */
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { AmountField, Card, Field, QuantityField } from "../../../shell/kit/index.ts";
import { CategoryTreeSelect } from "../category-tree/category-tree-select.tsx";
import { BarcodeField, codeProps } from "../product-form/barcode-field.tsx";
import type { ProductChoices } from "../product-form/product-choices.ts";
import { SupplierSelect } from "../product-form/supplier-select.tsx";
import { TaxTreatmentSelect } from "../product-form/tax-treatment-select.tsx";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import type { NewProductForm } from "./new-product.ts";

interface GeneralCardProps extends FormProps<NewProductForm> {
  /**
   * Supplies the categories and suppliers to pick from. The page passes an empty stand-by set
   * until they are loaded, so the selects can be drawn right away.
   */
  choices: ProductChoices;
  taxes: TaxCategories;
  hasVariants: boolean;
}

/**
 * Taking out the three extra props leaves formProps as just the form, its setter and the failure,
 * ready to be handed on to textFields and PriceFields.
 */
export function GeneralCard({ choices, taxes, hasVariants, ...formProps }: GeneralCardProps) {
  const { t } = useI18n();
  // Gives the props of one input by its field name. The category select takes error and onValue
  // from it by hand, because its change handler is called onChange.
  const field = textFields(formProps);
  return (
    <Card heading={t("products.create.generalInformation")} description={t("products.create.generalHelp")}>
      <div className="form-grid two">
        <Field
          className="wide"
          label={t("products.fields.productName")}
          required
          maxLength={productTextLimits.name}
          data-codes="refuse"
          {...field("name")}
        />
        <PriceFields {...formProps} taxes={taxes} hasVariants={hasVariants} />
        <h3 className="wide">{t("products.create.classification")}</h3>
        <Field label="SKU" {...codeProps} {...field("sku")} />
        <BarcodeField {...field("barcode")} onFailure={formProps.failure.report} />
        <CategoryTreeSelect
          className="wide"
          categories={choices.categories}
          name="categoryId"
          error={field("categoryId").error}
          value={formProps.form.categoryId}
          onChange={field("categoryId").onValue}
          label={t("products.fields.category")}
        />
        <TaxTreatmentSelect taxes={taxes} {...field("taxTreatment")} />
        <SupplierSelect suppliers={choices.suppliers} {...field("supplierId")} />
      </div>
    </Card>
  );
}

interface PriceFieldsProps extends FormProps<NewProductForm> {
  taxes: TaxCategories;
  /** Variants have their own stock, so the product takes none. */
  hasVariants: boolean;
}

/**
 * With variants the stock input is disabled and its hint changes, but the threshold stays open for
 * typing and only gains a hint. The purchase price hint appears only while taxes are enabled.
 */
function PriceFields({ taxes, hasVariants, ...formProps }: PriceFieldsProps) {
  const { t } = useI18n();
  const field = textFields(formProps);
  return (
    <>
      <h3 className="wide">{t("products.create.priceStock")}</h3>
      <AmountField label={t("products.fields.salePrice")} required {...field("salePrice")} />
      <AmountField
        label={t("products.fields.purchasePrice")}
        hint={taxes.isEnabled && t("products.fields.purchasePriceHint")}
        zero="0.00"
        {...field("purchasePrice")}
      />
      <QuantityField
        label={t("products.fields.initialStock")}
        hint={t(hasVariants ? "products.create.mainStockDisabled" : "products.create.priceStockHelp")}
        zero="0"
        disabled={hasVariants}
        {...field("stockQuantity")}
      />
      <QuantityField
        label={t("products.fields.lowStockThreshold")}
        hint={hasVariants && t("products.create.thresholdPerVariant")}
        zero="0"
        {...field("lowStockThreshold")}
      />
    </>
  );
}
