// The drawer, the payments by method and the items that are running out.

import { Package } from "lucide-react";
import type {
  CashSessionSummary,
  MainReport,
  PaymentMethodLine,
  PaymentsSummary,
  StockSummary,
} from "../../../shared/reports/report-record.ts";
import { isCashCalendarWarning } from "../../../shared/reports/report-warnings.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { money } from "../../shell/format.ts";
import {
  Badge,
  Card,
  type Column,
  DataTable,
  EmptyState,
  Fact,
  Facts,
  ItemName,
  Money,
  type Tone,
} from "../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../shell/statuses.ts";
import { cashDaysLabel, collectedMethods } from "../reports/report-texts.ts";
import styles from "./dashboard.module.css";

/**
 * Shows the state of the drawer, as chosen by cashState, above four amounts. Only the variance may
 * be null, and it then reads as not available, whereas a variance of 0 is shown as an amount. The
 * footnote uses the same test by which ReportNotes leaves a warning out; if the two tests drifted
 * apart, a warning would appear twice or not at all.
 */
export function CashPanel({ cash, meta }: { cash: CashSessionSummary; meta: MainReport["meta"] }) {
  const { t } = useI18n();
  const state = cashState(cash, t);
  const amount = (cents: number) => <Money cents={cents} currency={meta.currencyCode} />;
  return (
    <Card
      heading={t("dashboard.cash.title")}
      actions={
        <>
          <span className="small soft">{state.detail}</span>
          <Badge tone={state.tone}>{state.label}</Badge>
        </>
      }
    >
      <Facts look="even large">
        <Fact label={t("dashboard.cash.expectedCash")}>{amount(cash.expectedCashCents)}</Fact>
        <Fact label={cashDaysLabel(t("dashboard.cash.variance"), cash, t)}>
          {cash.varianceCents === null ? (
            <span className="soft">{t("common.notAvailable")}</span>
          ) : (
            amount(cash.varianceCents)
          )}
        </Fact>
        <Fact label={t("dashboard.cash.cashSales")}>{amount(cash.cashSalesCents)}</Fact>
        <Fact label={t("dashboard.cash.operations")}>{amount(cash.cashOperationsNetCents)}</Fact>
      </Facts>
      {meta.dataQualityWarnings.some(isCashCalendarWarning) && (
        <p className="footnote">{t("dashboard.cash.calendarWarning")}</p>
      )}
    </Card>
  );
}

/**
 * Takes the first case that fits, so the order matters. With three sessions of which one is open,
 * the later test on sessionsCount would hold too, but the drawer is reported as open with a count
 * of 1.
 */
function cashState(cash: CashSessionSummary, t: Translate): { label: string; detail: string; tone: Tone } {
  if (cash.openedSessionsCount > 0) {
    const detail = t("dashboard.cash.openDetail", { count: cash.openedSessionsCount });
    return { label: t("dashboard.cash.open"), detail, tone: "success" };
  }
  // Reached only when no session is open. The detail counts the closed sessions, not
  // sessionsCount, which serves just as the test.
  if (cash.sessionsCount > 0) {
    const detail = t("dashboard.cash.closedDetail", { count: cash.closedSessionsCount });
    return { label: t("dashboard.cash.closed"), detail, tone: "neutral" };
  }
  // A period without any session is marked as a warning, unlike a closed drawer, which is neutral.
  return { label: t("dashboard.cash.noSession"), detail: t("dashboard.cash.noSessionDetail"), tone: "warning" };
}

/**
 * Lists what was received by method and, below it, the refunds. The first table is always there
 * and has a text for the empty case; the second appears with its heading only when there is at
 * least one refund line.
 */
export function PaymentsPanel({ payments, currency }: { payments: PaymentsSummary; currency: string }) {
  const { t, language } = useI18n();
  // A function, because both tables share these columns and differ only in the header above the
  // amount.
  const columns = (amountHeader: string): Column<PaymentMethodLine>[] => [
    {
      key: "method",
      kind: "name",
      header: t("tables.columns.method"),
      // In French the label that came with the line is shown as it is. For any other language the
      // name is looked up from the method's code.
      render: (line) => <b>{language === "fr" ? line.label : paymentMethodLabel(line.method, t)}</b>,
    },
    { key: "count", kind: "number", header: t("tables.columns.count"), render: ({ count }) => count },
    {
      key: "amount",
      kind: "number",
      header: amountHeader,
      render: ({ amountCents }) => <Money cents={amountCents} currency={currency} />,
    },
  ];
  // The total on the badge is the one in the summary. It is not added up from the rows, and the
  // refunds listed below are not taken off it here.
  return (
    <Card
      heading={t("dashboard.payments.receivedByMethod")}
      actions={<Badge tone="success">{money(payments.totalCollectedCents, currency)}</Badge>}
    >
      <div className="stack">
        <DataTable
          columns={columns(t("dashboard.payments.amountReceived"))}
          rows={collectedMethods(payments)}
          empty={t("dashboard.payments.noReceived")}
        />
        {payments.refundPaymentsByMethod.length > 0 && (
          <>
            <h3>{t("dashboard.payments.refundsByMethod")}</h3>
            <DataTable
              columns={columns(t("dashboard.payments.amountRefunded"))}
              rows={payments.refundPaymentsByMethod}
            />
          </>
        )}
      </div>
    </Card>
  );
}

/**
 * The badge shows the full count, but the list stops after the first six items in the order
 * received: with nine items the badge reads 9 above six lines.
 */
export function LowStockPanel({ stock: { lowStockCount, lowStockItems } }: { stock: StockSummary }) {
  const { t } = useI18n();
  // The list decides whether the empty state is shown, and the count decides the tone of the
  // badge. A line is keyed by its variant and falls back to the product when there is none, so two
  // variants of one product stay distinct. Seven left against a threshold of ten reads 7/10, and
  // isOutOfStock alone turns that badge to danger.
  return (
    <Card
      heading={t("dashboard.stock.lowCurrent")}
      actions={<Badge tone={lowStockCount > 0 ? "warning" : "success"}>{lowStockCount}</Badge>}
    >
      {lowStockItems.length === 0 ? (
        <EmptyState icon={Package} title={t("dashboard.stock.noAlertTitle")}>
          {t("dashboard.stock.noAlertDescription")}
        </EmptyState>
      ) : (
        <ul>
          {lowStockItems.slice(0, 6).map((item) => (
            <li key={item.variantId ?? item.productId} className={styles.stockLine}>
              <span className="cut">
                <ItemName>{item.variantName ? `${item.productName} - ${item.variantName}` : item.productName}</ItemName>
              </span>
              <Badge tone={item.isOutOfStock ? "danger" : "warning"}>
                {item.stockQuantity}/{item.lowStockThreshold}
              </Badge>
            </li>
          ))}
        </ul>
      )}
    </Card>
  );
}
