// What `openOtherTill` runs in the process that it starts.
import { getDatabasePath } from "../main/runtime/profile.ts";
import { openTestShop, type TestShop } from "./shop.ts";

let shop: TestShop;

/**
 * Has to finish before another export is called, since the others read `shop`. The shop itself
 * stays in this process: it holds functions, and what goes back to the caller is copied.
 */
export async function open() {
  shop = await openTestShop();
  return { token: shop.token, dataDirectory: shop.dataDirectory, databasePath: getDatabasePath() };
}

export const request: TestShop["requestUnchecked"] = (channel, payload) => shop.requestUnchecked(channel, payload);
export const signInWith: TestShop["signInWith"] = (permissions) => shop.signInWith(permissions);
export const setTime: TestShop["setTime"] = (date) => shop.setTime(date);
export const close: TestShop["close"] = () => shop.close();
