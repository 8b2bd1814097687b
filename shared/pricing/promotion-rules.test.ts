/*
 * Pins down when a promotion code is refused, with which error code, and which cart lines a
 * promotion's scope reaches. Each table row changes a few fields of a sample that would otherwise
 * pass, so the changed fields alone decide the outcome. Rows that break several rules at once also
 * fix the order of the checks, because only the first broken rule is reported.
 */
import { expect, test } from "vitest";
import { sampleLine, samplePromotion, samplePromotionCode } from "../../test/fixtures/pricing.ts";
import type { PricingLine, PromotionCodeContext, PromotionRecord } from "./promotion.ts";
import { assertPromotionCodeContext, lineMatchesPromotion } from "./promotion-rules.ts";

/**
 * A fixed clock, with neighbours one millisecond away: the smallest step of a Date, so the bounds
 * are tested right at their edge.
 */
const now = new Date("2026-06-15T12:00:00Z");
const before = new Date(now.getTime() - 1);
const after = new Date(now.getTime() + 1);

test("a code passes up to the last millisecond of its windows", () => {
  // Every window opens and closes at this same instant, which passes only while both bounds are
  // compared strictly.
  const promotion = samplePromotion({ startsAt: now, endsAt: now });
  const code = samplePromotionCode({
    startsAt: now,
    expiresAt: now,
    batchStartsAt: now,
    batchExpiresAt: now,
    promotion,
  });
  expect(() => assertPromotionCodeContext(code, now, null, false)).not.toThrow();
});

// The first row is both disabled and used up, since the sample allows one redemption, yet reports
// DISABLED. A code before its start shares PROMOTION_CODE_EXPIRED with one past its end.
test.each<[string, Partial<PromotionCodeContext>]>([
  ["PROMOTION_CODE_DISABLED", { status: "DISABLED", redeemedCount: 1 }],
  ["PROMOTION_CODE_REDEEMED", { status: "REDEEMED" }],
  ["PROMOTION_CODE_REDEEMED", { maxRedemptions: 3, redeemedCount: 3, expiresAt: before }],
  ["PROMOTION_CODE_EXPIRED", { expiresAt: before }],
  ["PROMOTION_CODE_EXPIRED", { startsAt: after, batchStatus: "PAUSED" }],
  ["PROMOTION_CODE_BATCH_INACTIVE", { batchStatus: "PAUSED", batchExpiresAt: before }],
  ["PROMOTION_CODE_BATCH_EXPIRED", { batchExpiresAt: before }],
  ["PROMOTION_CODE_WRONG_CUSTOMER", { assignedCustomerId: "somebody" }],
  ["PROMOTION_INACTIVE", { promotion: samplePromotion({ status: "PAUSED", endsAt: before }) }],
  ["PROMOTION_DATE_INVALID", { promotion: samplePromotion({ endsAt: before, requiresManager: true }) }],
  ["PROMOTION_MANAGER_REQUIRED", { promotion: samplePromotion({ requiresManager: true }) }],
])("a code is refused with %s", (code, changes) => {
  // A customer is given so that the row assigned to "somebody" gets past the check for a missing
  // customer and reaches the comparison.
  const check = () => assertPromotionCodeContext(samplePromotionCode(changes), now, "customer", false);
  expect(check).toThrow(expect.objectContaining({ code }));
});

test("a code that is not valid yet has not expired", () => {
  // The error code is the same as for an expired code, so the message is what tells the two apart.
  const check = () => assertPromotionCodeContext(samplePromotionCode({ startsAt: after }), now, null, false);
  expect(check).toThrow("Ce code promo n’est pas encore valable.");
});

test("a personal code wants its customer", () => {
  const code = samplePromotionCode({ assignedCustomerId: "customer" });
  expect(() => assertPromotionCodeContext(code, now, "customer", false)).not.toThrow();
  expect(() => assertPromotionCodeContext(code, now, null, false)).toThrow("Ce code nécessite un client.");
});

/**
 * A target without any id still counts as a target, so it must narrow the promotion to nothing
 * instead of opening it to all products.
 */
const target = { id: "target", productId: null, variantId: null, categoryId: null };

test.each<[string, Partial<PromotionRecord>, Partial<PricingLine>, boolean]>([
  ["the cart", { scope: "CART" }, {}, false],
  ["any product", { scope: "PRODUCT" }, {}, true],
  ["the product of the row", { scope: "PRODUCT", productId: "product" }, {}, true],
  ["a target product", { scope: "PRODUCT", productId: "x", targets: [{ ...target, productId: "product" }] }, {}, true],
  ["another product", { scope: "PRODUCT", productId: "other" }, {}, false],
  ["a product that has not arrived", { scope: "PRODUCT", targets: [target] }, {}, false],
  ["any variant, line without", { scope: "VARIANT" }, {}, false],
  ["any variant, line with one", { scope: "VARIANT" }, { variantId: "red" }, true],
  ["another variant", { scope: "VARIANT", targets: [{ ...target, variantId: "blue" }] }, { variantId: "red" }, false],
  ["the line's category", { scope: "CATEGORY", categoryId: "food" }, { categoryId: "food" }, true],
  ["a category, line without", { scope: "CATEGORY" }, {}, false],
])("a promotion on %s", (_, promotion, line, expected) => {
  // The sample line has product "product" and neither variant nor category, so those scopes match
  // only where the row supplies an id.
  expect(lineMatchesPromotion(samplePromotion(promotion), sampleLine(line))).toBe(expected);
});
