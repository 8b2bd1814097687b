// How the figures of a report are written.
import type {
  CashSessionSummary,
  MainReport,
  PaymentMethodLine,
  PaymentsSummary,
  ProfitSummary,
  ReportPeriod,
} from "../../../shared/reports/report-record.ts";
import { reportWarningKind } from "../../../shared/reports/report-warnings.ts";
import { isAccountPaymentMethod } from "../../../shared/sales/payments.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { dateOnly, formatNumber } from "../../shell/format.ts";

export const formatPercent = (percent: number): string => `${formatNumber(percent, { maximumFractionDigits: 1 })} %`;

/** A negative part, like any part of nothing, is 0 %. */
export const formatShare = (part: number, total: number): string =>
  formatPercent(total > 0 ? (Math.max(0, part) / total) * 100 : 0);

/** The whole that shares are parts of. */
export const shareTotal = (amounts: readonly number[]): number =>
  amounts.reduce((total, amount) => total + Math.max(0, amount), 0);

export const formatQuantity = (quantity: number): string => formatNumber(quantity, { maximumFractionDigits: 2 });

/** Credit and loyalty points bring in no money. */
export const collectedMethods = ({ byMethod }: PaymentsSummary): PaymentMethodLine[] =>
  byMethod.filter(({ method }) => !isAccountPaymentMethod(method));

const profitStatuses = {
  EXACT: { label: "reports.common.profitExact", badge: "reports.common.exact", tone: "success" },
  ESTIMATED: { label: "reports.common.profitEstimated", badge: "reports.common.estimated", tone: "warning" },
  UNAVAILABLE: { label: "reports.common.profitUnavailable", badge: "reports.common.unavailable", tone: "neutral" },
} as const;

export function profitStatusOf(profit: ProfitSummary | null, t: Translate) {
  const { label, badge, tone } = profitStatuses[profit?.status ?? "UNAVAILABLE"];
  return { label: t(label), badge: t(badge), tone };
}

export const profitValueCents = (profit: ProfitSummary): number | null =>
  profit.status === "EXACT" ? profit.grossProfitCents : profit.estimatedGrossProfitCents;

export const cogsValueCents = (profit: ProfitSummary): number | null =>
  profit.costOfGoodsSoldCents ?? profit.estimatedCostOfGoodsSoldCents;

export const costLinesText = (profit: ProfitSummary, t: Translate): string =>
  t("reports.common.costLines", { covered: profit.snapshotCostLineCount, total: profit.totalCostLineCount });

export const salesCountText = (count: number, t: Translate): string => t("reports.common.salesCount", { count });

/** The label of a figure that adds up the cash days of the period. */
export const cashDaysLabel = (label: string, { sessionsCount: count }: CashSessionSummary, t: Translate): string =>
  count > 1 ? t("reports.cash.severalDays", { label, count }) : label;

export const reportModeLabel = ({ mode }: ReportPeriod, t: Translate): string => t(`reports.filters.${mode}`);

export const reportPeriodLabel = ({ allTime, fromDate, toDate }: ReportPeriod, t: Translate): string =>
  allTime ? t("reports.filters.all") : `${dateOnly(fromDate)} – ${dateOnly(toDate)}`;

/** A warning that the page does not know is shown as the service wrote it. */
export function reportWarningLabel(text: string, t: Translate): string {
  const kind = reportWarningKind(text);
  return kind ? t(`reports.warnings.${kind}`) : text;
}

export const reportWarnings = ({ meta }: MainReport, t: Translate): string[] =>
  [...meta.precisionNotes, ...meta.dataQualityWarnings].map((text) => reportWarningLabel(text, t));

const smallVarianceCents = 500;

/** No tone while a session is open and its variance unknown. */
export function varianceTone(varianceCents: number | null) {
  if (varianceCents === null) return undefined;
  if (varianceCents === 0) return "success";
  return Math.abs(varianceCents) <= smallVarianceCents ? "warning" : "danger";
}
