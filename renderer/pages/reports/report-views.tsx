// The nine views of a report and the panels of each.
import {
  Banknote,
  Boxes,
  ChartColumn,
  ConciergeBell,
  CreditCard,
  LayoutGrid,
  Percent,
  TrendingUp,
  Wallet,
} from "lucide-react";
import type { MainReport } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, Signal, Signals } from "../../shell/kit/index.ts";
import { CashHealthPanel, CreditPanel } from "./cash-panels.tsx";
import { buildInsights } from "./insights.ts";
import { ProductLeaderboard, ServiceSalesPanel } from "./item-panels.tsx";
import { UnavailableSection } from "./panel-parts.tsx";
import { PaymentDetailsPanel, PaymentMixPanel } from "./payment-panels.tsx";
import { FinancialChart, ProfitPanel } from "./profit-panels.tsx";
import { SalesPanels } from "./sales-panels.tsx";
import { TaxPanels } from "./tax-panels.tsx";

/**
 * The order here is the order of the tabs. Each value also ends a translation key,
 * reports.views.<value>, and selects a case in ViewPanels, so a new entry needs both.
 */
export const reportViews = [
  { value: "direction", icon: LayoutGrid },
  { value: "sales", icon: TrendingUp },
  { value: "profit", icon: ChartColumn },
  { value: "payments", icon: CreditCard },
  { value: "products", icon: Boxes },
  { value: "services", icon: ConciergeBell },
  { value: "cash", icon: Banknote },
  { value: "credit", icon: Wallet },
  { value: "taxes", icon: Percent },
] as const;
/**
 * Derived from the list, so that the tabs and the switch below cannot name different views. This
 * relies on the "as const" above, without which the type would be plain string.
 */
export type ReportView = (typeof reportViews)[number]["value"];

/**
 * Picks the panels for one view out of a report that is already loaded. Sections of the report can
 * be absent, so a case checks its section before handing it to a panel that needs it. A view whose
 * own section is absent shows a notice in its place and not an empty page.
 */
export function ViewPanels({ view, report }: { view: ReportView; report: MainReport }) {
  const { salesSummary: sales, paymentsSummary: payments, cashSessionSummary: cash, creditSummary: credit } = report;
  const { currencyCode: currency, period } = report.meta;
  switch (view) {
    // This view mixes several sections. An absent payments or cash section is just left out here,
    // since the other panels still have something to show.
    case "direction":
      return (
        <div className="with-aside">
          <div className="panels">
            <FinancialChart report={report} />
            {payments && <PaymentMixPanel payments={payments} currency={currency} />}
            <ProductLeaderboard compact productSales={report.productSales} currency={currency} />
            {cash && <CashHealthPanel compact cash={cash} period={period} currency={currency} />}
          </div>
          <InsightRail report={report} />
        </div>
      );
    case "sales":
      return sales ? <SalesPanels sales={sales} currency={currency} /> : <UnavailableSection subject="sales" />;
    case "profit":
      // Returning early also narrows the type, so that ProfitPanel receives a summary that is not
      // null.
      if (!report.profitSummary) return <UnavailableSection subject="profit" />;
      return (
        <>
          <ProfitPanel profit={report.profitSummary} report={report} />
          <FinancialChart report={report} />
        </>
      );
    case "payments":
      if (!payments) return <UnavailableSection subject="payments" />;
      return (
        <div className="panels">
          <PaymentMixPanel upright payments={payments} currency={currency} />
          <PaymentDetailsPanel payments={payments} currency={currency} />
        </div>
      );
    case "products":
      return <ProductLeaderboard productSales={report.productSales} currency={currency} />;
    case "services":
      // Service sales are a section of their own, but their absence is announced with the same
      // subject as that of sales.
      if (!report.serviceSales) return <UnavailableSection subject="sales" />;
      return <ServiceSalesPanel services={report.serviceSales.services} currency={currency} />;
    case "cash":
      if (!cash) return <UnavailableSection subject="cash" />;
      return <CashHealthPanel cash={cash} period={period} currency={currency} />;
    case "credit":
      return credit ? <CreditPanel credit={credit} currency={currency} /> : <UnavailableSection subject="credit" />;
    case "taxes":
      // The tax figures are part of the sales summary, so the summary being there does not mean
      // that this view may be shown. The permission carried by the report is checked as well, and
      // either one lacking gives the same notice.
      if (!sales || !report.permissions.canViewTaxes) return <UnavailableSection subject="taxes" />;
      return <TaxPanels sales={sales} currency={currency} />;
  }
}

/**
 * Lists the insights that buildInsights draws from the report, beside the panels of the first
 * view. The title serves as React key, so two insights of one report must not share a title.
 */
function InsightRail({ report }: { report: MainReport }) {
  const { t } = useI18n();
  return (
    <Card as="aside" eyebrow={t("reports.insights.eyebrow")} heading={t("reports.insights.title")}>
      <Signals>
        {buildInsights(report, t).map(({ kicker, title, body, tone }) => (
          <Signal key={title} eyebrow={kicker} title={title} tone={tone}>
            {body}
          </Signal>
        ))}
      </Signals>
      <p className="footnote">{t("reports.insights.note")}</p>
    </Card>
  );
}
