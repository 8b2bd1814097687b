// What part of a sale line's amounts a return takes. However a line comes back, its returns add up to it to the cent.
import { sumCents, sumOf } from "../../../shared/pricing/amounts.ts";

/** The share of an amount that falls on part of a quantity, halves upward; all of it from the full quantity on. */
export function prorateCents(amountCents: number, soldQuantity: number, returnedQuantity: number): number {
  if (returnedQuantity <= 0 || soldQuantity <= 0) return 0;
  if (returnedQuantity >= soldQuantity) return amountCents;
  // The product can leave the safe integers.
  const sold = BigInt(soldQuantity);
  return Number((2n * BigInt(amountCents) * BigInt(returnedQuantity) + sold) / (2n * sold));
}

/** What `quantity` more units take after `previousQuantity` have taken their share. */
export const nextShareCents = (amountCents: number, sold: number, previousQuantity: number, quantity: number): number =>
  prorateCents(amountCents, sold, previousQuantity + quantity) - prorateCents(amountCents, sold, previousQuantity);

/** Whole cents in proportion to the weights; the cents left over go to the largest remainders, the earlier on a tie. */
export function allocateCentsByWeight(totalCents: number, weights: readonly number[]): number[] {
  const parts = weights.map((weight) => Math.max(0, weight));
  const sum = BigInt(sumCents(parts));
  if (totalCents <= 0 || sum === 0n) return parts.map(() => 0);
  const shares = parts.map((weight) => {
    const exact = BigInt(totalCents) * BigInt(weight);
    return { cents: Number(exact / sum), remainder: Number(exact % sum) };
  });
  const leftCents = totalCents - sumOf(shares, "cents");
  for (const share of shares.toSorted((one, other) => other.remainder - one.remainder).slice(0, leftCents)) {
    share.cents += 1;
  }
  return shares.map(({ cents }) => cents);
}

/** What a return has stored of one sale line. */
interface ReturnedPart {
  quantity: number;
  subtotalCents: number;
  discountCents: number;
  taxAmountCents: number;
  refundAmountCents: number;
}

export interface SoldLine {
  quantity: number;
  unitPriceCents: number;
  discountCents: number;
  promotionTotalCents: number;
  taxAmountCents: number;
  totalCents: number;
  /** Without those of cancelled returns. */
  returnItems: readonly ReturnedPart[];
}

export interface LineReturnAmounts {
  lineSubtotalCents: number;
  lineDiscountCents: number;
  linePromotionCents: number;
  lineTaxCents: number;
  lineTotalCents: number;
}

export const alreadyReturned = (line: Pick<SoldLine, "returnItems">, field: keyof ReturnedPart): number =>
  sumOf(line.returnItems, field);

/**
 * The share of everything that is back after this return, less what the earlier returns have stored. Their quantities
 * alone would not do: once one of them is cancelled, the others no longer hold the share of their quantity.
 */
export function calculateLineReturnAmounts(line: SoldLine, quantity: number): LineReturnAmounts {
  const previousQuantity = alreadyReturned(line, "quantity");
  const share = (amountCents: number, field: keyof ReturnedPart) => {
    const dueCents = prorateCents(amountCents, line.quantity, previousQuantity + quantity);
    return quantity > 0 ? Math.max(0, dueCents - alreadyReturned(line, field)) : 0;
  };
  return {
    lineSubtotalCents: share(line.unitPriceCents * line.quantity, "subtotalCents"),
    lineDiscountCents: share(line.discountCents, "discountCents"),
    // No return stores its share of the promotion.
    linePromotionCents: nextShareCents(line.promotionTotalCents, line.quantity, previousQuantity, quantity),
    lineTaxCents: share(line.taxAmountCents, "taxAmountCents"),
    lineTotalCents: share(line.totalCents, "refundAmountCents"),
  };
}
