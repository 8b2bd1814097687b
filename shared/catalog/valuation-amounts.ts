export interface ValuationAmounts {
  purchaseValueCents: number;
  retailValueCents: number;
  /** What selling the stock leaves once the taxes in its prices are paid. */
  potentialMarginCents: number;
  /** Margin as a share of the retail value without taxes, in basis points; null when there is no retail value. */
  marginRateBps: number | null;
}

export const valuationAmounts = (
  stock: number,
  purchasePriceCents: number,
  salePriceCents: number,
  priceBeforeTaxCents = salePriceCents,
): ValuationAmounts => withMargin(stock * purchasePriceCents, stock * salePriceCents, stock * priceBeforeTaxCents);

function withMargin(purchaseValueCents: number, retailValueCents: number, beforeTaxCents: number): ValuationAmounts {
  const potentialMarginCents = beforeTaxCents - purchaseValueCents;
  const marginRateBps = beforeTaxCents > 0 ? Math.round((potentialMarginCents * 10_000) / beforeTaxCents) : null;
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
  priceBeforeTaxCents: number;
}

export function summarizeValuation(lines: readonly PricedStock[]): ValuationSummary {
  let [unitCount, purchaseValueCents, retailValueCents, beforeTaxCents, missingCostLineCount] = [0, 0, 0, 0, 0];
  for (const { stockQuantity, purchasePriceCents, salePriceCents, priceBeforeTaxCents } of lines) {
    unitCount += stockQuantity;
    purchaseValueCents += stockQuantity * purchasePriceCents;
    retailValueCents += stockQuantity * salePriceCents;
    beforeTaxCents += stockQuantity * priceBeforeTaxCents;
    if (stockQuantity > 0 && purchasePriceCents <= 0) missingCostLineCount++;
  }
  return {
    lineCount: lines.length,
    unitCount,
    missingCostLineCount,
    ...withMargin(purchaseValueCents, retailValueCents, beforeTaxCents),
  };
}
