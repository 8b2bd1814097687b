// How a ticket's lines get their promotions: the same for the quote, the code check and the sale.
import { priceCartWithPromotions } from "../../../shared/pricing/price-cart.ts";
import type {
  PricingLine,
  PromotionCodeContext,
  PromotionPricing,
  PromotionPricingInput,
  PromotionRecord,
  PromotionTargetRecord,
} from "../../../shared/pricing/promotion.ts";
import { assertPromotionCodeContext, lineMatchesPromotion } from "../../../shared/pricing/promotion-rules.ts";
import { can, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { findPromotionCodeByHash, hashPromotionCode } from "../codes/code-lookup.ts";
import {
  mapPromotionCodeToContext,
  mapPromotionToRecord,
  mostUrgentFirst,
  pricableIn,
} from "../promotions/promotion-records.ts";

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

export interface CodePricing {
  /** With the code when it gains something, otherwise without. */
  pricing: PromotionPricing;
  /** By how much the code raises the promotion total: less than its discount where it replaces another promotion. */
  gainCents: number;
  /** Why the code gains nothing; null when it does. */
  reason: string | null;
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

type Target = PromotionTargetRecord & { promotionId: string };

/**
 * The automatic promotions as one ticket needs them, the most urgent first. This runs at every scan, and a promotion can
 * list thousands of products, so of its targets only those are read that tell what it does to these lines.
 */
function automaticPromotionsFor(storeId: string, lines: readonly PricingLine[]): PromotionRecord[] {
  const where = { ...pricableIn(storeId), triggerType: "AUTOMATIC" } as const;
  const promotions = getDatabaseClient().many("Promotion", where, { orderBy: mostUrgentFirst });
  const ids = promotions.map(({ id }) => id);
  const targets = Map.groupBy(readDecidingTargets(ids, lines), ({ promotionId }) => promotionId);
  return promotions.map((promotion) =>
    mapPromotionToRecord({ ...promotion, targets: targets.get(promotion.id) ?? [] }),
  );
}

/** Those on the ticket, and any one of each promotion: without a single target it would apply to everything. */
function readDecidingTargets(promotionIds: readonly string[], lines: readonly PricingLine[]): Target[] {
  const onTicket = (field: "productId" | "variantId" | "categoryId") =>
    among(lines.flatMap((line) => line[field] ?? []));
  return getDatabaseClient().query<Target>(sql`
    SELECT id, promotionId, productId, variantId, categoryId FROM PromotionTarget
    WHERE productId ${onTicket("productId")} OR variantId ${onTicket("variantId")} OR categoryId ${onTicket("categoryId")}
      OR rowid IN (
        SELECT (SELECT t.rowid FROM PromotionTarget t WHERE t.promotionId = p.id LIMIT 1)
        FROM Promotion p WHERE p.id ${among(promotionIds)})`);
}

/** The code as typed, if this customer may use it now. Nothing is reserved: only the sale redeems a code. */
export function resolveCodeContext(
  storeId: string,
  code: string,
  customerId: string | null,
  { now, allowManagerOverride }: PromotionPricingInput,
): PromotionCodeContext {
  const stored = findPromotionCodeByHash(storeId, hashPromotionCode(code));
  if (!stored) throw new AppError("PROMOTION_CODE_NOT_FOUND", "Code promo introuvable.");
  const context = mapPromotionCodeToContext(stored);
  assertPromotionCodeContext(context, now, customerId, allowManagerOverride);
  return context;
}

/** `base` is what `withoutCode` was priced to. */
export function priceWithCode(
  withoutCode: PromotionPricingInput,
  base: PromotionPricing,
  codeContext: PromotionCodeContext,
): CodePricing {
  const promotions = [...withoutCode.promotions, codeContext.promotion];
  const pricing = priceCartWithPromotions({ ...withoutCode, promotions, codeContext });
  const gainCents = pricing.promotionTotalCents - base.promotionTotalCents;
  if (gainCents > 0) return { pricing, gainCents, reason: null };
  return { pricing: base, gainCents: 0, reason: reasonForNoGain(withoutCode, base, codeContext) };
}

function reasonForNoGain(
  withoutCode: PromotionPricingInput,
  base: PromotionPricing,
  codeContext: PromotionCodeContext,
): string {
  const { promotion } = codeContext;
  const isForCart = promotion.scope === "CART";
  const minimumCents = promotion.minCartSubtotalCents ?? 0;
  const belowMinimum = "Le panier ne respecte pas le minimum requis.";
  // A promotion on the cart counts what the promotions on its lines leave of it.
  if (isForCart && base.totalBeforeTaxCents + base.promotionCartTotalCents < minimumCents) return belowMinimum;
  const alone = priceCartWithPromotions({ ...withoutCode, promotions: [promotion], codeContext });
  if (alone.promotionTotalCents > 0) return "Une promotion aussi avantageuse s’applique déjà.";
  if (isForCart || base.totalBeforeTaxCents < minimumCents) return belowMinimum;
  return withoutCode.items.some((line) => lineMatchesPromotion(promotion, line))
    ? "L’article en promotion n’atteint pas le minimum requis."
    : "Aucun produit admissible dans le panier.";
}

/** What the cashier reads when a code could not be priced. A defect ends here too, so it is logged here. */
export function promotionCodeReason(error: unknown): string {
  if (error instanceof AppError) return error.code === "PROMOTION_DATE_INVALID" ? "Promotion inactive." : error.message;
  void technicalLogger.error({
    category: "pricing",
    event: "pricing.promotion_code_failed",
    message: "A promotion code could not be priced.",
    error,
  });
  return "Code promo invalide.";
}
