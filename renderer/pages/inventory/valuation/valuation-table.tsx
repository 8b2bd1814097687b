/*
 * Lists the valuation's lines with a checkbox, names and amounts, and passes every selecting
 * gesture to the caller as a list of items. The header box sends all rows of the page, while a
 * row's box or a click on the row sends that one. The selection is only read here, to tick boxes
 * and mark rows; the caller works out the next one and hands it back. The columns are built at
 * each render, so their headings follow the current language.
 */
import { Boxes } from "lucide-react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber, percentFromBps } from "../../../shell/format.ts";
import {
  ActiveBadge,
  type Column,
  DataTable,
  EmptyState,
  Money,
  NameCell,
  RowCheck,
  Thumb,
} from "../../../shell/kit/index.ts";
import { areAllSelected, type Selection, type ValuationItem } from "./valuation.ts";

interface ValuationTableProps {
  items: readonly ValuationItem[];
  isFirstLoad: boolean;
  /**
   * May hold lines of other pages too, so its size says nothing about the rows shown here.
   */
  selection: Selection;
  onToggle: (items: readonly ValuationItem[]) => void;
  categoryLabel: (item: ValuationItem) => string;
}

export function ValuationTable({ items, isFirstLoad, selection, onToggle, categoryLabel }: ValuationTableProps) {
  const { t } = useI18n();
  // The header box is ticked only when every row of the page is selected, and never for an empty
  // page. With 24 of 25 rows selected it is still unticked, and pressing it adds the missing row
  // instead of clearing the others.
  const select: Column<ValuationItem> = {
    key: "select",
    keepsPresses: true,
    header: (
      <RowCheck
        label={t("inventory.valuation.table.selectPage")}
        checked={areAllSelected(selection, items)}
        onCheck={() => onToggle(items)}
      />
    ),
    // A line without a variant has no variantName; filtering the parts keeps a stray space out of
    // the spoken label.
    render: (item) => (
      <RowCheck
        label={t("inventory.valuation.table.selectProduct", {
          product: [item.productName, item.variantName].filter(Boolean).join(" "),
        })}
        checked={selection.has(item.key)}
        onCheck={() => onToggle([item])}
      />
    ),
  };
  const empty = (
    <EmptyState icon={Boxes} title={t("inventory.valuation.state.emptyTitle")}>
      {t("inventory.valuation.state.emptyDescription")}
    </EmptyState>
  );
  // An empty list means two things: until the first answer it says that the list is loading, and
  // only afterwards that nothing was found.
  return (
    <DataTable
      dense
      label={t("inventory.valuation.table.title")}
      columns={[select, ...nameColumns(t, categoryLabel), ...amountColumns(t)]}
      rows={items}
      empty={isFirstLoad ? t("inventory.valuation.state.loading") : empty}
      getRowKey={({ key }) => key}
      isRowSelected={({ key }) => selection.has(key)}
      onRowClick={(item) => onToggle([item])}
    />
  );
}

/**
 * Declared below the component that uses it, which works because it is called only at render, when
 * the module has been fully evaluated.
 */
const nameColumns = (t: Translate, categoryLabel: (item: ValuationItem) => string): Column<ValuationItem>[] => [
  {
    key: "product",
    header: t("inventory.valuation.table.product"),
    kind: "name",
    render: ({ imagePath, productName, variantName, sku, active }) => (
      <NameCell
        start={<Thumb image={imagePath} />}
        name={productName}
        detail={`${variantName ?? t("inventory.valuation.table.simpleProduct")} · ${sku ?? t("inventory.valuation.table.noSku")}`}
        end={<ActiveBadge isActive={active} inactiveTone="warning" />}
      />
    ),
  },
  {
    key: "category",
    header: t("inventory.valuation.table.category"),
    dispensable: true,
    maxWidthPx: 160,
    // The column is at most 160 pixels wide, so the title keeps a long category path readable in
    // full.
    render: (item) => <span title={categoryLabel(item)}>{categoryLabel(item)}</span>,
    below: {
      header: t("tables.columns.supplier"),
      render: ({ supplierName }) => supplierName ?? t("inventory.valuation.table.noSupplier"),
    },
  },
];

/**
 * Amounts come in cents, and each total stands above the unit figure it belongs to: cost above
 * unit cost, retail value above unit price, margin above its rate.
 */
function amountColumns(t: Translate): Column<ValuationItem>[] {
  // Marks only amounts below zero: -1 cent gets the class, 0 does not.
  const amount = (cents: number) => <Money cents={cents} className={cents < 0 ? "due" : undefined} />;
  return [
    {
      key: "stock",
      header: t("inventory.valuation.table.stock"),
      kind: "number",
      render: ({ stockQuantity }) => formatNumber(stockQuantity),
    },
    {
      key: "cost",
      header: t("inventory.valuation.table.costValue"),
      kind: "number",
      render: ({ purchaseValueCents }) => amount(purchaseValueCents),
      below: {
        header: t("inventory.valuation.table.unitCost"),
        render: ({ purchasePriceCents }) => amount(purchasePriceCents),
      },
    },
    {
      key: "retail",
      header: t("inventory.valuation.table.retailValue"),
      kind: "number",
      render: ({ retailValueCents }) => amount(retailValueCents),
      below: {
        header: t("inventory.valuation.table.unitSale"),
        render: ({ salePriceCents }) => amount(salePriceCents),
      },
    },
    {
      key: "margin",
      header: t("inventory.valuation.table.margin"),
      kind: "number",
      // The rate can be null, which shows a dash; a rate of 0 is still formatted as a percentage.
      render: ({ potentialMarginCents }) => <b>{amount(potentialMarginCents)}</b>,
      below: { render: ({ marginRateBps }) => (marginRateBps === null ? "—" : percentFromBps(marginRateBps)) },
    },
  ];
}
