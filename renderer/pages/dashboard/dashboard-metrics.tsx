/*
 * Turns the summaries of one report into a set of figures, in the order sales, payments, profit,
 * stock and credit. A summary that is null leaves out its whole group, so a report without them
 * gives an empty set and not an error. Amounts go through one local helper that applies the
 * report's currency, while the low stock figure is a bare count. Nothing is fetched or kept here:
 * the figures change only when another report is passed in.
 */
import { BadgePercent, ChartColumn, Package, Receipt, RotateCcw, TrendingUp, Users, Wallet } from "lucide-react";
import { dayOf } from "../../../shared/days.ts";
import type { MainReport } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Metric, Metrics, Money } from "../../shell/kit/index.ts";
import { collectedMethods, profitValueCents } from "../reports/report-texts.ts";

export function DashboardMetrics({ report }: { report: MainReport }) {
  const { t } = useI18n();
  // The discounts figure is the only one added up here: manual discounts of 500 cents and net
  // promotion discounts of 300 cents show as 800.
  const { salesSummary: sales, paymentsSummary: payments, profitSummary: profit } = report;
  const { stockSummary: stock, creditSummary: credit, meta } = report;
  const today = dayOf(new Date());
  // Both ends must be today. A period from 2026-12-21 to 2026-12-26, seen on the 26th, merely ends
  // today and so keeps the period label.
  const isToday = meta.period.fromDate === today && meta.period.toDate === today;
  // Null stands for a figure that is not available, while 0 is a real amount and still goes to
  // Money. A plain truthiness test would mix up the two.
  const amount = (cents: number | null) =>
    cents === null ? t("common.notAvailable") : <Money cents={cents} currency={meta.currencyCode} />;
  // Any profit status other than EXACT takes the Estimated label.
  return (
    <Metrics>
      {sales && (
        <>
          <Metric
            icon={TrendingUp}
            label={t(isToday ? "dashboard.metrics.netSalesToday" : "dashboard.metrics.netSalesPeriod")}
            detail={t("dashboard.metrics.completedSalesDetail", { count: sales.completedSalesCount })}
          >
            {amount(sales.netSalesAfterReturnsCents)}
          </Metric>
          <Metric icon={Receipt} label={t("sales.taxes")} detail={t("dashboard.metrics.netReturns")}>
            {amount(sales.taxNetCollectedCents)}
          </Metric>
          <Metric
            icon={RotateCcw}
            label={t("sales.detail.returns")}
            detail={t("dashboard.metrics.returnsDetail", { count: sales.returnedSalesCount })}
          >
            {amount(sales.refundsCents)}
          </Metric>
          <Metric
            icon={BadgePercent}
            label={t("dashboard.metrics.discountsApplied")}
            detail={t("dashboard.metrics.manualAndPromotionsNet")}
          >
            {amount(sales.manualDiscountsCents + sales.netPromotionDiscountsCents)}
          </Metric>
        </>
      )}
      {payments && (
        <Metric
          icon={Wallet}
          label={t("dashboard.metrics.collections")}
          detail={t("dashboard.metrics.paymentModesDetail", { count: collectedMethods(payments).length })}
        >
          {amount(payments.totalCollectedCents)}
        </Metric>
      )}
      {profit && (
        <Metric
          icon={ChartColumn}
          label={t(`dashboard.metrics.grossProfit${profit.status === "EXACT" ? "Exact" : "Estimated"}`)}
          detail={t("dashboard.metrics.cogsCoverage", { percent: profit.cogsCoveragePercent })}
        >
          {amount(profitValueCents(profit))}
        </Metric>
      )}
      {stock && (
        <Metric
          icon={Package}
          label={t("dashboard.stock.lowCurrent")}
          detail={t("dashboard.metrics.periodIndependent")}
        >
          {stock.lowStockCount}
        </Metric>
      )}
      {credit && (
        <Metric icon={Users} label={t("dashboard.metrics.credits")} detail={t("dashboard.metrics.currentUnpaid")}>
          {amount(credit.currentUnpaidCreditBalanceCents)}
        </Metric>
      )}
    </Metrics>
  );
}
