/*
 * Shows the insights of a report as a list of signals in a side card. The choice, the wording and
 * the order come from buildInsights, which returns at least one entry, so no empty state is
 * needed. React tells the entries apart by title, so two insights must not share one.
 */
import type { MainReport } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, Signal, Signals } from "../../shell/kit/index.ts";
import { buildInsights } from "./insights.ts";

export function InsightRail({ report }: { report: MainReport }) {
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
