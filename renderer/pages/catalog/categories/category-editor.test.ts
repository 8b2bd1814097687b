/*
 * Checks two rules of the category editor on small hand-built trees: which parents a category may
 * be given, and what the editor turns into after a deletion.
 */
import { expect, test } from "vitest";
import { buildCategoryTree, categoryPathLabel } from "../category-tree/category-tree.ts";
import type { CategoryRow } from "../records.ts";
import { availableParentNodes, creating, editing, idle, viewing, withoutCategory } from "./category-editor.ts";

/**
 * The name doubles as the id, so a `parentId` below is simply the parent's name.
 */
const row = (name: string, parentId: string | null = null) =>
  ({ id: name, name, parentId, description: null, active: true, productCount: 0 }) as CategoryRow;

test("offers every place outside the category's own branch, with digits in the order of text", () => {
  const tree = buildCategoryTree([row("Rayon 2"), row("rayon 10"), row("Eaux", "Rayon 2"), row("Plates", "Eaux")]);
  const places = (id: string) => availableParentNodes(tree, tree.byId.get(id)).map(categoryPathLabel);
  // "Plates" is missing too, since it lies under "Eaux". "rayon 10" comes before "Rayon 2" because
  // 1 sorts before 2 as text, whatever the case of the first letter.
  expect(places("Eaux")).toEqual(["rayon 10", "Rayon 2"]);
  expect(places("")).toEqual(["rayon 10", "Rayon 2", "Rayon 2 / Eaux", "Rayon 2 / Eaux / Plates"]);
});

test("a deletion closes only its own category, and no form keeps it as its parent", () => {
  expect(withoutCategory(editing(row("Eaux")), "Eaux")).toEqual(idle);
  expect(withoutCategory(viewing("Jus"), "Eaux")).toEqual(viewing("Jus"));
  expect(withoutCategory(creating("Eaux"), "Eaux")).toEqual(creating());
});
