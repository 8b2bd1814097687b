// The taxes of a period, in all and by code.
import { Percent } from "lucide-react";
import type { SalesSummary, TaxReportLine } from "../../../shared/reports/report-record.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { percentFromBps } from "../../shell/format.ts";
import { Badge, Card, type Column, DataTable, EmptyState, Figures, Money } from "../../shell/kit/index.ts";
import { MoneyFigure } from "./panel-parts.tsx";

/**
 * Shows the totals of the period above their breakdown. The three totals come ready from the
 * summary and are not added up from the lines, whereas the badge of both cards counts the same
 * lines. Returned tax is marked in red only when there is some.
 */
export function TaxPanels({ sales, currency }: { sales: SalesSummary; currency: string }) {
  const { t } = useI18n();
  return (
    <>
      <Card
        eyebrow={t("reports.taxes.eyebrow")}
        heading={t("reports.taxes.summaryTitle")}
        actions={<LinesBadge count={sales.taxLines.length} />}
      >
        <Figures even>
          <MoneyFigure label={t("reports.taxes.netTaxes")} cents={sales.taxNetCollectedCents} currency={currency} />
          <MoneyFigure label={t("reports.taxes.grossTaxes")} cents={sales.taxGrossCollectedCents} currency={currency} />
          <MoneyFigure
            label={t("reports.taxes.returnedTaxes")}
            cents={sales.taxReturnedCents}
            currency={currency}
            tone={sales.taxReturnedCents > 0 ? "danger" : undefined}
          />
        </Figures>
      </Card>
      <TaxBreakdown lines={sales.taxLines} currency={currency} />
    </>
  );
}

/**
 * Draws one row for each tax line, in the order received, or an empty state when there are none.
 * The columns are built during render because their headers need the translator and their amounts
 * the currency.
 */
function TaxBreakdown({ lines, currency }: { lines: readonly TaxReportLine[]; currency: string }) {
  const { t } = useI18n();
  // Makes the three amount columns alike. The key does triple duty: it identifies the column, ends
  // the header's translation key and selects the field of the line.
  const amountColumn = (key: "gross" | "returned" | "net"): Column<TaxReportLine> => ({
    key,
    kind: "number",
    header: t(`reports.taxes.${key}`),
    // The field name is put together from the key, so "gross" reads grossTaxAmountCents. The
    // narrow type of key lets the compiler check that such a field exists; a plain string would
    // lose that.
    render: (line) => <Money cents={line[`${key}TaxAmountCents`]} currency={currency} />,
  });
  const columns: Column<TaxReportLine>[] = [
    { key: "code", header: t("reports.taxes.code"), render: ({ taxCode }) => taxCode },
    {
      key: "name",
      kind: "name",
      header: t("reports.taxes.tax"),
      // The name has a second line below it for the tax mode. A line without a mode skips the
      // lookup, which would otherwise ask for a title that belongs to no mode.
      render: ({ taxName }) => <b>{taxName}</b>,
      // After a change of the shop's mode, a period has the same tax twice.
      below: { render: ({ taxMode }) => taxMode && t(`taxes.mode.${taxMode}.title`) },
    },
    { key: "rate", kind: "number", header: t("reports.taxes.rate"), render: ({ rateBps }) => percentFromBps(rateBps) },
    amountColumn("gross"),
    amountColumn("returned"),
    amountColumn("net"),
  ];
  return (
    <Card
      flush
      eyebrow={t("reports.taxes.eyebrow")}
      heading={t("reports.taxes.title")}
      actions={<LinesBadge count={lines.length} />}
    >
      {lines.length === 0 ? (
        <EmptyState icon={Percent} title={t("reports.taxes.emptyTitle")}>
          {t("reports.taxes.emptyDescription")}
        </EmptyState>
      ) : (
        <DataTable columns={columns} rows={lines} />
      )}
    </Card>
  );
}

/**
 * Used by both cards, so that their counts are worded alike.
 */
function LinesBadge({ count }: { count: number }) {
  const { t } = useI18n();
  return <Badge tone="info">{t("reports.common.linesCount", { count })}</Badge>;
}
