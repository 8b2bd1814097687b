// An open ticket while other tills change what it holds.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { openCashDay } from "../../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../../test/fixtures/customers.ts";
import { insertProduct, setActive, setPrice, setVariantPrices } from "../../../../test/fixtures/products.ts";
import { addPromotion } from "../../../../test/fixtures/promotion-form.ts";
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

let shop: TestShop;
let [rice, shirt, delivery] = ["", "", ""];
beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
});
afterAll(() => shop.close());

/** Rice for 1000, two large shirts for 3000 each and a delivery for 300, with 8000 in cash. */
let till: Till;
beforeEach(async () => {
  rice = insertProduct({ name: "Riz", salePriceCents: 100_000, stockQuantity: 10 }).id;
  delivery = insertProduct({ name: "Livraison", kind: "SERVICE", salePriceCents: 30_000 }).id;
  shirt = insertProduct({ name: "Polo" }, [{ name: "L", priceCents: 300_000, stockQuantity: 5 }]).id;
  till = await openTestTill(shop);
  for (const id of [rice, shirt, shirt, delivery]) await scan(till, id);
  await quoted(till);
  selectPaymentMethod(till, "CASH");
  typePaymentAmount(till, "8000");
  await addPayment(till);
});

/** What `useNews` does once hands rest. */
async function hearNews(): Promise<void> {
  const news = followNews(till);
  news?.show(await news.ask());
  await quoted(till);
}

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
  const notify = vi.spyOn(till, "notify");
  change();
  await hearNews();
  expect(totalsOf(till.get()).totalCents).toBe(francs * 100);
  expect(balanceOf(till.get()).changeCents).toBe((8000 - francs) * 100);
  expect(till.get().error).toMatch(message);
  expect(notify.mock.calls).toEqual([[till.get().error, "bad"]]);
});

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

test("a discount that has become larger than its article leaves nothing to pay for it", async () => {
  applyLineEdit(till, rice, { discountCents: 50_000 }, true);
  setPrice(rice, 40_000);
  await hearNews();
  expect(totalsOf(till.get()).totalCents).toBe(630_000);
});

test("a price that has changed just before Pay is shown before anything is sold", async () => {
  setPrice(rice, 80_000);
  await validateSale(till);
  expect([activeRecovery(till.get()), till.get().error]).toEqual([null, expect.stringMatching(/^Le prix de « Riz »/)]);
  await quoted(till);
  await validateSale(till);
  expect(activeRecovery(till.get())?.sale?.totalCents).toBe(710_000);
});

test("an old price of a service is refused, and paid for only once the cashier has agreed to the new one", async () => {
  setPrice(delivery, 40_000);
  await hearNews();
  expect([till.get().servicePriceStale, canPay(till.get())]).toEqual([true, false]);
});

test("what leaves the ticket's amounts as they are never switches Pay off", async () => {
  changeTicket(till, { discount: { mode: "PERCENT", text: "10" } });
  await quoted(till);
  const { totalCents } = totalsOf(till.get());
  const seen = new Set<string>();
  till.subscribe(() => seen.add(`${canPay(till.get())} ${totalsOf(till.get()).totalCents}`));
  insertCustomer();
  await addPromotion(shop, { scope: "PRODUCT", targets: [{ productId: insertProduct({}).id }] });
  await hearNews();
  expect([...seen]).toEqual([`true ${totalCents}`]);
});

test("what has changed on this till since is not replaced by what was read before", async () => {
  const news = followNews(till);
  const read = await news?.ask();
  till.set({ cashSession: null });
  expect(read && news?.show(read)).toBe(false);
  expect(till.get().cashSession).toBeNull();
});
