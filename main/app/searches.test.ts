/*
 * Sends an overlong search text through many listing channels of one shared test shop and expects
 * an empty list from each.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Channel } from "../../bridge/types.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test.each<Channel>([
  "audit:list",
  "cashDrawer:list",
  "cashOperations:list",
  "cloudApi:listLogs",
  "customers:list",
  "customers:search",
  "labels:listProducts",
  "products:list",
  "products:listPage",
  "promotions:list-active-prices",
  "returns:list",
  "sales:list",
  "services:listPage",
  "stock:getInventoryOverview",
  "stock:getMovements",
  "stock:getValuation",
  "suppliers:list",
])("%s finds nothing by a long text that was pasted by mistake, and does not refuse it", async (channel) => {
  // The channels differ in what they call the search field.
  const name = /^(audit|cash|cloudApi|suppliers)/.test(channel) ? "search" : "query";
  // 12,000 characters, with the percent sign that SQL LIKE treats as a wildcard.
  const reply = await shop.requestUnchecked(channel, { token: shop.token, [name]: "mot % ".repeat(2000) });
  // Some replies may be the list itself and others an object that holds it; this accepts both.
  expect(Object.values({ reply, ...Object(reply) })).toContainEqual([]);
});
