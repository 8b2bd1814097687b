import { sumOf } from "../pricing/amounts.ts";
export type StockStatus = "IN_STOCK" | "LOW_STOCK" | "OUT_OF_STOCK";

interface Stock {
  stockQuantity: number;
  lowStockThreshold: number;
}

export function getStockStatus(stockQuantity: number, lowStockThreshold: number): StockStatus {
  if (stockQuantity <= 0) return "OUT_OF_STOCK";
  return stockQuantity <= lowStockThreshold ? "LOW_STOCK" : "IN_STOCK";
}

/** Several variants together: low as soon as one of them is low or out. */
export function getVariantsStatus(variants: readonly Stock[]): StockStatus {
  if (totalStock(variants) <= 0) return "OUT_OF_STOCK";
  const isLow = variants.some(
    (variant) => getStockStatus(variant.stockQuantity, variant.lowStockThreshold) !== "IN_STOCK",
  );
  return isLow ? "LOW_STOCK" : "IN_STOCK";
}

export const totalStock = (variants: readonly Stock[]): number => sumOf(variants, "stockQuantity");

/** A status with the two flags that screens ask for. */
export const shownStatus = (stockStatus: StockStatus) => ({
  stockStatus,
  isLowStock: stockStatus !== "IN_STOCK",
  isOutOfStock: stockStatus === "OUT_OF_STOCK",
});
