// The ticket's amounts: those of the last quote, or the till's own estimate while there is none.
import { sumCents, sumOf } from "../../../../shared/pricing/amounts.ts";
import type { CartPricing } from "../store/records.ts";
import type { TillState } from "../store/state.ts";
import { discountCentsOf, discountNumber } from "./discount.ts";
import { isService } from "./sellable.ts";
import { grossCents, lineDiscountCents, type TicketLine } from "./ticket.ts";

export interface Totals {
  subtotalCents: number;
  /** On the lines and on the ticket together. */
  manualDiscountCents: number;
  promotionCents: number;
  totalBeforeTaxCents: number;
  taxCents: number;
  taxLines: CartPricing["taxLines"];
  totalCents: number;
}

const subtotalOf = (lines: readonly TicketLine[]) => sumCents(lines.map(grossCents));
const discountBaseOf = (lines: readonly TicketLine[]) => subtotalOf(lines) - sumCents(lines.map(lineDiscountCents));

const mayDiscount = ({ can }: TillState): boolean => can("sales.apply_global_discount");

/** The promotions decide what a percentage comes to, so it needs a quote of the ticket. */
export const hasPercentDiscount = (state: TillState): boolean =>
  mayDiscount(state) && state.ticket.discount.mode === "PERCENT" && discountNumber(state.ticket.discount) > 0;

/** What a percentage is taken from: the price of the articles after their own promotions. */
export const discountableCents = ({ subtotalCents, ...pricing }: CartPricing): number =>
  subtotalCents - pricing.manualDiscountTotalCents - pricing.promotionLineTotalCents;

/**
 * The same for a single line. The service takes its discount off before its promotion, which makes a difference only to a
 * promotion of a fixed amount.
 */
export function discountableLineCents({ ticket, quote }: TillState, line: TicketLine): number {
  const lineKey = quoteLineKey(line, ticket.lines.indexOf(line));
  const promotions = quote?.pricing.items.find((item) => item.lineKey === lineKey)?.appliedPromotions ?? [];
  const fixedAmounts = promotions.filter(({ discountType }) => discountType === "FIXED_AMOUNT");
  return grossCents(line) - sumOf(fixedAmounts, "discountAmountCents");
}

export function globalDiscountCents(state: TillState): number {
  const { lines, discount } = state.ticket;
  if (state.quote && hasPercentDiscount(state)) return state.quote.pricing.globalDiscountCents;
  return mayDiscount(state) ? discountCentsOf(discount, discountBaseOf(lines)) : 0;
}

export const totalsOf = (state: TillState): Totals =>
  state.quote ? quotedTotals(state.quote.pricing) : estimatedTotals(state);

const quotedTotals = (pricing: CartPricing): Totals => ({
  subtotalCents: pricing.subtotalCents,
  manualDiscountCents: pricing.manualDiscountTotalCents + pricing.globalDiscountCents,
  promotionCents: pricing.promotionTotalCents,
  totalBeforeTaxCents: pricing.totalBeforeTaxCents,
  taxCents: pricing.taxTotalCents,
  taxLines: pricing.taxLines,
  totalCents: pricing.totalCents,
});

function estimatedTotals(state: TillState): Totals {
  const subtotalCents = subtotalOf(state.ticket.lines);
  const totalCents = discountBaseOf(state.ticket.lines) - globalDiscountCents(state);
  return {
    subtotalCents,
    manualDiscountCents: subtotalCents - totalCents,
    promotionCents: 0,
    totalBeforeTaxCents: totalCents,
    taxCents: 0,
    taxLines: [],
    totalCents,
  };
}

/** Equal for two tickets exactly when one quote holds for both. */
export function pricingKey(state: TillState): string {
  const { lines, customerId, promotionCode, discount } = state.ticket;
  const items = lines.map((line) => [line.sellable.key, line.quantity, line.sellable.priceCents, line.discountCents]);
  const typedDiscount = mayDiscount(state) && [discount.mode, discountNumber(discount)];
  return JSON.stringify([customerId, typedDiscount, promotionCode, state.pricingRevision, items]);
}

export const isQuoteCurrent = (state: TillState): boolean => state.quote?.pricingKey === pricingKey(state);

/** Products may be paid against the previous quote. The price of a service must be confirmed for this very ticket. */
export const servicePricingCurrent = (state: TillState): boolean =>
  !state.ticket.lines.some((line) => isService(line.sellable)) || isQuoteCurrent(state);

/** A percentage must not be that of the ticket as it was one article ago. */
export const discountPricingCurrent = (state: TillState): boolean =>
  !hasPercentDiscount(state) || isQuoteCurrent(state);

/** How a quote names the line at this position. */
export const quoteLineKey = ({ sellable }: TicketLine, index: number): string =>
  `${sellable.product.id}:${sellable.variant?.id ?? "default"}:${index}`;
