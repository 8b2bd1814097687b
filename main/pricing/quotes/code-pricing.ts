// What a promotion code brings to a ticket, or why it brings nothing: the same for the quote, the check and the sale.
import { priceCartWithPromotions } from "../../../shared/pricing/price-cart.ts";
import type {
  PromotionCodeContext,
  PromotionPricing,
  PromotionPricingInput,
} from "../../../shared/pricing/promotion.ts";
import { assertPromotionCodeContext, lineMatchesPromotion } from "../../../shared/pricing/promotion-rules.ts";
import { AppError } from "../../runtime/errors.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { findPromotionCodeByHash, hashPromotionCode } from "../codes/code-lookup.ts";
import { mapPromotionCodeToContext } from "../promotions/promotion-records.ts";

export interface CodePricing {
  /** With the code when it gains something, otherwise without. */
  pricing: PromotionPricing;
  /** By how much the code raises the promotion total: less than its discount where it replaces another promotion. */
  gainCents: number;
  /** Why the code gains nothing; null when it does. */
  reason: string | null;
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
  const alone = priceCartWithPromotions({ ...withoutCode, promotions: [promotion], codeContext });
  if (alone.promotionTotalCents > 0) return "Une promotion aussi avantageuse s’applique déjà.";
  const isBelowMinimum = base.totalBeforeTaxCents < (promotion.minCartSubtotalCents ?? 0);
  if (promotion.scope === "CART" || isBelowMinimum) return "Le panier ne respecte pas le minimum requis.";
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
