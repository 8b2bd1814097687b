// The tree of categories, made from the flat list that the service sends.
import { nameRankFor, searchFor } from "../../../../shared/searchable.ts";
import type { CategoryRow } from "../records.ts";

export interface CategoryTreeNode {
  category: CategoryRow;
  children: CategoryTreeNode[];
  /** From the top of its tree down to this category. */
  path: CategoryRow[];
  depth: number;
  descendantCount: number;
  /** Its own products and those of everything below. */
  branchProductCount: number;
  descendantIds: Set<string>;
}

export interface CategoryTreeModel {
  roots: CategoryTreeNode[];
  byId: Map<string, CategoryTreeNode>;
}

export type CategoryStatusFilter = "ALL" | "ACTIVE" | "INACTIVE";

// "rayon 2" stands before "Rayon 10".
const collator = new Intl.Collator(undefined, { sensitivity: "base", numeric: true });

export const compareCategories = (left: CategoryRow, right: CategoryRow): number =>
  collator.compare(left.name, right.name);

export const categoryPathLabel = ({ path }: CategoryTreeNode): string => path.map(({ name }) => name).join(" / ");

export const toggledIds = (ids: ReadonlySet<string>, id: string): ReadonlySet<string> =>
  new Set(ids.has(id) ? [...ids].filter((other) => other !== id) : [...ids, id]);

export function buildCategoryTree(rows: readonly CategoryRow[]): CategoryTreeModel {
  const ids = new Set(rows.map(({ id }) => id));
  const sorted = rows.toSorted(compareCategories);
  const siblings = Map.groupBy(sorted, ({ parentId }) => (parentId !== null && ids.has(parentId) ? parentId : null));
  const byId = new Map<string, CategoryTreeNode>();

  function grow(category: CategoryRow, above: readonly CategoryRow[]): CategoryTreeNode {
    const path = [...above, category];
    const children = (siblings.get(category.id) ?? [])
      .filter((child) => !path.includes(child))
      .map((child) => grow(child, path));
    const node: CategoryTreeNode = {
      category,
      children,
      path,
      depth: above.length,
      descendantCount: sum(children, ({ descendantCount }) => 1 + descendantCount),
      branchProductCount: category.productCount + sum(children, ({ branchProductCount }) => branchProductCount),
      descendantIds: new Set(children.flatMap((child) => [child.category.id, ...child.descendantIds])),
    };
    byId.set(category.id, node);
    return node;
  }

  const roots = (siblings.get(null) ?? []).map((root) => grow(root, []));
  // Changes from two tills can form a cycle of parents. Its first category by name then becomes a root.
  for (const row of sorted) if (!byId.has(row.id)) roots.push(grow(row, []));
  return { roots, byId };
}

const sum = (nodes: readonly CategoryTreeNode[], count: (node: CategoryTreeNode) => number) =>
  nodes.reduce((total, node) => total + count(node), 0);

/** Which nodes match by themselves, and which are shown because they or something below them match. */
export function filterCategoryTree(model: CategoryTreeModel, query: string, statusFilter: CategoryStatusFilter) {
  const isFound = searchFor(query);
  const matchingIds = new Set<string>();
  const visibleIds = idsWithAncestors(model, ({ category }) => {
    const hasStatus = statusFilter === "ALL" || category.active === (statusFilter === "ACTIVE");
    const isMatch = hasStatus && isFound(category.name, category.description);
    if (isMatch) matchingIds.add(category.id);
    return isMatch;
  });
  return { visibleIds, matchingIds };
}

interface PickerOptions {
  value: string;
  query: string;
  allowInactiveSelection: boolean;
}

/** The picker shows an inactive category only when it is selected or has a visible descendant. */
export function pickableCategoryIds(model: CategoryTreeModel, { value, query, allowInactiveSelection }: PickerOptions) {
  const available = idsWithAncestors(
    model,
    ({ category }) => allowInactiveSelection || category.active || category.id === value,
  );
  if (!query.trim()) return available;
  const isFound = searchFor(query);
  // The path includes the ancestors' names, so that a search for a category also shows what lies in it.
  return idsWithAncestors(model, (node) => available.has(node.category.id) && isFound(categoryPathLabel(node)));
}

/** What Enter chooses after a search: the best name, and of equal ones the category that lies highest. */
export function firstFoundCategory(
  { byId }: CategoryTreeModel,
  { query, allowInactiveSelection }: Omit<PickerOptions, "value">,
): CategoryRow | undefined {
  const [isFound, rank] = [searchFor(query), nameRankFor(query)];
  const isPickable = (node: CategoryTreeNode) =>
    (allowInactiveSelection || node.category.active) && isFound(categoryPathLabel(node));
  const found = query.trim() ? [...byId.values()].filter(isPickable) : [];
  const order = (one: CategoryTreeNode, other: CategoryTreeNode) =>
    rank(one.category.name) - rank(other.category.name) || one.depth - other.depth;
  return found.toSorted(order)[0]?.category;
}

function idsWithAncestors({ roots }: CategoryTreeModel, isWanted: (node: CategoryTreeNode) => boolean): Set<string> {
  const ids = new Set<string>();
  function visit(node: CategoryTreeNode): boolean {
    const holdsWanted = node.children.map(visit).includes(true);
    const isShown = isWanted(node) || holdsWanted;
    if (isShown) ids.add(node.category.id);
    return isShown;
  }
  roots.forEach(visit);
  return ids;
}
