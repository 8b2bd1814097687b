/*
 * Pictures the services and the category tree. The screens of categories open "Eaux", which the
 * demonstration data does not bring: prepare adds it with two children before the first picture,
 * so its name there and in the selectors must stay the same.
 */
import type { TestShop } from "../../../test/shop.ts";
import { press, type Screen } from "../screen.ts";

/**
 * The title must match in full, so "Eaux" does not also find "Eaux minérales" or "Eaux en sachet".
 */
const category = (name: string) => `[role=treeitem] button:has(b[title="${name}"])`;
const firstService = "button[aria-description]";

export const screens: readonly Screen[] = [
  { name: "services", path: "/services", act: press(".chips button:nth-child(3)", ".chips button") },
  { name: "services-editor", path: "/services", act: press(firstService) },
  { name: "services-section", path: "/services", act: press(".chips button:nth-child(3)", ".chips + .button") },
  { name: "categories", path: "/categories" },
  { name: "categories-opened", path: "/categories", act: press(category("Eaux")) },
  {
    name: "categories-form",
    path: "/categories",
    act: press(category("Eaux"), "aside footer .button", "[name=description]"),
  },
  { name: "categories-move", path: "/categories", act: press(category("Eaux"), "aside footer .button:last-child") },
];

/** A branch of three levels, with a category that is out of use. */
export async function prepare(shop: TestShop, token: string): Promise<void> {
  const add = (name: string, parentId: string | undefined, active = true) =>
    shop.request("categories:save", { token, category: { name, parentId, active } });
  // If this category were not found, "Eaux" would be saved without a parent and the branch would
  // lose its top level.
  const drinks = (await shop.request("categories:list", { token })).find(({ name }) => name === "Boissons");
  const waters = await add("Eaux", drinks?.id);
  await add("Eaux minérales", waters.id);
  await add("Eaux en sachet", waters.id, false);
}
