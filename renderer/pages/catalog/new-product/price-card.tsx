import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { textFields } from "../../../shell/form-fields.ts";
import { Card, Field } from "../../../shell/kit/index.ts";
import type { ProductFieldsProps } from "./new-product.ts";

/** With variants, each of them has a stock of its own. */
export function PriceCard({ form, setForm, failure, hasVariants }: ProductFieldsProps & { hasVariants: boolean }) {
  const { t } = useI18n();
  const field = textFields(form, setForm, failure);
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
