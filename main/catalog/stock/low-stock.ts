// Lists the active items whose stock has fallen to their threshold.

import type { LowStockItem } from "../../../shared/catalog/low-stock-item.ts";
import { getStockStatus, shownStatus } from "../../../shared/catalog/stock-status.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";
import { byName } from "../name-order.ts";
import { countedProducts, variantsWithProduct } from "../products/counted-products.ts";

type LowStockRow = Omit<LowStockItem, "stockTrackingMode" | "stockStatus" | "isLowStock" | "isOutOfStock" | "active">;

/** What is out of stock comes first. */
export function getLowStockProducts(token: string): LowStockItem[] {
  const { storeId } = requireAuth(token, "stock.low_stock.read");
  return getDatabaseClient().query<LowStockRow>(lowStockRows(storeId)).sort(emptiestFirst).map(describe);
}

/** The beginning of the list and its length. Only the rows that can be among the first are read and sorted by name. */
export function readLowStockHead(storeId: string, length: number): { items: LowStockItem[]; count: number } {
  const rows = getDatabaseClient().query<LowStockRow & { count: number }>(sql`
    WITH low AS MATERIALIZED (${lowStockRows(storeId)})
    SELECT *, (SELECT count(*) FROM low) AS count FROM low
    WHERE stockQuantity IN (SELECT stockQuantity FROM low ORDER BY stockQuantity LIMIT ${length})`);
  const head = rows.sort(emptiestFirst).slice(0, length);
  return { items: head.map(({ count: _, ...row }) => describe(row)), count: rows[0]?.count ?? 0 };
}

const emptiestFirst = (a: LowStockRow, b: LowStockRow) => a.stockQuantity - b.stockQuantity || byName(a, b);

function lowStockRows(storeId: string): Sql {
  const onSale = sql`p.storeId = ${storeId} AND p.kind = 'PRODUCT' AND p.active AND p.deletedAt IS NULL`;
  return sql`
    SELECT p.id AS productId, NULL AS variantId, p.name AS productName, NULL AS variantName,
      p.stockQuantity, p.lowStockThreshold, p.sku AS productSku, NULL AS variantSku,
      p.barcode AS productBarcode, NULL AS variantBarcode, p.imagePath
    FROM ${countedProducts} WHERE ${onSale} AND NOT p.hasVariants AND p.stockQuantity <= p.lowStockThreshold
    UNION ALL
    SELECT p.id, v.id, p.name, v.name, v.stockQuantity, v.lowStockThreshold, p.sku, v.sku, p.barcode, v.barcode,
      coalesce(v.imagePath, p.imagePath)
    FROM ${variantsWithProduct}
    WHERE ${onSale} AND v.active AND v.deletedAt IS NULL AND v.stockQuantity <= v.lowStockThreshold`;
}

const describe = (row: LowStockRow): LowStockItem => ({
  ...row,
  stockTrackingMode: row.variantId ? "VARIANT" : "PRODUCT",
  ...shownStatus(getStockStatus(row.stockQuantity, row.lowStockThreshold)),
  active: true,
});
