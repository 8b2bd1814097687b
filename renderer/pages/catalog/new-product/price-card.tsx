/*
 * Groups prices, stock and threshold of a new product in a card of their own, editing the form
 * that is passed in.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { Card, Field } from "../../../shell/kit/index.ts";
import type { NewProductForm } from "./new-product.ts";

interface PriceCardProps extends FormProps<NewProductForm> {
  /** Each of them has a stock of its own. */
  hasVariants: boolean;
}

/**
 * With variants the product's stock input is disabled and a line below explains why, while the low
 * stock threshold can still be edited. Disabling does not change the stored text; newProductInput
 * is what sends 0 for the stock then.
 */
export function PriceCard({ hasVariants, ...formProps }: PriceCardProps) {
  const { t } = useI18n();
  // Ties an input to a form field by name, so the names used below must be keys of NewProductForm.
  const field = textFields(formProps);
  return (
    <Card heading={t("products.create.priceStock")} description={t("products.create.priceStockHelp")}>
      <div className="form-grid new-product-numbers">
        <Field label={t("products.fields.purchasePrice")} keyboard="numeric" zero="0.00" {...field("purchasePrice")} />
        <Field label={t("products.fields.salePrice")} keyboard="numeric" zero="0.00" required {...field("salePrice")} />
        <Field
          label={t("products.fields.initialStock")}
          keyboard="integer"
          zero="0"
          disabled={hasVariants}
          {...field("stockQuantity")}
        />
        <Field
          label={t("products.fields.lowStockThreshold")}
          keyboard="integer"
          zero="0"
          {...field("lowStockThreshold")}
        />
        {hasVariants && <p className="wide small soft">{t("products.create.mainStockDisabled")}</p>}
      </div>
    </Card>
  );
}
