/*
 * Lists sales in a table whose rows lead to the page of one sale. Both the link in the first
 * column and a click elsewhere on the row use the same path and pass the same location as state,
 * so the way back does not depend on how the sale was opened. Several columns carry a second value
 * below the first, which keeps related facts such as total and paid together.
 */
import { ReceiptText } from "lucide-react";
import type { Location } from "react-router";
import { collectedCents } from "../../../shared/sales/payments.ts";
import type { SaleListItem } from "../../../shared/sales/sale-detail.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import { useGoTo } from "../../shell/hooks/use-go-to.ts";
import { type Column, DataTable, EmptyState, Money, PageLink, StatusBadge } from "../../shell/kit/index.ts";
import { paymentMethodsLabel, shownSaleStatus } from "../../shell/statuses.ts";
import styles from "./sales-history.module.css";

const detailPath = ({ id }: SaleListItem) => `/sales/history/${id}`;

interface SalesTableProps {
  sales: readonly SaleListItem[];
  isLoading: boolean;
  /** Where the way back from a sale leads. */
  from: Location;
}

export function SalesTable({ sales, isLoading, from }: SalesTableProps) {
  const { t } = useI18n();
  const goTo = useGoTo();
  // The loading panel is for a list without rows. Rows already there stay visible during a reload,
  // and the table's "no sales" text does not appear before the first answer.
  if (isLoading && sales.length === 0) {
    return (
      <EmptyState icon={ReceiptText} title={t("sales.history.loadingTitle")}>
        {t("sales.history.loadingDescription")}
      </EmptyState>
    );
  }
  return (
    <DataTable
      dense
      label={t("sales.history.title")}
      columns={saleColumns(t, from)}
      rows={sales}
      empty={t("tables.empty.noSales")}
      getRowKey={({ id }) => id}
      onRowClick={(sale) => goTo(detailPath(sale), { state: from })}
    />
  );
}

/**
 * Declared after its use, which works because it is called during rendering, when the module has
 * been evaluated. It is a function since headers need the translations and links need the way
 * back.
 */
const saleColumns = (t: Translate, from: Location): Column<SaleListItem>[] => [
  {
    key: "sale",
    header: t("tables.columns.sale"),
    render: (sale) => (
      // The row would open the sale a second time.
      <PageLink
        className={styles.reference}
        to={detailPath(sale)}
        state={from}
        onClick={(event) => event.stopPropagation()}
      >
        {sale.reference}
      </PageLink>
    ),
    below: { render: ({ createdAt }) => dateTime(createdAt) },
  },
  {
    key: "customer",
    header: t("sales.customer"),
    kind: "name",
    // Null means a sale without a named customer; an empty name would be shown as it is.
    render: ({ customerName }) => <div className="cut">{customerName ?? t("sales.counterCustomer")}</div>,
    below: { header: t("tables.columns.cashier"), render: ({ cashierName }) => cashierName },
  },
  {
    key: "payments",
    header: t("sales.payments"),
    dispensable: true,
    maxWidthPx: 170,
    render: ({ paymentMethods }) => paymentMethodsLabel(paymentMethods, t),
  },
  {
    key: "total",
    header: t("sales.total"),
    kind: "number",
    // The paid amount comes from the same function as the page's paid figure, so the two agree.
    render: ({ totalCents }) => (
      <b>
        <Money cents={totalCents} />
      </b>
    ),
    below: { header: t("tables.columns.paid"), render: (sale) => <Money cents={collectedCents(sale)} /> },
  },
  {
    key: "remaining",
    header: t("sales.remaining"),
    kind: "number",
    // An open amount of 250 cents is highlighted; zero or less is toned down.
    render: ({ amountRemainingCents: cents }) => <Money cents={cents} className={cents > 0 ? "watch" : "soft"} />,
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    // The badge depends on the payment methods too, not just on the stored status.
    render: (sale) => <StatusBadge of="sale" status={shownSaleStatus(sale.status, sale.paymentMethods)} plain />,
    below: {
      header: t("tables.columns.return"),
      render: ({ returnStatus }) =>
        returnStatus === "NONE" ? (
          t("sales.returnStatus.NONE")
        ) : (
          <StatusBadge of="saleReturn" status={returnStatus} plain />
        ),
    },
  },
];
