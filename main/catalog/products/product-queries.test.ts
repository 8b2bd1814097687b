/*
 * Checks the product read requests against one shop filled once with a small catalogue: filters
 * and paging of the list, the ranking of search results, the shown stock, and what a permission
 * opens. Requests go through the shop with a session token, while the fixtures are written
 * straight into the database. The tests share that database and some add products of their own, so
 * the list cases, which count on exactly five live products besides the service, have to run
 * before the tests below them.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { ProductSearchOptions } from "./product-search.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  const category = getDatabaseClient().insert("Category", { storeId: storeId(), name: "Épicerie" }).id;
  // The percent sign lets a later case prove that a search takes it literally and not as a
  // wildcard.
  insertProduct({ id: "coffee", name: "Café 100%", sku: "CAF", categoryId: category, purchasePriceCents: 60 });
  insertProduct({ id: "milk", name: "Lait", stockQuantity: 5, lowStockThreshold: 5 });
  insertProduct({ id: "bread", name: "Pain", stockQuantity: 6, lowStockThreshold: 5 });
  insertProduct({ id: "tea", name: "Thé", active: false, stockQuantity: 9 });
  insertProduct({ id: "gone", name: "Café ancien", deletedAt: new Date() });
  insertProduct({ id: "cut", name: "Coupe", kind: "SERVICE", stockQuantity: 4 });
  // The row's 13 is the sum of the live variants, 3 + 0 + 10, with the inactive XL included. What
  // is shown leaves XL out and gives 3.
  insertProduct({ id: "shirt", name: "Chemise", stockQuantity: 13, lowStockThreshold: 99 }, [
    { name: "M", sku: "CH-M", stockQuantity: 3 },
    { name: "L", stockQuantity: 0 },
    { name: "XL", active: false, stockQuantity: 10 },
    { name: "Ancienne", sku: "OLD", deletedAt: new Date() },
  ]);
});
afterAll(() => shop.close());

const list = async (options: ProductSearchOptions, token = shop.token) =>
  (await shop.request("products:listPage", { token, ...options })).items.map(({ id }) => id);

describe("the list of products", () => {
  // Without a kind the service "cut" stays out, and the order is by name, Café to Thé. Milk is low
  // because 5 equals its threshold, and bread at 6 is not. With INACTIVE, activeOnly wins over the
  // status. Three names contain "a" (Café, Lait, Pain), so the second page of two holds only
  // bread.
  test.each<[ProductSearchOptions, string[]]>([
    [{}, ["coffee", "shirt", "milk", "bread", "tea"]],
    [{ kind: "SERVICE" }, ["cut"]],
    [{ kind: "SERVICE", status: "LOW_STOCK" }, []],
    [{ status: "LOW_STOCK" }, ["coffee", "shirt", "milk"]],
    [{ status: "INACTIVE" }, ["tea"]],
    [{ status: "INACTIVE", activeOnly: true }, ["coffee", "shirt", "milk", "bread"]],
    [{ query: " ch-m " }, ["shirt"]],
    [{ query: "old" }, []],
    [{ query: "the" }, ["tea"]],
    [{ query: "Chemise - XL" }, ["shirt"]],
    [{ query: "ch-m chem" }, ["shirt"]],
    [{ query: "Chemise - Ancienne" }, []],
    [{ query: "%" }, ["coffee"]],
    [{ query: "a", page: 2, pageSize: 2 }, ["bread"]],
    [{ page: 9 }, []],
    [{ categoryId: null }, ["coffee", "shirt", "milk", "bread", "tea"]],
    [{ categoryId: "none", uncategorized: true }, ["shirt", "milk", "bread", "tea"]],
  ])("%o", async (options, ids) => {
    expect(await list(options)).toEqual(ids);
  });

  test("tells where in the list a page stands", async () => {
    const page = (options: object) => shop.request("products:listPage", { token: shop.token, ...options });
    const { items: _, ...second } = await page({ page: 2, pageSize: 2 });
    // Five products at two a page make three pages, the last one partly filled.
    expect(second).toEqual({ total: 5, page: 2, pageSize: 2, totalPages: 3, hasNextPage: true, hasPreviousPage: true });
    // An empty result still counts as one page.
    expect(await page({ query: "nothing" })).toMatchObject({ total: 0, totalPages: 1, hasNextPage: false });
    await expect(page({ pageSize: 101 })).rejects.toThrow("Données invalides.");
  });
});

test("a search lists the product with exactly this code first, however many others contain it", async () => {
  insertProduct({ id: "simple", name: "Zeste", sku: "12A" });
  insertProduct({ id: "varied", name: "Zeste" }, [{ barcode: "12B" }]);
  for (let number = 10; number < 60; number++) insertProduct({ sku: `${number}12A`, barcode: `${number}12B` });
  const [simple, ...others] = await shop.request("products:list", { token: shop.token, query: "12a" });
  // 51 products match "12a", but the unpaged list stops at 50: the exact code and 49 others.
  expect([simple?.id, others.length]).toEqual(["simple", 49]);
  expect((await list({ query: " 12b ", pageSize: 2 }))[0]).toBe("varied");
});

test("the article with exactly this name comes first, and then those whose names begin with it", async () => {
  for (let number = 10; number < 70; number++) insertProduct({ name: `Allumettes Fleur d’Eau ${number}` });
  for (const name of ["Eau de Javel", "EAU"]) insertProduct({ name });
  const found = await shop.request("products:list", { token: shop.token, query: "eau" });
  // The two better matches were inserted last, so their place comes from the ranking and not from
  // the order of insertion.
  expect(found.slice(0, 3).map(({ name }) => name)).toEqual(["EAU", "Eau de Javel", "Allumettes Fleur d’Eau 10"]);
});

test("the shown stock counts what can be sold", async () => {
  const shown = async (id: string) => {
    const product = await shop.request("products:get", { token: shop.token, id });
    return [product.stockTrackingMode, product.stockQuantity, product.stockStatus, product.isLowStock];
  };
  expect(await shown("coffee")).toEqual(["PRODUCT", 0, "OUT_OF_STOCK", true]);
  expect(await shown("milk")).toEqual(["PRODUCT", 5, "LOW_STOCK", true]);
  expect(await shown("bread")).toEqual(["PRODUCT", 6, "IN_STOCK", false]);
  expect(await shown("cut")).toEqual(["NONE", 0, "NOT_TRACKED", false]);
  expect(await shown("shirt")).toEqual(["AGGREGATED_VARIANTS", 3, "LOW_STOCK", true]);
  // The row says 4, but its only variant is inactive, so nothing can be sold.
  insertProduct({ id: "hat", stockQuantity: 4, active: false }, [{ active: false, stockQuantity: 4 }]);
  expect(await shown("hat")).toEqual(["AGGREGATED_VARIANTS", 0, "OUT_OF_STOCK", true]);
});

test("who may see products, services and costs", async () => {
  const seller = shop.signInWith(["products.read"]);
  const stylist = shop.signInWith(["services.manage"]);
  const get = (token: string, id: string) => shop.request("products:get", { token, id });
  expect(await get(shop.token, "coffee")).toMatchObject({ purchasePriceCents: 60, categoryName: "Épicerie" });
  // Without the permission to see costs, the answer carries 0 and the request does not fail.
  expect(await get(seller, "coffee")).toMatchObject({ purchasePriceCents: 0 });
  expect(await list({ kind: "SERVICE" }, stylist)).toEqual(["cut"]);
  await expect(list({}, stylist)).rejects.toThrow("Permission insuffisante.");
  await expect(get(stylist, "coffee")).rejects.toThrow("Permission insuffisante.");
  // A deleted product is reported as not found even to a user who may not read products, because
  // the lookup comes before the permission check.
  await expect(get(stylist, "gone")).rejects.toThrow("Produit introuvable.");
});
