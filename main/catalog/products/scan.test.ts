/*
 * Opens one test shop, fills it once with articles whose codes and names collide on purpose, and
 * sends scans through the products:resolveScan request. The cases cover the three outcomes of a
 * scan: one exact match, a refusal with its code and message, or a list of search results. They
 * only read, so they share the shop and its articles. An added article can change the results of
 * other cases, since a search looks at all of them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  insertProduct({ id: "coffee", name: "Café moulu", sku: "CAFE", barcode: "CAFE", purchasePriceCents: 60 });
  // TWICE is the barcode here and the sku of the tea below, which makes it ambiguous across the
  // two columns.
  insertProduct({ id: "beans", name: "Cafés en grains", sku: "BEANS", barcode: "TWICE" });
  insertProduct({ id: "tea", name: "Thé", sku: "TWICE" });
  insertProduct({ name: "Café ancien", active: false, sku: "OFF" });
  // A deleted product doesn't hold on to its code: MOVED now resolves to the variant "medium" of
  // the shirt.
  insertProduct({ name: "Retiré", sku: "MOVED", deletedAt: new Date() });
  insertProduct({ id: "cut", name: "Coupe café", kind: "SERVICE", barcode: "CUT" });
  insertProduct({ id: "shirt", name: "Chemise", sku: "SHIRT" }, [
    { id: "medium", barcode: "MOVED" },
    { barcode: "VOFF", active: false },
  ]);
  insertProduct({ name: "Pull", active: false }, [{ barcode: "PULL-M" }]);
  // Contains PULL-M without being it, so scanning "pull-m" must report the inactive product
  // instead of listing this one.
  insertProduct({ name: "Veste", barcode: "PULL-M2" });
  insertProduct({ id: "bread", name: "Pain", sku: "Art-011" });
  // Its name continues the number of Art-011, so it doesn't count as named by that code, and
  // "aRT-011" still finds the bread.
  insertProduct({ name: "Art-0110", sku: "Art-0110" });
  insertProduct({ name: "Grand pain", sku: "ART-014" });
  insertProduct({ name: "Brioche" }, [{ sku: "art-014" }]);
  insertProduct({ name: "Sel fin", sku: "SEL" });
  insertProduct({ name: "Sel5kg" });
  insertProduct({ name: "Poivre", sku: "POIVRE" });
  insertProduct({ name: "Épices" }, [{ name: "Poivre" }]);
});
afterAll(() => shop.close());

/**
 * `query` is unknown so that a case can send a number.
 */
const scan = (query: unknown, token = shop.token) => shop.requestUnchecked("products:resolveScan", { token, query });

test.each([
  [" CAFE ", "coffee", null],
  ["CUT", "cut", null],
  ["MOVED", "shirt", "medium"],
  // A scan with Caps Lock on.
  ["moved", "shirt", "medium"],
  ["aRT-011", "bread", null],
])("the code %s stands for one thing", async (code, productId, variantId) => {
  const { exactMatch, searchResults } = await scan(code);
  expect([exactMatch?.product.id, exactMatch?.variantId, searchResults]).toEqual([productId, variantId, []]);
});

test.each([
  ["TWICE", "PRODUCT_SCAN_AMBIGUOUS: Plusieurs produits ou variantes utilisent exactement ce code."],
  ["pull-m", "PRODUCT_INACTIVE: Ce produit est inactif et ne peut pas être vendu."],
  ["OFF", "PRODUCT_INACTIVE: Ce produit est inactif et ne peut pas être vendu."],
  ["PULL-M", "PRODUCT_INACTIVE: Ce produit est inactif et ne peut pas être vendu."],
  ["VOFF", "PRODUCT_VARIANT_INACTIVE: Cette variante est inactive et ne peut pas être vendue."],
  ["SHIRT", "PRODUCT_SCAN_VARIANT_REQUIRED: Sélectionnez une variante active de ce produit."],
  ["x".repeat(121), "PRODUCT_SCAN_INVALID: Le code scanner ne peut pas dépasser 120 caractères."],
  ["  ", "PRODUCT_SCAN_INVALID: Saisissez ou scannez un code produit."],
  [12, "PRODUCT_SCAN_INVALID: Le code scanner doit être une chaîne."],
])("the code %s is refused", async (code, answer) => {
  await expect(scan(code)).rejects.toThrow(answer);
});

test("a code that nothing has exactly finds active products by text", async () => {
  const found = async (code: string) => (await scan(code)).searchResults.map(({ id }) => id);
  // "Café ancien" is inactive and "Coupe café" is a service, so neither is listed.
  expect(await found("caf")).toEqual(["coffee", "beans"]);
  expect(await found("Café")).toEqual(["coffee", "beans"]);
  // Other capitals make a word no code where it can mean several things.
  expect(await found("cafe")).toEqual(["coffee", "beans"]);
  // In capitals this is the exact sku and asks for a variant; in small letters the product is
  // listed instead.
  expect(await found("shirt")).toEqual(["shirt"]);
  // Each word fits two articles: two skus that differ in capitals, a sku and the name "Sel5kg", a
  // sku and a variant's name.
  for (const word of ["Art-014", "sel", "poivre"]) expect(await found(word)).toHaveLength(2);
  expect(await found("nothing")).toEqual([]);
});

test("scanning needs the permission to read products, and shows no cost to who may not see it", async () => {
  const { exactMatch } = await scan("CAFE", shop.signInWith(["products.read"]));
  // The stored cost is 60, so 0 shows that it was hidden.
  expect(exactMatch?.product.purchasePriceCents).toBe(0);
  await expect(scan("CAFE", shop.signInWith(["services.manage"]))).rejects.toThrow("Permission insuffisante.");
});
