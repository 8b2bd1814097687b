import { afterAll, beforeAll, expect, test } from "vitest";
import { openTestShop, type TestShop } from "./shop.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("a shop answers as the page is answered, to each user by his rights", async () => {
  expect(await shop.request("runtime:getMode")).toMatchObject({ mode: "production" });
  const root = await shop.request("auth:getCurrentUser", { token: shop.token });
  expect(root.isRootSuperAdmin).toBe(true);
  const token = shop.signInWith(["sales.read"]);
  const { permissions } = await shop.request("auth:getCurrentUser", { token });
  expect(permissions).toEqual(["sales.read"]);
  await expect(shop.request("auth:getCurrentUser", { token: "x".repeat(64) })).rejects.toThrow(/^AUTH_REQUIRED: /);
});
