// What the lines of a sale come to after promotions, discounts and taxes.
import { sumOf } from "../../../shared/pricing/amounts.ts";
import type { AppliedPromotion } from "../../../shared/pricing/promotion.ts";
import { type CartTaxLine, calculateCartTaxes, type TaxLine, type TaxMode } from "../../../shared/pricing/taxes.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { priceTicket, type TicketPricing } from "../../pricing/quotes/ticket-pricing.ts";
import { resolveTaxConfiguration } from "../../pricing/taxes/tax-configuration.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import type { SaleInput } from "./sale-input.ts";
import { prepareLines, type SaleLine } from "./sale-lines.ts";

/**
 * Unless the discount was clamped to 0, discountCents, promotionTotalCents and the subtotal before
 * tax add up to the line's gross subtotal.
 */
export interface CalculatedSaleLine extends SaleLine {
  /** The manual discount and the line's share of the global discount. */
  discountCents: number;
  promotionTotalCents: number;
  appliedPromotions: AppliedPromotion[];
  taxAmountCents: number;
  totalCents: number;
  taxLines: TaxLine[];
}

/**
 * The whole ticket pricing is kept beside the totals, since writing the rows later needs its
 * applied promotions and its code context.
 */
export interface CalculatedSale extends TicketPricing {
  lines: CalculatedSaleLine[];
  discountTotalCents: number;
  taxTotalCents: number;
  totalCents: number;
  taxLines: TaxLine[];
  taxMode: TaxMode;
}

/** Unlike a quote, a sale fails on a code that it cannot apply: the customer was promised that price. */
export function calculateSale(session: SessionContext, input: SaleInput, at: Date): CalculatedSale {
  const lines = prepareLines(session, input.items);
  // An empty code or customer id is turned into null, so the pricing sees it as absent.
  const priced = priceTicket(session, {
    items: lines,
    globalDiscountCents: input.globalDiscountCents,
    promotionCode: input.promotionCode || null,
    customerId: input.customerId || null,
    now: at,
  });
  if (priced.reason) throw new AppError("PROMOTION_CODE_INVALID", priced.reason);
  // Taxes are worked out on what remains after promotions and discounts, not on the gross
  // subtotal. The index ties a line to its pricing, so this list must keep the order of the lines.
  const taxableLines = lines.map(({ lineKey, quantity, product: { id: productId, taxable, taxCategoryId } }, index) => {
    const amountCents = pricedLine(priced, index).finalSubtotalBeforeTaxCents;
    return { lineKey, productId, amountCents, quantity, taxable, taxCategoryId };
  });
  return calculateLines(lines, priced, resolveTaxConfiguration(session.storeId, taxableLines));
}

/** The pricing and the taxes hold one entry for each line, in the order of the lines. */
export function calculateLines(
  lines: readonly SaleLine[],
  priced: TicketPricing,
  resolvedTaxes: { mode: TaxMode; lines: readonly CartTaxLine[] },
): CalculatedSale {
  const taxes = calculateCartTaxes(resolvedTaxes);
  const calculated = lines.map((line, index): CalculatedSaleLine => {
    const { finalSubtotalBeforeTaxCents, promotionTotalCents, appliedPromotions } = pricedLine(priced, index);
    const { taxTotalCents, totalCents, taxLines } = assertFound(taxes.lines[index], "Calcul taxe introuvable.");
    // The discount is what neither the promotions nor the final subtotal explain: a gross of 1000
    // with 100 of promotions and a final subtotal of 850 leaves 50. If those two exceed the gross,
    // it is 0 and not negative.
    return {
      ...line,
      discountCents: Math.max(0, line.grossSubtotalCents - finalSubtotalBeforeTaxCents - promotionTotalCents),
      promotionTotalCents,
      appliedPromotions,
      taxAmountCents: taxTotalCents,
      totalCents,
      taxLines,
    };
  });
  // The discount total is summed from the lines just built, while the tax and grand totals are
  // taken from the tax calculation as they are. The spread stands first so that these fields win.
  return {
    ...priced,
    lines: calculated,
    discountTotalCents: sumOf(calculated, "discountCents"),
    taxTotalCents: taxes.taxTotalCents,
    totalCents: taxes.totalCents,
    taxLines: taxes.taxLines,
    taxMode: resolvedTaxes.mode,
  };
}

/**
 * A missing entry stops the sale instead of letting a line through without a price.
 */
const pricedLine = ({ pricing }: TicketPricing, index: number) =>
  assertFound(pricing.items[index], "Ligne de promotion introuvable.");
