// The key figures above the panels of a report.

import type {
  MainReport,
  PaymentsSummary,
  ProfitSummary,
  SalesSummary,
  ServiceSales,
} from "../../../shared/reports/report-record.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { formatNumber, withColon } from "../../shell/format.ts";
import type { Tone } from "../../shell/kit/index.ts";
import {
  cogsValueCents,
  collectedMethods,
  costLinesText,
  formatPercent,
  formatQuantity,
  profitStatusOf,
  profitValueCents,
} from "./report-texts.ts";

export interface ReportKpi {
  /**
   * KpiCards uses the label as the React key, so labels must differ within one list.
   */
  label: string;
  /** An amount in cents, or a text. */
  value: number | string;
  subtext: string;
  badge: string;
  tone: Tone;
}

/**
 * A block that is null passes through && as null and is filtered out, so the row shrinks to what
 * the report holds. Sales alone give two cards, net sales and returns; with payments and profit
 * there are up to five.
 */
export function buildKpis(report: MainReport, t: Translate): ReportKpi[] {
  const { salesSummary: sales, paymentsSummary: payments, profitSummary: profit } = report;
  return [
    sales && netSalesKpi(sales, t),
    payments && collectionKpi(payments, t),
    profit && profitKpi(profit, t),
    profit && cogsKpi(profit, t),
    sales && returnsKpi(sales, t),
  ].filter((kpi) => kpi !== null);
}

const netSalesKpi = (sales: SalesSummary, t: Translate): ReportKpi => ({
  label: t("reports.common.netSales"),
  value: sales.netSalesAfterReturnsCents,
  subtext: t("reports.common.salesCount", { count: sales.completedSalesCount }),
  badge: t("reports.common.period"),
  tone: "info",
});

const collectionKpi = (payments: PaymentsSummary, t: Translate): ReportKpi => ({
  label: t("reports.common.collection"),
  value: payments.totalCollectedCents,
  subtext: t("reports.common.paymentMethodsCount", { count: collectedMethods(payments).length }),
  badge: t("reports.common.collected"),
  tone: "success",
});

/**
 * The label, badge and tone come from profitStatusOf, so the card changes its name along with the
 * status. The card stays when the profit is unknown and then shows a text instead of an amount.
 */
const profitKpi = (profit: ProfitSummary, t: Translate): ReportKpi => ({
  ...profitStatusOf(profit, t),
  value: profitValueCents(profit) ?? t("reports.common.unavailable"),
  subtext: `${withColon(t("reports.common.cogsCoverage"))} ${formatPercent(profit.cogsCoveragePercent)}`,
});

function cogsKpi(profit: ProfitSummary, t: Translate): ReportKpi | null {
  const value = cogsValueCents(profit);
  // Without even an estimated cost the card is dropped, unlike the profit card, which stays with a
  // text.
  if (value === null) return null;
  // The value may come from an estimate, so the badge looks at the exact cost instead. The test is
  // for null because a cost of 0 is still a known cost.
  const isCovered = profit.costOfGoodsSoldCents !== null;
  return {
    label: t("reports.common.cogs"),
    value,
    subtext: costLinesText(profit, t),
    badge: t(isCovered ? "reports.common.covered" : "reports.common.estimated"),
    tone: isCovered ? "success" : "warning",
  };
}

/**
 * Badge and tone follow the refunded amount, not the number of returned sales, so a count of 2
 * with an amount of 0 still reads as stable.
 */
const returnsKpi = ({ refundsCents, returnedSalesCount }: SalesSummary, t: Translate): ReportKpi => ({
  label: t("reports.common.returns"),
  value: refundsCents,
  subtext: t("reports.common.salesCount", { count: returnedSalesCount }),
  badge: t(refundsCents > 0 ? "reports.common.watch" : "reports.common.stable"),
  tone: refundsCents > 0 ? "warning" : "success",
});

/**
 * Null gives an empty list, which KpiCards turns into its empty state. A block that exists gives
 * all five cards, even where the figures are 0.
 */
export function buildServiceKpis(services: ServiceSales | null, t: Translate): ReportKpi[] {
  if (!services) return [];
  // KpiCards shows every number as money, so only amounts in cents may stay numbers. Quantities
  // and counts must be formatted to text here: a bare salesCount of 12 would appear as 12 cents.
  // The badge is left out of the type because all five cards get the same one at the end.
  const kpis: Omit<ReportKpi, "badge">[] = [
    {
      label: t("reports.common.netSales"),
      value: services.netAmountCents,
      subtext: t("reports.services.includingTaxes"),
      tone: "info",
    },
    {
      label: t("reports.services.netQuantity"),
      value: formatQuantity(services.quantityNet),
      subtext: t("reports.services.sold", { count: formatQuantity(services.quantityGross) }),
      tone: "success",
    },
    {
      label: t("reports.services.tickets"),
      value: formatNumber(services.salesCount),
      subtext: t("reports.common.period"),
      tone: "info",
    },
    {
      label: t("reports.services.refunds"),
      value: services.refundedAmountCents,
      subtext: t("reports.services.refunded", { count: formatQuantity(services.quantityReturned) }),
      tone: services.quantityReturned > 0 ? "warning" : "neutral",
    },
    {
      label: t("reports.revenue.netTaxes"),
      value: services.taxNetCollectedCents,
      subtext: t("reports.services.afterReturns"),
      tone: "info",
    },
  ];
  return kpis.map((kpi) => ({ ...kpi, badge: t("reports.views.services") }));
}
