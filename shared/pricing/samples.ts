// A basic promotion and cart line that tests and benchmarks override as needed.
import type { PricingLine, PromotionCodeContext, PromotionRecord } from "./promotion.ts";

/**
 * Takes 10 % off any product: `percentageBps` is null, so the 1000 basis points of `discountValue`
 * count, and without targets nothing is excluded. The changes are spread last and therefore win.
 */
export const samplePromotion = (changes: Partial<PromotionRecord> = {}): PromotionRecord => ({
  id: "promotion",
  name: "Promotion",
  description: null,
  type: "PERCENTAGE",
  triggerType: "AUTOMATIC",
  status: "ACTIVE",
  scope: "PRODUCT",
  discountType: "PERCENTAGE",
  discountValue: 1000,
  minCartSubtotalCents: null,
  startsAt: null,
  endsAt: null,
  priority: 100,
  stackPolicy: "BEST_PRICE",
  requiresManager: false,
  percentageBps: null,
  amountCents: null,
  specialPriceCents: null,
  buyQuantity: null,
  getQuantity: null,
  minQuantity: null,
  productId: null,
  categoryId: null,
  targets: [],
  ...changes,
});

/**
 * An unused code for a single redemption by anyone. Its expiry dates are fixed, so tests should
 * supply their own clock.
 */
export const samplePromotionCode = (changes: Partial<PromotionCodeContext> = {}): PromotionCodeContext => {
  // Resolved first so that `promotionId` agrees with a promotion passed in the changes.
  const promotion = changes.promotion ?? samplePromotion({ id: "code-promotion", triggerType: "CODE" });
  return {
    id: "code",
    promotionId: promotion.id,
    batchId: "batch",
    codeMasked: "****-EFGH",
    status: "ACTIVE",
    startsAt: null,
    expiresAt: new Date("2027-01-01T00:00:00Z"),
    maxRedemptions: 1,
    redeemedCount: 0,
    assignedCustomerId: null,
    batchStatus: "ACTIVE",
    batchStartsAt: null,
    batchExpiresAt: new Date("2027-01-01T00:00:00Z"),
    promotion,
    ...changes,
  };
};

/**
 * Has no variant or category, so promotions of those scopes match only after the changes add one.
 */
export const sampleLine = (changes: Partial<PricingLine> = {}): PricingLine => ({
  lineKey: "line",
  productId: "product",
  variantId: null,
  categoryId: null,
  quantity: 1,
  unitPriceCents: 1000,
  manualDiscountCents: 0,
  ...changes,
});
