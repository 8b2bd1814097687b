import { applyBps, clamp } from "./amounts.ts";
import type { AppliedPromotion, PricingLine, PromotionRecord } from "./promotion.ts";

/** The discount of a promotion on one line. The eligible amount is what remains after the cashier's discount. */
export function calculateLinePromotionDiscount(
  promotion: PromotionRecord,
  line: PricingLine,
  eligibleCents: number,
): number {
  return clamp(wantedLineDiscount(promotion, line, eligibleCents), 0, eligibleCents);
}

function wantedLineDiscount(promotion: PromotionRecord, line: PricingLine, eligibleCents: number): number {
  switch (promotion.type) {
    case "PERCENTAGE":
    case "CATEGORY_DISCOUNT":
      return applyBps(eligibleCents, promotion.percentageBps ?? promotion.discountValue);
    case "FIXED_AMOUNT":
    case "QUANTITY_DISCOUNT":
      return promotion.amountCents ?? promotion.discountValue;
    case "SPECIAL_PRICE":
      return promotion.specialPriceCents === null ? 0 : eligibleCents - promotion.specialPriceCents * line.quantity;
    case "BUY_X_GET_Y": {
      const { buyQuantity, getQuantity } = promotion;
      if (!buyQuantity || !getQuantity) return 0;
      return Math.floor(line.quantity / (buyQuantity + getQuantity)) * getQuantity * line.unitPriceCents;
    }
    default:
      // A newer workstation may have synchronised a type that this version does not know.
      return 0;
  }
}

/** What a promotion on the whole cart takes off it. */
export function calculateCartPromotionDiscount(promotion: PromotionRecord, eligibleCents: number): number {
  const wanted =
    promotion.discountType === "PERCENTAGE"
      ? applyBps(eligibleCents, promotion.discountValue)
      : promotion.discountValue;
  return clamp(wanted, 0, eligibleCents);
}

export function buildAppliedPromotion(
  promotion: PromotionRecord,
  discountAmountCents: number,
  codeMasked: string | null,
): AppliedPromotion {
  return {
    promotionId: promotion.id,
    promotionName: promotion.name,
    triggerType: promotion.triggerType,
    scope: promotion.scope,
    discountType: promotion.discountType,
    discountValue: promotion.discountValue,
    discountAmountCents,
    codeMasked,
  };
}

/** The largest discount; among equal ones the first. */
export function chooseBestAppliedPromotion(candidates: readonly AppliedPromotion[]): AppliedPromotion | null {
  return candidates.reduce<AppliedPromotion | null>(
    (best, candidate) => (best && best.discountAmountCents >= candidate.discountAmountCents ? best : candidate),
    null,
  );
}
