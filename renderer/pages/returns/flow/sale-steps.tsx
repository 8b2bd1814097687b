// The first two steps of a return: which sale it is, and what that sale was.
import { ScanBarcode } from "lucide-react";
import { useEffect, useRef } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { hasGoneOn } from "../../../shell/hands.ts";
import {
  Badge,
  type Column,
  DataTable,
  EmptyState,
  Fact,
  Facts,
  Money,
  Notice,
  Section,
  StatusBadge,
} from "../../../shell/kit/index.ts";
import type { NumberedSale, SaleForReturn } from "../records.ts";
import styles from "./flow.module.css";
import { usePaymentsText } from "./use-payments-text.ts";
import type { ReturnFlow } from "./use-return-flow.ts";

/**
 * The order of the checks matters: a sale with nothing returned is NONE even if nothing can be
 * returned either. With 3000 cents returned and 2000 left it is PARTIAL, and with 0 left TOTAL.
 */
function returnStateKey({ alreadyReturnedAmountCents, returnableAmountCents }: SaleForReturn) {
  if (alreadyReturnedAmountCents <= 0) return "returns.type.NONE";
  return returnableAmountCents <= 0 ? "returns.type.TOTAL" : "returns.type.PARTIAL";
}

/**
 * Moves between an empty state, a list of sales to choose from and the sale that was found, all of
 * it driven by the search in the flow.
 */
export function InvoiceStep({ flow: { sale, saleSearch } }: { flow: ReturnFlow }) {
  const { t } = useI18n();
  // The message is not shown in this step. It only keeps the empty state away, so that "scan to
  // start" does not appear beside it.
  const { isSearching, message, choices } = saleSearch;
  // The colour goes by what is left and the text by what has happened: a sale that is partly
  // returned is green and reads as partial, and it turns red when nothing remains.
  const found = sale && (
    <p className="row">
      {t("returns.steps.selectedInvoice")} <b>{sale.saleNumber}</b>
      <Badge tone={sale.returnableAmountCents > 0 ? "success" : "danger"}>{t(returnStateKey(sale))}</Badge>
    </p>
  );
  // The choices don't depend on whether a sale is set. The empty state needs all three to be
  // missing: sale, message and choices.
  return (
    <Section
      step={t("returns.steps.step1")}
      heading={t("returns.steps.identifyInvoice")}
      actions={found}
      className={sale ? styles.found : undefined}
    >
      <p className="footnote">{t("returns.steps.identifyHelp")}</p>
      {choices.length > 0 && <SaleChoice sales={choices} onChoose={saleSearch.take} />}
      {!sale && !message && choices.length === 0 && (
        <EmptyState icon={ScanBarcode} title={t(isSearching ? "returns.steps.searching" : "returns.steps.noSale")}>
          {t(isSearching ? "returns.steps.validatingInvoice" : "returns.steps.scanToStart")}
        </EmptyState>
      )}
    </Section>
  );
}

/** Each till numbers its own sales of a day, and so did each of two shops that sold before they joined. */
function SaleChoice({ sales, onChoose }: { sales: readonly NumberedSale[]; onChoose: (sale: SaleForReturn) => void }) {
  // These sales answer to the same number, so the columns show what else tells them apart: time,
  // cashier, articles, customer and total.
  const { t } = useI18n();
  const columns: Column<NumberedSale>[] = [
    {
      key: "date",
      header: t("returns.columns.date"),
      render: ({ createdAt }) => dateTime(createdAt),
      below: { header: t("returns.columns.cashier"), render: ({ cashierName }) => cashierName },
    },
    {
      key: "items",
      header: t("returns.steps.soldItems"),
      kind: "name",
      // Gives one line of text such as "2 × Rice, 1 × Salt", in the order of the sale.
      render: ({ items }) =>
        items.map(({ quantitySold, productName }) => `${quantitySold} × ${productName}`).join(", "),
      below: {
        header: `${t("returns.steps.saleNumber")} · ${t("returns.columns.client")}`,
        // A sale without a customer gets the text for a counter customer, so the place after the
        // dot is not left blank.
        render: ({ saleNumber, customer }) =>
          `${saleNumber} · ${customer?.name ?? t("returns.detail.counterCustomer")}`,
      },
    },
    {
      key: "total",
      header: t("returns.steps.originalTotal"),
      kind: "number",
      render: ({ totalAmountCents }) => <Money cents={totalAmountCents} />,
      below: {
        // Being cancelled outranks the state of returns, which would otherwise read as "none
        // returned" for a cancelled sale without returns.
        render: (sale) => (sale.isCancelled ? <StatusBadge of="sale" status="CANCELLED" /> : t(returnStateKey(sale))),
      },
    },
  ];
  // The ref is on the wrapper, and the first row is looked up inside it. That ties the effect
  // below to the table rendering a tbody with rows that can take the focus.
  const choice = useRef<HTMLDivElement>(null);
  // Runs once, when the list appears. Later renders must not pull the focus back to the first row
  // while someone moves through the others.
  useEffect(() => {
    if (!hasGoneOn()) choice.current?.querySelector<HTMLElement>("tbody tr")?.focus();
  }, []);
  return (
    <div ref={choice} className="stack">
      <Notice slim tone="warning" role="status">
        {t("returns.steps.sameNumber")}
      </Notice>
      <DataTable
        columns={columns}
        rows={sales}
        getRowKey={({ saleId }) => saleId}
        isRowDimmed={({ isCancelled }) => isCancelled}
        onRowClick={onChoose}
      />
    </div>
  );
}

/**
 * Shows the sale as it was recorded, apart from the draft, so nothing chosen in the later steps
 * changes these figures.
 */
export function SaleStep({ sale }: { sale: SaleForReturn }) {
  const { t } = useI18n();
  // The hook gives a function, which is then applied to the payments. The hook itself has to be
  // called on every render, so it can't move into a condition.
  const payments = usePaymentsText()(sale.payments);
  // The dash for the payments needs || rather than ??, since a sale without payments may give an
  // empty text and not null.
  return (
    <Section step={t("returns.steps.step2")} heading={t("returns.steps.saleFound")}>
      <Facts look="quiet" close wraps>
        <Fact label={t("returns.steps.saleNumber")}>{sale.saleNumber}</Fact>
        <Fact label={t("returns.columns.date")}>{dateTime(sale.createdAt)}</Fact>
        <Fact label={t("returns.columns.client")}>{sale.customer?.name ?? t("returns.detail.counterCustomer")}</Fact>
        <Fact label={t("returns.columns.cashier")}>{sale.cashierName}</Fact>
        <Fact label={t("returns.steps.returnStatus")}>{t(returnStateKey(sale))}</Fact>
        <Fact label={t("returns.steps.originalTotal")}>
          <Money cents={sale.totalAmountCents} />
        </Fact>
        <Fact label={t("returns.steps.alreadyReturned")}>
          <Money cents={sale.alreadyReturnedAmountCents} />
        </Fact>
        <Fact label={t("returns.steps.stillReturnable")}>
          <Money cents={sale.returnableAmountCents} />
        </Fact>
        <Fact label={t("returns.steps.originalPayments")}>{payments || "-"}</Fact>
      </Facts>
    </Section>
  );
}
