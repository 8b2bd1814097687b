// What the tabs of a customer's card have in common: a list of the newest rows, or why there is none.
import type { ReactNode } from "react";
import { useLocation } from "react-router";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useGoTo } from "../../shell/hooks/use-go-to.ts";
import { EmptyState, RecordRow, Records } from "../../shell/kit/index.ts";
import styles from "./customers.module.css";

/**
 * Item is inferred from section, so each tab's row function gets its own row type without a cast.
 */
interface HistoryListProps<Item> {
  section: { items: readonly Item[]; total: number; hasMore: boolean };
  kind: keyof typeof listTexts;
  children: (item: Item) => ReactNode;
}

/**
 * The endings of translation keys: sales leads to noSalesTitle and noSalesDescription when empty,
 * and to recentSales when there is more. The kind prop takes its values from these keys, so a new
 * kind starts with an entry here.
 */
const listTexts = {
  sales: { none: "noSales", more: "recentSales" },
  payments: { none: "noPayment", more: "recentPayments" },
  returns: { none: "noReturn", more: "recentReturns" },
  credit: { none: "noCreditMovement", more: "recentCreditMovements" },
  loyalty: { none: "noLoyaltyMovement", more: "recentLoyaltyMovements" },
} as const;

export function HistoryList<Item>({ section: { items, total, hasMore }, kind, children }: HistoryListProps<Item>) {
  const { t } = useI18n();
  const { none, more } = listTexts[kind];
  // An empty section shows its explanation alone, whatever total and hasMore say.
  if (items.length === 0) {
    return (
      <EmptyState title={t(`customers.detail.empty.${none}Title`)}>
        {t(`customers.detail.empty.${none}Description`)}
      </EmptyState>
    );
  }
  // The row function goes straight to map, so the element it returns must carry its own key. With
  // 20 items out of a total of 57, the closing line is given shown 20 and total 57.
  return (
    <>
      <Records>{items.map(children)}</Records>
      {hasMore && <p className={styles.more}>{t(`customers.detail.${more}`, { shown: items.length, total })}</p>}
    </>
  );
}

/**
 * The title depends on what is withheld, as in paymentsDeniedTitle, while the description is the
 * same for all four.
 */
export function HistoryDenied({ of }: { of: "history" | "payments" | "returns" | "movements" }) {
  const { t } = useI18n();
  return (
    <EmptyState title={t(`customers.detail.empty.${of}DeniedTitle`)}>
      {t("customers.detail.empty.historyDeniedDescription")}
    </EmptyState>
  );
}

interface HistoryRowProps {
  /** The sale that a press on the row opens. */
  saleId?: string;
  /**
   * Title, when and remark are plain strings because each is also used as the tooltip of its line.
   */
  title: string;
  when: string;
  remark: string;
  badge: ReactNode;
  amount: ReactNode;
  /** Quiet lines under the amount. */
  children: ReactNode;
}

export function HistoryRow({ saleId, title, when, remark, badge, amount, children }: HistoryRowProps) {
  const goTo = useGoTo();
  // Travels along as navigation state. It includes the customerId that useSelectedCustomer keeps
  // in the address, so it names the open customer too.
  const from = useLocation();
  // Without a saleId the row gets no press handler at all.
  return (
    <RecordRow
      className="inline"
      onPress={saleId ? () => goTo(`/sales/history/${saleId}`, { state: from }) : undefined}
    >
      <span className="grow">
        <b className="cut" title={title}>
          {title}
        </b>
        <small className="cut" title={when}>
          {when}
        </small>
        <small className="cut" title={remark}>
          {remark}
        </small>
      </span>
      <span className={styles.result}>
        <span className="row">
          {badge}
          <b>{amount}</b>
        </span>
        {children}
      </span>
    </RecordRow>
  );
}

/** The remarks that there are, in one line. */
export const remarks = (...parts: (string | null)[]): string => parts.filter(Boolean).join(" · ");
