import type { StockStatus } from "./stock-status.ts";

/** An active product or variant whose stock has fallen to its threshold. */
export interface LowStockItem {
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
  stockTrackingMode: "PRODUCT" | "VARIANT";
  stockStatus: StockStatus;
  isLowStock: boolean;
  isOutOfStock: boolean;
  active: boolean;
}
