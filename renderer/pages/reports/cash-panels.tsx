// What stands in the drawer, and what customers still owe.
import type { CashSessionSummary, CreditSummary, ReportPeriod } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { formatNumber, money } from "../../shell/format.ts";
import { Badge, Card, Figure, Figures } from "../../shell/kit/index.ts";
import { MoneyFigure, WarningNote } from "./panel-parts.tsx";
import { cashDaysLabel, reportModeLabel, varianceTone } from "./report-texts.ts";
import styles from "./reports.module.css";

/**
 * Amounts are in cents, and the currency is applied when they are shown.
 */
interface CashHealthPanelProps {
  cash: CashSessionSummary;
  period: ReportPeriod;
  currency: string;
  /** Without the cash that went in and out. */
  compact?: boolean;
}

/**
 * Shows the expected cash beside the counted cash and the difference between them. The compact
 * form has its own heading and layout and leaves out two figures; the variance and the warning
 * appear in both forms.
 */
export function CashHealthPanel({ cash, period, currency, compact }: CashHealthPanelProps) {
  const { t } = useI18n();
  // One tone for the badge and the variance figure, so the two cannot disagree. The badge's text
  // names the period mode and not the variance.
  const tone = varianceTone(cash.varianceCents);
  // Prepared in any case, but shown under the variance only when the opening difference is not 0.
  // A shortage and a surplus both count as a difference.
  const atOpening = t("reports.cash.atOpening", { amount: money(cash.openingVarianceCents, currency) });
  return (
    <Card
      eyebrow={t("reports.cash.eyebrow")}
      heading={t(compact ? "reports.cash.overview" : "reports.cash.title")}
      actions={<Badge tone={tone}>{reportModeLabel(period, t)}</Badge>}
    >
      <div className="stack">
        <Figures even={!compact} className={compact ? styles.cashOverview : undefined}>
          <Figure label={t("reports.cash.sessions")}>{formatNumber(cash.sessionsCount)}</Figure>
          <MoneyFigure label={t("reports.cash.expected")} cents={cash.expectedCashCents} currency={currency} />
          <MoneyFigure label={t("reports.cash.counted")} cents={cash.countedCashCents} currency={currency} />
          <MoneyFigure
            label={cashDaysLabel(t("reports.cash.variance"), cash, t)}
            cents={cash.varianceCents}
            currency={currency}
            detail={cash.openingVarianceCents === 0 ? undefined : atOpening}
            tone={tone}
          />
          {!compact && (
            <>
              <MoneyFigure label={t("reports.cash.cashIn")} cents={cash.cashInCents} currency={currency} />
              <MoneyFigure label={t("reports.cash.cashOut")} cents={cash.cashOutCents} currency={currency} />
            </>
          )}
        </Figures>
        <WarningNote warning={cash.warning} />
      </div>
    </Card>
  );
}

/**
 * Sets what is unpaid now beside the credit sales and settlements of the period. The balance is
 * therefore not the difference of the other two: it can be high in a period without any credit
 * sale. The movement count stands under the settlements as their detail.
 */
export function CreditPanel({ credit, currency }: { credit: CreditSummary; currency: string }) {
  const { t } = useI18n();
  // Strictly above zero, so a balance of 0 or below shows as up to date. It decides the badge's
  // tone and text and the tone of the unpaid figure, which stays neutral when nothing is owed.
  const isOwed = credit.currentUnpaidCreditBalanceCents > 0;
  return (
    <Card
      eyebrow={t("reports.credit.eyebrow")}
      heading={t("reports.credit.title")}
      actions={
        <Badge tone={isOwed ? "warning" : "success"}>
          {t(isOwed ? "reports.common.watch" : "common.status.upToDate")}
        </Badge>
      }
    >
      <Figures even>
        <MoneyFigure
          label={t("reports.credit.unpaid")}
          cents={credit.currentUnpaidCreditBalanceCents}
          currency={currency}
          detail={t("reports.credit.unpaidNote")}
          tone={isOwed ? "warning" : undefined}
        />
        <MoneyFigure
          label={t("reports.credit.creditSales")}
          cents={credit.periodCreditSalesCents}
          currency={currency}
          detail={t("reports.credit.periodActivity")}
        />
        <MoneyFigure
          label={t("reports.credit.settlements")}
          cents={credit.periodCreditSettlementsCents}
          currency={currency}
          detail={t("reports.common.movementsCount", { count: credit.movementCount })}
        />
      </Figures>
    </Card>
  );
}
