/*
 * Shows purchase orders as a table, either the pending ones or the history, under a heading with
 * their count. The parent supplies the rows, the selection and the actions, and nothing is stored
 * here. Clicking a row or its details button reports the order through onSelect, while receiving
 * and cancelling go through OrderActions.
 */
import { Eye } from "lucide-react";
import { memo } from "react";
import { listedPurchases } from "../../../shared/catalog/purchase-limits.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import { Badge, Button, Card, type Column, DataTable, RowActions, StatusBadge } from "../../shell/kit/index.ts";
import { Cost } from "./cost.tsx";
import type { Purchase } from "./purchase-rules.ts";
import { ZoneHead } from "./purchases-head.tsx";

/** What this user may do with an order. */
export interface OrderActions {
  /**
   * Asked for each order as its row is drawn, and again by the detail panel, so it should be quick
   * and free of side effects.
   */
  canReceive: (order: Purchase) => boolean;
  canCancel: (order: Purchase) => boolean;
  /**
   * Called with the whole order from a row or from the panel. Neither of them asks for
   * confirmation first.
   */
  onReceive: (order: Purchase) => void;
  onCancel: (order: Purchase) => void;
}

interface PurchaseListProps {
  isHistory: boolean;
  purchases: readonly Purchase[];
  /** Whether the service left out the oldest of those that are closed. */
  isCut: boolean;
  isLoading: boolean;
  /**
   * Compared with the id of each row. Undefined means that no order is selected.
   */
  selectedId: string | undefined;
  onSelect: (order: Purchase) => void;
  actions: OrderActions;
}

/**
 * The memo skips a render only while all props keep their identity. New purchases, actions or
 * onSelect objects on each parent render would defeat it.
 */
export const PurchaseList = memo(function PurchaseList({
  isHistory,
  purchases,
  isCut,
  isLoading,
  selectedId,
  onSelect,
  actions,
}: PurchaseListProps) {
  const { t } = useI18n();
  // Selects the translation keys and also serves as the key of the table. Switching between
  // pending and history therefore builds a new table, and state such as how far it was unrolled
  // does not carry over.
  const list = isHistory ? "history" : "pending";
  // Stands in for both the count and the empty text while loading, so that an unfinished list does
  // not claim to have no orders.
  const loading = t("common.status.loading");
  return (
    <Card className="list">
      <ZoneHead
        step={isHistory ? undefined : t("purchases.workspace.step2")}
        title={t(`purchases.workspace.${list}`)}
        description={
          isHistory && isCut
            ? t("purchases.list.historyCut", { count: listedPurchases })
            : t(`purchases.list.${list}Description`)
        }
      >
        <Badge>{isLoading ? loading : t("purchases.list.resultCount", { count: purchases.length })}</Badge>
      </ZoneHead>
      <DataTable
        key={list}
        dense
        label={t(`purchases.workspace.${list}`)}
        columns={[...purchaseColumns(t, isHistory), actionColumn(t, actions, onSelect)]}
        rows={purchases}
        batchSize={30}
        empty={isLoading ? loading : t(`purchases.list.${list}Empty`)}
        getRowKey={({ id }) => id}
        selectedRowKey={selectedId}
        onRowClick={onSelect}
      />
    </Card>
  );
});

/**
 * A plain function outside the component, so it cannot call hooks and gets the translator passed
 * in. Each column may carry a second value below the first, which fits eight facts into four
 * columns less the one without a second.
 */
const purchaseColumns = (t: Translate, isHistory: boolean): Column<Purchase>[] => [
  {
    key: "reference",
    header: t("tables.columns.reference"),
    kind: "name",
    render: ({ reference }) => <b>{reference}</b>,
    below: { header: t("tables.columns.supplier"), render: ({ supplierName }) => supplierName ?? "-" },
  },
  {
    key: "status",
    header: t("tables.columns.status"),
    render: ({ status }) => <StatusBadge of="purchase" status={status} />,
    below: { header: t("tables.columns.created"), render: ({ createdAt }) => dateTime(createdAt) },
  },
  {
    key: "received",
    header: t("tables.columns.received"),
    dispensable: isHistory || "early",
    // The history may drop this column when space is short, and the pending list gives it up
    // early, as its orders have often not been received in full.
    render: ({ receivedAt }) => dateTime(receivedAt),
  },
  {
    key: "total",
    header: t("tables.columns.total"),
    kind: "number",
    // Shows the subtotal in cents through Cost, with the number of order lines below it, not the
    // number of pieces.
    render: ({ subtotalCents }) => <Cost cents={subtotalCents} />,
    below: { header: t("tables.columns.items"), render: ({ items }) => items.length },
  },
];

/** This column is dropped when there is no room, since the panel offers the same actions. */
const actionColumn = (t: Translate, actions: OrderActions, onSelect: (order: Purchase) => void): Column<Purchase> => ({
  key: "actions",
  header: "",
  dispensable: "late",
  keepsPresses: true,
  // Details are offered for each order, the other two buttons depend on what the actions allow for
  // this one. An order that allows neither shows the details button alone.
  render: (order) => (
    <RowActions>
      <Button
        variant="ghost"
        size="sm"
        icon={Eye}
        title={t("common.actions.details")}
        onClick={() => onSelect(order)}
      />
      {actions.canReceive(order) && (
        <Button variant="ghost" size="sm" onClick={() => actions.onReceive(order)}>
          {t("purchases.list.goodsArrived")}
        </Button>
      )}
      {actions.canCancel(order) && (
        <Button variant="danger" size="sm" onClick={() => actions.onCancel(order)}>
          {t("common.actions.cancel")}
        </Button>
      )}
    </RowActions>
  ),
});
