/*
 * Checks the prices that promotions show, from a single quote up to the two requests that page
 * through the catalog. The table of quotes needs no stored data, while the other tests read a
 * catalog that is inserted once and shared. Promotions are deleted before each test, so each sets
 * up its own. The catalog mixes items that can be sold with inactive ones that must stay out of
 * the results.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { PromotionRecord } from "../../../shared/pricing/promotion.ts";
import { samplePromotion } from "../../../test/fixtures/pricing.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { addPromotion } from "../../../test/fixtures/promotion-form.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { type PromotionPriceItem, quotePreviewItem } from "./preview-item.ts";
import type { PromotionInput } from "./promotion-form.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  const db = getDatabaseClient();
  for (const id of ["clothes", "bulk"]) db.insert("Category", { id, storeId: storeId(), name: id });
  insertProduct({ id: "rice", name: "Riz", barcode: "611", salePriceCents: 1000 });
  // M has its own price and SKU, while L has neither and falls back on the product's 2000 cents
  // and "CH". The inactive variant should never show up.
  insertProduct(
    { id: "shirt", name: "Chemise", sku: "CH", barcode: "111", categoryId: "clothes", salePriceCents: 2000 },
    [
      { id: "M", name: "M", sku: "CH-MOYEN", priceCents: 3000 },
      { id: "L", name: "L" },
      { name: "Inactive", active: false },
    ],
  );
  // An active product whose one variant is inactive has nothing to sell, so it must not appear as
  // an item by itself.
  insertProduct({ name: "Veste", categoryId: "clothes" }, [{ active: false }]);
  insertProduct({ name: "Ancien", categoryId: "clothes", active: false });
  // Numbers 10 to 30 make 21 products, one more than a page holds. With two digits each, they sort
  // by name as by number.
  for (let number = 10; number < 31; number++) insertProduct({ name: `Vrac ${number}`, categoryId: "bulk" });
});
afterAll(() => shop.close());
// The void matters: Vitest would take a function returned from beforeEach as a cleanup.
beforeEach(() => void getDatabaseClient().delete("Promotion", {}));

// Each row gives the changes to a promotion of 10 percent, a unit price and the expected part of
// the quote. In the fourth, 10000 / 3000 rounds up to 4 units, and 12000 less 10 percent is 10800.
test.each<[Partial<PromotionRecord>, number, Partial<PromotionPriceItem>]>([
  [{ percentageBps: 12_000 }, 500, { quantity: 1, promotionalTotalCents: 0, percentageBps: 10_000 }],
  [
    { type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1 },
    500,
    { quantity: 3, promotionalTotalCents: 1000, percentageBps: null },
  ],
  [{ type: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1, minQuantity: 5 }, 500, { quantity: 5 }],
  [{ minCartSubtotalCents: 10_000 }, 3000, { quantity: 4, regularTotalCents: 12_000, promotionalTotalCents: 10_800 }],
  [{ minCartSubtotalCents: 10_000 }, 0, { quantity: 1, regularTotalCents: 0 }],
  [{ minQuantity: 2 ** 40 }, 2 ** 30, { quantity: 1, promotionalTotalCents: 2 ** 30 }],
  [{ stackPolicy: "EXCLUSIVE" }, 500, { promotionalTotalCents: 500 }],
])("%j on a price of %d cents", (changes, salePriceCents, expected) => {
  // The row's changes come last, so they override the type and percentage set here.
  const promotion = samplePromotion({ scope: "PRODUCT", type: "PERCENTAGE", percentageBps: 1000, ...changes });
  const product = { id: "p", name: "P", sku: null, barcode: null, imagePath: null, categoryId: null, salePriceCents };
  expect(quotePreviewItem(promotion, product, null)).toMatchObject(expected);
});

async function preview(form: Partial<PromotionInput>, pricePreviewPage = 1) {
  const { id } = await addPromotion(shop, form);
  return (await shop.request("promotions:get", { token: shop.token, id, pricePreviewPage })).pricePreview;
}

test("a promotion's preview lists what it reaches and can be sold, whether it runs or not", async () => {
  // L takes its SKU from the product but not its barcode: the product's "111" would not bring L
  // onto a ticket. Variants come by name, so L stands before M.
  expect(await preview({ scope: "CATEGORY", targets: [{ categoryId: "clothes" }] })).toMatchObject({
    activeNow: true,
    items: [
      { variantName: "L", sku: "CH", barcode: null, regularTotalCents: 2000, promotionalTotalCents: 1800 },
      { variantName: "M", sku: "CH-MOYEN", regularTotalCents: 3000, promotionalTotalCents: 2700 },
    ],
  });
  // A draft is priced like any other promotion; just activeNow tells that it does not run.
  expect(await preview({ scope: "VARIANT", status: "DRAFT", targets: [{ variantId: "M" }] })).toMatchObject({
    activeNow: false,
    items: [{ variantId: "M", promotionalTotalCents: 2700 }],
  });
  expect(await preview({ scope: "PRODUCT", targets: [{ productId: "rice" }] })).toMatchObject({
    items: [{ variantId: null, barcode: "611" }],
  });
  // Page 5 of 2 is answered with the last page, which holds the 21st product alone.
  expect(await preview({ scope: "CATEGORY", targets: [{ categoryId: "bulk" }] }, 5)).toMatchObject({
    page: 2,
    totalPages: 2,
    items: [{ productName: "Vrac 30" }],
  });
  // A form left at its defaults reaches no item prices, so even page 3 comes back as the single
  // empty page.
  expect(await preview({}, 3)).toEqual({ activeNow: true, page: 1, totalPages: 1, items: [] });
});

test("the promoted prices give one item for each price and running promotion, the most urgent first", async () => {
  const prices = async (query?: string) => {
    const { items } = await shop.request("promotions:list-active-prices", { token: shop.token, query });
    return items.map((item) => `${item.variantName ?? item.productName}: ${item.promotionName}`);
  };
  const onRice = { scope: "PRODUCT" as const, targets: [{ productId: "rice" }] };
  await addPromotion(shop, { name: "Panier" });
  await addPromotion(shop, { ...onRice, name: "Pause", status: "PAUSED" });
  await addPromotion(shop, { ...onRice, name: "Finie", endsAt: "2021-01-01T00:00:00.000Z" });
  // A promotion without item prices, a paused one and one past its end all stay out, though the
  // last two target a product that is on sale.
  expect(await prices()).toEqual([]);

  await addPromotion(shop, { name: "Taille", scope: "VARIANT", priority: 10, targets: [{ variantId: "M" }] });
  // L belongs to the same product but is not targeted, so it must not come along with M.
  expect(await prices()).toEqual(["M: Taille"]);
  await addPromotion(shop, { name: "Rayon", scope: "CATEGORY", priority: 5, targets: [{ categoryId: "clothes" }] });
  await addPromotion(shop, { ...onRice, name: "Code", triggerType: "CODE" });
  // Products come by name, then variants by name, then promotions by priority. Rayon with 5
  // precedes Taille with 10, although it was added later. A promotion that needs a code is listed
  // as well.
  expect(await prices()).toEqual(["L: Rayon", "M: Rayon", "M: Taille", "Riz: Code"]);
  expect(await prices("chemise")).toEqual(["L: Rayon", "M: Rayon", "M: Taille"]);
  // The query may span the product's and the variant's name, which leaves L out.
  expect(await prices("Chemise - M")).toEqual(["M: Rayon", "M: Taille"]);
  // Found through the SKU "CH-MOYEN", which belongs to M and not to its product.
  expect(await prices("moyen")).toEqual(["M: Rayon", "M: Taille"]);
  expect(await prices(" 611 ")).toEqual(["Riz: Code"]);
  // The percent sign is searched as a plain character. As an SQL wildcard it would match the whole
  // catalog.
  expect(await prices("%")).toEqual([]);
  // Too high a page is lowered to the last one, but a page below 1 is an error.
  await expect(shop.request("promotions:list-active-prices", { token: shop.token, page: 0 })).rejects.toThrow(
    "VALIDATION_ERROR: ",
  );
});
