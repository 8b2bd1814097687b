// What deserves a look in a report, read off its figures by fixed rules.

import type { MainReport } from "../../../shared/reports/report-record.ts";
import { mentionsCash } from "../../../shared/reports/report-warnings.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { money } from "../../shell/format.ts";
import type { Tone } from "../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../shell/statuses.ts";
import { formatPercent, formatShare, reportWarningLabel, shareTotal } from "./report-texts.ts";

interface ReportInsight {
  kicker: string;
  title: string;
  body: string;
  tone: Tone;
}

/**
 * A rule returns null when it has nothing to say, which includes the case that its block of the
 * report is null. buildInsights runs the rules without a guard, so one that throws would take down
 * the whole list.
 */
type Rule = (report: MainReport, t: Translate) => ReportInsight | null;

/**
 * Speaks whenever there is a profit block. A status other than EXACT counts as estimated, so a new
 * status would show up as a warning, not as a success.
 */
const profitStatus: Rule = ({ profitSummary: profit }, t) => {
  if (!profit) return null;
  const kicker = t("reports.insights.profit");
  if (profit.status === "EXACT") {
    const body = t("reports.insights.coverageBody", { coverage: formatPercent(profit.cogsCoveragePercent) });
    return { kicker, title: t("reports.insights.exactTitle"), body, tone: "success" };
  }
  // A warning on the profit block itself is more precise than the general text, so it takes its
  // place.
  const body = profit.warning ? reportWarningLabel(profit.warning, t) : t("reports.insights.estimatedBody");
  return { kicker, title: t("reports.insights.estimatedTitle"), body, tone: "warning" };
};

/**
 * Independent of profitStatus: an estimated profit with 3 lines lacking a cost gives two entries,
 * one for the status and one with the count 3.
 */
const missingCosts: Rule = ({ profitSummary: profit }, t) => {
  if (!profit || profit.missingCostLineCount <= 0) return null;
  return {
    kicker: t("reports.insights.cogs"),
    title: t("reports.insights.incompleteTitle"),
    body: t("reports.insights.incompleteBody", { count: profit.missingCostLineCount }),
    tone: "warning",
  };
};

const dominantPayment: Rule = ({ paymentsSummary: payments }, t) => {
  // The service lists the largest amount first.
  const [dominant] = payments?.byMethod ?? [];
  // An empty list leaves dominant undefined. A first amount of 0 or less means that no method
  // stands out, and returning here also keeps such an amount out of the share. The later lines are
  // not compared, so the title depends on the order they arrive in.
  if (!payments || !dominant || dominant.amountCents <= 0) return null;
  return {
    kicker: t("reports.insights.payments"),
    title: t("reports.insights.dominantTitle", { method: paymentMethodLabel(dominant.method, t) }),
    body: t("reports.insights.dominantBody", {
      share: formatShare(dominant.amountCents, shareTotal(payments.byMethod.map(({ amountCents }) => amountCents))),
    }),
    tone: "neutral",
  };
};

/**
 * Speaks in both cases, with good news at exactly 0 and a warning at any other amount. It is
 * silent when the sales block is null.
 */
const returns: Rule = ({ salesSummary: sales, meta }, t) => {
  if (!sales) return null;
  const kicker = t("reports.insights.returns");
  if (sales.refundsCents === 0) {
    const body = t("reports.insights.noReturnsBody");
    return { kicker, title: t("reports.insights.noReturnsTitle"), body, tone: "success" };
  }
  const amount = money(sales.refundsCents, meta.currencyCode);
  const body = t("reports.insights.returnsBody", { amount, count: sales.returnedSalesCount });
  return { kicker, title: t("reports.insights.returnsTitle"), body, tone: "warning" };
};

const openCredit: Rule = ({ creditSummary: credit, meta }, t) => {
  // A missing credit block counts as a balance of 0, so it ends in the same silence as a credit
  // that is fully paid.
  const unpaidCents = credit?.currentUnpaidCreditBalanceCents ?? 0;
  if (unpaidCents <= 0) return null;
  return {
    kicker: t("reports.insights.credit"),
    title: t("reports.insights.openCreditTitle"),
    body: t("reports.insights.openCreditBody", { amount: money(unpaidCents, meta.currencyCode) }),
    tone: "danger",
  };
};

const calendarCash: Rule = ({ cashSessionSummary: cash, meta }, t) => {
  // Either source is enough: a warning on the cash block, or a data quality warning of the report
  // that mentions cash. The second can hold while cash is null, hence the optional access here and
  // in the body, which then falls back to the general text.
  if (!cash?.warning && !meta.dataQualityWarnings.some(mentionsCash)) return null;
  return {
    kicker: t("reports.insights.cash"),
    title: t("reports.insights.cashTitle"),
    body: cash?.warning ? reportWarningLabel(cash.warning, t) : t("reports.insights.cashBody"),
    tone: "warning",
  };
};

const lowStock: Rule = ({ stockSummary: stock }, t) => {
  if (!stock || stock.lowStockCount <= 0) return null;
  return {
    kicker: t("reports.insights.stock"),
    title: t("reports.insights.restockTitle"),
    body: t("reports.insights.restockBody", { count: stock.lowStockCount }),
    tone: "warning",
  };
};

/**
 * This order is the order on the page. Tones are not sorted, so a danger from openCredit stays
 * below a warning from profitStatus.
 */
const rules = [profitStatus, missingCosts, dominantPayment, returns, openCredit, calendarCash, lowStock];

export function buildInsights(report: MainReport, t: Translate): ReportInsight[] {
  // TypeScript reads the null check as a type guard, so the result fits ReportInsight[] without a
  // cast.
  const insights = rules.map((rule) => rule(report, t)).filter((insight) => insight !== null);
  // profitStatus and returns speak whenever their block exists, so the fallback below can appear
  // only when both profit and sales are null and the other rules are silent too.
  if (insights.length > 0) return insights;
  const [title, body] = [t("reports.insights.noSignalTitle"), t("reports.insights.noSignalBody")];
  return [{ kicker: t("reports.insights.summary"), title, body, tone: "success" }];
}
