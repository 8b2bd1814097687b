export interface ValuationAmounts {
  purchaseValueCents: number;
  retailValueCents: number;
  potentialMarginCents: number;
  /** Margin as a share of the retail value, in basis points; null when there is no retail value. */
  marginRateBps: number | null;
}

export const valuationAmounts = (stock: number, purchasePriceCents: number, salePriceCents: number): ValuationAmounts =>
  withMargin(stock * purchasePriceCents, stock * salePriceCents);

export function withMargin(purchaseValueCents: number, retailValueCents: number): ValuationAmounts {
  const potentialMarginCents = retailValueCents - purchaseValueCents;
  const marginRateBps = retailValueCents > 0 ? Math.round((potentialMarginCents * 10_000) / retailValueCents) : null;
  return { purchaseValueCents, retailValueCents, potentialMarginCents, marginRateBps };
}
