/*
 * Fills one shop with generated trade and checks that the rows it leaves agree with each other.
 * The shop is shared and filled once, after its schema has been read. The queries for faulty rows
 * must find nothing, and the last test then adds a sale of its own to the same shop.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../main/database/client.ts";
import { sql } from "../main/database/layer/index.ts";
import { fillShop } from "../scripts/fill-shop.ts";
import { sell } from "./fixtures/sales.ts";
import { openTestShop, type TestShop } from "./shop.ts";

let shop: TestShop;
let definitions: unknown[];
/**
 * Sorted by name, so that the comparison does not depend on the order in which things were
 * created.
 */
const readDefinitions = () => getDatabaseClient().query(sql`SELECT sql FROM sqlite_schema ORDER BY name`);

beforeAll(async () => {
  shop = await openTestShop();
  definitions = readDefinitions();
  // Enough sales that the older ones are written directly.
  await fillShop({ products: 40, purchases: 20, customers: 10, sales: 1100, days: 3 });
}, 120_000);
afterAll(() => shop.close());

test.each([
  ["names a row that is missing", sql`pragma_foreign_key_check`],
  [
    "is not the sum of its payments",
    sql`Sale s WHERE totalCents <> (SELECT total(amountCents) FROM Payment WHERE saleId = s.id)`,
  ],
  [
    "lacks its tax lines",
    sql`Sale s WHERE taxTotalCents <> (SELECT total(taxAmountCents) FROM SaleTaxLine WHERE saleId = s.id)`,
  ],
  [
    "lies outside its cash day",
    sql`Sale s JOIN CashSession c ON c.id = s.cashSessionId WHERE s.createdAt < c.openedAt OR s.createdAt > c.closedAt`,
  ],
  [
    "has a stock that its ledger does not explain",
    sql`Product p WHERE stockQuantity <> (SELECT total(quantity) FROM StockMovement WHERE productId = p.id)`,
  ],
])("nothing in a filled shop %s", (_, faulty) => {
  // SQLite's `total` gives 0 and not NULL when there are no rows, so a sale without payments is
  // caught too.
  expect(getDatabaseClient().countFrom(faulty)).toBe(0);
});

test("a filled shop has all its indexes and triggers, and goes on selling", async () => {
  const { id: productId } = getDatabaseClient().get("Product", { kind: "SERVICE", active: true });
  await sell(shop, [{ productId, quantity: 1 }]);

  // The 1100 filled sales and the one just made.
  expect(getDatabaseClient().count("Sale")).toBe(1101);
  expect(readDefinitions()).toEqual(definitions);
});
