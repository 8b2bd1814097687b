// The tree of product categories. Service sections are stored in the same table with another `kind`.
import { z } from "zod";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { nameOrder, type Sql, sql } from "../../database/layer/index.ts";
import { countedProducts } from "../products/counted-products.ts";

/** Also used for the id of a service section. */
export const categoryIdSchema = z.string().trim().min(1);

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
  const { storeId } = requireAuth(token, "products.read");
  return readCategories(storeId, sql`c.kind = 'PRODUCT'`);
}

/** Includes service sections, with a product count of 0. */
export const findEveryCategory = (storeId: string): CategoryDetail[] => readCategories(storeId, sql`TRUE`);

export const findProductCategory = (storeId: string, id: string): CategoryDetail | undefined =>
  readCategories(storeId, sql`c.kind = 'PRODUCT' AND c.id = ${id}`)[0];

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
const readCategories = (storeId: string, which: Sql) =>
  getDatabaseClient().query<CategoryDetail>(sql`
    SELECT c.id, c.parentId, c.name, c.description, c.active, (
      SELECT count(*) FROM ${countedProducts}
      WHERE p.storeId = c.storeId AND p.categoryId = c.id AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL
    ) AS productCount
    FROM Category c WHERE c.storeId = ${storeId} AND c.deletedAt IS NULL AND ${which}
    ORDER BY c.parentId, ${nameOrder("c.name")}, c.id`);
