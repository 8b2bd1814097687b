import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { Card, Field, TextAreaField } from "../../../shell/kit/index.ts";
import { CategoryTreeSelect } from "../category-tree/category-tree-select.tsx";
import { BarcodeField } from "../product-form/barcode-field.tsx";
import type { ProductChoices } from "../product-form/product-choices.ts";
import { SupplierSelect } from "../product-form/supplier-select.tsx";
import { TaxTreatmentSelect } from "../product-form/tax-treatment-select.tsx";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import type { NewProductForm } from "./new-product.ts";

interface GeneralCardProps extends FormProps<NewProductForm> {
  choices: ProductChoices;
  taxes: TaxCategories;
}

export function GeneralCard({ choices, taxes, ...formProps }: GeneralCardProps) {
  const { t } = useI18n();
  const field = textFields(formProps);
  return (
    <Card heading={t("products.create.generalInformation")} description={t("products.create.generalHelp")}>
      <div className="form-grid two">
        <Field className="wide" label={t("products.fields.productName")} required {...field("name")} />
        <TextAreaField
          className="wide"
          label={t("products.fields.description")}
          rows={3}
          placeholder={t("products.create.descriptionPlaceholder")}
          {...field("description")}
        />
        <Field label="SKU" keyboard="code" {...field("sku")} />
        <BarcodeField {...field("barcode")} onFailure={formProps.failure.report} />
        <h3 className="wide">{t("products.create.classification")}</h3>
        <CategoryTreeSelect
          className="wide"
          categories={choices.categories}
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
