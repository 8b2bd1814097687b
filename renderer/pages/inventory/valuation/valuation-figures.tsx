/*
 * Presents the totals of a valuation as four figures: purchase value, retail value, margin and
 * units, under a line that names what they cover. It computes no totals itself, so the caller
 * decides whether the summary is that of the whole list or of a selection. Until there is a
 * summary the figures stand as dashes, which keeps the layout in place.
 */
import type { ValuationSummary } from "../../../../shared/catalog/valuation-amounts.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber, percentFromBps } from "../../../shell/format.ts";
import { Card, Figure, Figures, Money } from "../../../shell/kit/index.ts";

interface ValuationFiguresProps {
  /** Absent until an answer has come. */
  summary: ValuationSummary | undefined;
  /** What the figures are of. */
  scopeLabel: string;
  /**
   * Only adds a note to the scope line; it has no effect on the figures.
   */
  hasSubcategories: boolean;
}

export function ValuationFigures({ summary, scopeLabel, hasSubcategories }: ValuationFiguresProps) {
  const { t } = useI18n();
  // Only undefined gives the dash. An amount of 0 cents is a real answer and is shown as money.
  const amount = (cents: number | undefined) => (cents === undefined ? "—" : <Money cents={cents} />);
  // Without a summary the rate falls back to null and the count to 0, so the rate shows a dash and
  // no warning appears. A summary can also hold a null rate itself, which ends in the same dash.
  const { marginRateBps = null, potentialMarginCents, missingCostLineCount = 0 } = summary ?? {};
  const rate =
    marginRateBps === null ? "—" : t("inventory.valuation.metrics.marginRate", { rate: percentFromBps(marginRateBps) });
  // The status paragraph is rendered even when it has no text, because screen readers announce
  // changes inside a live region that is already there. A margin of -1 turns its figure to the
  // danger tone; 0 or an absent margin does not.
  return (
    <Card className="stack" aria-label={t("inventory.valuation.metrics.aria")}>
      {/* The warning shares this line, so that ticking a row never moves the table. */}
      <div className="row">
        <p className="small cut" title={scopeLabel}>
          <span className="soft">{t("inventory.valuation.scope.current")}</span> <b>{scopeLabel}</b>
          {hasSubcategories && <span className="soft"> · {t("inventory.valuation.scope.descendantsIncluded")}</span>}
        </p>
        <p className="small watch push" role="status">
          {missingCostLineCount > 0 && t("inventory.valuation.warning.missingCost", { count: missingCostLineCount })}
        </p>
      </div>
      <Figures across={4} even>
        <Figure
          label={t("inventory.valuation.metrics.purchaseValue")}
          detail={t("inventory.valuation.metrics.purchaseDetail")}
        >
          {amount(summary?.purchaseValueCents)}
        </Figure>
        <Figure
          label={t("inventory.valuation.metrics.retailValue")}
          detail={t("inventory.valuation.metrics.retailDetail")}
        >
          {amount(summary?.retailValueCents)}
        </Figure>
        <Figure
          label={t("inventory.valuation.metrics.margin")}
          detail={rate}
          tone={(potentialMarginCents ?? 0) < 0 ? "danger" : undefined}
        >
          {amount(potentialMarginCents)}
        </Figure>
        <Figure
          label={t("inventory.valuation.metrics.units")}
          detail={summary ? t("inventory.valuation.metrics.lines", { count: summary.lineCount }) : "—"}
        >
          {summary ? formatNumber(summary.unitCount) : "—"}
        </Figure>
      </Figures>
    </Card>
  );
}
