// The sales of a period: their figures, the way from gross to net, and each cashier's part.
import { Users } from "lucide-react";
import type { SalesSummary } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Badge, Bars, Card, EmptyState, Figures, Money } from "../../shell/kit/index.ts";
import { MoneyFigure } from "./panel-parts.tsx";
import { formatShare, salesCountText, shareTotal } from "./report-texts.ts";

/**
 * Shared by the three panels, so that SalesPanels can spread its props into them unchanged.
 */
interface SalesProps {
  sales: SalesSummary;
  currency: string;
}

/**
 * The three cards read the same summary and do not depend on each other. The caller has to make
 * sure that there is a summary.
 */
export function SalesPanels(props: SalesProps) {
  return (
    <>
      <SalesFigures {...props} />
      <RevenueComposition {...props} />
      <CashierContribution {...props} />
    </>
  );
}

/**
 * Shows the totals as the summary gives them, without arithmetic. Returns here are the full
 * refunds, tax included, and turn red as soon as they exceed 0.
 */
function SalesFigures({ sales, currency }: SalesProps) {
  const { t } = useI18n();
  // Bundles the two props that the figures below have in common, ready to be spread.
  const amount = (cents: number) => ({ cents, currency });
  return (
    <Card
      eyebrow={t("reports.sales.eyebrow")}
      heading={t("reports.sales.title")}
      actions={<Badge tone="info">{salesCountText(sales.completedSalesCount, t)}</Badge>}
    >
      <Figures even>
        <MoneyFigure label={t("reports.sales.grossSales")} {...amount(sales.grossSalesBeforeDiscountsCents)} />
        <MoneyFigure label={t("reports.sales.beforeTax")} {...amount(sales.netSalesBeforeTaxCents)} />
        <MoneyFigure
          label={t("reports.sales.netSales")}
          {...amount(sales.netSalesAfterReturnsCents)}
          detail={t("reports.services.includingTaxes")}
        />
        <MoneyFigure label={t("reports.sales.discounts")} {...amount(sales.manualDiscountsCents)} />
        <MoneyFigure
          label={t("reports.sales.promotions")}
          {...amount(sales.netPromotionDiscountsCents)}
          detail={t("reports.sales.promotionNote")}
        />
        <MoneyFigure
          label={t("reports.common.returns")}
          {...amount(sales.refundsCents)}
          detail={salesCountText(sales.returnedSalesCount, t)}
          tone={sales.refundsCents > 0 ? "danger" : undefined}
        />
      </Figures>
    </Card>
  );
}

// Negating 0 would give -0, which is written with its sign.
const deduction = (cents: number) => ({ value: 0 - cents, series: 5 }) as const;

/** Each sum is that of the rows above it. */
function RevenueComposition({ sales, currency }: SalesProps) {
  // Walks from gross sales down to net before tax, then adds the net taxes to reach net after
  // returns. Both sums are read from the summary and not added up here; the included-tax row is
  // what makes the first one agree with its rows. Promotions are taken from
  // promotionDiscountsCents, whereas SalesFigures shows netPromotionDiscountsCents, so the two
  // cards can differ on that row.
  const { t } = useI18n();
  // Refunds contain the tax that was given back. It is taken out because this part of the walk
  // leads to an amount before tax, and returned tax is no part of it.
  const returnsCents = sales.refundsCents - sales.taxReturnedCents;
  const discountsCents = sales.manualDiscountsCents + sales.promotionDiscountsCents;
  // What is left between gross and net before tax once discounts and returns are off. With gross
  // 12000, discounts 1000, returns 1000 and net before tax 8333, it is 1667, and 12000 - 1000 -
  // 1000 - 1667 gives 8333 again.
  const includedTaxCents =
    sales.grossSalesBeforeDiscountsCents - discountsCents - returnsCents - sales.netSalesBeforeTaxCents;
  // The row for included taxes is dropped when the remainder is exactly 0. A negative remainder
  // keeps its row, and deduction then turns it into an addition. The keys stay literal types
  // through "as const", since they complete the translation keys below.
  const steps = [
    { key: "grossSales", value: sales.grossSalesBeforeDiscountsCents },
    { key: "manualDiscounts", ...deduction(sales.manualDiscountsCents) },
    { key: "promotions", ...deduction(sales.promotionDiscountsCents) },
    { key: "returns", ...deduction(returnsCents) },
    ...(includedTaxCents === 0 ? [] : [{ key: "includedTaxes", ...deduction(includedTaxCents) } as const]),
    { key: "netBeforeTax", value: sales.netSalesBeforeTaxCents, sum: true },
    { key: "netTaxes", value: sales.taxNetCollectedCents, series: 4 },
    { key: "netAfterReturns", value: sales.netSalesAfterReturnsCents, sum: true },
  ] as const;
  // The bar's length comes from value, which is negative for a deduction, and the amount beside it
  // is written from the same number.
  return (
    <Card
      eyebrow={t("reports.revenue.eyebrow")}
      heading={t("reports.revenue.title")}
      actions={<Badge tone="info">{salesCountText(sales.completedSalesCount, t)}</Badge>}
    >
      <Bars
        rows={steps.map((step) => ({
          ...step,
          label: t(`reports.revenue.${step.key}`),
          amount: <Money cents={step.value} currency={currency} />,
        }))}
      />
      <p className="footnote">{t("reports.revenue.note")}</p>
    </Card>
  );
}

/**
 * Compares the cashiers by what they sold. Without cashiers the bars give way to an empty state,
 * though the badge still shows the count of 0.
 */
function CashierContribution({ sales: { salesByCashier: cashiers }, currency }: SalesProps) {
  const { t } = useI18n();
  // The whole is the sum of the positive totals, not the net sum. For totals of 6000, 2000 and
  // -1000 it is 8000, which gives shares of 75 %, 25 % and 0 %. Counting the -1000 would make the
  // whole 7000, and the shares of the first two would add up to more than 100 %.
  const total = shareTotal(cashiers.map(({ totalCents }) => totalCents));
  return (
    <Card
      eyebrow={t("reports.cashiers.eyebrow")}
      heading={t("reports.cashiers.title")}
      actions={<Badge tone="info">{t("reports.common.cashiersCount", { count: cashiers.length })}</Badge>}
    >
      {cashiers.length === 0 ? (
        <EmptyState icon={Users} title={t("reports.cashiers.emptyTitle")}>
          {t("reports.cashiers.emptyDescription")}
        </EmptyState>
      ) : (
        <>
          <Bars
            rows={cashiers.map(({ cashierId, cashierName, count, totalCents }) => ({
              key: cashierId,
              label: cashierName,
              detail: salesCountText(count, t),
              value: totalCents,
              series: 2,
              amount: <Money cents={totalCents} currency={currency} />,
              share: formatShare(totalCents, total),
            }))}
          />
          <p className="footnote">{t("reports.cashiers.note")}</p>
        </>
      )}
    </Card>
  );
}
