/*
 * Runs whole carts through `priceCartWithPromotions` and checks the totals, the winning promotion
 * and the final amounts in cents. Tests build their input with `price`, so each names only what
 * matters to it. The expected numbers rest on a sample line worth 1000 cents and a sample
 * promotion of 10 %. Two tests pass the result on to `buildSalePromotionSnapshots` and check the
 * rows made from it.
 */
import { expect, test } from "vitest";
import { sampleLine, samplePromotion, samplePromotionCode } from "../../test/fixtures/pricing.ts";
import { priceCartWithPromotions } from "./price-cart.ts";
import type { PricingLine, PromotionPricingInput, PromotionRecord } from "./promotion.ts";
import { buildSalePromotionSnapshots } from "./promotion-snapshots.ts";

/**
 * Fixed, so that promotion dates are judged alike on every run. The row with `endsAt: now` shows
 * that the end itself still counts.
 */
const now = new Date("2026-06-15T12:00:00Z");

/**
 * The given fields come last and replace a default as a whole: `items` in a test takes the place
 * of the sample line.
 */
const price = (input: Partial<PromotionPricingInput>) =>
  priceCartWithPromotions({
    now,
    items: [sampleLine()],
    promotions: [],
    globalDiscountCents: 0,
    codeContext: null,
    allowManagerOverride: false,
    ...input,
  });

// Free units come per full group of three: 7 units hold two groups, so 2 × 1000 is free, and 5
// hold one. With 2500 already off a line of 3000, the free unit is cut to the 500 that is left.
// The special price of 800 saves 200 on each of 3 units.
test.each<[string, Partial<PromotionRecord>, Partial<PricingLine>, number]>([
  ["12.5 %", { percentageBps: 1250 }, { quantity: 3, unitPriceCents: 333 }, 125],
  ["the row's value stands in for no percentage", { discountValue: 2000 }, {}, 200],
  ["0 % is a percentage", { percentageBps: 0 }, {}, 0],
  ["a fixed amount, once per line", { type: "FIXED_AMOUNT", amountCents: 300 }, { quantity: 5 }, 300],
  ["a fixed amount above the line", { type: "FIXED_AMOUNT", amountCents: 500 }, { unitPriceCents: 300 }, 300],
  ["an amount of 0", { type: "FIXED_AMOUNT", amountCents: 0 }, {}, 0],
  ["a special price", { type: "SPECIAL_PRICE", specialPriceCents: 800 }, { quantity: 3 }, 600],
  ["a special price of 0", { type: "SPECIAL_PRICE", specialPriceCents: 0 }, {}, 1000],
  ["a special price above the price", { type: "SPECIAL_PRICE", specialPriceCents: 1100 }, {}, 0],
  ["a special price without price", { type: "SPECIAL_PRICE" }, {}, 0],
  ["buy 2 get 1, of 7", { type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1 }, { quantity: 7 }, 2000],
  ["buy 2 get 1, of 5", { type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1 }, { quantity: 5 }, 1000],
  [
    "free units worth more than what the cashier left",
    { type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1 },
    { quantity: 3, manualDiscountCents: 2500 },
    500,
  ],
  ["buy 2 get nothing", { type: "BUY_X_GET_Y", buyQuantity: 2 }, { quantity: 5 }, 0],
  ["quantity reached", { type: "QUANTITY_DISCOUNT", amountCents: 50, minQuantity: 3 }, { quantity: 3 }, 50],
  ["quantity missed", { type: "QUANTITY_DISCOUNT", amountCents: 50, minQuantity: 3 }, { quantity: 2 }, 0],
  ["amount missed after the cashier's discount", { minCartSubtotalCents: 1000 }, { manualDiscountCents: 1 }, 0],
  ["its last millisecond", { endsAt: now }, {}, 100],
  ["a manager's promotion without one", { requiresManager: true }, {}, 0],
])("one promotion on one line: %s", (_, promotion, line, expected) => {
  const pricing = price({ items: [sampleLine(line)], promotions: [samplePromotion(promotion)] });
  expect(pricing.promotionTotalCents).toBe(expected);
  // A promotion that gives nothing must not be listed as applied.
  expect(pricing.appliedPromotions).toHaveLength(expected > 0 ? 1 : 0);
});

test("the largest discount wins; among equal ones priority, then the given order", () => {
  const winner = (...promotions: PromotionRecord[]) => price({ promotions }).appliedPromotions[0]?.promotionId;
  const [first, second] = [samplePromotion({ id: "first" }), samplePromotion({ id: "second" })];
  expect(winner(first, second)).toBe("first");
  expect(winner(first, { ...second, priority: 1 })).toBe("second");
  // 1001 bps of 1000 is 100.1 and rounds to 100, so the discounts are equal and priority decides.
  // 1100 bps gives 110 and wins in spite of it.
  expect(winner({ ...first, priority: 1 }, { ...second, discountValue: 1001 })).toBe("first");
  expect(winner({ ...first, priority: 1 }, { ...second, discountValue: 1100 })).toBe("second");
});

