/*
 * Tries manual discounts and promotion codes on tills that share one test shop, and reads the
 * outcome from the ticket's totals, the feedback and the toasts. Each test opens its own till and
 * adds its own products and coupons. The order of calls counts: an action changes the ticket,
 * quoted is awaited, and only then are the totals compared, since they depend on the quote.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { openCashDay } from "../../../../test/fixtures/cash-day.ts";
import { insertProduct } from "../../../../test/fixtures/products.ts";
import { addCoupon, addPromotion } from "../../../../test/fixtures/promotion-form.ts";
import { openTestShop, type TestShop } from "../../../../test/shop.ts";
import { selectPaymentMethod } from "../payment/payment-actions.ts";
import { submitScannerValue } from "../scanner/scan-actions.ts";
import { lookUp } from "../store/till.ts";
import { openTestTill, quoted, scan } from "../test-till.ts";
import { removeLine } from "../ticket/ticket-actions.ts";
import { discountableLineCents, totalsOf } from "../ticket/totals.ts";
import { unconfirmedText } from "../ticket/unconfirmed.ts";
import { applyGlobalDiscount, applyPromotionCode } from "./discount-actions.ts";

/**
 * Shared by all tests, so what one adds may still be there for the next. The promotion of the
 * first test therefore targets its own shirt alone.
 */
let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
});
afterAll(() => shop.close());

/**
 * Takes francs and stores cents: 1000 becomes 100 000. The totals below are in cents, while coupon
 * values and minimums are in francs.
 */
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
  // The percentage applies to what the promotion has left: half of 50 000 is 25 000.
  applyGlobalDiscount(till, { mode: "PERCENT", text: "50" });
  await quoted(till);
  expect(totalsOf(till.get()).totalCents).toBe(25_000);
  // The discount stays a percentage and is worked out again: 50 000 for the shirt and 40 000 for
  // the tea make 90 000, of which half is 45 000. Had the first 25 000 been kept as an amount, 65
  // 000 would be due.
  await scan(till, tea);
  await quoted(till);
  expect(totalsOf(till.get())).toMatchObject({ totalCents: 45_000, promotionCents: 50_000 });
});

test("an accepted coupon stays until another one saves more, and so does a code that is being typed", async () => {
  const till = await openTestTill(shop);
  await scan(till, addProduct(1000));
  till.set({ promotionCodeInput: "MAR" });
  // Each row starts from the ticket that the row before has left. 200 off 1000 gives 800, the
  // unknown code changes nothing, 100 off would give 900 and so loses to 800, and 300 off wins
  // with 700.
  for (const [code, francs, message] of [
    [await addCoupon(shop, 200), 800, /appliqué · 200/],
    ["INCONNU", 800, /^Code promo introuvable. .+ reste appliqué.$/],
    [await addCoupon(shop, 100), 800, /^Ce code ne fait pas économiser plus. .+ reste appliqué.$/],
    [await addCoupon(shop, 300), 700, /appliqué · 300/],
  ] as const) {
    await applyPromotionCode(till, code);
    await quoted(till);
    expect(totalsOf(till.get()).totalCents).toBe(francs * 100);
    expect(till.get().promotionFeedback?.message).toMatch(message);
    // "MAR" was never submitted, so it must outlast every answer and still count as not applied.
    expect(unconfirmedText(till)).toBe("Pas appliqué : code promo « MAR ».");
  }
});

test("a coupon that is still being checked when a payment begins is not called refused", async () => {
  const till = await openTestTill(shop);
  const notify = vi.spyOn(till, "notify");
  await scan(till, addProduct(1000));
  const code = await addCoupon(shop, 200);
  // Not awaited yet, so that the payment begins while the check is under way.
  const check = lookUp(till, () => applyPromotionCode(till, code));
  selectPaymentMethod(till, "CASH");
  await check;
  await quoted(till);
  // Compares the complete list of calls, so an extra toast about a refusal would fail here too.
  expect(notify.mock.calls).toEqual([[expect.stringMatching(/appliqué · 200/), "good"]]);
});

test("a coupon that is scanned among the articles is taken for the ticket, or the cashier reads why not", async () => {
  const till = await openTestTill(shop);
  const notify = vi.spyOn(till, "notify");
  const scanned = async (code: string, message: RegExp) => {
    submitScannerValue(till, code);
    await vi.waitFor(() => expect(notify.mock.lastCall?.[0]).toMatch(message));
  };
  const [small, large] = [await addCoupon(shop, 200), await addCoupon(shop, 300, { minCartSubtotal: "5000" })];
  for (const code of [large, small]) await scanned(code, /^Ajoutez au moins un article/);
  // Both codes get the same message, so the toast of the first could already satisfy the wait for
  // the second. Waiting until the second is the open code makes sure that it has been handled.
  await vi.waitFor(() => expect(unconfirmedText(till)).toContain(small));
  await scan(till, addProduct(1000));
  await scanned(small, /appliqué · 200/);
  await quoted(till);
  // The coupon asks for 5000 and the ticket holds 1000, so it is refused and the 200 off remain.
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
  await applyPromotionCode(till, await addCoupon(shop, 200, { minCartSubtotal: "1200" }));
  await quoted(till);
  expect(totalsOf(till.get()).totalCents).toBe(120_000);
  // 1000 and 400 reach the minimum of 1200; without the tea only 1000 are left. The code does not
  // have to be gone when removeLine returns, hence the wait.
  removeLine(till, till.get().ticket.lines[1]?.sellable.key ?? "");
  await vi.waitFor(() => expect(till.get().ticket.promotionCode).toBeNull());
  expect(notify.mock.lastCall?.[0]).toBe("Code promo retiré. Le panier ne respecte pas le minimum requis.");
});
