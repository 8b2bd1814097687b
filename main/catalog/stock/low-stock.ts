// Lists the active items whose stock has fallen to their threshold.

import { getStockStatus, type StockStatus, shownStatus } from "../../../shared/catalog/stock-status.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { byName } from "../name-order.ts";

interface LowStockRow {
  productId: string;
  variantId: string | null;
  productName: string;
  variantName: string | null;
  stockQuantity: number;
  lowStockThreshold: number;
  productSku: string | null;
  variantSku: string | null;
  productBarcode: string | null;
  variantBarcode: string | null;
  imagePath: string | null;
}

export interface LowStockItem extends LowStockRow {
  stockTrackingMode: "PRODUCT" | "VARIANT";
  stockStatus: StockStatus;
  isLowStock: boolean;
  isOutOfStock: boolean;
  active: boolean;
}

export function getLowStockProducts(token: string): LowStockItem[] {
  return getLowStockProductsInternal(requireAuth(token, "stock.low_stock.read").storeId);
}

/** What is out of stock comes first. */
export function getLowStockProductsInternal(storeId: string): LowStockItem[] {
  const onSale = sql`p.storeId = ${storeId} AND p.kind = 'PRODUCT' AND p.active AND p.deletedAt IS NULL`;
  const rows = getDatabaseClient().query<LowStockRow>(sql`
    SELECT p.id AS productId, NULL AS variantId, p.name AS productName, NULL AS variantName,
      p.stockQuantity, p.lowStockThreshold, p.sku AS productSku, NULL AS variantSku,
      p.barcode AS productBarcode, NULL AS variantBarcode, p.imagePath
    FROM Product p WHERE ${onSale} AND NOT p.hasVariants AND p.stockQuantity <= p.lowStockThreshold
    UNION ALL
    SELECT p.id, v.id, p.name, v.name, v.stockQuantity, v.lowStockThreshold, p.sku, v.sku, p.barcode, v.barcode,
      coalesce(v.imagePath, p.imagePath)
    FROM Product p JOIN ProductVariant v ON v.productId = p.id
    WHERE ${onSale} AND v.active AND v.deletedAt IS NULL AND v.stockQuantity <= v.lowStockThreshold`);
  return rows.sort((a, b) => a.stockQuantity - b.stockQuantity || byName(a, b)).map(describe);
}

const describe = (row: LowStockRow): LowStockItem => ({
  ...row,
  stockTrackingMode: row.variantId ? "VARIANT" : "PRODUCT",
  ...shownStatus(getStockStatus(row.stockQuantity, row.lowStockThreshold)),
  active: true,
});