test("a promotion on lines judges each line by itself, one on the cart judges the cart", () => {
  const items = [sampleLine({ lineKey: "a", quantity: 2 }), sampleLine({ lineKey: "b" })];
  // The lines are worth 2000 and 1000, so neither reaches 2500 alone.
  const onLines = samplePromotion({ minCartSubtotalCents: 2500 });
  expect(price({ items, promotions: [onLines] }).promotionTotalCents).toBe(0);
  // Together the lines reach 3 units and 3000 cents. The expected 300 is the sample's 10 %: on the
  // cart, neither `type` nor `percentageBps` sets the discount.
  const onCart = samplePromotion({
    scope: "CART",
    minCartSubtotalCents: 2500,
    minQuantity: 3,
    percentageBps: 9000,
    type: "SPECIAL_PRICE",
  });
  expect(price({ items, promotions: [onCart] })).toMatchObject({
    promotionCartTotalCents: 300,
    totalBeforeTaxCents: 2700,
  });
});

test("line promotion, cashier's discount and cart promotion follow each other", () => {
  const items = [
    sampleLine({ lineKey: "a", manualDiscountCents: 100 }),
    sampleLine({ lineKey: "b", productId: "other", quantity: 2, unitPriceCents: 550 }),
  ];
  const promotions = [
    samplePromotion({ id: "cart", name: "Tout", scope: "CART", discountType: "FIXED_AMOUNT", discountValue: 181 }),
    samplePromotion({ id: "line", name: "Un", productId: "product" }),
  ];
  // The first line is 1000 - 100 = 900, and 810 after its 10 %. The second has another product and
  // stays at 1100. The cashier's 100 splits into 42 and 58, leaving 768 and 1042. The cart's 181
  // splits into 77 and 104, leaving 691 and 938.
  const pricing = price({ items, promotions, globalDiscountCents: 100 });
  expect(pricing).toMatchObject({
    subtotalCents: 2100,
    manualDiscountTotalCents: 100,
    promotionLineTotalCents: 90,
    globalDiscountCents: 100,
    promotionCartTotalCents: 181,
    promotionTotalCents: 271,
    totalBeforeTaxCents: 1629,
    items: [
      { lineKey: "a", promotionTotalCents: 90 + 77, finalSubtotalBeforeTaxCents: 691 },
      { lineKey: "b", promotionTotalCents: 104, finalSubtotalBeforeTaxCents: 938 },
    ],
  });
  // The cart promotion belongs to no line, so its row has no sale item.
  const rows = buildSalePromotionSnapshots({
    saleId: "sale",
    saleItemIdsByLineKey: new Map([["a", "item-a"]]),
    pricing,
  });
  expect(rows).toMatchObject([
    { saleItemId: "item-a", promotionId: "line", discountAmountCents: 90, promotionCodeLabel: null },
    { saleItemId: null, promotionId: "cart", discountAmountCents: 181 },
  ]);
});

test("a discount on the whole cart stays between nothing and the cart, to the cent on every line", () => {
  expect(price({ globalDiscountCents: 5000 })).toMatchObject({ globalDiscountCents: 1000, totalBeforeTaxCents: 0 });
  expect(price({ globalDiscountCents: -5 })).toMatchObject({ globalDiscountCents: 0, totalBeforeTaxCents: 1000 });
  const items = ["a", "b", "c", "d"].map((lineKey) => sampleLine({ lineKey, unitPriceCents: 500 }));
  // Half a cent each would round up to 1 on too many lines; the correction from the end leaves
  // shares of 1, 1, 0 and 0.
  const finals = price({ items, globalDiscountCents: 2 }).items.map((item) => item.finalSubtotalBeforeTaxCents);
  expect(finals).toEqual([499, 499, 500, 500]);
});

test("the promotion of a code carries its mask, and loses to an automatic one that gives as much", () => {
  const codeContext = samplePromotionCode();
  // The context supplies only the mask; its promotion must also be in `promotions` to be priced.
  const withCode = price({ promotions: [codeContext.promotion], codeContext });
  expect(withCode.appliedPromotions).toMatchObject([{ codeMasked: "****-EFGH", lineKey: "line" }]);
  expect(
    buildSalePromotionSnapshots({ saleId: "sale", saleItemIdsByLineKey: new Map(), pricing: withCode }),
  ).toMatchObject([{ promotionCodeMasked: "****-EFGH", promotionCodeLabel: "Code ****-EFGH" }]);
  const withBoth = price({ promotions: [samplePromotion(), codeContext.promotion], codeContext });
  expect(withBoth.appliedPromotions).toMatchObject([{ promotionId: "promotion", codeMasked: null }]);
});

test("a promotion that can't be priced fails the cart even when it is over", () => {
  // It ended in 1970, yet the policy is checked before ended promotions are filtered out.
  const promotions = [samplePromotion({ stackPolicy: "EXCLUSIVE", endsAt: new Date(0) })];
  expect(() => price({ promotions })).toThrow("Cette politique de cumul n’est pas supportée en V1.");
});
