// The till prices nothing itself: it asks for a quote whenever its ticket changes. A quote writes nothing.

import type { z } from "zod";
import { decimalFromCents } from "../../../shared/pricing/amounts.ts";
import type { CartAppliedPromotion, PricedLine, PromotionPricing } from "../../../shared/pricing/promotion.ts";
import { calculateCartTaxes, type TaxLine } from "../../../shared/pricing/taxes.ts";
import { requireAuth } from "../../access/session/session.ts";
import { now } from "../../runtime/clock.ts";
import { clearedText } from "../../runtime/schemas.ts";
import { resolveTaxConfiguration } from "../taxes/tax-configuration.ts";
import { buildPricingLines, type QuoteLine, ticketSchema } from "./quote-lines.ts";
import { ensureGlobalDiscountPermission, priceTicket } from "./ticket-pricing.ts";

const priceCartSchema = ticketSchema.extend({ promotionCode: clearedText(120) });
export type PriceCartInput = z.input<typeof priceCartSchema>;

export interface QuotedPromotion extends Omit<CartAppliedPromotion, "discountValue"> {
  /** The percentage or the amount in currency units, with two decimals: "12.50". */
  discountValue: string;
}

export interface QuotedItem extends Omit<PricedLine, "appliedPromotions"> {
  /** The line's own promotion; the one on the whole cart stands only in the quote's list. */
  appliedPromotions: QuotedPromotion[];
}

export interface CartPricing extends Omit<PromotionPricing, "items" | "appliedPromotions"> {
  items: QuotedItem[];
  /** Where prices include taxes, without them. */
  totalBeforeTaxCents: number;
  taxTotalCents: number;
  totalCents: number;
  taxLines: TaxLine[];
  appliedPromotions: QuotedPromotion[];
  /** Set when the code was applied. */
  codeMasked: string | null;
  /** Set when a code was given and not applied. */
  invalidCodeReason: string | null;
}

export function priceCart(token: string, input: PriceCartInput): CartPricing {
  const session = requireAuth(token, "sales.create");
  const { storeId } = session;
  const ticket = priceCartSchema.parse(input);
  ensureGlobalDiscountPermission(session, ticket.globalDiscountCents);

  const lines = buildPricingLines(storeId, ticket.items);
  const { pricing, codeContext, reason } = priceTicket(session, { ...ticket, items: lines, now: now() });
  const taxes = taxPricedLines(storeId, lines, pricing);
  const appliedPromotions = pricing.appliedPromotions.map(quotePromotion);
  return {
    ...pricing,
    items: pricing.items.map((item) => ({
      ...item,
      appliedPromotions: appliedPromotions.filter(({ lineKey }) => lineKey === item.lineKey),
    })),
    totalBeforeTaxCents: taxes.subtotalBeforeTaxCents,
    taxTotalCents: taxes.taxTotalCents,
    totalCents: taxes.totalCents,
    taxLines: taxes.taxLines,
    appliedPromotions,
    codeMasked: codeContext?.codeMasked ?? null,
    invalidCodeReason: reason,
  };
}

function taxPricedLines(storeId: string, lines: readonly QuoteLine[], { items }: PromotionPricing) {
  const taxable = lines.map((line, index) => ({
    ...line,
    amountCents: items[index]?.finalSubtotalBeforeTaxCents ?? 0,
  }));
  return calculateCartTaxes(resolveTaxConfiguration(storeId, taxable));
}

const quotePromotion = (promotion: CartAppliedPromotion): QuotedPromotion => ({
  ...promotion,
  discountValue: decimalFromCents(promotion.discountValue),
});
