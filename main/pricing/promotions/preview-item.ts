// What one promotion makes of one price, at the smallest quantity that shows its effect.

import type { Row } from "../../../schema/tables.ts";
import { wholeBps } from "../../../shared/pricing/amounts.ts";
import type { PricingLine, PromotionRecord } from "../../../shared/pricing/promotion.ts";
import { calculateLinePromotionDiscount } from "../../../shared/pricing/promotion-discounts.ts";
import { aggregateTargets, cartQualifiesForPromotion } from "../../../shared/pricing/promotion-rules.ts";

/**
 * Both totals are for the whole quantity, not for one unit: buying 2 to get 1 at 500 cents shows
 * quantity 3, 1500 regular and 1000 promotional.
 */
export interface PromotionPriceItem {
  productId: string;
  productName: string;
  variantId: string | null;
  variantName: string | null;
  sku: string | null;
  barcode: string | null;
  imagePath: string | null;
  quantity: number;
  regularTotalCents: number;
  promotionalTotalCents: number;
  /** Null unless the promotion takes a percentage off. */
  percentageBps: number | null;
}

type Shown = "id" | "name" | "sku" | "barcode" | "imagePath";
export type PreviewProduct = Pick<Row<"Product">, Shown | "categoryId" | "salePriceCents">;
export type PreviewVariant = Pick<Row<"ProductVariant">, Shown | "priceCents">;

/** Neither the promotion's status nor its dates count here. */
export function quotePreviewItem(
  promotion: PromotionRecord,
  product: PreviewProduct,
  variant: PreviewVariant | null,
  targets = aggregateTargets(promotion),
): PromotionPriceItem {
  // A variant without a price of its own takes the product's. A variant price of 0 is kept, since
  // only null or undefined falls through.
  const unitPriceCents = variant?.priceCents ?? product.salePriceCents;
  const wanted = sampleQuantity(promotion, unitPriceCents);
  // Beyond the safe integers a total in cents would be rounded. A price of 2 ** 30 with a minimum
  // quantity of 2 ** 40 would give 2 ** 70, so one unit is shown at its regular price instead.
  const isExact = Number.isSafeInteger(unitPriceCents * wanted);
  const quantity = isExact ? wanted : 1;
  const regularTotalCents = unitPriceCents * quantity;
  const line: PricingLine = {
    lineKey: variant?.id ?? product.id,
    productId: product.id,
    variantId: variant?.id ?? null,
    categoryId: product.categoryId,
    quantity,
    unitPriceCents,
    manualDiscountCents: 0,
  };
  // The line is judged as if it were the whole cart, with its own total as the subtotal. A
  // promotion with another stack policy, such as EXCLUSIVE, leaves the price as it is: 500 stays
  // 500.
  const applies =
    isExact &&
    promotion.stackPolicy === "BEST_PRICE" &&
    cartQualifiesForPromotion(promotion, [line], regularTotalCents, targets);
  const discountCents = applies ? calculateLinePromotionDiscount(promotion, line, regularTotalCents) : 0;
  return {
    productId: product.id,
    productName: product.name,
    variantId: line.variantId,
    variantName: variant?.name ?? null,
    sku: variant?.sku ?? product.sku,
    // The product's barcode would not bring this variant onto a ticket.
    barcode: (variant ?? product).barcode,
    imagePath: variant?.imagePath ?? product.imagePath,
    quantity,
    regularTotalCents,
    promotionalTotalCents: regularTotalCents - discountCents,
    percentageBps: shownPercentageBps(promotion),
  };
}

/**
 * Takes the largest of the quantities that the conditions ask for, so that all of them are met at
 * once: a group of 2 + 1 with a minimum quantity of 5 gives 5.
 */
function sampleQuantity(promotion: PromotionRecord, unitPriceCents: number): number {
  const { type, buyQuantity, getQuantity, minQuantity, minCartSubtotalCents } = promotion;
  const forGroup = type === "BUY_X_GET_Y" && buyQuantity && getQuantity ? buyQuantity + getQuantity : 1;
  // Rounded up to reach the minimum: 10000 cents at 3000 each need 4 units. A price of 0 could
  // never reach it and would divide by zero, so it counts as 1.
  const forSubtotal = unitPriceCents > 0 ? Math.ceil((minCartSubtotalCents ?? 0) / unitPriceCents) : 1;
  return Math.max(1, minQuantity ?? 1, forGroup, forSubtotal);
}

/**
 * Capped at the whole price, so a stored 12000 is shown as 10000. Without percentageBps,
 * discountValue serves as the percentage.
 */
const shownPercentageBps = ({ type, percentageBps, discountValue }: PromotionRecord): number | null =>
  type === "PERCENTAGE" || type === "CATEGORY_DISCOUNT" ? Math.min(percentageBps ?? discountValue, wholeBps) : null;
