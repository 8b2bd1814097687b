// The tree of product categories. Service sections are stored in the same table with another `kind`.
import { z } from "zod";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { nameOrder, type Sql, sql } from "../../database/layer/index.ts";
import { mappedLocalId } from "../../sync/identity/entity-map.ts";
import { countedProducts } from "../products/counted-products.ts";

/**
 * Also used for the id of a service section. One that another till has entered, too, may have taken over that one's id since
 * the page read it.
 */
export const categoryIdSchema = z
  .string()
  .trim()
  .min(1)
  .transform((id) => mappedLocalId("Category", id) ?? id);

export interface CategoryDetail {
  id: string;
  parentId: string | null;
  name: string;
  description: string | null;
  active: boolean;
  /** Inactive products count too. */
  productCount: number;
}

export function listCategories(token: string): CategoryDetail[] {
  return findProductCategories(requireAuth(token, "products.read").storeId);
}

/** Includes service sections, with a product count of 0. */
export const findEveryCategory = (storeId: string): CategoryDetail[] => readCategories(storeId, sql`TRUE`);

export const findProductCategories = (storeId: string): CategoryDetail[] =>
  readCategories(storeId, sql`c.kind = 'PRODUCT'`);

/**
 * Below another category a name is unique, also among deleted ones. So the one that has the name there leaves its parent
 * when this one takes it.
 */
export function freeName(
  storeId: string,
  { id, parentId, name }: Pick<CategoryDetail, "id" | "parentId" | "name">,
): void {
  if (parentId === null) return;
  getDatabaseClient().update("Category", { storeId, parentId, name, not: { id } }, { parentId: null });
}

/** Root categories come first. */
function readCategories(storeId: string, which: Sql): CategoryDetail[] {
  const categories = getDatabaseClient().query<CategoryDetail>(sql`
    SELECT c.id, c.parentId, c.name, c.description, c.active, (
      SELECT count(*) FROM ${countedProducts}
      WHERE p.storeId = c.storeId AND p.categoryId = c.id AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL
    ) AS productCount
    FROM Category c WHERE c.storeId = ${storeId} AND c.deletedAt IS NULL AND ${which}
    ORDER BY ${nameOrder("c.name")}, c.id`);
  makeTree(categories);
  return categories.sort((one, other) => (one.parentId ?? "").localeCompare(other.parentId ?? ""));
}

/**
 * One till can delete a category while another moves a second one below it, or each moves one of two below the other. All
 * tills store the same parents then, and take the same category for a root.
 */
function makeTree(categories: readonly CategoryDetail[]): void {
  const byId = new Map(categories.map((category) => [category.id, category]));
  const parentOf = ({ parentId }: CategoryDetail) => (parentId === null ? undefined : byId.get(parentId));
  for (const category of categories) {
    const above = new Set<CategoryDetail>();
    for (let next = parentOf(category); next && !above.has(next); next = parentOf(next)) above.add(next);
    if (above.size === 0 || above.has(category)) category.parentId = null;
  }
}
