// What is still expected of an order, and which orders a list shows.
import { dayOf, lastSecondOfDay, startOfDay, startOfMonth } from "../../../shared/days.ts";
import { searchFor } from "../../../shared/searchable.ts";
import type { ReplyOf } from "../../shell/service.ts";
import { readAmount } from "../../shell/typed-numbers.ts";

/**
 * Taken from the reply of the list call, so a changed field in that reply shows up here as a type
 * error.
 */
export type Purchase = ReplyOf<"purchases:list">[number];
export type PurchaseLine = Purchase["items"][number];

/**
 * An empty list gives 0.
 */
export const sumOf = <Item>(items: readonly Item[], valueFor: (item: Item) => number): number =>
  items.reduce((sum, item) => sum + valueFor(item), 0);

export const orderedQuantity = ({ items }: Purchase) => sumOf(items, (line) => line.quantityOrdered);
export const receivedQuantity = ({ items }: Purchase) => sumOf(items, (line) => line.quantityReceived);
/**
 * A surplus counts as 0, not as a negative number. With 10 ordered and 12 received on one line,
 * and 5 ordered and 3 received on another, the order still expects 0 + 2 = 2, where plain totals
 * would give 15 - 15 = 0.
 */
export const remainingQuantity = (line: PurchaseLine) => Math.max(0, line.quantityOrdered - line.quantityReceived);
export const remainingPurchaseQuantity = ({ items }: Purchase) => sumOf(items, remainingQuantity);

const isOpen = ({ status }: Purchase) => status !== "RECEIVED" && status !== "CANCELLED";

/**
 * The status alone does not decide: an open order whose lines are all filled is no longer awaited,
 * and a cancelled one is not awaited even with goods outstanding.
 */
export const isAwaitingReceipt = (order: Purchase) => isOpen(order) && remainingPurchaseQuantity(order) > 0;
/**
 * One received piece is enough to rule out cancelling.
 */
export const isCancellable = (order: Purchase) => isOpen(order) && receivedQuantity(order) === 0;

export function purchaseFigures(purchases: readonly Purchase[], today: Date) {
  // Both dates take the same path to the start of their month, so that they can be compared with
  // ===. An order without receivedAt is left out before this runs.
  const monthOf = (date: Date) => startOfMonth(dayOf(date));
  return {
    pending: purchases.filter(isAwaitingReceipt).length,
    partial: purchases.filter(({ status }) => status === "PARTIALLY_RECEIVED").length,
    receivedThisMonth: purchases.filter(
      ({ receivedAt }) => receivedAt && monthOf(new Date(receivedAt)) === monthOf(today),
    ).length,
    openValueCents: sumOf(purchases.filter(isOpen), ({ subtotalCents }) => subtotalCents),
  };
}

export const statusOptions = ["ALL", "DRAFT", "ORDERED", "PARTIALLY_RECEIVED", "RECEIVED", "CANCELLED"] as const;

/** The filters hold their values as they are typed or chosen. */
export const noFilters = {
  search: "",
  status: "ALL",
  supplierId: "ALL",
  dateFrom: "",
  dateTo: "",
  amountMin: "",
  amountMax: "",
};
export type PurchaseFilters = typeof noFilters;

/**
 * Counts each field that differs from its value in noFilters. The two ends of a range count
 * separately, and a sent search counts too: a search with both dates gives 3.
 */
export const activeFilterCount = (filters: PurchaseFilters): number =>
  Object.entries(filters).filter(([name, value]) => value !== noFilters[name as keyof PurchaseFilters]).length;

/**
 * An order must pass all five tests. The search gets the order's own texts with those of one
 * article per call, so texts of two different articles never meet in one call. An order without
 * items is still searched once, by its own texts.
 */
export function filterPurchases(purchases: readonly Purchase[], filters: PurchaseFilters): Purchase[] {
  const isFound = searchFor(filters.search);
  // An empty date becomes null, which leaves that side of the range open.
  const from = filters.dateFrom ? startOfDay(filters.dateFrom).getTime() : null;
  const to = filters.dateTo ? lastSecondOfDay(filters.dateTo).getTime() : null;
  const [minCents, maxCents] = [readAmount(filters.amountMin).value, readAmount(filters.amountMax).value];
  return purchases.filter(
    (order) =>
      (filters.status === "ALL" || filters.status === order.status) &&
      (filters.supplierId === "ALL" || filters.supplierId === order.supplierId) &&
      isBetween(Date.parse(order.createdAt), from, to) &&
      isBetween(order.subtotalCents, minCents, maxCents) &&
      textsOfOrder(order).some((texts) => isFound(...texts)),
  );
}

/**
 * Both ends are included. A null end is replaced by the value itself, so its comparison holds: 500
 * with null and 400 passes 500 >= 500 and fails 500 <= 400. A NaN fails even when both ends are
 * null.
 */
const isBetween = (value: number, least: number | null, most: number | null) =>
  value >= (least ?? value) && value <= (most ?? value);

/** Its own texts, together with those of one article. */
const textsOfOrder = ({ reference, supplierName, invoiceReference, note, items }: Purchase) =>
  [{}, ...items].map(({ productName, sku, barcode }: Partial<PurchaseLine>) => [
    ...[reference, supplierName, invoiceReference, note],
    ...[productName, sku, barcode],
  ]);
