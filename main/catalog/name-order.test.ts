/*
 * Enters the same names in a shuffled order as products, services and categories of one test shop,
 * then checks that lists return them in dictionary order. The tests share that shop, and the
 * second adds another product, so the one that pages through all products has to run before it.
 * The last two check the sorting of product lines and that SQLite reads the order straight from an
 * index.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { compareNames } from "../../shared/name-order.ts";
import { nameRankFor } from "../../shared/searchable.ts";
import { insertProduct, storeId } from "../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { byName } from "./name-order.ts";
import type { ProductSearchOptions } from "./products/product-search.ts";

// Names on one line differ only in case and accents: the one that was entered first comes first.
const dictionary = [
  ["ACAI", "Açaí"],
  ["agua", "ÁGUA", "Água"],
  ["Ail"],
  ["Bœuf", "BOEUF"],
  ["bouillon"],
  ["écreme", "Écrémé"],
  ["Épices", "epices"],
  ["Éponge"],
  ["Huile d'olive", "Huile d’olive"],
  ["Huile de palme"],
  ["LIMÕES", "limões"],
  ["MAÏS"],
  ["Müsli"],
  ["oeufs", "Œufs"],
  ["Óleo"],
  ["Riz 5 kg"],
  ["rizière"],
  ["Zinc"],
];
const inOrder = dictionary.flat();
/**
 * Takes every fourth name, starting at index 3, then 1, 2 and 0, so that neighbours are entered
 * far apart.
 */
const entered = [3, 1, 2, 0].flatMap((rest) => inOrder.filter((_, index) => index % 4 === rest));
/**
 * Lines keep their order, and names within a line follow their entry. The line of agua has the
 * indexes 2, 3 and 4, entered as 3, 2, 4, and so becomes ÁGUA, agua, Água.
 */
const expected = dictionary.flatMap((names) => entered.filter((name) => names.includes(name)));

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  for (const name of entered) {
    insertProduct({ name });
    // With each name in both kinds, a list that mixed them would show names twice and fail.
    insertProduct({ name, kind: "SERVICE" });
    getDatabaseClient().insert("Category", { storeId: storeId(), name });
  }
});
afterAll(() => shop.close());

test("the pages of a list stand as in a dictionary, and show each article once", async () => {
  const searches: ProductSearchOptions[] = [{}, { query: "l" }, { kind: "SERVICE" }, { status: "LOW_STOCK" }];
  for (const options of searches) {
    const names: string[] = [];
    for (let page = 1; ; page++) {
      // Four to a page splits the three spellings of agua between the first two pages of the full
      // list. An order that left ties open could repeat or lose one there.
      const found = await shop.request("products:listPage", { token: shop.token, ...options, page, pageSize: 4 });
      names.push(...found.items.map(({ name }) => name));
      if (!found.hasNextPage) break;
    }
    const isFound = (name: string) => name.toLowerCase().includes(options.query ?? "");
    const rank = options.query ? nameRankFor(options.query) : () => 0;
    // The sort is stable, so names of equal rank stay in dictionary order.
    const inRank = expected.filter(isFound).toSorted((one, other) => rank(one) - rank(other));
    expect(names, JSON.stringify(options)).toEqual(inRank);
  }
});

test("other lists agree", async () => {
  // Spellings of one line keep their order of entry only because compareNames treats them as equal
  // and toSorted is stable.
  expect(entered.toSorted(compareNames)).toEqual(expected);
  const names = (rows: readonly { name: string }[]) => rows.map(({ name }) => name);
  expect(names(await shop.request("categories:list", { token: shop.token }))).toEqual(expected);
  const { id } = insertProduct(
    { name: "Zinc" },
    entered.map((name) => ({ name })),
  );
  expect(names((await shop.request("products:get", { token: shop.token, id })).variants)).toEqual(expected);
});

test("variants stay with their product where another one has the same name", () => {
  const line = (productId: string, productName: string, variantName: string | null) => ({
    productId,
    productName,
    variantName,
  });
  // Thé and the compare as equal, so the product's id has to separate them; otherwise the two Noir
  // would stand together. A null variant name counts as empty and comes first.
  const lines = [
    line("1", "Thé", null),
    line("1", "Thé", "Noir"),
    line("1", "Thé", "Vert"),
    line("2", "the", null),
    line("2", "the", "Noir"),
  ];
  expect(lines.toReversed().sort(byName)).toEqual(lines);
});

test("an index has the products in this order", async () => {
  const prepare = vi.spyOn(getDatabaseClient().connection, "prepare");
  await shop.request("products:listPage", { token: shop.token, pageSize: 7, activeOnly: true, uncategorized: true });
  // The spy still runs the real prepare, so this is the text that the request used. Zeros replace
  // its placeholders, and the plan can be read without binding values.
  const reading = prepare.mock.calls.map(([text]) => text).find((text) => text.includes("ORDER BY"));
  const plan = getDatabaseClient()
    .connection.prepare(`EXPLAIN QUERY PLAN ${reading?.replaceAll("?", "0")}`)
    .all();
  // Exactly one step: a separate sort would add a row to the plan.
  expect(plan).toEqual([expect.objectContaining({ detail: expect.stringMatching(/^SCAN p USING COVERING INDEX/) })]);
});
