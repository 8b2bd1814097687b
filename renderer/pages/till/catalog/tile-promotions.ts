// Each tile is quoted as one unit, so that it shows exactly what the promotions would give it on a ticket.
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import type { PricedLine } from "../store/records.ts";
import { runAfter, type Till } from "../store/till.ts";
import { type Sellable, sellableKey } from "../ticket/sellable.ts";
import { pricingItem } from "../ticket/ticket.ts";

export interface TilePromotion {
  regularPriceCents: number;
  promotionalPriceCents: number;
  name: string;
  /** A fixed amount comes off once, however many units are sold. */
  isOncePerLine: boolean;
}

/** By the key of the sellable. */
export type TilePromotions = ReadonlyMap<string, TilePromotion>;

export const emptyPrices: TilePromotions = new Map();

const batchSize = 40;
const startDelayMs = 100;
const deadlineMs = 10_000;

/** The largest automatic promotion of the line itself. */
function productCardPromotion({ quantity, manualDiscountCents, unitPriceCents, appliedPromotions }: PricedLine) {
  if (quantity !== 1 || manualDiscountCents !== 0 || unitPriceCents <= 0) return null;
  const [best] = appliedPromotions
    .filter((one) => one.triggerType === "AUTOMATIC" && one.scope !== "CART" && one.discountAmountCents > 0)
    .sort((a, b) => b.discountAmountCents - a.discountAmountCents);
  if (!best) return null;
  const promotionalPriceCents = Math.max(0, unitPriceCents - best.discountAmountCents);
  const isOncePerLine =
    best.discountType === "FIXED_AMOUNT" && best.discountValue === decimalFromCents(best.discountAmountCents);
  return { regularPriceCents: unitPriceCents, promotionalPriceCents, name: best.promotionName, isOncePerLine };
}

/** Publishes all that is known after each batch. A failure takes every promotion back: they are only for display. */
export function fetchTilePromotions(
  till: Pick<Till, "service" | "token">,
  tiles: readonly Sellable[],
  publish: (promotions: TilePromotions) => void,
): () => void {
  const fetching = new AbortController();
  const stop = () => fetching.abort();

  async function priceInBatches() {
    const promotions = new Map<string, TilePromotion>();
    for (let start = 0; start < tiles.length; start += batchSize) {
      const found = await priceBatch(till, tiles.slice(start, start + batchSize)).catch(() => null);
      if (fetching.signal.aborted) return;
      if (!found) return publish(emptyPrices);
      for (const [key, promotion] of found) promotions.set(key, promotion);
      publish(new Map(promotions));
    }
  }
  runAfter(deadlineMs, fetching.signal, stop);
  runAfter(startDelayMs, fetching.signal, () => priceInBatches().finally(stop));
  return stop;
}

async function priceBatch({ service, token }: Pick<Till, "service" | "token">, batch: readonly Sellable[]) {
  const items = batch.map((sellable) => pricingItem({ sellable, quantity: 1, discountCents: 0 }));
  const pricing = await service.promotions.priceCart({ token, input: { items, globalDiscountCents: 0 } });
  return pricing.items.flatMap((line) => {
    const key = sellableKey(line.productId, line.variantId);
    const promotion = productCardPromotion(line);
    const tile = batch.find((sellable) => sellable.key === key);
    return promotion && promotion.regularPriceCents === tile?.priceCents ? [[key, promotion] as const] : [];
  });
}
