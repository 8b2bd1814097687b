/*
 * Shows the typed product values next to the form, with a fallback for each empty one.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Card, classNames, Fact, Facts } from "../../../shell/kit/index.ts";
import styles from "./new-product.module.css";
import type { NewProductForm } from "./new-product.ts";

/** What the product comes to, as it is typed. */
export function NewProductSummary({ form, variantCount }: { form: NewProductForm; variantCount: number }) {
  // Nothing is parsed, so a stock of 2.5 appears as typed even though it would be refused on
  // saving. The product's own stock is shown only while variantCount is 0, as it is sent as 0
  // otherwise.
  const { t } = useI18n();
  return (
    <Card as="aside">
      <h2 className="cut">{form.name || t("products.create.title")}</h2>
      <p className={classNames("small soft", styles.description)}>
        {form.description || t("products.create.noDescription")}
      </p>
      <Facts across={2}>
        <Fact label="SKU">{form.sku || "-"}</Fact>
        <Fact label={t("products.fields.barcode")}>{form.barcode || "-"}</Fact>
        <Fact label={t("products.fields.initialStock")}>
          {variantCount > 0 ? t("products.create.managedByVariants") : form.stockQuantity || "0"}
        </Fact>
        <Fact label={t("products.detail.tabs.variants")}>{variantCount}</Fact>
      </Facts>
    </Card>
  );
}
