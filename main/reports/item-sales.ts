// What was sold in a period, net of returns: the best items, and every service.

import type {
  ItemSalesFigures,
  ItemSalesLine,
  ProductSales,
  ServiceSales,
} from "../../shared/reports/report-record.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import type { ItemTotal, ItemTotals } from "./item-totals.ts";
import { countedSales, hasProduct, type ReportScope, sumOf } from "./report-scope.ts";

const topProductCount = 20;

export const buildProductSales = (items: ItemTotals): ProductSales => ({
  topProducts: itemSalesLines(items).slice(0, topProductCount),
  itemCount: sumOf(items.sold, "quantity"),
});

export function readServiceSales(scope: ReportScope, items: ItemTotals): ServiceSales {
  const isService = ({ kind }: ItemTotal) => kind === "SERVICE";
  const [sold, returned] = [items.sold.filter(isService), items.returned.filter(isService)];
  return {
    services: itemSalesLines({ sold, returned }),
    salesCount: sold.length > 0 ? countSalesWithServices(scope) : 0,
    ...netFigures(sold, returned),
    taxNetCollectedCents: sumOf(sold, "taxCents") - sumOf(returned, "taxCents"),
  };
}

const countSalesWithServices = (scope: ReportScope) =>
  getDatabaseClient().countFrom(
    sql`${countedSales(scope)} AND ${hasProduct(sql`p.storeId = ${scope.storeId} AND p.kind = 'SERVICE'`)}`,
  );

/** The best first. An item that was only returned in the period has a line too. */
function itemSalesLines({ sold, returned }: ItemTotals): ItemSalesLine[] {
  const [soldByItem, returnedByItem] = [Map.groupBy(sold, itemKey), Map.groupBy(returned, itemKey)];
  const onlyReturned = returned.filter((item) => !soldByItem.has(itemKey(item)));
  const lines = [...sold, ...onlyReturned].map((item) => {
    const { productId, variantId, productName, sku, barcode } = item;
    const key = itemKey(item);
    return {
      productId,
      variantId,
      productName,
      sku,
      barcode,
      ...netFigures(soldByItem.get(key), returnedByItem.get(key)),
    };
  });
  return lines.sort(
    (a, b) =>
      b.quantityNet - a.quantityNet ||
      b.netAmountCents - a.netAmountCents ||
      a.productName.localeCompare(b.productName),
  );
}

const itemKey = ({ productId, variantId, productName }: ItemTotal) =>
  `${productId}:${variantId ?? "base"}:${productName}`;

function netFigures(sold: readonly ItemTotal[] = [], returned: readonly ItemTotal[] = []): ItemSalesFigures {
  const [quantityGross, quantityReturned] = [sumOf(sold, "quantity"), sumOf(returned, "quantity")];
  const [grossAmountCents, refundedAmountCents] = [sumOf(sold, "amountCents"), sumOf(returned, "amountCents")];
  return {
    quantityGross,
    quantityReturned,
    quantityNet: quantityGross - quantityReturned,
    grossAmountCents,
    refundedAmountCents,
    netAmountCents: grossAmountCents - refundedAmountCents,
  };
}
