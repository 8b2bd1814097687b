export interface ValuationAmounts {
  purchaseValueCents: number;
  retailValueCents: number;
  potentialMarginCents: number;
  /** Margin as a share of the retail value, in basis points; null when there is no retail value. */
  marginRateBps: number | null;
}

export const valuationAmounts = (stock: number, purchasePriceCents: number, salePriceCents: number): ValuationAmounts =>
  withMargin(stock * purchasePriceCents, stock * salePriceCents);

function withMargin(purchaseValueCents: number, retailValueCents: number): ValuationAmounts {
  const potentialMarginCents = retailValueCents - purchaseValueCents;
  const marginRateBps = retailValueCents > 0 ? Math.round((potentialMarginCents * 10_000) / retailValueCents) : null;
  return { purchaseValueCents, retailValueCents, potentialMarginCents, marginRateBps };
}

export interface ValuationSummary extends ValuationAmounts {
  lineCount: number;
  unitCount: number;
  /** In stock without a purchase price. */
  missingCostLineCount: number;
}

interface PricedStock {
  stockQuantity: number;
  purchasePriceCents: number;
  salePriceCents: number;
}

export function summarizeValuation(lines: readonly PricedStock[]): ValuationSummary {
  let [unitCount, purchaseValueCents, retailValueCents, missingCostLineCount] = [0, 0, 0, 0];
  for (const { stockQuantity, purchasePriceCents, salePriceCents } of lines) {
    unitCount += stockQuantity;
    purchaseValueCents += stockQuantity * purchasePriceCents;
    retailValueCents += stockQuantity * salePriceCents;
    if (stockQuantity > 0 && purchasePriceCents <= 0) missingCostLineCount++;
  }
  return {
    lineCount: lines.length,
    unitCount,
    missingCostLineCount,
    ...withMargin(purchaseValueCents, retailValueCents),
  };
}
