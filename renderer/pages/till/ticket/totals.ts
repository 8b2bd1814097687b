// The ticket's amounts: those of the last quote, or the till's own estimate while there is none.
import { sumCents, sumOf } from "../../../../shared/pricing/amounts.ts";
import type { CartPricing } from "../store/records.ts";
import type { TillState } from "../store/state.ts";
import { discountCentsOf, discountNumber } from "./discount.ts";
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
  const promotions = quote?.pricing?.items.find((item) => item.lineKey === lineKey)?.appliedPromotions ?? [];
  const fixedAmounts = promotions.filter(({ discountType }) => discountType === "FIXED_AMOUNT");
  return grossCents(line) - sumOf(fixedAmounts, "discountAmountCents");
}

export function globalDiscountCents(state: TillState): number {
  const { lines, discount } = state.ticket;
  const pricing = state.quote?.pricing;
  if (pricing && hasPercentDiscount(state)) return pricing.globalDiscountCents;
  return mayDiscount(state) ? discountCentsOf(discount, discountBaseOf(lines)) : 0;
}

export const totalsOf = (state: TillState): Totals =>
  state.quote?.pricing ? quotedTotals(state.quote.pricing) : estimatedTotals(state);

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

/** Names a ticket with everything that its price depends on. */
export function pricingKey(state: TillState): string {
  const { lines, customerId, promotionCode, discount, clientRequestId } = state.ticket;
  const items = lines.map((line) => [line.sellable.key, line.quantity, line.sellable.priceCents, line.discountCents]);
  const typedDiscount = mayDiscount(state) && [discount.mode, discountNumber(discount)];
  return JSON.stringify([clientRequestId, customerId, typedDiscount, promotionCode, items]);
}

/** What the screen shows as due is then that of the ticket before its last change. */
export const isPriceAwaited = (state: TillState): boolean =>
  state.ticket.lines.length > 0 && state.quote?.pricingKey !== pricingKey(state);

/** False also while the service refuses to price the ticket: the amounts on the screen are then an estimate. */
export const isPriced = (state: TillState): boolean => state.quote?.pricing != null && !isPriceAwaited(state);

/** How a quote names the line at this position. */
export const quoteLineKey = ({ sellable }: TicketLine, index: number): string =>
  `${sellable.product.id}:${sellable.variant?.id ?? "default"}:${index}`;
