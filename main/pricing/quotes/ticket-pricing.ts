// How a ticket's lines get their promotions: the same for the quote, the code check and the sale.
import { priceCartWithPromotions } from "../../../shared/pricing/price-cart.ts";
import type { PricingLine, PromotionCodeContext, PromotionPricingInput } from "../../../shared/pricing/promotion.ts";
import { can, type SessionContext } from "../../access/session/session.ts";
import { AppError } from "../../runtime/errors.ts";
import { type CodePricing, priceWithCode, promotionCodeReason, resolveCodeContext } from "./code-pricing.ts";
import { automaticPromotionsFor } from "./ticket-promotions.ts";

/** The position keeps two lines of the same product apart. */
export const ticketLineKey = (productId: string, variantId: string | null, position: number): string =>
  `${productId}:${variantId ?? "default"}:${position}`;

export function ensureGlobalDiscountPermission(session: SessionContext, globalDiscountCents = 0): void {
  if (globalDiscountCents <= 0 || can(session, "sales.apply_global_discount")) return;
  throw new AppError("GLOBAL_DISCOUNT_FORBIDDEN", "Vous n’avez pas la permission d’appliquer une remise globale.");
}

interface Ticket {
  items: readonly PricingLine[];
  globalDiscountCents?: number | undefined;
  now: Date;
}

export interface TicketPricing extends CodePricing {
  /** The code that lowers the ticket; null without one, and when `reason` says why it doesn't. */
  codeContext: PromotionCodeContext | null;
}

/** Under the automatic promotions and the code, if there is one. A code never fails this: it is left out with a reason. */
export function priceTicket(
  session: SessionContext,
  ticket: Ticket & { promotionCode: string | null; customerId: string | null },
): TicketPricing {
  const withoutCode = pricingWithoutCode(session, ticket);
  const base = { pricing: priceCartWithPromotions(withoutCode), codeContext: null, gainCents: 0, reason: null };
  if (!ticket.promotionCode) return base;
  try {
    const codeContext = resolveCodeContext(session.storeId, ticket.promotionCode, ticket.customerId, withoutCode);
    const withCode = priceWithCode(withoutCode, base.pricing, codeContext);
    return { ...withCode, codeContext: withCode.reason ? null : codeContext };
  } catch (error) {
    return { ...base, reason: promotionCodeReason(error) };
  }
}

/** The input of `priceCartWithPromotions` for a ticket under the store's automatic promotions. */
export function pricingWithoutCode(
  session: SessionContext,
  { items, globalDiscountCents = 0, now }: Ticket,
): PromotionPricingInput {
  return {
    now,
    items,
    promotions: automaticPromotionsFor(session.storeId, items),
    globalDiscountCents,
    codeContext: null,
    // A promotion that requires a manager asks for no PIN: it applies when the seller may edit promotions.
    allowManagerOverride: can(session, "promotions.update"),
  };
}
