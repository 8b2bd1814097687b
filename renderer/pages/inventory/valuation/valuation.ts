// What the valuation is asked for, and how its lines are selected and exported.

import { csvCell } from "../../../../shared/csv.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { formatNumber } from "../../../shell/format.ts";
import type { ReplyOf } from "../../../shell/service.ts";

export type StockValuation = ReplyOf<"stock:getValuation">;
export type ValuationItem = StockValuation["items"][number];

export const sortLabels = {
  PURCHASE_VALUE_DESC: "inventory.valuation.sort.purchaseValue",
  RETAIL_VALUE_DESC: "inventory.valuation.sort.retailValue",
  MARGIN_DESC: "inventory.valuation.sort.margin",
  STOCK_DESC: "inventory.valuation.sort.stock",
  NAME_ASC: "inventory.valuation.sort.name",
} as const;

export const activityLabels = {
  ALL: "inventory.valuation.filters.allStatuses",
  ACTIVE: "common.filters.active",
  INACTIVE: "common.filters.inactive",
} as const;

export interface ValuationScope {
  query: string;
  /** Empty for all. */
  categoryId: string;
  activity: keyof typeof activityLabels;
  sort: keyof typeof sortLabels;
  includeZeroStock: boolean;
}

export const wholeStock: ValuationScope = {
  query: "",
  categoryId: "",
  activity: "ALL",
  sort: "PURCHASE_VALUE_DESC",
  includeZeroStock: false,
};

/** Lines by their key, as they were last listed and in the order in which they were selected. It spans pages. */
export type Selection = ReadonlyMap<string, ValuationItem>;

export const noSelection: Selection = new Map();

export const areAllSelected = (selection: Selection, items: readonly ValuationItem[]): boolean =>
  items.length > 0 && items.every(({ key }) => selection.has(key));

/** Their values follow the rows, as when another till has sold something. */
export const asListed = (selection: Selection, items: readonly ValuationItem[]): Selection =>
  new Map([...selection].map(([key, item]) => [key, items.find((listed) => listed.key === key) ?? item]));

/** Takes the lines out when all of them are selected, and puts them in otherwise. */
export function toggled(selection: Selection, items: readonly ValuationItem[]): Selection {
  const next = new Map(selection);
  const removes = areAllSelected(selection, items);
  for (const item of items) {
    if (removes) next.delete(item.key);
    else next.set(item.key, item);
  }
  return next;
}

export function valuationCsvRows(
  items: readonly ValuationItem[],
  categoryLabel: (item: ValuationItem) => string,
  t: Translate,
): string[][] {
  const figures = ["category", "stock", "unitCost", "unitSale", "costValue", "retailValue", "margin"] as const;
  const header = [
    t("inventory.valuation.table.product"),
    t("inventory.columns.variant"),
    "SKU",
    ...figures.map((column) => t(`inventory.valuation.table.${column}`)),
  ];
  const cellsOf = (item: ValuationItem) => [
    item.productName,
    item.variantName,
    item.sku,
    categoryLabel(item),
    item.stockQuantity,
    ...[
      item.purchasePriceCents,
      item.salePriceCents,
      item.purchaseValueCents,
      item.retailValueCents,
      item.potentialMarginCents,
    ].map(spreadsheetAmount),
  ];
  return [header, ...items.map(cellsOf)].map((cells) => cells.map(csvCell));
}

/** With the decimal sign of the language: a French spreadsheet takes "3942.00" for a text. */
const spreadsheetAmount = (cents: number): string =>
  formatNumber(cents / 100, { useGrouping: false, minimumFractionDigits: 2, maximumFractionDigits: 2 });
