/*
 * Checks the stock valuation at three levels: the arithmetic for one line, the partial sort behind
 * paging, and the whole request against a test shop. The first two need no database. The request
 * tests share one shop, which is seen empty first and then filled once for the nested group. Their
 * expected values depend on that common data, so a changed price or quantity there shifts totals
 * and orders in several tests.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { valuationAmounts } from "../../../shared/catalog/valuation-amounts.ts";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { insertTaxCategory, setTaxMode } from "../../../test/fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sortedSlice } from "../sorted-slice.ts";
import type { StockValuationOptions } from "./valuation.ts";

// Each row gives stock, cost and price, then the four expected amounts. In the first, 4 × 750 =
// 3000 and 4 × 1000 = 4000 leave 1000, which is 2500 basis points of 4000. The last two fix the
// rounding of halves, which goes upwards: -2.5 becomes -2 and 2.5 becomes 3. A price of zero has
// no rate.
test.each([
  [4, 750, 1000, 3000, 4000, 1000, 2500],
  [2, 1000, 1700, 2000, 3400, 1400, 4118],
  [3, 100, 0, 300, 0, -300, null],
  [1, 4001, 4000, 4001, 4000, -1, -2],
  [1, 3999, 4000, 3999, 4000, 1, 3],
])(
  "%i at %i and %i cents",
  (stock, cost, price, purchaseValueCents, retailValueCents, potentialMarginCents, marginRateBps) => {
    const amounts = { purchaseValueCents, retailValueCents, potentialMarginCents, marginRateBps };
    expect(valuationAmounts(stock, cost, price)).toEqual(amounts);
  },
);

test("a slice is what sorting everything would put there", () => {
  // Gives 200 numbers between 0 and 60 in a mixed but repeatable order. Values must repeat, so
  // slices are also cut between equal ones.
  const numbers = Array.from({ length: 200 }, (_, index) => (index * 7919) % 61);
  const ascending = (a: number, b: number) => a - b;
  const sorted = numbers.toSorted(ascending);
  // Besides ordinary pages, these cover an empty slice, one that runs past the 200th number and
  // one that takes everything.
  for (const [start, end] of [
    [0, 0],
    [0, 1],
    [0, 25],
    [70, 95],
    [190, 215],
    [0, 200],
  ] as const) {
    expect(sortedSlice(numbers, ascending, start, end)).toEqual(sorted.slice(start, end));
  }
});

describe("the valuation", () => {
  let shop: TestShop;
  const value = (options: StockValuationOptions = {}, token = shop.token) =>
    shop.request("stock:getValuation", { token, ...options });

  beforeAll(async () => {
    shop = await openTestShop();
  });
  afterAll(() => shop.close());

  // Has to run before the nested group, whose `beforeAll` fills the same shop. Page 3 is asked for
  // to show that an empty result still has one page and answers with page 1.
  test("of an empty shop is nothing", async () => {
    expect(await value({ page: 3 })).toMatchObject({
      summary: { lineCount: 0, unitCount: 0, retailValueCents: 0, marginRateBps: null, missingCostLineCount: 0 },
      items: [],
      page: 1,
      total: 0,
      totalPages: 1,
    });
  });

  describe("of a filled one", () => {
    beforeAll(() => {
      const db = getDatabaseClient();
      const category = (id: string, parentId?: string, kind?: "SERVICE") =>
        db.insert("Category", { id, storeId: storeId(), name: id, parentId, kind });
      category("Food");
      category("Dry", "Food");
      category("Grains", "Dry");
      category("Hair", undefined, "SERVICE");
      const supplier = db.insert("Supplier", { storeId: storeId(), supplierCode: "F001", name: "Grossiste Cadjèhoun" });
      const prices = { purchasePriceCents: 10, salePriceCents: 20 };
      insertProduct({
        id: "rice",
        name: "Riz",
        ...prices,
        stockQuantity: 4,
        categoryId: "Grains",
        supplierId: supplier.id,
      });
      insertProduct({ id: "salt", name: "Sel", ...prices, stockQuantity: 4, categoryId: "Food" });
      insertProduct({ id: "gift", name: "Cadeau de riz", purchasePriceCents: 0, salePriceCents: 50, stockQuantity: 2 });
      // Has no stock, so it appears only when lines with zero stock are asked for.
      insertProduct({ id: "none", name: "Rien", ...prices, purchasePriceCents: 0 });
      const shirt = { id: "shirt", name: "Chemise", purchasePriceCents: 100, salePriceCents: 300, stockQuantity: 6 };
      // L has neither price nor barcode and so shows the product's, while M has its own. S is
      // deleted, so its 9 units must not turn up in any total.
      insertProduct({ ...shirt, active: false, barcode: "11" }, [
        { id: "M", name: "M", stockQuantity: 1, priceCents: 400, barcode: "22" },
        { id: "L", name: "L", stockQuantity: 5 },
        { id: "S", name: "S", stockQuantity: 9, deletedAt: new Date() },
      ]);
    });

    test("adds up products and variants", async () => {
      const { summary, items, categories } = await value({ pageSize: 2 });
      // Units are 4 + 4 + 2 + 1 + 5 = 16. Cost is 40 + 40 + 0 + 100 + 500 = 680 and retail 80 + 80
      // + 100 + 400 + 1500 = 2160. The margin of 1480 is 68.52 % of that. The gift is the one line
      // without a cost. The totals cover five lines although the page shows two.
      expect(summary).toEqual({
        lineCount: 5,
        unitCount: 16,
        purchaseValueCents: 680,
        retailValueCents: 2160,
        potentialMarginCents: 1480,
        missingCostLineCount: 1,
        marginRateBps: 6852,
      });
      expect(items).toMatchObject([
        { key: "variant:shirt:L", barcode: "11", salePriceCents: 300, purchaseValueCents: 500, active: false },
        { key: "variant:shirt:M", barcode: "22", salePriceCents: 400, purchaseValueCents: 100 },
      ]);
      // The counts do not include subcategories: Food has 1 for the salt, and the rice counts
      // under Grains alone.
      expect(categories.map(({ id, productCount }) => `${id} ${productCount}`)).toEqual([
        "Food 1",
        "Hair 0",
        "Grains 1",
        "Dry 0",
      ]);
    });

    // By default lines are sorted by purchase value: L 500, M 100, rice and salt 40 each, gift 0.
    // Rice precedes salt because "Riz" sorts before "Sel". By margin the gift moves up to third,
    // as its 2 × 50 = 100 beats the 40 of rice and salt.
    test.each<[StockValuationOptions, string[]]>([
      [{}, ["L", "M", "rice", "salt", "gift"]],
      [{ sort: "NAME_ASC" }, ["gift", "L", "M", "rice", "salt"]],
      [{ sort: "STOCK_DESC" }, ["L", "rice", "salt", "gift", "M"]],
      [{ sort: "MARGIN_DESC" }, ["L", "M", "gift", "rice", "salt"]],
      [{ page: 9, pageSize: 2 }, ["gift"]],
      [{ includeZeroStock: true, query: "rie" }, ["none"]],
      [{ activity: "INACTIVE" }, ["L", "M"]],
      [{ activity: "ACTIVE" }, ["rice", "salt", "gift"]],
      [{ categoryId: "Food" }, ["rice", "salt"]],
      [{ categoryId: "Food", includeDescendants: false }, ["salt"]],
      [{ categoryId: "Hair" }, []],
      [{ query: "22" }, ["M"]],
      [{ query: "grossiste" }, ["rice"]],
      [{ query: "grains" }, ["rice"]],
      [{ query: "riz grossiste" }, ["rice"]],
      [{ query: "sel grossiste" }, []],
      [{ query: "riz cad" }, ["gift"]],
      [{ query: "_" }, []],
    ])("%j", async (options, ids) => {
      const { items } = await value(options);
      expect(items.map(({ productId, variantId }) => variantId ?? productId)).toEqual(ids);
    });

    // At 25 % included tax, a price of 50 is 40 before tax. Two units at no cost leave a margin of
    // 80, which is all of the value before tax, hence 10,000 basis points. The retail value stays
    // at 100, tax included.
    test("leaves included taxes out of the margin", async () => {
      insertTaxCategory("vat", [{ rateBps: 2500 }]);
      setTaxMode("INCLUDED", "vat");
      const { summary, items } = await value({ query: "cadeau" });
      expect(summary).toMatchObject({ retailValueCents: 100, potentialMarginCents: 80, marginRateBps: 10_000 });
      expect(items).toMatchObject([{ salePriceCents: 50, potentialMarginCents: 80 }]);
      // The shop is shared, so the tax mode is put back for whatever runs after this.
      setTaxMode("DISABLED");
    });

    // Holding `stock.read` alone is not enough. The second call uses the shop's default token,
    // which passes the permission checks and fails on the category instead.
    test("is for those who may see costs", async () => {
      await expect(value({}, shop.signInWith(["stock.read"]))).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
      await expect(value({ categoryId: "Nothing" })).rejects.toThrow(
        "NOT_FOUND: Catégorie introuvable pour ce magasin.",
      );
    });
  });
});
