/*
 * Sums up in one card what the figures of a report rest on: its period, how much of the cost is
 * covered, when it was generated and which warnings it carries. Everything is worked out from the
 * report on each render, and the only state is whether the details are open. The short line and
 * the details read the same values, so they cannot disagree. Without a profit block the card still
 * appears, with texts in place of the cost figures.
 */
import { ChevronDown, ChevronUp } from "lucide-react";
import { useId, useState } from "react";
import type { MainReport } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime, formatNumber } from "../../shell/format.ts";
import { Badge, Button, Card, Fact, Facts, Section } from "../../shell/kit/index.ts";
import { WarningList } from "./panel-parts.tsx";
import { formatPercent, profitStatusOf, reportModeLabel, reportPeriodLabel, reportWarnings } from "./report-texts.ts";
import styles from "./reports.module.css";

/** How far the figures can be trusted, in one line that opens. */
export function ReliabilityPanel({ report }: { report: MainReport }) {
  const { t } = useI18n();
  const [isExpanded, setExpanded] = useState(false);
  // An id that is unique on the page, so the button can name the details it opens even if the
  // panel is shown twice.
  const detailsId = useId();
  const { meta, profitSummary: profit } = report;
  // Runs before any check on profit, so it has to cope with null. Its tone colours both the edge
  // of the card and the badge.
  const status = profitStatusOf(profit, t);
  const warnings = reportWarnings(report, t);
  const generatedAt = dateTime(meta.generatedAt);
  // Joined into one string because it is used twice, as the visible line and as the tooltip that
  // holds the full text when the line is cut. The number of notes is spread in as a list of one or
  // none, which leaves no stray separator: four parts without warnings, five with them.
  const summary = [
    t("reports.reliability.period", { period: reportPeriodLabel(meta.period, t) }),
    profit ? formatPercent(profit.cogsCoveragePercent) : t("reports.common.unavailable"),
    profit
      ? t("reports.reliability.missingCost", { count: profit.missingCostLineCount })
      : t("reports.reliability.hiddenProfit"),
    t("reports.reliability.generated", { date: generatedAt }),
    ...(warnings.length > 0 ? [t("reports.reliability.notes", { count: warnings.length })] : []),
  ].join(" · ");

  // The details exist in the page only while they are open. There the warnings are listed one by
  // one, and an empty list is replaced by a single line saying that there is none.
  return (
    <Card edge={status.tone} className={styles.reliability}>
      <div className="row">
        <span className="eyebrow">{t("reports.reliability.eyebrow")}</span>
        <h3>{status.label}</h3>
        <Badge tone={status.tone}>{status.badge}</Badge>
        <p className="small soft cut grow" title={summary}>
          {summary}
        </p>
        <Button
          variant="ghost"
          size="sm"
          icon={isExpanded ? ChevronUp : ChevronDown}
          iconPosition="end"
          aria-expanded={isExpanded}
          aria-controls={detailsId}
          onClick={() => setExpanded(!isExpanded)}
        >
          {t(isExpanded ? "reports.reliability.collapse" : "reports.reliability.details")}
        </Button>
      </div>
      {isExpanded && (
        <Section id={detailsId} className={styles.reliabilityDetails}>
          <Facts look="quiet">
            {profit ? (
              <>
                <Fact label={t("reports.common.cogsCoverage")}>{formatPercent(profit.cogsCoveragePercent)}</Fact>
                <Fact label={t("reports.reliability.missingCostLines")}>
                  {formatNumber(profit.missingCostLineCount)}
                </Fact>
              </>
            ) : (
              <Fact label={t("reports.reliability.profitBlock")}>{t("reports.reliability.hiddenUnavailable")}</Fact>
            )}
            <Fact label={t("reports.reliability.mode")}>{reportModeLabel(meta.period, t)}</Fact>
            <Fact label={t("reports.reliability.currency")}>{meta.currencyCode}</Fact>
            <Fact label={t("reports.reliability.generated", { date: "" }).trim()}>{generatedAt}</Fact>
          </Facts>
          <WarningList warnings={warnings.length > 0 ? warnings : [t("reports.reliability.noWarning")]} />
        </Section>
      )}
    </Card>
  );
}
