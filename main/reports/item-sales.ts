// What was sold in a period, net of returns: the best items, and every service.

import { compareNames } from "../../shared/name-order.ts";
import { sumOf } from "../../shared/pricing/amounts.ts";
import type {
  ItemSalesFigures,
  ItemSalesLine,
  ProductSales,
  ServiceSales,
} from "../../shared/reports/report-record.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { type ItemTotals, type ListedItem, topProductCount } from "./item-totals.ts";
import { countedSales, hasProduct, isServiceOf, type ReportScope } from "./report-scope.ts";

/**
 * `listed` also holds the services and the items that tie at the limit, so it is sorted and cut
 * here. `itemCount` comes from the totals, because the list can lack items that were sold.
 */
export const buildProductSales = ({ listed, totals }: ItemTotals): ProductSales => ({
  topProducts: bestFirst(listed).slice(0, topProductCount),
  itemCount: totals.soldQuantity,
});

/**
 * `listed` has every service of the period, so these sums are complete. The same sums over its
 * products would not be.
 */
export function readServiceSales(scope: ReportScope, { listed }: ItemTotals): ServiceSales {
  const services = listed.filter(({ isService }) => isService);
  // The item totals no longer tell one sale from another, so the sales need a query of their own.
  // It is skipped when no service is listed.
  const salesWithServices = sql`${countedSales(scope)} AND ${hasProduct(isServiceOf(scope))}`;
  return {
    services: bestFirst(services),
    salesCount: services.length > 0 ? getDatabaseClient().countFrom(salesWithServices) : 0,
    ...figuresOf(services),
    taxNetCollectedCents: sumOf(services, "taxNetCents"),
  };
}

/**
 * The new lines leave out `isService`, `taxNetCents` and the totals that each row of the query
 * carries. Sorting them leaves the order of `listed` as it was.
 */
function bestFirst(items: readonly ListedItem[]): ItemSalesLine[] {
  const lines = items.map((item) => {
    const { productId, variantId, productName, sku, barcode } = item;
    return { productId, variantId, productName, sku, barcode, ...figuresOf([item]) };
  });
  // The net quantity decides first, then the net amount, then the name: 5 pieces for 1000 come
  // before 3 pieces for 9000.
  return lines.sort(
    (a, b) =>
      b.quantityNet - a.quantityNet ||
      b.netAmountCents - a.netAmountCents ||
      compareNames(a.productName, b.productName),
  );
}

/**
 * Serves a single item as well as a group; for a list of one, the sums are the item's own figures.
 */
const figuresOf = (items: readonly ItemSalesFigures[]): ItemSalesFigures => ({
  quantityGross: sumOf(items, "quantityGross"),
  quantityReturned: sumOf(items, "quantityReturned"),
  quantityNet: sumOf(items, "quantityNet"),
  grossAmountCents: sumOf(items, "grossAmountCents"),
  refundedAmountCents: sumOf(items, "refundedAmountCents"),
  netAmountCents: sumOf(items, "netAmountCents"),
});
