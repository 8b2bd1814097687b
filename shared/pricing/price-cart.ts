/*
 * Turns cart lines and candidate promotions into final amounts before tax and a list of the
 * promotions applied. The promotions are filtered and sorted once, then split into those for lines
 * and those for the cart. Each step works on the cents that the step before left, so changing the
 * order of the steps changes the result. Lists of amounts stay in the order of the input lines and
 * are matched by index. The imported rules decide whether a promotion qualifies and what it gives.
 */
import { allocateDiscount, clamp, sumCents, sumOf } from "./amounts.ts";
import type {
  AppliedPromotion,
  PricingLine,
  PromotionPricing,
  PromotionPricingInput,
  PromotionRecord,
} from "./promotion.ts";
import {
  buildAppliedPromotion,
  calculateCartPromotionDiscount,
  calculateLinePromotionDiscount,
  chooseBestAppliedPromotion,
} from "./promotion-discounts.ts";
import {
  aggregateTargets,
  assertSupportedStackPolicy,
  cartQualifiesForPromotion,
  promotionRefusal,
} from "./promotion-rules.ts";

/**
 * A promotion that passed the refusal check, with its targets worked out once for all lines to
 * share. `codeMasked` is null unless the code context names this promotion.
 */
interface Eligible {
  promotion: PromotionRecord;
  targets: ReadonlySet<string>;
  codeMasked: string | null;
}

/** At most one promotion on each line, then the cashier's discount on the whole cart, then at most one cart promotion. */
export function priceCartWithPromotions(input: PromotionPricingInput): PromotionPricing {
  const eligible = eligiblePromotions(input);
  const onLines = eligible.filter(({ promotion }) => promotion.scope !== "CART");
  const onCart = eligible.filter(({ promotion }) => promotion.scope === "CART");

  const lines = input.items.map((item) => priceLine(item, onLines));
  const lineFinals = lines.map((line) => line.finalCents);

  // A discount of 5000 on lines worth 1000 becomes 1000, and a negative one becomes 0. The upper
  // limit also lets the shares below add up exactly to the discount.
  const globalDiscountCents = clamp(input.globalDiscountCents, 0, sumCents(lineFinals));
  const afterGlobal = takeOff(lineFinals, allocateDiscount(globalDiscountCents, lineFinals));

  // The cart is judged and priced on what the cashier's discount leaves, so that discount can make
  // it miss a minimum amount.
  const cartPromotion = bestCartPromotion(input.items, sumCents(afterGlobal), onCart);
  const promotionCartTotalCents = cartPromotion?.discountAmountCents ?? 0;
  const cartShares = allocateDiscount(promotionCartTotalCents, afterGlobal);
  const finals = takeOff(afterGlobal, cartShares);

  const promotionLineTotalCents = sumOf(lines, "promotionCents");
  // The totals fit together: the subtotal less the manual, line, global and cart discounts is
  // `totalBeforeTaxCents`. A line shows its share of the global discount only in its final amount.
  return {
    items: lines.map(({ item, grossCents, manualCents, promotion, promotionCents }, index) => ({
      lineKey: item.lineKey,
      productId: item.productId,
      variantId: item.variantId,
      quantity: item.quantity,
      unitPriceCents: item.unitPriceCents,
      grossSubtotalCents: grossCents,
      manualDiscountCents: manualCents,
      promotionTotalCents: promotionCents + (cartShares[index] ?? 0),
      finalSubtotalBeforeTaxCents: finals[index] ?? 0,
      appliedPromotions: promotion ? [promotion] : [],
    })),
    subtotalCents: sumOf(lines, "grossCents"),
    manualDiscountTotalCents: sumOf(lines, "manualCents"),
    promotionLineTotalCents,
    promotionCartTotalCents,
    promotionTotalCents: promotionLineTotalCents + promotionCartTotalCents,
    globalDiscountCents,
    totalBeforeTaxCents: sumCents(finals),
    appliedPromotions: [
      ...lines.flatMap(({ item, promotion }) => (promotion ? [{ ...promotion, lineKey: item.lineKey }] : [])),
      ...(cartPromotion ? [{ ...cartPromotion, lineKey: null }] : []),
    ],
  };
}

/**
 * The promotions that may apply now, highest priority first. An unsupported one fails the whole cart, eligible or not.
 */
function eligiblePromotions({ promotions, now, allowManagerOverride, codeContext }: PromotionPricingInput): Eligible[] {
  promotions.forEach(assertSupportedStackPolicy);
  // `filter` makes a new array, so sorting leaves the caller's list as it was. The sort is stable,
  // so equal priorities keep the given order.
  return promotions
    .filter((promotion) => !promotionRefusal(promotion, now, allowManagerOverride))
    .sort((one, other) => one.priority - other.priority)
    .map((promotion) => ({
      promotion,
      targets: aggregateTargets(promotion),
      codeMasked: codeContext?.promotionId === promotion.id ? codeContext.codeMasked : null,
    }));
}

function priceLine(item: PricingLine, eligible: readonly Eligible[]) {
  const grossCents = item.unitPriceCents * item.quantity;
  const manualCents = clamp(item.manualDiscountCents, 0, grossCents);
  const availableCents = grossCents - manualCents;
  // The line is judged as a cart of its own, so quantities and amounts on other lines don't help
  // it.
  const alone = [item];
  const candidates: AppliedPromotion[] = [];
  for (const { promotion, targets, codeMasked } of eligible) {
    if (!cartQualifiesForPromotion(promotion, alone, availableCents, targets)) continue;
    const discountCents = calculateLinePromotionDiscount(promotion, item, availableCents);
    // Without this check, a promotion worth 0 could be chosen and listed as applied.
    if (discountCents > 0) candidates.push(buildAppliedPromotion(promotion, discountCents, codeMasked));
  }
  const promotion = chooseBestAppliedPromotion(candidates);
  const promotionCents = promotion?.discountAmountCents ?? 0;
  return { item, grossCents, manualCents, promotion, promotionCents, finalCents: availableCents - promotionCents };
}

function bestCartPromotion(items: readonly PricingLine[], subtotalCents: number, eligible: readonly Eligible[]) {
  const candidates: AppliedPromotion[] = [];
  for (const { promotion, targets, codeMasked } of eligible) {
    if (!cartQualifiesForPromotion(promotion, items, subtotalCents, targets)) continue;
    const discountCents = calculateCartPromotionDiscount(promotion, subtotalCents);
    if (discountCents > 0) candidates.push(buildAppliedPromotion(promotion, discountCents, codeMasked));
  }
  return chooseBestAppliedPromotion(candidates);
}

const takeOff = (amounts: readonly number[], shares: readonly number[]): number[] =>
  amounts.map((amount, index) => amount - (shares[index] ?? 0));
