// The payments of a period, as a ring and as a table.

import { CreditCard } from "lucide-react";
import type { PaymentMethodLine, PaymentsSummary } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { formatNumber, money } from "../../shell/format.ts";
import { Badge, Card, type Column, DataTable, EmptyState, Figures, Money, RingChart } from "../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../shell/statuses.ts";
import { MoneyFigure } from "./panel-parts.tsx";
import { formatShare, shareTotal } from "./report-texts.ts";

interface PaymentsProps {
  payments: PaymentsSummary;
  currency: string;
}

/** The arcs include credit and loyalty points. The total in the middle does not, since they bring in no money. */
export function PaymentMixPanel({ payments, currency, upright }: PaymentsProps & { upright?: boolean }) {
  const { t } = useI18n();
  // A method stays if it was used or has a positive amount. One with 3 payments and an amount of 0
  // keeps its row, while one with neither is dropped.
  const lines = payments.byMethod.filter(({ count, amountCents }) => count > 0 || amountCents > 0);
  // All shares are measured against this total of the rows shown. totalCollectedCents would not
  // do, as the rows also hold credit and points that are not part of it.
  const total = shareTotal(lines.map(({ amountCents }) => amountCents));
  // A negative amount cannot be drawn as an arc, so value is held at 0 while the amount beside it
  // keeps its sign: a line of -500 cents has no arc but still reads as -500 cents. The total is
  // checked first, so the ring is not drawn when there is nothing to divide.
  return (
    <Card
      eyebrow={t("reports.payments.eyebrow")}
      heading={t("reports.payments.title")}
      actions={<Badge tone="success">{money(payments.totalCollectedCents, currency)}</Badge>}
    >
      {total === 0 ? (
        <NoPayments />
      ) : (
        <RingChart
          upright={upright}
          total={<Money cents={payments.totalCollectedCents} currency={currency} />}
          totalLabel={t("reports.payments.totalCollected")}
          rows={lines.map((line) => ({
            key: line.method,
            label: paymentMethodLabel(line.method, t),
            detail: t("reports.common.transactionsCount", { count: line.count }),
            value: Math.max(0, line.amountCents),
            amount: <Money cents={line.amountCents} currency={currency} />,
            share: formatShare(line.amountCents, total),
          }))}
        />
      )}
    </Card>
  );
}

/**
 * Unlike the ring, the table takes byMethod unfiltered, so methods without any payment are listed
 * too. The four figures above it stay in place even when the table gives way to the empty state.
 */
export function PaymentDetailsPanel({ payments, currency }: PaymentsProps) {
  const { t } = useI18n();
  // Each name is also the last part of a text key, so a new entry needs a text under
  // reports.payments. With as const the names stay literal types, and so does the key built from
  // them.
  const figures = [
    ["total", payments.totalCollectedCents],
    ["creditSales", payments.creditSalesCents],
    ["creditSettlements", payments.creditSettlementsCents],
    ["loyaltyUsed", payments.loyaltyUsedCents],
  ] as const;
  // Built inside the component because the headers need t and the amounts need the currency.
  const columns: Column<PaymentMethodLine>[] = [
    {
      key: "method",
      header: t("reports.payments.method"),
      render: (line) => <b>{paymentMethodLabel(line.method, t)}</b>,
    },
    {
      key: "count",
      kind: "number",
      header: t("reports.payments.transactions"),
      render: ({ count }) => formatNumber(count),
    },
    {
      key: "amount",
      kind: "number",
      header: t("reports.payments.amount"),
      render: ({ amountCents }) => <Money cents={amountCents} currency={currency} />,
    },
  ];
  return (
    <Card
      eyebrow={t("reports.payments.detailEyebrow")}
      heading={t("reports.payments.detailTitle")}
      actions={<Badge tone="success">{money(payments.totalCollectedCents, currency)}</Badge>}
    >
      <div className="stack">
        <Figures even across={2}>
          {figures.map(([key, cents]) => (
            <MoneyFigure key={key} label={t(`reports.payments.${key}`)} cents={cents} currency={currency} />
          ))}
        </Figures>
        {payments.byMethod.length === 0 ? <NoPayments /> : <DataTable columns={columns} rows={payments.byMethod} />}
        <p className="footnote">{t("reports.payments.totalNote")}</p>
      </div>
    </Card>
  );
}

/**
 * Both panels use this, but on different grounds: the ring when its total is 0, the table when
 * byMethod has no lines. One can therefore show it while the other does not.
 */
function NoPayments() {
  const { t } = useI18n();
  return (
    <EmptyState icon={CreditCard} title={t("reports.payments.emptyTitle")}>
      {t("reports.payments.emptyDescription")}
    </EmptyState>
  );
}
