/*
 * Draws key figures as a row of cards, or one card with an empty state when there are none. The
 * longest value is measured first and passed to Metrics, so all cards are laid out by the same
 * length.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { moneyParts } from "../../shell/format.ts";
import { Badge, Card, EmptyState, Metric, Metrics, Money } from "../../shell/kit/index.ts";
import type { ReportKpi } from "./kpis.ts";

export function KpiCards({ kpis, currency }: { kpis: readonly ReportKpi[]; currency: string }) {
  const { t } = useI18n();
  if (kpis.length === 0) {
    return (
      <Card>
        <EmptyState title={t("reports.loading.emptyTitle")}>{t("reports.loading.emptyDescription")}</EmptyState>
      </Card>
    );
  }
  // The empty list has to be handled above, because Math.max without arguments gives -Infinity.
  return (
    <Metrics five characters={Math.max(...kpis.map(({ value }) => lengthOf(value, currency)))}>
      {kpis.map(({ label, value, subtext, badge, tone }) => (
        <Metric key={label} label={label} detail={subtext} mark={<Badge tone={tone}>{badge}</Badge>}>
          {typeof value === "number" ? <Money cents={value} currency={currency} /> : value}
        </Metric>
      ))}
    </Metrics>
  );
}

/**
 * A text counts in full, an amount without its currency part.
 */
function lengthOf(value: ReportKpi["value"], currency: string): number {
  if (typeof value === "string") return value.length;
  const digits = moneyParts(value, currency).filter((part) => !part.isCurrency);
  return digits.reduce((length, part) => length + part.value.length, 0);
}
