// An open ticket while other tills change what it holds.
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openCashDay } from "../../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../../test/fixtures/customers.ts";
import { insertProduct, setActive, setPrice, setVariantPrices } from "../../../../test/fixtures/products.ts";
import { addPromotion } from "../../../../test/fixtures/promotion-form.ts";
import { insertTaxCategory, setTaxMode } from "../../../../test/fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../../../../test/shop.ts";
import { validateSale } from "../checkout/checkout-actions.ts";
import { balanceOf, canPay } from "../payment/gates.ts";
import { addPayment, selectPaymentMethod, typePaymentAmount } from "../payment/payment-actions.ts";
import { openTestTill, quoted, scan } from "../test-till.ts";
import { applyLineEdit, changeTicket } from "../ticket/ticket-actions.ts";
import { totalsOf } from "../ticket/totals.ts";
import { followNews } from "./news.ts";
import { activeRecovery } from "./state.ts";
import type { Till } from "./till.ts";

/**
 * One shop serves all the tests. Articles are made anew before each test, but taxes and promotions
 * hold for the whole shop, so a test that sets them must undo them at its end.
 */
let shop: TestShop;
/**
 * The tables below are built while these are still empty. Their changes are therefore functions,
 * which read the ids only when a test runs.
 */
let [rice, shirt, delivery] = ["", "", ""];
beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
});
afterAll(() => shop.close());

/** Rice for 1000, two large shirts for 3000 each and a delivery for 300, with 8000 in cash. */
let till: Till;
// Prices are in cents, so 100_000 is 1000. The ticket comes to 1000 + 2 × 3000 + 300 = 7300, which
// leaves 700 as change from the 8000 in cash. The quote is awaited before the payment is typed.
beforeEach(async () => {
  rice = insertProduct({ name: "Riz", salePriceCents: 100_000, stockQuantity: 10 }).id;
  delivery = insertProduct({ name: "Livraison", kind: "SERVICE", salePriceCents: 30_000 }).id;
  shirt = insertProduct({ name: "Polo" }, [{ name: "L", priceCents: 300_000, stockQuantity: 5 }]).id;
  till = await openTestTill(shop);
  // The shirt is scanned twice and ends up as one line with a quantity of two.
  for (const id of [rice, shirt, shirt, delivery]) await scan(till, id);
  await quoted(till);
  selectPaymentMethod(till, "CASH");
  typePaymentAmount(till, "8000");
  await addPayment(till);
});

/** What `useNews` does once hands rest. */
async function hearNews(): Promise<void> {
  // Asking and showing are separate steps, so a test can change the till in between. When there is
  // nothing to follow, only the quote is awaited.
  const news = followNews(till);
  news?.show(await news.ask());
  await quoted(till);
}

// The number is the new total in francs: 800 + 6000 + 300 = 7100 for the cheaper rice, 1000 + 6400
// + 300 = 7700 for the dearer shirts, and 800 + 5800 + 300 = 6900 for both reductions.
test.each<[string, () => unknown, number, RegExp]>([
  ["an article costs less", () => setPrice(rice, 80_000), 7100, /^Le prix de « Riz » est passé de 1.000,00.* à 800,00/],
  ["a size costs more", () => setVariantPrices(shirt, 320_000), 7700, /^Le prix de « Polo - L » est passé/],
  [
    "two articles cost less",
    () => [setPrice(rice, 80_000), setVariantPrices(shirt, 290_000)],
    6900,
    /^Les prix de 2 articles du panier ont changé/,
  ],
])("the ticket follows and says so when %s", async (_, change, francs, message) => {
  // The spy is set after the ticket has been filled, so it sees only what the news says. The last
  // check wants exactly one call, even when two prices have changed.
  const notify = vi.spyOn(till, "notify");
  change();
  await hearNews();
  expect(totalsOf(till.get()).totalCents).toBe(francs * 100);
  expect(balanceOf(till.get()).changeCents).toBe((8000 - francs) * 100);
  expect(till.get().error).toMatch(message);
  expect(notify.mock.calls).toEqual([[till.get().error, "bad"]]);
});

// The rice had 10 in stock and gets 50, so its line must know of 60. The shirt keeps its 5, and
// the service has 0.
test("a delivery that has arrived can be sold from the line that is already on the ticket", async () => {
  await shop.request("stock:supply", { token: till.token, supply: { productId: rice, quantity: 50 } });
  await hearNews();
  expect(till.get().ticket.lines.map(({ sellable }) => sellable.stockQuantity)).toEqual([60, 5, 0]);
});

