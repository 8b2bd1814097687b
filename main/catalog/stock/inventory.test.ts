/*
 * Checks the inventory overview, the low-stock list, single stock readings and the movement
 * journal through requests to one test shop. The products inserted at the start serve all tests,
 * and most expected numbers are sums over them, so a changed quantity, price or threshold shifts
 * several results. Later tests add products and movements of their own, after the overview has
 * been counted, so the order of the tests matters.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { insertProduct, storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { InventoryOverviewOptions } from "./inventory-overview.ts";
import type { MovementFilter } from "./stock-journal.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  const category = getDatabaseClient().insert("Category", { storeId: storeId(), name: "Épicerie" }).id;
  // Worth 8 × 50 = 400 cents. The small initial shows that sorting ignores case.
  insertProduct({
    id: "rice",
    name: "riz",
    sku: "RIZ",
    stockQuantity: 8,
    purchasePriceCents: 50,
    categoryId: category,
  });
  // The quantity equals the threshold, which still counts as low. Worth 5 × 10 = 50 cents.
  insertProduct({ id: "salt", name: "Sel", stockQuantity: 5, lowStockThreshold: 5, purchasePriceCents: 10 });
  // Out of stock and on sale; its accents serve the sorting and the search.
  insertProduct({ id: "milk", name: "Écrémé", stockQuantity: 0 });
  // Also at 0 but inactive, so it is tracked without counting as out of stock.
  insertProduct({ id: "tea", name: "Thé", stockQuantity: 0, active: false });
  // This deleted product and the service below must not appear in the inventory.
  insertProduct({ id: "gone", name: "Ancien", deletedAt: new Date() });
  insertProduct({ id: "cut", name: "Coupe", kind: "SERVICE" });
  // The 13 is 3 + 0 + 10, without the 7 of the deleted size. At 100 cents each this is worth 1300.
  insertProduct({ id: "shirt", name: "Chemise", stockQuantity: 13, lowStockThreshold: 20, purchasePriceCents: 100 }, [
    { id: "M", name: "M", barcode: "619", stockQuantity: 3 },
    { id: "L", name: "L", stockQuantity: 0 },
    { id: "XL", name: "XL", stockQuantity: 10, active: false },
    { id: "old", name: "S", stockQuantity: 7, deletedAt: new Date() },
  ]);
});
afterAll(() => shop.close());

describe("the overview", () => {
  const overview = (options: InventoryOverviewOptions = {}, token = shop.token) =>
    shop.request("stock:getInventoryOverview", { token, ...options });
  const labels = async (options: InventoryOverviewOptions) =>
    (await overview(options)).targets.map(({ label }) => label);

  test("counts what is tracked and lists products before their variants, as in a dictionary", async () => {
    const { summary, targets, targetTotal, query } = await overview();
    // Tracked are rice, salt, milk, tea and three shirt sizes. Salt is low; milk and size L are
    // out. The value is 400 + 50 + 1300 = 1750.
    expect(summary).toEqual({ trackedItemCount: 7, lowStockCount: 1, outOfStockCount: 2, stockValueCents: 1750 });
    // One more than the tracked items, because the shirt also has a line for the whole product.
    expect([targetTotal, query]).toEqual([8, ""]);
    // Écrémé stands between Chemise and riz, and riz before Sel, which an order by character codes
    // would not give.
    expect(targets.map(({ key }) => key)).toEqual([
      "product:shirt",
      "variant:shirt:L",
      "variant:shirt:M",
      "variant:shirt:XL",
      "product:milk",
      "product:rice",
      "product:salt",
      "product:tea",
    ]);
    expect(targets[0]).toMatchObject({
      label: "Chemise (toutes variantes)",
      stockQuantity: 13,
      stockTrackingMode: "AGGREGATED_VARIANTS",
      stockStatus: "LOW_STOCK",
      writable: false,
    });
    // Size XL is inactive but can still receive movements, and its cost is that of the shirt.
    expect(targets[3]).toMatchObject({ label: "Chemise - XL", active: false, writable: true, purchasePriceCents: 100 });
    expect(targets[5]).toMatchObject({ stockTrackingMode: "PRODUCT", categoryName: "Épicerie", writable: true });
  });

  test("finds by the texts of products and variants, and keeps what was chosen", async () => {
    // The barcode belongs to size M, yet the line of the whole shirt is found with it. Spaces
    // around the search do not count.
    expect(await labels({ query: " 619 " })).toEqual(["Chemise (toutes variantes)", "Chemise - M"]);
    expect(await labels({ query: "Chemise - M" })).toEqual(["Chemise (toutes variantes)", "Chemise - M"]);
    expect(await labels({ query: "ecreme" })).toEqual(["Écrémé"]);
    // An underscore is a wildcard in LIKE; here it must be taken literally, and no text contains
    // one.
    expect(await labels({ query: "_" })).toEqual([]);
    expect((await overview({ pageSize: 2 })).targetTotal).toBe(8);
    // The last three are a deleted product, a service and a deleted variant, so only rice and size
    // XL join the match.
    const selectedTargets = [
      { productId: "rice" },
      { productId: "shirt", variantId: "XL" },
      { productId: "gone" },
      { productId: "cut" },
      { productId: "shirt", variantId: "old" },
    ];
    expect(await labels({ query: "Sel", selectedTargets })).toEqual(["Chemise - XL", "riz", "Sel"]);
    // The shirt's own line, its three sizes and Sel make five.
    expect(await labels({ query: "Sel", selectedTargets: [{ productId: "shirt" }] })).toHaveLength(5);
  });

  test("never cuts off what has exactly the searched code", async () => {
    // Both the shirt and size M match, but only M carries the code itself, so it takes the single
    // place.
    const { targets } = await overview({ query: "619", pageSize: 1 });
    expect(targets.map(({ key }) => key)).toEqual(["variant:shirt:M"]);
  });

  test("hides costs from those who may not see them", async () => {
    const { summary, targets } = await overview({}, shop.signInWith(["stock.read"]));
    // The nine zeros are the stock value and the prices of the eight lines.
    expect([summary.stockValueCents, ...targets.map((target) => target.purchasePriceCents)]).toEqual(Array(9).fill(0));
  });
});

test("what runs out is listed first, as long as it is on sale", async () => {
  // Tea and size XL are inactive and missing here. The shirt as a whole is missing too, although
  // its 13 is below its threshold of 20: only its sizes are listed.
  const items = await shop.request("stock:getLowStockProducts", { token: shop.signInWith(["stock.low_stock.read"]) });
  expect(items.map(({ productName, variantName, stockStatus }) => [productName, variantName, stockStatus])).toEqual([
    ["Chemise", "L", "OUT_OF_STOCK"],
    ["Écrémé", null, "OUT_OF_STOCK"],
    ["Sel", null, "LOW_STOCK"],
  ]);
  // A limited list must be the beginning of the full one, in the same order.
  for (const limit of [1, 2, 3]) {
    expect(await shop.request("stock:getLowStockProducts", { token: shop.token, limit })).toEqual(
      items.slice(0, limit),
    );
  }
});

test("the stock of a product with variants is judged variant by variant", async () => {
  const stock = async (productId: string, variantId?: string) => {
    const shown = await shop.request("stock:getProductStock", { token: shop.token, productId, variantId });
    return [shown.stockTrackingMode, shown.stockQuantity, shown.stockStatus, shown.isOutOfStock, shown.active];
  };
  // Its only variant is deleted, so the stored 4 must not show. It reads 0 and yet is not out of
  // stock, since no variant has run out; `all out` reads 0 as well and is.
  insertProduct({ id: "empty", hasVariants: true, stockQuantity: 4 }, [{ deletedAt: new Date() }]);
  insertProduct({ id: "all out" }, [{ stockQuantity: 0 }, { stockQuantity: 0 }]);
  expect(await stock("shirt")).toEqual(["AGGREGATED_VARIANTS", 13, "LOW_STOCK", false, true]);
  expect(await stock("all out")).toEqual(["AGGREGATED_VARIANTS", 0, "OUT_OF_STOCK", true, true]);
  expect(await stock("empty")).toEqual(["AGGREGATED_VARIANTS", 0, "IN_STOCK", false, true]);
  expect(await stock("shirt", "XL")).toEqual(["VARIANT", 10, "IN_STOCK", false, false]);
  expect(await stock("tea")).toEqual(["PRODUCT", 0, "OUT_OF_STOCK", true, false]);
  await expect(stock("cut")).rejects.toThrow(/^SERVICE_HAS_NO_STOCK: /);
});

describe("the journal of movements", () => {
  // Runs after the outer setup, so the products these movements refer to exist already.
  beforeAll(() => {
    const db = getDatabaseClient();
    const { id: createdById } = db.get("User", { isRootSuperAdmin: true });
    const common = { storeId: storeId(), createdById, type: "IN", sourceType: "MANUAL", quantity: 1 } as const;
    // Month 2 is March. The hours are in UTC, so the date filters below do not depend on the
    // machine's time zone.
    const at = (hour: number) => new Date(Date.UTC(2026, 2, 1, hour));
    // Movements 3 and 4 share one time, which shows how ties are ordered. Movement 5 is the newest
    // but belongs to a service, so no filter below finds it.
    for (const movement of [
      { ...common, id: "1", productId: "rice", reason: "Livraison 100%", createdAt: at(8) },
      {
        ...common,
        id: "2",
        productId: "shirt",
        variantId: "M",
        reference: "TV-XL-01",
        reason: "Livraison",
        createdAt: at(9),
      },
      { ...common, id: "3", productId: "rice", type: "OUT", quantity: -2, reason: "Vente", createdAt: at(10) } as const,
      { ...common, id: "4", productId: "salt", type: "SYNC_BASELINE", reason: "Départ", createdAt: at(10) } as const,
      { ...common, id: "5", productId: "cut", reason: "Livraison", createdAt: at(11) },
    ]) {
      db.insert("StockMovement", movement);
    }
  });
  const journal = (filter: MovementFilter) => shop.request("stock:getMovements", { token: shop.token, ...filter });

  // Each row gives a filter, the expected ids in order, and the total of all pages. The newest
  // come first, and at equal times the higher id: 4 before 3. A page past the end is empty but
  // keeps the total. Both date limits are included, so 9 to 10 o'clock gives 2, 3 and 4. "%" is
  // literal and finds only "Livraison 100%". Words may match in different fields: "livraison riz"
  // takes one from the reason and one from the product. "chemise xl" finds nothing, although
  // movement 2 has XL in its reference.
  test.each<[MovementFilter, string, number]>([
    [{}, "4321", 4],
    [{ type: "ALL", page: 2, pageSize: 3 }, "1", 4],
    [{ page: 9 }, "", 4],
    [{ type: "IN" }, "21", 2],
    [{ variantId: null }, "431", 3],
    [{ productId: "shirt", variantId: "M" }, "2", 1],
    [{ productId: "rice" }, "31", 2],
    [{ dateFrom: "2026-03-01T09:00:00Z", dateTo: "2026-03-01T10:00:00.000Z" }, "432", 3],
    [{ createdById: "nobody" }, "", 0],
    [{ query: "%" }, "1", 1],
    [{ query: "619" }, "2", 1],
    [{ query: "chemise" }, "2", 1],
    [{ query: "chemise - m" }, "2", 1],
    [{ query: "vente" }, "3", 1],
    [{ query: "livraison riz" }, "1", 1],
    [{ query: "chemise xl" }, "", 0],
  ])("%j", async (filter, ids, total) => {
    const page = await journal(filter);
    // Joining the ids checks their order along with their presence.
    expect([page.items.map(({ id }) => id).join(""), page.total]).toEqual([ids, total]);
  });

  test("names what moved, and wants times in UTC", async () => {
    // An outgoing quantity stays negative, with its size given separately, and the time arrives as
    // text.
    expect((await journal({ type: "OUT" })).items).toMatchObject([
      {
        productName: "riz",
        variantName: null,
        quantity: -2,
        absoluteQuantity: 2,
        createdAt: "2026-03-01T10:00:00.000Z",
      },
    ]);
    // A time with an offset is refused even though it names a definite moment; the accepted ones
    // above end in Z.
    await expect(journal({ dateFrom: "2026-03-01T09:00:00+01:00" })).rejects.toThrow("Données invalides.");
  });
});
