/*
 * Builds the two tables of a sale, the articles sold and the payments taken. Each component passes
 * its rows to a `DataTable`, and a function beside it makes the columns for the current language.
 * Many columns hold a second value in `below`, such as the unit price with the quantity.
 */
import type { SaleDetail, SaleItemView, SalePaymentView } from "../../../../shared/sales/sale-detail.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Badge, Card, type Column, DataTable, ItemName, Money, NameCell } from "../../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../../shell/statuses.ts";
import styles from "../sales-history.module.css";
import { promotionSnapshotKey, promotionSnapshotLabel } from "./total-rows.ts";

/**
 * Takes only the items, as every value in this table comes from the item itself; the payments
 * table needs the whole sale for its cashier.
 */
export function SoldProducts({ items }: { items: readonly SaleItemView[] }) {
  const { t } = useI18n();
  return (
    <Card flush heading={t("sales.detail.soldProducts")}>
      <DataTable
        dense
        columns={itemColumns(t)}
        rows={items}
        empty={t("tables.empty.noSaleItems")}
        getRowKey={({ id }) => id}
      />
    </Card>
  );
}

/**
 * A function and not a fixed list, because the headers are translated when the table renders.
 */
const itemColumns = (t: Translate): Column<SaleItemView>[] => [
  {
    key: "product",
    header: t("sales.product"),
    kind: "name",
    // Uses the name, SKU and barcode stored with the sale. The SKU goes before the barcode, and a
    // dash stands in when both are missing. Each promotion on the article adds a line of its own
    // below.
    render: (item) => (
      <>
        <NameCell
          name={<ItemName>{item.productNameSnapshot}</ItemName>}
          detail={item.skuSnapshot ?? item.barcodeSnapshot ?? "-"}
        />
        {item.promotionSnapshots.map((promotion) => (
          <p key={promotionSnapshotKey(promotion)} className={styles.promotion}>
            {promotionSnapshotLabel(promotion, t)} · -<Money cents={promotion.discountAmountCents} />
          </p>
        ))}
      </>
    ),
  },
  {
    key: "quantity",
    header: t("tables.columns.quantity"),
    kind: "number",
    render: ({ quantity }) => quantity,
    below: { header: t("tables.columns.unitPrice"), render: ({ unitPriceCents }) => <Money cents={unitPriceCents} /> },
  },
  {
    key: "discount",
    header: t("sales.discount"),
    kind: "number",
    // Adds the discount on the line to its promotions: 200 and 300 cents show as 500. The
    // promotions among them are also listed one by one in the product column.
    render: ({ discountCents, promotionTotalCents }) => <Money cents={discountCents + promotionTotalCents} />,
    below: { header: t("sales.taxes"), render: ({ taxAmountCents }) => <Money cents={taxAmountCents} /> },
  },
  {
    key: "total",
    header: t("tables.columns.lineTotal"),
    kind: "number",
    render: ({ totalCents }) => (
      <b>
        <Money cents={totalCents} />
      </b>
    ),
  },
  {
    key: "returned",
    header: t("tables.columns.alreadyReturned"),
    kind: "number",
    // What was returned already stands above what can still be returned; both come with the item
    // and are not worked out here.
    render: ({ quantityAlreadyReturned }) => quantityAlreadyReturned,
    below: { header: t("tables.columns.returnable"), render: ({ quantityReturnable }) => quantityReturnable },
  },
];

export function SalePayments({ sale }: { sale: SaleDetail }) {
  const { t } = useI18n();
  return (
    <Card flush heading={t("sales.payments")}>
      <DataTable
        dense
        columns={paymentColumns(t, sale.cashierName)}
        rows={sale.payments}
        empty={t("tables.empty.noPayments")}
        getRowKey={({ id }) => id}
      />
    </Card>
  );
}

/**
 * Null and 0 both give a dash, so a payment for which no cash was received or given back does not
 * show an amount of zero.
 */
const amountIfAny = (cents: number | null) => (cents ? <Money cents={cents} /> : "-");

/**
 * `cashierName` is that of the sale and fills in where a payment does not name who took it.
 */
const paymentColumns = (t: Translate, cashierName: string): Column<SalePaymentView>[] => [
  {
    key: "method",
    header: t("tables.columns.method"),
    kind: "name",
    // A mobile money payment is headed by its reference, with the customer's phone below if there
    // is one. Without a reference it shows the name of the method, as the other methods do.
    render({ method, reference, customerPhone: phone }) {
      const isMobile = method === "MOBILE_MONEY";
      return (
        <NameCell
          name={isMobile && reference ? reference : paymentMethodLabel(method, t)}
          detail={isMobile && phone && t("sales.posUi.mobileMoney.customerPhoneSummary", { phone })}
        />
      );
    },
  },
  {
    key: "amount",
    header: t("tables.columns.amount"),
    kind: "number",
    // The amount is shown even when it is 0, unlike the received amount and the change in the next
    // two columns.
    render: ({ amountCents }) => <Money cents={amountCents} />,
  },
  {
    key: "received",
    header: t("sales.received"),
    kind: "number",
    render: (payment) => amountIfAny(payment.receivedAmountCents),
  },
  {
    key: "change",
    header: t("sales.changeDue"),
    kind: "number",
    render: (payment) => amountIfAny(payment.changeAmountCents),
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    // Only "VALIDATED" has a translation here. Any other status appears as it is stored, in the
    // warning tone, so it is noticed and not hidden.
    render: ({ status }) =>
      status === "VALIDATED" ? (
        <Badge tone="success">{t("common.status.validated")}</Badge>
      ) : (
        <Badge tone="warning">{status}</Badge>
      ),
  },
  {
    key: "reference",
    header: t("tables.columns.reference"),
    dispensable: true,
    maxWidthPx: 160,
    render: ({ reference }) => reference ?? "-",
  },
  {
    key: "date",
    header: t("tables.columns.date"),
    render: ({ createdAt }) => dateTime(createdAt),
    below: { header: t("tables.columns.user"), render: ({ createdByName }) => createdByName ?? cashierName },
  },
];