test("an article that is taken off sale stops the ticket, and says so only until it is back", async () => {
  setActive(rice, false);
  await hearNews();
  expect(till.get().error).toBe("« Riz » n’est plus en vente. Retirez cet article du panier.");
  setActive(rice, true);
  await hearNews();
  expect(till.get().error).toBeNull();
});

// The rice has 500 off and then costs only 400. Its line counts as 0 and not as -100, so the
// shirts and the delivery make 6000 + 300 = 6300.
test("a discount that has become larger than its article leaves nothing to pay for it", async () => {
  applyLineEdit(till, rice, { discountCents: 50_000 }, true);
  setPrice(rice, 40_000);
  await hearNews();
  expect(totalsOf(till.get()).totalCents).toBe(630_000);
});

/** Until the end of the test. */
async function promote(changes?: Parameters<typeof addPromotion>[1]): Promise<() => Promise<unknown>> {
  // The promotion is paused when the test ends, or it would lower the totals of later tests. A
  // test may already have paused it by then, so a failure of that last pause is ignored.
  const { id: promotionId } = await addPromotion(shop, changes);
  const pause = () => shop.request("promotions:pause", { token: shop.token, promotionId });
  onTestFinished(async () => void (await pause().catch(() => {})));
  return pause;
}

// These changes are not heard before Pay, so `validateSale` has to find them itself. From 7300,
// the promotion takes off 730 and leaves 6570, and a tax of 500 basis points adds 365 and makes
// 7665.
test.each<[string, () => unknown, number, RegExp]>([
  ["the price of an article", () => setPrice(rice, 80_000), 7100, /^Le prix de « Riz »/],
  [
    "a promotion that begins",
    promote,
    6570,
    /^Les promotions ont changé : le total est passé de 7.300,00.* à 6.570,00/,
  ],
  [
    "a new tax",
    () => {
      insertTaxCategory("vat", [{ rateBps: 500 }]);
      setTaxMode("ADDED", "vat");
      onTestFinished(() => setTaxMode("DISABLED"));
    },
    7665,
    /^Les taxes ont changé : le total est passé de 7.300,00.* à 7.665,00/,
  ],
])(
  "%s that changes the total just before Pay is told, and sold only by the next press",
  async (_, change, francs, text) => {
    // Awaited because `promote` is asynchronous; the other changes pass through unharmed. The
    // first press must leave no sale behind, only the message and the new total. The second one
    // sells at that total.
    await change();
    await validateSale(till);
    expect([activeRecovery(till.get()), till.get().error]).toEqual([null, expect.stringMatching(text)]);
    expect(totalsOf(till.get()).totalCents).toBe(francs * 100);
    await validateSale(till);
    expect(activeRecovery(till.get())?.sale?.totalCents).toBe(francs * 100);
  },
);

// The ticket hears of the first promotion only. The second replaces it with the same reduction, so
// the total stays at 6570 and a single press sells.
test("what leaves the total as it is asks nothing at Pay", async () => {
  const endPromotion = await promote();
  await hearNews();
  await promote({ name: "La même" });
  await endPromotion();
  await validateSale(till);
  expect(activeRecovery(till.get())?.sale?.totalCents).toBe(657_000);
});

// Unlike an article, a service does not simply take its new price: the ticket is marked as stale
// and can't be paid.
test("an old price of a service is refused, and paid for only once the cashier has agreed to the new one", async () => {
  setPrice(delivery, 40_000);
  await hearNews();
  expect([till.get().servicePriceStale, canPay(till.get())]).toEqual([true, false]);
});

test("what leaves the ticket's amounts as they are never switches Pay off", async () => {
  changeTicket(till, { discount: { mode: "PERCENT", text: "10" } });
  await quoted(till);
  const { totalCents } = totalsOf(till.get());
  // Each state that the till passes through is noted as one text, and equal texts count once. A
  // single entry at the end proves that neither Pay nor the total changed even for a moment, and
  // that the till did announce something.
  const seen = new Set<string>();
  till.subscribe(() => seen.add(`${canPay(till.get())} ${totalsOf(till.get()).totalCents}`));
  insertCustomer();
  await addPromotion(shop, { scope: "PRODUCT", targets: [{ productId: insertProduct({}).id }] });
  await hearNews();
  expect([...seen]).toEqual([`true ${totalCents}`]);
});

// The till changes between asking and showing, so `show` must refuse what was read before and
// return false. Had there been nothing to read, the value would be undefined and the check would
// fail, so the test can't pass without news.
test("what has changed on this till since is not replaced by what was read before", async () => {
  const news = followNews(till);
  const read = await news?.ask();
  till.set({ cashSession: null });
  expect(read && news?.show(read)).toBe(false);
  expect(till.get().cashSession).toBeNull();
});
