import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { openCashDay } from "../../../../test/fixtures/cash-day.ts";
import { insertProduct } from "../../../../test/fixtures/products.ts";
import { addPromotion } from "../../../../test/fixtures/promotion-form.ts";
import { openTestShop, type TestShop } from "../../../../test/shop.ts";
import { submitScannerValue } from "../scanner/scan-actions.ts";
import { openTestTill, quoted, scan } from "../test-till.ts";
import { removeLine } from "../ticket/ticket-actions.ts";
import { discountableLineCents, totalsOf } from "../ticket/totals.ts";
import { applyGlobalDiscount, applyPromotionCode } from "./discount-actions.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
});
afterAll(() => shop.close());

const addProduct = (francs: number) => insertProduct({ salePriceCents: francs * 100, stockQuantity: 10 }).id;

test("half off an article that is already at half price leaves a quarter", async () => {
  const [shirt, tea] = [addProduct(1000), addProduct(400)];
  await addPromotion(shop, {
    scope: "PRODUCT",
    discountType: "FIXED_AMOUNT",
    discountValue: "500",
    targets: [{ productId: shirt }],
  });
  const till = await openTestTill(shop);
  await scan(till, shirt);
  await quoted(till);
  for (const line of till.get().ticket.lines) expect(discountableLineCents(till.get(), line)).toBe(50_000);
  applyGlobalDiscount(till, { mode: "PERCENT", text: "50" });
  await quoted(till);
  expect(totalsOf(till.get()).totalCents).toBe(25_000);
  await scan(till, tea);
  await quoted(till);
  expect(totalsOf(till.get())).toMatchObject({ totalCents: 45_000, promotionCents: 50_000 });
});

async function newCode(francs: number, minCartSubtotal?: string): Promise<string> {
  const coupon = { triggerType: "CODE", discountType: "FIXED_AMOUNT", discountValue: String(francs) } as const;
  const { id: promotionId } = await addPromotion(shop, { ...coupon, minCartSubtotal });
  const batch = { promotionId, name: "Marché", quantity: 1, expiresAt: "2099-01-01T00:00:00.000Z" };
  const { generatedCodes } = await shop.request("promotion-codes:generate-batch", { token: shop.token, batch });
  return generatedCodes[0]?.code ?? "";
}

test("an accepted coupon stays until another one saves more", async () => {
  const till = await openTestTill(shop);
  await scan(till, addProduct(1000));
  for (const [code, francs, message] of [
    [await newCode(200), 800, /appliqué · 200/],
    ["INCONNU", 800, /^Code promo introuvable. .+ reste appliqué.$/],
    [await newCode(100), 800, /^Ce code ne fait pas économiser plus. .+ reste appliqué.$/],
    [await newCode(300), 700, /appliqué · 300/],
  ] as const) {
    await applyPromotionCode(till, code);
    await quoted(till);
    expect(totalsOf(till.get()).totalCents).toBe(francs * 100);
    expect(till.get().promotionFeedback?.message).toMatch(message);
  }
});

test("a coupon that is scanned among the articles is taken for the ticket, or the cashier reads why not", async () => {
  const till = await openTestTill(shop);
  const notify = vi.spyOn(till, "notify");
  const scanned = async (code: string, message: RegExp) => {
    submitScannerValue(till, code);
    await vi.waitFor(() => expect(notify.mock.lastCall?.[0]).toMatch(message));
  };
  const [small, large] = [await newCode(200), await newCode(300, "5000")];
  await scanned(small, /^Ajoutez au moins un article/);
  await scan(till, addProduct(1000));
  await scanned(small, /appliqué · 200/);
  await quoted(till);
  await scanned(large, /minimum requis. .+ reste appliqué.$/);
  await quoted(till);
  expect(totalsOf(till.get()).totalCents).toBe(80_000);
});

test("the cashier is told when a coupon falls off a ticket that has become too small for it", async () => {
  const till = await openTestTill(shop);
  const notify = vi.spyOn(till, "notify");
  const [rice, tea] = [addProduct(1000), addProduct(400)];
  await scan(till, rice);
  await scan(till, tea);
  await applyPromotionCode(till, await newCode(200, "1200"));
  await quoted(till);
  expect(totalsOf(till.get()).totalCents).toBe(120_000);
  removeLine(till, till.get().ticket.lines[1]?.sellable.key ?? "");
  await vi.waitFor(() => expect(till.get().ticket.promotionCode).toBeNull());
  expect(notify.mock.lastCall?.[0]).toBe("Code promo retiré. Le panier ne respecte pas le minimum requis.");
});
