/*
 * Shows the head of a product's panel: picture, badges, description, and facts such as price,
 * stock, margin and tax. Everything comes from the stored product, except that an image just
 * chosen replaces the stored one as a preview. The tax categories serve twice, for naming the tax
 * treatment and for taking the included tax out of the price before `marginLabel` works out the
 * margin.
 */
import { ImageIcon } from "lucide-react";
import { withoutIncludedTax } from "../../../../shared/pricing/taxes.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import { ActiveBadge, Fact, Facts, Money, StatusBadge, Thumb } from "../../../shell/kit/index.ts";
import { productTaxTreatmentFromValues, productTaxTreatmentLabel } from "../product-form/tax-treatment.ts";
import type { ProductDetail, TaxCategoryOption } from "../records.ts";

/** Room for thirteen digits. */
const barcodeWidthPx = 122;

interface ProductSummaryProps {
  product: ProductDetail;
  taxCategories: readonly TaxCategoryOption[];
  /** Chosen in the form and not saved yet. */
  chosenImage?: string;
}

/** The product as it is stored, whatever stands in the form. */
export function ProductSummary({ product, taxCategories, chosenImage }: ProductSummaryProps) {
  const { t } = useI18n();
  // Without the right to see costs the margin is a dash, the same sign as for a margin that can't
  // be worked out.
  const { can } = useAuth();
  const { name, description, stockStatus, sku, barcode } = product;
  const tax = productTaxTreatmentLabel(product, taxCategories, t);
  return (
    <>
      <div className="summary">
        <Thumb image={chosenImage ?? product.imagePath} icon={ImageIcon} className="photo" />
        <div>
          <div className="row">
            <ActiveBadge isActive={product.active} />
            <StatusBadge of="stock" status={stockStatus} />
          </div>
          <h2 title={name}>{name}</h2>
          <p className="small soft">{description || t("products.detail.noDescription")}</p>
        </div>
      </div>
      <Facts look="even">
        <Fact label={t("products.detail.salePrice")}>
          <Money cents={product.salePriceCents} />
        </Fact>
        <Fact label={t("products.detail.stock")}>{product.stockQuantity}</Fact>
        <Fact label={t("products.detail.approximateMargin")}>
          {can("products.cost.view") ? marginLabel(product, taxCategories) : "-"}
        </Fact>
      </Facts>
      <Facts look="even quiet">
        <Fact label="SKU" title={sku ?? "-"}>
          {sku ?? "-"}
        </Fact>
        <Fact label={t("products.detail.code")} title={barcode ?? "-"} minWidthPx={barcodeWidthPx}>
          {barcode ?? "-"}
        </Fact>
        <Fact label={t("products.detail.tax")} title={tax}>
          {tax}
        </Fact>
      </Facts>
    </>
  );
}

/**
 * Gives the margin as a share of the price without tax, not of the cost. A net price of 1000 cents
 * and a cost of 750 give (1000 - 750) / 1000 * 100, so 25 percent, shown with one decimal. A cost
 * of 1200 gives -20.
 */
function marginLabel(product: ProductDetail, taxCategories: readonly TaxCategoryOption[]): string {
  const treatment = productTaxTreatmentFromValues(product, taxCategories);
  // A treatment that matches no category counts as having no included tax.
  const includedRateBps = taxCategories.find(({ id }) => id === treatment)?.includedRateBps ?? 0;
  const priceCents = withoutIncludedTax(product.salePriceCents, includedRateBps);
  // A net price of 0 would mean dividing by zero, and a cost of 0 would show a margin of 100
  // percent.
  if (priceCents <= 0 || product.purchasePriceCents <= 0) return "-";
  const percent = ((priceCents - product.purchasePriceCents) / priceCents) * 100;
  return `${formatNumber(percent, { minimumFractionDigits: 1, maximumFractionDigits: 1 })} %`;
}
