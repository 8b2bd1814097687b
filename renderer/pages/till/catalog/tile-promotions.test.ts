/*
 * Checks how tile promotions are chosen and published, using a fake pricing service and fake
 * timers. Each test replaces the second of three batches, and compares the sizes of the published
 * maps.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ProductDetail } from "../../catalog/records.ts";
import type { Till } from "../store/till.ts";
import { flattenProducts } from "../ticket/sellable.ts";
import { fetchTilePromotions, type TilePromotions } from "./tile-promotions.ts";

/**
 * At 40 tiles a batch, 100 products make batches of 40, 40 and 20.
 */
const products = Array.from({ length: 100 }, (_, index) => ({ id: `p${index}`, salePriceCents: 1000, variants: [] }));
const tiles = flattenProducts(products as unknown as ProductDetail[]);

const promotion = (promotionName: string, discountAmountCents: number, rest = {}) => ({
  promotionName,
  discountAmountCents,
  triggerType: "AUTOMATIC",
  scope: "PRODUCT",
  ...rest,
});
/**
 * The two of 500 would win if cart and code promotions counted. Of the others, 200 beats 100
 * although it comes later, and its value of 2.00 equals the discount, which makes it once per
 * line.
 */
const appliedPromotions = [
  promotion("Petite", 100),
  promotion("Panier", 500, { scope: "CART" }),
  promotion("Code", 500, { triggerType: "CODE" }),
  promotion("Grande", 200, { discountType: "FIXED_AMOUNT", discountValue: "2.00" }),
];
const quote = async ({ input }: { input: { items: object[] } }) => ({
  items: input.items.map((item) => ({ ...item, manualDiscountCents: 0, appliedPromotions })),
});

/**
 * The first call always succeeds and the second uses the given quote; a third falls back to the
 * normal one.
 */
async function publishedWith(secondQuote: typeof quote): Promise<TilePromotions[]> {
  const priceCart = vi.fn(quote).mockImplementationOnce(quote).mockImplementationOnce(secondQuote);
  const published: TilePromotions[] = [];
  const till = { token: "token", service: { promotions: { priceCart } } } as unknown as Till;
  fetchTilePromotions(till, tiles, (promotions) => published.push(promotions));
  await vi.runAllTimersAsync();
  return published;
}

beforeEach(() => {
  // Vitest runs the returned function after each test, which brings the real timers back.
  vi.useFakeTimers();
  return () => void vi.useRealTimers();
});

test("tiles gain their largest automatic line promotion, batch by batch", async () => {
  const published = await publishedWith(quote);
  expect(published.map(({ size }) => size)).toEqual([40, 80, 100]);
  expect(published[2]?.get("p99")).toEqual({
    name: "Grande",
    regularPriceCents: 1000,
    promotionalPriceCents: 800,
    isOncePerLine: true,
  });
});

test("a failure takes all promotions back; an answer after the deadline only stays out", async () => {
  // The second batch starts after the 100 ms delay, so its answer comes about 100 ms past the
  // deadline.
  const late: typeof quote = (payload) => new Promise((resolve) => setTimeout(() => resolve(quote(payload)), 10_000));
  // The 0 is the empty map published on failure; the third batch is not requested.
  expect((await publishedWith(() => Promise.reject(new Error()))).map(({ size }) => size)).toEqual([40, 0]);
  expect((await publishedWith(late)).map(({ size }) => size)).toEqual([40]);
});
