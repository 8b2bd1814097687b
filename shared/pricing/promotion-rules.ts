import { AppError } from "../app-error.ts";
import type { PricingLine, PromotionCodeContext, PromotionRecord } from "./promotion.ts";

/** Both bounds belong to the window; a missing one is open. */
export function matchesDateWindow(startsAt: Date | null, endsAt: Date | null, now: Date): boolean {
  return !(startsAt && startsAt > now) && !(endsAt && endsAt < now);
}

export function isPromotionEnabled(promotion: PromotionRecord, now: Date): boolean {
  return promotion.status === "ACTIVE" && matchesDateWindow(promotion.startsAt, promotion.endsAt, now);
}

type Refusal = readonly [code: string, message: string];

/** Why a promotion can't apply. The pricing asks this of every promotion at every scan, so nothing is thrown here. */
export function promotionRefusal(promotion: PromotionRecord, now: Date, allowManagerOverride: boolean): Refusal | null {
  if (promotion.status !== "ACTIVE") return ["PROMOTION_INACTIVE", "Promotion inactive."];
  if (!matchesDateWindow(promotion.startsAt, promotion.endsAt, now)) {
    return ["PROMOTION_DATE_INVALID", "La promotion n’est pas valide à cette date."];
  }
  if (promotion.requiresManager && !allowManagerOverride) {
    return ["PROMOTION_MANAGER_REQUIRED", "Cette promotion nécessite une autorisation manager."];
  }
  return null;
}

export function assertPromotionCanApply(promotion: PromotionRecord, now: Date, allowManagerOverride: boolean): void {
  const refusal = promotionRefusal(promotion, now, allowManagerOverride);
  if (refusal) throw new AppError(...refusal);
}

export function assertSupportedStackPolicy(promotion: PromotionRecord): void {
  if (promotion.stackPolicy === "BEST_PRICE") return;
  throw new AppError("PROMOTION_STACK_POLICY_UNSUPPORTED", "Cette politique de cumul n’est pas supportée en V1.");
}

function codeRefusal(code: PromotionCodeContext, now: Date, customerId: string | null): Refusal | null {
  if (code.status === "DISABLED") return ["PROMOTION_CODE_DISABLED", "Code promo désactivé."];
  if (code.status === "REDEEMED" || code.redeemedCount >= code.maxRedemptions) {
    return ["PROMOTION_CODE_REDEEMED", "Code promo déjà utilisé."];
  }
  if (!matchesDateWindow(code.startsAt, code.expiresAt, now)) {
    return ["PROMOTION_CODE_EXPIRED", "Code promo expiré."];
  }
  if (code.batchStatus !== "ACTIVE") return ["PROMOTION_CODE_BATCH_INACTIVE", "Campagne promo inactive."];
  if (!matchesDateWindow(code.batchStartsAt, code.batchExpiresAt, now)) {
    return ["PROMOTION_CODE_BATCH_EXPIRED", "Campagne promo inactive."];
  }
  if (code.assignedCustomerId && !customerId) {
    return ["PROMOTION_CODE_CUSTOMER_REQUIRED", "Ce code nécessite un client."];
  }
  if (code.assignedCustomerId && code.assignedCustomerId !== customerId) {
    return ["PROMOTION_CODE_WRONG_CUSTOMER", "Ce code appartient à un autre client."];
  }
  return null;
}

export function assertPromotionCodeContext(
  code: PromotionCodeContext,
  now: Date,
  customerId: string | null,
  allowManagerOverride: boolean,
): void {
  const refusal = codeRefusal(code, now, customerId) ?? promotionRefusal(code.promotion, now, allowManagerOverride);
  if (refusal) throw new AppError(...refusal);
}

export interface PromotionTargets {
  products: ReadonlySet<string>;
  variants: ReadonlySet<string>;
  categories: ReadonlySet<string>;
}

export function aggregateTargets(promotion: PromotionRecord): PromotionTargets {
  const ids = (values: readonly (string | null)[]) => new Set(values.filter((id) => id !== null));
  return {
    products: ids([promotion.productId, ...promotion.targets.map((target) => target.productId)]),
    variants: ids(promotion.targets.map((target) => target.variantId)),
    categories: ids([promotion.categoryId, ...promotion.targets.map((target) => target.categoryId)]),
  };
}

/** Without targets, a promotion on products, variants or categories takes every line that has one. */
export function lineMatchesPromotion(
  promotion: PromotionRecord,
  line: PricingLine,
  targets = aggregateTargets(promotion),
): boolean {
  const among = (ids: ReadonlySet<string>, id: string | null) => !!id && (ids.size === 0 || ids.has(id));
  switch (promotion.scope) {
    case "CART":
      return false;
    case "PRODUCT":
      return among(targets.products, line.productId);
    case "VARIANT":
      return among(targets.variants, line.variantId);
    case "CATEGORY":
      return among(targets.categories, line.categoryId);
  }
}

export function cartQualifiesForPromotion(
  promotion: PromotionRecord,
  lines: readonly PricingLine[],
  subtotalCents: number,
  targets = aggregateTargets(promotion),
): boolean {
  if (promotion.minCartSubtotalCents !== null && subtotalCents < promotion.minCartSubtotalCents) return false;
  const minQuantity = promotion.minQuantity ?? 0;
  if (promotion.scope === "CART") {
    return minQuantity <= 0 || lines.reduce((sum, line) => sum + line.quantity, 0) >= minQuantity;
  }
  return lines.some(
    (line) => (minQuantity <= 0 || line.quantity >= minQuantity) && lineMatchesPromotion(promotion, line, targets),
  );
}
