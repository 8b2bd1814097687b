/*
 * Checks the two decisions of the navigation module: which entries a viewer sees, and on which
 * paths the sidebar hides.
 */
import { expect, test } from "vitest";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { isAutoHideSidebarRoute, isItemShown, navGroups } from "./navigation.ts";

/**
 * Runs the real groups through isItemShown and keeps their order, which the check for the first
 * training entry relies on.
 */
const shownTo = (permissions: readonly PermissionKey[], isTraining = false) =>
  navGroups
    .flatMap(({ items }) => items)
    .filter((item) => isItemShown(item, { isTraining, can: (key) => permissions.includes(key) }))
    .map(({ to }) => to);

test("people see the pages that they have a right to", () => {
  // The dashboard asks for no permission and so remains for somebody without any.
  expect(shownTo([])).toEqual(["/"]);
  expect(shownTo(["pos.access", "products.read"])).toEqual(
    expect.arrayContaining(["/cash", "/products", "/categories"]),
  );
  expect(shownTo(["audit.read"])).toContain("/users");
  expect(shownTo(["settings.read", "suppliers.read"])).toEqual(expect.arrayContaining(["/settings", "/suppliers"]));
  expect(shownTo([], true)[0]).toBe("/training");
});

// Undefined lets the default list apply, while an empty list switches hiding off everywhere.
// "/products-old" guards the boundary of a path segment, and "/labels" shows that enabling a route
// is not enough if it can't be hidden.
test.each([
  ["/sales", undefined, true],
  ["/sales", [], false],
  ["/sales/history", ["/sales"], false],
  ["/sales/history/42", ["/sales/history"], true],
  ["/products/new", ["/products"], true],
  ["/products-old", ["/products"], false],
  ["/labels", ["/labels"], false],
])("on %s with %j the menu hides: %s", (path, enabled, hides) => {
  expect(isAutoHideSidebarRoute(path, enabled)).toBe(hides);
});
