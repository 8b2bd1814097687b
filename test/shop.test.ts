/*
 * Checks the test shop that other tests build on: its replies and refusals by user, its payload
 * types, its data after a restart, and its separation from a second shop in another process. The
 * tests share one variable, and the third closes its shop and puts a newly opened one there. The
 * last test compares both processes, each with a database of its own.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../main/database/client.ts";
import type * as products from "./fixtures/products.ts";
import { openOtherTill } from "./other-till.ts";
import { openTestShop, type TestShop } from "./shop.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("a shop answers as the page is answered, to each user by their permissions", async () => {
  expect(await shop.request("runtime:getMode")).toMatchObject({ mode: "production" });
  const root = await shop.request("auth:getCurrentUser", { token: shop.token });
  expect(root.isRootSuperAdmin).toBe(true);
  const token = shop.signInWith(["sales.read"]);
  const { permissions } = await shop.request("auth:getCurrentUser", { token });
  expect(permissions).toEqual(["sales.read"]);
  await expect(shop.request("auth:getCurrentUser", { token: "x".repeat(64) })).rejects.toThrow(/^AUTH_REQUIRED: /);
});

test("a wrong payload compiles only where it is meant", async () => {
  const payload = { token: shop.token, page: "first" };
  // @ts-expect-error: a page is a number.
  await expect(shop.request("suppliers:list", payload)).rejects.toThrow(/VALIDATION_ERROR: /);
  // The two names run the same function, so the service refuses both alike; the difference exists
  // for the compiler.
  await expect(shop.requestUnchecked("suppliers:list", payload)).rejects.toThrow(/VALIDATION_ERROR: /);
});

test("a shop that is opened again still has its data", async () => {
  const { id } = await shop.request("categories:save", { token: shop.token, category: { name: "Boissons" } });
  await shop.close();
  // Goes into the shared variable, so that `afterAll` closes this one. Opening signs the root in
  // again, hence the new token below.
  shop = await openTestShop();
  expect(await shop.request("categories:list", { token: shop.token })).toMatchObject([{ id }]);
});

test("another till has its own store, data and clock", async () => {
  const other = await openOtherTill();
  try {
    // A minute ahead, so that a product stamped with the real time could not pass for one stamped
    // by the other till's stopped clock.
    const time = new Date(Date.now() + 60_000);
    await other.setTime(time);
    const fixtures = other.module<typeof products>(new URL("./fixtures/products.ts", import.meta.url));
    const { id, storeId } = await fixtures.insertProduct({ name: "Riz" });
    expect(other.database.get("Product", { id }).createdAt).toEqual(time);
    expect(await other.request("products:list", { token: other.token })).toMatchObject([{ name: "Riz" }]);
    await expect(other.request("products:list", { token: shop.token })).rejects.toThrow(/^AUTH_REQUIRED: /);
    expect(getDatabaseClient().count("Product")).toBe(0);
    expect(getDatabaseClient().count("Store", { id: storeId })).toBe(0);
  } finally {
    await other.close();
  }
});
