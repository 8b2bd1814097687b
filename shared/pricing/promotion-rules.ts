/*
 * Decides whether a promotion or its code may be used now, and which lines and carts it fits. The
 * checks return a refusal, a pair of code and message, and the first one found wins; for a
 * promotion code it is thrown as an AppError. Matching works apart from this: it turns a
 * promotion's targets into a set of ids and looks up each line's id there. It ignores status and
 * dates, so a caller needs both halves.
 */
import { AppError } from "../app-error.ts";
import { sumOf } from "./amounts.ts";
import type {
  PricingLine,
  PromotionCodeContext,
  PromotionRecord,
  PromotionScope,
  PromotionTargetRecord,
} from "./promotion.ts";

// Both bounds are inclusive; a missing bound is open.
const isBefore = (startsAt: Date | null, now: Date) => startsAt !== null && now < startsAt;
const isAfter = (endsAt: Date | null, now: Date) => endsAt !== null && now > endsAt;

/**
 * The order of the pair is that of the AppError arguments, because it is spread into the
 * constructor.
 */
type Refusal = readonly [code: string, message: string];

/**
 * Shared by the promotion, the code and its batch. Callers that look at the error code alone can't
 * tell "too early" from "expired".
 */
const tooEarly: Refusal = ["PROMOTION_CODE_EXPIRED", "Ce code promo n’est pas encore valable."];

/** Returns why a promotion cannot apply. It does not throw, because it runs for every promotion at every scan. */
export function promotionRefusal(promotion: PromotionRecord, now: Date, allowManagerOverride: boolean): Refusal | null {
  if (promotion.status !== "ACTIVE") return ["PROMOTION_INACTIVE", "Promotion inactive."];
  if (isBefore(promotion.startsAt, now)) return tooEarly;
  if (isAfter(promotion.endsAt, now)) {
    return ["PROMOTION_DATE_INVALID", "La promotion n’est pas valide à cette date."];
  }
  // Comes last, and the override lifts this rule only: a paused or ended promotion stays refused
  // even with a manager.
  if (promotion.requiresManager && !allowManagerOverride) {
    return ["PROMOTION_MANAGER_REQUIRED", "Cette promotion nécessite une autorisation manager."];
  }
  return null;
}

/**
 * promotionRefusal doesn't look at the policy, so this check has to be called separately.
 */
export function assertSupportedStackPolicy(promotion: Pick<PromotionRecord, "stackPolicy">): void {
  if (promotion.stackPolicy === "BEST_PRICE") return;
  throw new AppError("PROMOTION_STACK_POLICY_UNSUPPORTED", "Cette politique de cumul n’est pas supportée en V1.");
}

/**
 * Goes from the code to its batch and then to the customer. The promotion behind the code is left
 * to the caller.
 */
function codeRefusal(code: PromotionCodeContext, now: Date, customerId: string | null): Refusal | null {
  if (code.status === "DISABLED") return ["PROMOTION_CODE_DISABLED", "Code promo désactivé."];
  // Either sign is enough: with 3 of 3 redemptions the code is refused even while its status is
  // still ACTIVE.
  if (code.status === "REDEEMED" || code.redeemedCount >= code.maxRedemptions) {
    return ["PROMOTION_CODE_REDEEMED", "Code promo déjà utilisé."];
  }
  if (isBefore(code.startsAt, now)) return tooEarly;
  if (isAfter(code.expiresAt, now)) return ["PROMOTION_CODE_EXPIRED", "Code promo expiré."];
  if (code.batchStatus !== "ACTIVE") return ["PROMOTION_CODE_BATCH_INACTIVE", "Campagne promo inactive."];
  if (isBefore(code.batchStartsAt, now)) return tooEarly;
  if (isAfter(code.batchExpiresAt, now)) {
    return ["PROMOTION_CODE_BATCH_EXPIRED", "Campagne promo inactive."];
  }
  // Must precede the comparison below, where a missing customer would differ from the assigned one
  // and be reported as the wrong customer.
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
  // The promotion is examined only once the code itself has passed, so a fault of the code hides
  // one of the promotion.
  const refusal = codeRefusal(code, now, customerId) ?? promotionRefusal(code.promotion, now, allowManagerOverride);
  if (refusal) throw new AppError(...refusal);
}

/** Stands for an article that another till has targeted and this one does not know yet. No line has this id. */
const unknownArticleId = "";

/** The ids of the products, variants or categories that the promotion targets, by scope. An empty list means all. */
export function aggregateTargets({ scope, productId, categoryId, targets }: PromotionRecord): ReadonlySet<string> {
  // Empty here doesn't mean all: targetId gives null for this scope, so no line ever matches a
  // cart promotion.
  if (scope === "CART") return new Set();
  // Without the placeholder, a promotion whose only target is unknown would end with an empty set
  // and apply to everything.
  const ids = new Set(targets.map((target) => targetId(scope, target) ?? unknownArticleId));
  // A promotion record has no variant id of its own, so variants come from the targets alone.
  const ownId = { PRODUCT: productId, CATEGORY: categoryId, VARIANT: null }[scope];
  return ownId ? ids.add(ownId) : ids;
}

/** The id by which a line or a target belongs to a promotion of this scope. */
function targetId(scope: PromotionScope, of: Omit<PromotionTargetRecord, "id">): string | null {
  switch (scope) {
    case "CART":
      return null;
    case "PRODUCT":
      return of.productId;
    case "VARIANT":
      return of.variantId;
    case "CATEGORY":
      return of.categoryId;
  }
}

/**
 * Pass `targets` when testing many lines, or the set is built again on each call.
 */
export function lineMatchesPromotion(
  promotion: PromotionRecord,
  line: PricingLine,
  targets = aggregateTargets(promotion),
): boolean {
  const id = targetId(promotion.scope, line);
  // A line without an id for the scope never matches, not even when the promotion is open to all.
  return !!id && (targets.size === 0 || targets.has(id));
}

export function cartQualifiesForPromotion(
  promotion: PromotionRecord,
  lines: readonly PricingLine[],
  subtotalCents: number,
  targets = aggregateTargets(promotion),
): boolean {
  // Reaching the minimum exactly qualifies. For a line promotion the caller has to pass the amount
  // of the line as the subtotal.
  if (promotion.minCartSubtotalCents !== null && subtotalCents < promotion.minCartSubtotalCents) return false;
  const minQuantity = promotion.minQuantity ?? 0;
  if (promotion.scope === "CART") {
    // Quantities add up over the cart: lines of 2 and 1 reach a minimum of 3.
    return minQuantity <= 0 || sumOf(lines, "quantity") >= minQuantity;
  }
  // Here one matching line must reach the minimum alone: two lines of 2 don't make 3. An empty
  // cart never qualifies.
  return lines.some(
    (line) => (minQuantity <= 0 || line.quantity >= minQuantity) && lineMatchesPromotion(promotion, line, targets),
  );
}
