// Lists the active items whose stock has fallen to their threshold. It runs in a worker thread.

import type { LowStockItem } from "../../../shared/catalog/low-stock-item.ts";
import { getStockStatus, shownStatus } from "../../../shared/catalog/stock-status.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";
import { byName } from "../name-order.ts";
import { variantsWithProduct } from "../products/counted-products.ts";
import { sortedSlice } from "../sorted-slice.ts";

type LowStockRow = Omit<LowStockItem, "stockTrackingMode" | "stockStatus" | "isLowStock" | "isOutOfStock" | "active">;

/**
 * The beginning of the list, with what is out of stock first, and the list's length. Only the rows that can be among
 * the first are read and sorted by name.
 */
export function readLowStockHead(storeId: string, length: number): { items: LowStockItem[]; count: number } {
  const sources = lowStockSources(storeId);
  const levels = getDatabaseClient().query<{ level: number; count: number }>(sql`
    SELECT level, count(*) AS count
    FROM (SELECT p.stockQuantity AS level FROM ${sources.products} UNION ALL SELECT v.stockQuantity FROM ${sources.variants})
    GROUP BY level ORDER BY level`);
  let [count, highestLevel] = [0, 0];
  for (const level of levels) {
    if (count < length) highestLevel = level.level;
    count += level.count;
  }
  return { items: sortedSlice(readRows(sources, highestLevel), emptiestFirst, 0, length).map(describe), count };
}

const emptiestFirst = (a: LowStockRow, b: LowStockRow) => a.stockQuantity - b.stockQuantity || byName(a, b);

/** The products come from an index that holds only those whose stock is low, with all that the list shows of them. */
function lowStockSources(storeId: string): { products: Sql; variants: Sql } {
  const onSale = sql`p.storeId = ${storeId} AND p.kind = 'PRODUCT' AND p.active AND p.deletedAt IS NULL`;
  return {
    products: sql`Product p
      INDEXED BY Product_storeId_stockQuantity_lowStockThreshold_name_id_sku_barcode_imagePath_idx
      WHERE p.stockQuantity <= p.lowStockThreshold AND NOT p.hasVariants AND ${onSale}`,
    variants: sql`${variantsWithProduct}
      WHERE ${onSale} AND v.active AND v.deletedAt IS NULL AND v.stockQuantity <= v.lowStockThreshold`,
  };
}

const readRows = ({ products, variants }: ReturnType<typeof lowStockSources>, highestLevel: number) =>
  getDatabaseClient().query<LowStockRow>(sql`
    SELECT p.id AS productId, NULL AS variantId, p.name AS productName, NULL AS variantName,
      p.stockQuantity, p.lowStockThreshold, p.sku AS productSku, NULL AS variantSku,
      p.barcode AS productBarcode, NULL AS variantBarcode, p.imagePath
    FROM ${products} AND p.stockQuantity <= ${highestLevel}
    UNION ALL
    SELECT p.id, v.id, p.name, v.name, v.stockQuantity, v.lowStockThreshold, p.sku, v.sku, p.barcode, v.barcode,
      coalesce(v.imagePath, p.imagePath)
    FROM ${variants} AND v.stockQuantity <= ${highestLevel}`);

const describe = (row: LowStockRow): LowStockItem => ({
  ...row,
  stockTrackingMode: row.variantId ? "VARIANT" : "PRODUCT",
  ...shownStatus(getStockStatus(row.stockQuantity, row.lowStockThreshold)),
  active: true,
});
