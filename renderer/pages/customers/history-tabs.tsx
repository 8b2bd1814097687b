// The sales, payments and returns of a customer. Each row opens its sale.
import { storedKey } from "../../../shared/translations/index.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime, formatNumber } from "../../shell/format.ts";
import { Badge, Fact, Facts, Money, Section, StatusBadge } from "../../shell/kit/index.ts";
import { paymentMethodLabel, shownSaleStatus, statusTone } from "../../shell/statuses.ts";
import { MoneyOrMasked } from "./customer-marks.tsx";
import { HistoryList, HistoryRow, remarks } from "./history-rows.tsx";
import type { CustomerHistory } from "./records.ts";

/**
 * Puts the totals from the summary above the newest sales. The totals come from the service and
 * are not added up from the rows, which may be only a part of the sales.
 */
export function SalesTab({ history: { summary, sales } }: { history: CustomerHistory }) {
  const { t } = useI18n();
  // The quiet lines under a sale's amount depend on its figures. A total of 10000 cents with 6000
  // paid and 1500 remaining leaves 2500 on the customer's account, so the credit line appears; at
  // 0 it is left out. The return line appears for any returnStatus but NONE. A sale without
  // payment methods shows "-" as its remark.
  return (
    <>
      <Section heading={t("customers.detail.tabs.sales")}>
        <Facts>
          <Fact label={t("customers.detail.tabs.sales")}>{formatNumber(summary.salesCount)}</Fact>
          <Fact label={t("customers.detail.labels.totalSold")}>
            <Money cents={summary.totalSoldCents} />
          </Fact>
          <Fact label={t("customers.detail.labels.lastActivity")}>{dateTime(summary.lastActivityAt)}</Fact>
        </Facts>
      </Section>
      <HistoryList kind="sales" section={sales}>
        {(sale) => (
          <HistoryRow
            key={sale.id}
            saleId={sale.id}
            title={sale.reference}
            when={remarks(dateTime(sale.date), sale.cashierName)}
            remark={sale.paymentMethods.map((method) => paymentMethodLabel(method, t)).join(", ") || "-"}
            badge={<StatusBadge of="sale" status={shownSaleStatus(sale.status, sale.paymentMethods)} />}
            amount={<Money cents={sale.totalCents} />}
          >
            <small>
              {t("customers.detail.labels.paid")} <Money cents={sale.amountPaidCents} /> ·{" "}
              {t("customers.detail.labels.remaining")} <Money cents={sale.amountRemainingCents} />
            </small>
            {creditCents(sale) > 0 && (
              <small>
                {t("sales.paymentMethods.CUSTOMER_CREDIT")} <Money cents={creditCents(sale)} />
              </small>
            )}
            {sale.returnStatus !== "NONE" && (
              <small>
                {t(`sales.returnStatus.${sale.returnStatus}`)} · <Money cents={sale.returnedAmountCents} />
              </small>
            )}
          </HistoryRow>
        )}
      </HistoryList>
    </>
  );
}

/** What neither was paid nor is left to pay went onto the customer's account. */
const creditCents = (sale: CustomerHistory["sales"]["items"][number]): number =>
  sale.totalCents - sale.amountPaidCents - sale.amountRemainingCents;

/**
 * Keys are matched exactly as stored, in capitals. PaymentsTab shows any status not listed here as
 * rejected, so a new status needs an entry to read otherwise.
 */
const paymentStatuses: Readonly<Record<string, "validated" | "pending">> = {
  VALIDATED: "validated",
  PENDING: "pending",
};

/**
 * Uses a null creditBalanceCents as the sign that the user may not see the account's figures, and
 * then masks the total paid as well, even though that figure has a value of its own.
 */
export function PaymentsTab({ history: { summary, payments } }: { history: CustomerHistory }) {
  const { t } = useI18n();
  // The facts are left out when there are no payments, leaving the heading and the empty text of
  // HistoryList. The displayed count is the number of rows received, not the total: 20 rows out of
  // 57 read as 20.
  return (
    <>
      <Section heading={t("customers.detail.tabs.payments")}>
        {payments.items.length > 0 && (
          <Facts>
            <Fact label={t("customers.detail.labels.totalPaid")}>
              <MoneyOrMasked cents={summary.creditBalanceCents === null ? null : summary.totalPaidCents} />
            </Fact>
            <Fact label={t("customers.detail.labels.displayedPayments")}>{payments.items.length}</Fact>
            <Fact label={t("customers.detail.labels.outstandingSales")}>
              <MoneyOrMasked cents={summary.creditBalanceCents} />
            </Fact>
          </Facts>
        )}
      </Section>
      <HistoryList kind="payments" section={payments}>
        {(payment) => (
          <HistoryRow
            key={payment.id}
            saleId={payment.saleId}
            title={payment.saleReference}
            when={dateTime(payment.date)}
            remark={payment.note ?? "-"}
            badge={<Badge>{paymentMethodLabel(payment.method, t)}</Badge>}
            amount={<Money cents={payment.amountCents} />}
          >
            <small>{t(`common.status.${paymentStatuses[payment.status] ?? "rejected"}`)}</small>
          </HistoryRow>
        )}
      </HistoryList>
    </>
  );
}

/**
 * Built like PaymentsTab, with facts only when there are rows and a count of the rows received,
 * but the returned total is shown without masking.
 */
export function ReturnsTab({ history: { summary, returns } }: { history: CustomerHistory }) {
  const { t } = useI18n();
  // A row is titled with the return's own reference and names the sale it belongs to beside the
  // date; pressing it opens that sale. The status is put in lower case to form its key under
  // common.status, while statusTone gets it as stored. The amount is the value returned, and the
  // line below gives the sum refunded, which is a separate figure.
  return (
    <>
      <Section heading={t("customers.detail.tabs.returns")}>
        {returns.items.length > 0 && (
          <Facts>
            <Fact label={t("customers.detail.labels.totalReturned")}>
              <Money cents={summary.totalReturnedCents} />
            </Fact>
            <Fact label={t("customers.detail.labels.displayedReturns")}>{returns.items.length}</Fact>
            <Fact label={t("customers.detail.labels.lastPurchase")}>{dateTime(summary.lastSaleAt)}</Fact>
          </Facts>
        )}
      </Section>
      <HistoryList kind="returns" section={returns}>
        {(item) => (
          <HistoryRow
            key={item.id}
            saleId={item.saleId}
            title={item.reference}
            when={remarks(dateTime(item.date), t("customers.detail.labels.sale", { reference: item.saleReference }))}
            remark={item.reason ?? "-"}
            badge={
              <Badge tone={statusTone("returnDocument", item.status)}>
                {t(storedKey("common.status", item.status.toLowerCase()))}
              </Badge>
            }
            amount={<Money cents={item.totalReturnedCents} />}
          >
            <small>
              {t(`sales.detail.returnDocumentType.${item.type}`)} · {t("customers.detail.labels.refunded")}{" "}
              <Money cents={item.refundAmountCents} />
            </small>
          </HistoryRow>
        )}
      </HistoryList>
    </>
  );
}
