// The profit of a period, and how much of its cost is known.
import type { MainReport, ProfitSummary } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../shell/format.ts";
import { Badge, type BarRow, Bars, Card, Figure, Figures, Money } from "../../shell/kit/index.ts";
import { MoneyFigure, WarningList, WarningNote } from "./panel-parts.tsx";
import {
  cogsValueCents,
  costLinesText,
  formatPercent,
  profitStatusOf,
  profitValueCents,
  reportPeriodLabel,
  reportWarnings,
} from "./report-texts.ts";

export function FinancialChart({ report }: { report: MainReport }) {
  const { t } = useI18n();
  const { meta, salesSummary: sales, profitSummary: profit } = report;
  // The other bars are read against net sales, so without the sales block there is no chart at
  // all.
  if (!sales) return null;
  const status = profitStatusOf(profit, t);
  // Gives a list of one bar or none, so an unknown amount can be spread into the rows and vanish.
  // The test is for null, which means that an amount of 0 keeps its bar. The label is also the
  // key, so the three labels must differ.
  const bar = (label: string, value: number | null, series: BarRow["series"]): BarRow[] =>
    value === null
      ? []
      : [{ key: label, label, value, series, amount: <Money cents={value} currency={meta.currencyCode} /> }];
  // Without a profit block, && passes null on and both the cost and the profit bar drop out. Net
  // sales remain, a footnote says that the rest is hidden, and the badge shows the currency code
  // instead of a status.
  return (
    <Card
      className="wide"
      eyebrow={t("reports.financial.eyebrow")}
      heading={t("reports.financial.title")}
      actions={
        <>
          <span className="small soft">{reportPeriodLabel(meta.period, t)}</span>
          <Badge tone={status.tone}>{profit ? status.badge : meta.currencyCode}</Badge>
        </>
      }
    >
      <Bars
        rows={[
          ...bar(t("reports.revenue.netBeforeTax"), sales.netSalesBeforeTaxCents, 1),
          ...bar(t("reports.common.cogs"), profit && cogsValueCents(profit), 3),
          ...bar(status.label, profit && profitValueCents(profit), 2),
        ]}
      />
      {!profit && <p className="footnote">{t("reports.financial.hidden")}</p>}
      <p className="footnote">{t("reports.financial.note")}</p>
    </Card>
  );
}

/**
 * The caller must have a profit block, while the sales block may be null and then costs just the
 * first figure. An unknown cost or profit keeps its place here and is said in words, whereas
 * FinancialChart drops the bar.
 */
export function ProfitPanel({ profit, report }: { profit: ProfitSummary; report: MainReport }) {
  const { t } = useI18n();
  const { salesSummary: sales } = report;
  const currency = report.meta.currencyCode;
  const status = profitStatusOf(profit, t);
  // May be null when the profit is unknown. The tone below treats that as 0, so only a real loss
  // turns red: -250 does, while 0 and null do not.
  const profitCents = profitValueCents(profit);
  // One flag marks two figures, the coverage as a warning and the number of missing lines as a
  // danger, so they change together.
  const lacksCosts = profit.missingCostLineCount > 0;
  // The warning of the profit block comes first as a notice, which draws nothing for null. The
  // list under it holds the warnings of the report as a whole.
  return (
    <Card
      eyebrow={t("reports.profit.eyebrow")}
      heading={t("reports.profit.title")}
      actions={<Badge tone={status.tone}>{status.badge}</Badge>}
    >
      <div className="stack">
        <Figures even>
          {sales && (
            <MoneyFigure
              label={t("reports.revenue.netBeforeTax")}
              cents={sales.netSalesBeforeTaxCents}
              currency={currency}
            />
          )}
          <MoneyFigure
            label={t("reports.common.cogs")}
            cents={cogsValueCents(profit)}
            currency={currency}
            detail={profit.status === "ESTIMATED" ? t("reports.profit.estimatedCostNote") : undefined}
          />
          <MoneyFigure
            label={status.label}
            cents={profitCents}
            currency={currency}
            tone={(profitCents ?? 0) < 0 ? "danger" : undefined}
          />
          <Figure
            label={t("reports.common.cogsCoverage")}
            detail={costLinesText(profit, t)}
            tone={lacksCosts ? "warning" : undefined}
          >
            {formatPercent(profit.cogsCoveragePercent)}
          </Figure>
          <Figure label={t("reports.common.missingCostLines")} tone={lacksCosts ? "danger" : undefined}>
            {formatNumber(profit.missingCostLineCount)}
          </Figure>
        </Figures>
        <WarningNote warning={profit.warning} />
        <WarningList warnings={reportWarnings(report, t)} />
      </div>
    </Card>
  );
}
