// The products and services that were sold in a period, the best first.
import { Boxes, ConciergeBell } from "lucide-react";
import type { ItemSalesLine, ProductSales } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Badge, Card, EmptyState, ItemName, Money, Ranking } from "../../shell/kit/index.ts";
import { formatQuantity } from "./report-texts.ts";

interface ProductLeaderboardProps {
  productSales: ProductSales | null;
  currency: string;
  /** Only the first five. */
  compact?: boolean;
}

/**
 * A null productSales and an empty list both end in the empty state. The difference is the badge,
 * which is left out for null but shows the count of the block for an empty list.
 */
export function ProductLeaderboard({ productSales, currency, compact }: ProductLeaderboardProps) {
  const { t } = useI18n();
  // Cuts from the front and does not sort, so the best products must come first in the report. At
  // most 5 rows are kept when compact and 20 otherwise, while the badge shows itemCount untouched
  // by the cut.
  const lines = productSales?.topProducts.slice(0, compact ? 5 : 20) ?? [];
  return (
    <Card
      eyebrow={t("reports.products.eyebrow")}
      heading={t(compact ? "reports.products.overview" : "reports.products.title")}
      actions={
        productSales && <Badge tone="info">{t("reports.products.soldCount", { count: productSales.itemCount })}</Badge>
      }
    >
      {lines.length === 0 ? (
        <EmptyState icon={Boxes} title={t("reports.products.emptyTitle")}>
          {t("reports.products.emptyDescription")}
        </EmptyState>
      ) : (
        <ItemRanking lines={lines} currency={currency} />
      )}
    </Card>
  );
}

/**
 * Shows the whole list without a cut, so the number in the badge equals the number of rows below
 * it. The caller must pass a list, since null is not accepted here as it is for products.
 */
export function ServiceSalesPanel({ services, currency }: { services: readonly ItemSalesLine[]; currency: string }) {
  const { t } = useI18n();
  return (
    <Card
      eyebrow={t("reports.views.services")}
      heading={t("reports.services.title")}
      actions={<Badge tone="info">{t("reports.services.count", { count: services.length })}</Badge>}
    >
      {services.length === 0 ? (
        <EmptyState icon={ConciergeBell} title={t("reports.services.emptyTitle")}>
          {t("reports.services.emptyDescription")}
        </EmptyState>
      ) : (
        <ItemRanking lines={services} currency={currency} />
      )}
    </Card>
  );
}

/**
 * The key joins product, variant and name, so lines of one product stay apart when the variant or
 * the name differs. The initial is found by spreading the trimmed name into code points, which
 * keeps a character made of two UTF-16 units whole: " tea" gives "T", and a blank name gives "?".
 */
function ItemRanking({ lines, currency }: { lines: readonly ItemSalesLine[]; currency: string }) {
  const { t } = useI18n();
  // Each row carries its net amount twice: value as the bare number of cents for the ranking, and
  // amount as the formatted text.
  return (
    <Ranking
      rows={lines.map((line) => ({
        key: `${line.productId}:${line.variantId}:${line.productName}`,
        initials: [...line.productName.trim()][0]?.toUpperCase() ?? "?",
        label: <ItemName>{line.productName}</ItemName>,
        code: line.sku ?? line.barcode ?? t("reports.products.noCode"),
        value: line.netAmountCents,
        amount: <Money cents={line.netAmountCents} currency={currency} />,
        detail: [
          t("reports.products.netQuantity", { quantity: formatQuantity(line.quantityNet) }),
          t("reports.products.returned", { quantity: formatQuantity(line.quantityReturned) }),
        ].join(" · "),
      }))}
    />
  );
}
