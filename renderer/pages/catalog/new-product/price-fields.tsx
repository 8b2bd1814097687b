/*
 * Offers the price and stock inputs without a card around them, for use inside a grid that the
 * caller provides.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { type FormProps, textFields } from "../../../shell/form-fields.ts";
import { AmountField, QuantityField } from "../../../shell/kit/index.ts";
import type { NewProductForm } from "./new-product.ts";

interface PriceFieldsProps extends FormProps<NewProductForm> {
  /** Each of them has a stock of its own. */
  hasVariants: boolean;
}

/**
 * Returns a fragment so that the heading and the inputs become direct children of that grid. If
 * hasVariants is true, the stock input is disabled and its hint switches to the matching text; the
 * threshold is unaffected.
 */
export function PriceFields({ hasVariants, ...formProps }: PriceFieldsProps) {
  const { t } = useI18n();
  const field = textFields(formProps);
  return (
    <>
      <h3 className="wide">{t("products.create.priceStock")}</h3>
      <AmountField label={t("products.fields.salePrice")} zero="0.00" required {...field("salePrice")} />
      <AmountField label={t("products.fields.purchasePrice")} zero="0.00" {...field("purchasePrice")} />
      <QuantityField
        label={t("products.fields.initialStock")}
        hint={t(hasVariants ? "products.create.mainStockDisabled" : "products.create.priceStockHelp")}
        zero="0"
        disabled={hasVariants}
        {...field("stockQuantity")}
      />
      <QuantityField label={t("products.fields.lowStockThreshold")} zero="0" {...field("lowStockThreshold")} />
    </>
  );
}
