// Measures the pricing of a ticket, which runs at every scan.
import { priceCartWithPromotions } from "../../shared/pricing/price-cart.ts";
import type { PromotionRecord } from "../../shared/pricing/promotion.ts";
import { calculateCartTaxes } from "../../shared/pricing/taxes.ts";
import { sampleLine, samplePromotion } from "../../test/fixtures/pricing.ts";
import { Random } from "../fill/filling.ts";
import { medianMs, type Report } from "../measure.ts";

export function measure(report: Report): void {
  const items = Array.from({ length: 50 }, (_, index) =>
    sampleLine({
      lineKey: `line-${index}`,
      productId: `product-${index}`,
      categoryId: `category-${index % 12}`,
      quantity: (index % 4) + 1,
      unitPriceCents: 199 + index * 37,
    }),
  );
  const ticket = { now: new Date(), items, globalDiscountCents: 500, codeContext: null, allowManagerOverride: false };
  const price = (promotions: PromotionRecord[]) => () => priceCartWithPromotions({ ...ticket, promotions });
  const row = (what: string, work: () => unknown) => report(what, `${(medianMs(work, 200) * 1000).toFixed(0)} µs`);

  row("50 lines, 200 promotions on products and categories", price(targetedPromotions(200, 30)));
  row("50 lines, 200 promotions that fit every line", price(targetedPromotions(200, 0)));

  const rates = [
    { name: "TVA", code: "TVA", rateBps: 1800 },
    { name: "Éco", code: "ECO", rateBps: 50 },
  ];
  const lines = items.map((item) => ({ lineKey: item.lineKey, amountCents: item.unitPriceCents, rates }));
  row("Taxes of 50 lines with 2 rates", () => calculateCartTaxes({ mode: "INCLUDED", lines }));
}

function targetedPromotions(count: number, targets: number): PromotionRecord[] {
  const random = new Random(7);
  return Array.from({ length: count }, (_, index) => {
    const onCategory = targets > 0 && index % 4 === 0;
    return samplePromotion({
      id: `promotion-${index}`,
      scope: onCategory ? "CATEGORY" : "PRODUCT",
      percentageBps: random.between(100, 3000),
      targets: Array.from({ length: targets }, (_, target) => ({
        id: `target-${index}-${target}`,
        productId: onCategory ? null : `product-${random.between(0, 500)}`,
        variantId: null,
        categoryId: onCategory ? `category-${random.between(0, 40)}` : null,
      })),
    });
  });
}
