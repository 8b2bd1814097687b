/*
 * Checks how the flat list becomes a tree and what the three searches over it return. Short texts
 * are turned into rows, and trees and id sets are turned back into strings, so that each case can
 * be read on one line. The cases for building come first with rows of their own; those for
 * searching share one small tree of drinks.
 */
import { describe, expect, test } from "vitest";
import type { CategoryRow } from "../records.ts";
import {
  buildCategoryTree,
  type CategoryTreeNode,
  categoryPathLabel,
  filterCategoryTree,
  firstFoundCategory,
  pickableCategoryIds,
} from "./category-tree.ts";

/** "Boissons", "Sodas < Boissons", "-Vins < Boissons" for an inactive one; each holds one product. */
const rows = (...texts: string[]): CategoryRow[] =>
  texts.map((text) => {
    // Only the first hyphen is dropped, wherever it stands, so other names here must do without
    // one. The name is also the id and must be unique: "-Vins < Boissons" gives the id Vins, the
    // parent Boissons and active false.
    const [name = "", parentId = null] = text.replace("-", "").split(" < ");
    return { id: name, parentId, name, description: null, active: !text.startsWith("-"), productCount: 1 };
  });

/**
 * Children stand in brackets after their parent, so A with B and C below it is drawn as "A(B C)".
 */
const drawn = (nodes: CategoryTreeNode[]): string =>
  nodes.map(({ category, children }) => category.name + (children.length ? `(${drawn(children)})` : "")).join(" ");

describe("the tree", () => {
  // In the circle, Z is the only real root and comes first. Then A, the first by name that is
  // left, is opened: B lies below it, and B leaves out A, which is already on its path, but keeps
  // C.
  test.each([
    ["a parent that is gone leaves its children at the top", ["Sodas < Boissons"], "Sodas"],
    ["numbers count as numbers", ["Rayon 10", "rayon 2", "Rayon 1"], "Rayon 1 rayon 2 Rayon 10"],
    ["accents and case don't order", ["Fruits", "Épicerie", "eau"], "eau Épicerie Fruits"],
    ["a circle is opened at its first name", ["B < A", "A < B", "C < B", "Z"], "Z A(B(C))"],
    ["nobody is their own parent", ["A < A"], "A"],
  ])("%s", (_, texts, expected) => {
    expect(drawn(buildCategoryTree(rows(...texts)).roots)).toBe(expected);
  });

  test("each node knows its path and what lies below", () => {
    const { byId } = buildCategoryTree(rows("A", "B < A", "C < A", "D < B", "E < B", "F < B"));
    // B counts 1 + 3 and C counts 1 + 0, which makes five below A. The products are A's own one,
    // four from the branch of B and one from C.
    expect(byId.get("A")).toMatchObject({ depth: 0, descendantCount: 5, branchProductCount: 6 });
    expect(byId.get("B")?.descendantIds).toEqual(new Set(["D", "E", "F"]));
    expect(categoryPathLabel(byId.get("F") as CategoryTreeNode)).toBe("A / B / F");
  });
});

/**
 * Vins is inactive below an active parent, while Vide is inactive and stands alone at the root, so
 * the two show when an inactive category brings others into view.
 */
const drinks = buildCategoryTree(rows("Boissons", "Sodas < Boissons", "Colas < Sodas", "-Vins < Boissons", "-Vide"));
const names = (ids: Set<string>) => [...ids].sort().join(" ");

test("the workspace shows what matches, with what it hangs from", () => {
  const { visibleIds, matchingIds } = filterCategoryTree(drinks, "", "INACTIVE");
  expect([names(visibleIds), names(matchingIds)]).toEqual(["Boissons Vide Vins", "Vide Vins"]);
  // Blanks and case are ignored. Colas is absent because this filter looks at a category's own
  // name and description, not at its path.
  expect(names(filterCategoryTree(drinks, " SODA", "ALL").visibleIds)).toBe("Boissons Sodas");
});

test.each([
  ["only active categories", {}, "Boissons Colas Sodas"],
  ["the value, even inactive", { value: "Vins" }, "Boissons Colas Sodas Vins"],
  ["everything, where inactive ones may be chosen", { allowInactiveSelection: true }, "Boissons Colas Sodas Vide Vins"],
  ["what lies in a category that is searched", { query: "sodas" }, "Boissons Colas Sodas"],
  ["a search across levels", { query: "sodas / co" }, "Boissons Colas Sodas"],
  ["nothing", { query: "thé" }, ""],
])("the picker shows %s", (_, options, expected) => {
  // The options of each case are spread last and so replace the defaults. Here a search goes over
  // the whole path, which is why "sodas" also brings Colas.
  expect(names(pickableCategoryIds(drinks, { value: "", query: "", allowInactiveSelection: false, ...options }))).toBe(
    expected,
  );
});

test.each([
  ["sodas", "Sodas"],
  ["so", "Sodas"],
  ["soda cola", "Colas"],
  ["vin", undefined],
  [" ", undefined],
])("Enter after %j chooses %s", (query, expected) => {
  // "sodas" fits the path of Colas as well, but the better name wins. "soda cola" needs both
  // words, and only the path of Colas has them; Vins is inactive, and a blank query chooses
  // nothing.
  expect(firstFoundCategory(drinks, { query, allowInactiveSelection: false })?.name).toBe(expected);
});
