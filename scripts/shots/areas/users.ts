/*
 * Lists the pictures of the users page and one of the audit page. Each opens a path and then
 * clicks through to the wanted tab, row or dialog, with selectors shared between the entries. No
 * entry arranges data, so the rows and roles must already exist in the shop.
 */
import type { Page } from "playwright-core";
import { press, type Screen } from "../screen.ts";

/**
 * Positions count from 1, as nth-child does: tab(2) leads to the roles.
 */
const tab = (position: number) => `.tabs button:nth-child(${position})`;
const secondUser = "tbody tr:nth-child(2)";
const lastRole = ".records li:last-child button";

async function searchPermissions(page: Page) {
  // The same clicks as "users-roles", since the search field is filled only after a role is open.
  await press(tab(2), lastRole, ".tree input:enabled")(page);
  await page.locator(".tree-search input").click();
  await page.locator(".tree-search input").fill("backup");
}

export const screens: readonly Screen[] = [
  { name: "users-account", path: "/users", act: press(secondUser) },
  { name: "users-new", path: "/users", act: press(secondUser, ".page-head .primary", ".card footer .primary") },
  { name: "users-pin", path: "/users", act: press(secondUser, "[name=resetPin]") },
  { name: "users-roles", path: "/users", act: press(tab(2), lastRole, ".tree input:enabled") },
  { name: "users-permissions", path: "/users", act: searchPermissions },
  { name: "users-security-log", path: "/users", act: press(tab(3)) },
  { name: "users-audit", path: "/users", act: press(tab(4)) },
  { name: "audit-detail", path: "/audit", act: press("tbody tr[tabindex]") },
];
