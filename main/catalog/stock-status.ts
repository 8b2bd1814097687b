/**
 * Judges stock: out at zero or below, low up to and including the threshold.
 */
export type StockStatus = "IN_STOCK" | "LOW_STOCK" | "OUT_OF_STOCK";

export function getStockStatus(stockQuantity: number, lowStockThreshold: number): StockStatus {
  if (stockQuantity <= 0) return "OUT_OF_STOCK";
  return stockQuantity <= lowStockThreshold ? "LOW_STOCK" : "IN_STOCK";
}
