/*
 * Checks which page somebody begins on, given the page open before and their permissions. The
 * expectations depend on the real routes and menu, so changing a guard or the menu's order can
 * change them.
 */
import { expect, test } from "vitest";
import { allPermissionKeys, type PermissionKey } from "../shared/access/permission-catalog.ts";
import { startPath } from "./start-page.ts";

test.each<[string, readonly PermissionKey[], string]>([
  ["/", allPermissionKeys, "/"],
  ["/", ["pos.access", "sales.read"], "/sales"],
  ["/", ["products.read"], "/products"],
  ["/", [], "/"],
  ["/reports", ["pos.access"], "/sales"],
  ["/settings", ["pos.access"], "/sales"],
  ["/settings", ["pos.access", "settings.read"], "/settings"],
  ["/sales/history/42", ["pos.access", "sales.read"], "/sales/history/42"],
  ["/returns/new", ["pos.access"], "/sales"],
  ["/sales", ["reports.sales.view"], "/"],
])("after %s, somebody with the permissions %j begins on %s", (openPath, permissions, path) => {
  const can = (key: PermissionKey) => permissions.includes(key);
  expect(startPath(openPath, { isTraining: false, can })).toBe(path);
  // Rows ending at the till are run again in training, where the missions take its place.
  if (path === "/sales") expect(startPath(openPath, { isTraining: true, can })).toBe("/training");
});
