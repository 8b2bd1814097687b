// The input and output types of promotion pricing.

export type PromotionType =
  "PERCENTAGE" | "FIXED_AMOUNT" | "SPECIAL_PRICE" | "BUY_X_GET_Y" | "CATEGORY_DISCOUNT" | "QUANTITY_DISCOUNT";
export type PromotionTriggerType = "AUTOMATIC" | "CODE";
export type PromotionStatus = "DRAFT" | "ACTIVE" | "PAUSED" | "ARCHIVED";
export type PromotionScope = "CART" | "PRODUCT" | "VARIANT" | "CATEGORY";
export type PromotionDiscountType = "PERCENTAGE" | "FIXED_AMOUNT";
export type PromotionStackPolicy = "BEST_PRICE" | "EXCLUSIVE" | "STACKABLE";
export type PromotionCodeStatus = "ACTIVE" | "DISABLED" | "REDEEMED";
export type PromotionCodeBatchStatus = "DRAFT" | "ACTIVE" | "PAUSED" | "ARCHIVED";

/** Priorities run from 0, which goes first, to this one. */
export const maxPromotionPriority = 10_000;

export interface PromotionTargetRecord {
  id: string;
  productId: string | null;
  variantId: string | null;
  categoryId: string | null;
}

export interface PromotionRecord {
  id: string;
  name: string;
  description: string | null;
  type: PromotionType;
  triggerType: PromotionTriggerType;
  status: PromotionStatus;
  scope: PromotionScope;
  discountType: PromotionDiscountType;
  /** Basis points or cents, as `discountType` says. */
  discountValue: number;
  /** For a line promotion, this is the minimum amount of the line, not of the cart. */
  minCartSubtotalCents: number | null;
  startsAt: Date | null;
  endsAt: Date | null;
  /** Lower numbers come first. */
  priority: number;
  stackPolicy: PromotionStackPolicy;
  requiresManager: boolean;
  percentageBps: number | null;
  amountCents: number | null;
  specialPriceCents: number | null;
  buyQuantity: number | null;
  getQuantity: number | null;
  minQuantity: number | null;
  productId: string | null;
  categoryId: string | null;
  targets: PromotionTargetRecord[];
}

export interface PromotionCodeContext {
  id: string;
  promotionId: string;
  batchId: string;
  codeMasked: string;
  status: PromotionCodeStatus;
  startsAt: Date | null;
  expiresAt: Date;
  maxRedemptions: number;
  redeemedCount: number;
  assignedCustomerId: string | null;
  batchStatus: PromotionCodeBatchStatus;
  batchStartsAt: Date | null;
  batchExpiresAt: Date;
  promotion: PromotionRecord;
}

export interface PricingLine {
  /** Unique within one cart. */
  lineKey: string;
  productId: string;
  variantId: string | null;
  categoryId: string | null;
  quantity: number;
  unitPriceCents: number;
  manualDiscountCents: number;
}

export interface PromotionPricingInput {
  now: Date;
  items: readonly PricingLine[];
  promotions: readonly PromotionRecord[];
  globalDiscountCents: number;
  codeContext: PromotionCodeContext | null;
  allowManagerOverride: boolean;
}

/** Stored with the sale as JSON text, so the order of the fields must not change. */
export interface AppliedPromotion {
  promotionId: string;
  promotionName: string;
  triggerType: PromotionTriggerType;
  scope: PromotionScope;
  discountType: PromotionDiscountType;
  discountValue: number;
  discountAmountCents: number;
  codeMasked: string | null;
}

/** Adds the line that the promotion applies to, or null for a cart promotion. */
export interface CartAppliedPromotion extends AppliedPromotion {
  lineKey: string | null;
}

export interface PricedLine {
  lineKey: string;
  productId: string;
  variantId: string | null;
  quantity: number;
  unitPriceCents: number;
  grossSubtotalCents: number;
  manualDiscountCents: number;
  /** The line's own promotion and its share of the cart's. */
  promotionTotalCents: number;
  finalSubtotalBeforeTaxCents: number;
  appliedPromotions: AppliedPromotion[];
}

export interface PromotionPricing {
  items: PricedLine[];
  subtotalCents: number;
  manualDiscountTotalCents: number;
  promotionLineTotalCents: number;
  promotionCartTotalCents: number;
  promotionTotalCents: number;
  globalDiscountCents: number;
  totalBeforeTaxCents: number;
  appliedPromotions: CartAppliedPromotion[];
}
