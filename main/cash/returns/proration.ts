// What part of a sale line's amounts a return takes. However a line comes back, its returns add up to it to the cent.
import { clamp, sumCents, sumOf } from "../../../shared/pricing/amounts.ts";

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

/** Splits an amount by the weights so that no part of it shrinks while the amount grows. */
export function splitCents(totalCents: number, weights: readonly number[]): number[] {
  let [restCents, restWeight] = [totalCents, sumCents(weights)];
  return weights.map((weight) => {
    const shareCents = prorateCents(weight, restWeight, restCents);
    restCents -= shareCents;
    restWeight -= weight;
    return shareCents;
  });
}

/** What a return has stored of one sale line. */
export interface ReturnedPart {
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

/** Whether the tax came on top of the line's price, and not out of it. */
const isTaxAdded = (line: Omit<SoldLine, "returnItems">): boolean =>
  line.totalCents > line.unitPriceCents * line.quantity - line.discountCents - line.promotionTotalCents;

/** No return stores its share of the promotion: it is what the stored amounts leave between price and refund. */
export function returnedPromotionCents(line: Omit<SoldLine, "returnItems">, part: ReturnedPart): number {
  if (line.promotionTotalCents === 0) return 0;
  const netCents = part.refundAmountCents - (isTaxAdded(line) ? part.taxAmountCents : 0);
  return Math.max(0, part.subtotalCents - part.discountCents - netCents);
}

/**
 * The share of everything that is back after this return, less what the earlier returns have stored. Their quantities
 * alone would not do: once one of them is cancelled, the others no longer hold the share of their quantity.
 * Refund and tax are split. Discount and promotion are what lies between the price and them, so that all of it adds up.
 */
export function calculateLineReturnAmounts(line: SoldLine, quantity: number): LineReturnAmounts {
  const nothing = {
    lineSubtotalCents: 0,
    lineDiscountCents: 0,
    linePromotionCents: 0,
    lineTaxCents: 0,
    lineTotalCents: 0,
  };
  if (quantity <= 0) return nothing;
  const backQuantity = alreadyReturned(line, "quantity") + quantity;
  const share = (amountCents: number, field: keyof ReturnedPart) =>
    prorateCents(amountCents, line.quantity, backQuantity) - alreadyReturned(line, field);
  const lineSubtotalCents = Math.max(0, share(line.unitPriceCents * line.quantity, "subtotalCents"));
  const lineTaxCents = Math.max(0, share(line.taxAmountCents, "taxAmountCents"));
  const addedTaxCents = isTaxAdded(line) ? lineTaxCents : 0;
  const lineTotalCents = clamp(
    share(line.totalCents, "refundAmountCents"),
    addedTaxCents,
    lineSubtotalCents + addedTaxCents,
  );
  const reductionCents = lineSubtotalCents + addedTaxCents - lineTotalCents;
  const promotionLeftCents =
    line.promotionTotalCents - sumCents(line.returnItems.map((part) => returnedPromotionCents(line, part)));
  const lineDiscountCents = clamp(
    share(line.discountCents, "discountCents"),
    reductionCents - promotionLeftCents,
    reductionCents,
  );
  return {
    lineSubtotalCents,
    lineDiscountCents,
    linePromotionCents: reductionCents - lineDiscountCents,
    lineTaxCents,
    lineTotalCents,
  };
}
