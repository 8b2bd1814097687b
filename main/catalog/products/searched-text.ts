// What a search for articles looks at: their names and codes. A variant is found by those of its product too.
import { searchedWords, withoutAccents } from "../../../shared/searchable.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { containing, nameOrder, type Searched, type Sql, sql } from "../../database/layer/index.ts";
import { variantsWithProduct } from "./counted-products.ts";

/** The products as `p`, in the order of their names, from an index that has all that a search compares. */
export const namedProducts = sql`Product p
  INDEXED BY Product_name_id_storeId_kind_deletedAt_active_categoryId_name_sku_barcode_idx`;
/** That index holds it. From the table, SQLite would work it out for each row. */
const plainName = nameOrder("p.name");

/** The condition on `namedProducts`. */
export const productContaining = (search: Searched): Sql => containing(search, plainName, sql`p.sku`, sql`p.barcode`);

/** The ids of the products that have these words themselves. */
export const productsMentioning = (search: Searched): Sql =>
  sql`SELECT p.id FROM ${namedProducts} WHERE ${productContaining(search)}`;

/** The condition on a variant `v` of the product `p`. */
export const variantContaining = (search: Searched): Sql =>
  containing(search, sql`p.name || ' ' || v.name`, sql`v.sku`, sql`v.barcode`, sql`p.sku`, sql`p.barcode`);

/**
 * Whether an article has all the words, which then mean it alone: "riz 5 kg" isn't the sugar of 5 kg from "Horizon". Those of
 * "épicerie riz" stand apart, in a category and in its articles.
 */
export const namesArticle = (search: string): boolean =>
  getDatabaseClient().query(sql`
    SELECT 1 WHERE EXISTS (${productsMentioning(search)})
      OR EXISTS (SELECT 1 FROM ${variantsWithProduct} WHERE ${variantContaining(search)})`).length > 0;

/** For ORDER BY: the product `p` that has the searched name comes first, then those whose names begin with the text. */
export function closestNamesFirst(search: string): Sql {
  const start = withoutAccents(searchedWords(search).join(" "));
  const named = (condition: Sql) =>
    sql`p.id IN (SELECT p.id FROM ${namedProducts} WHERE ${plainName} ${condition}) DESC`;
  return sql`${named(sql`= ${start}`)}, ${named(sql`BETWEEN ${start} AND ${`${start}\u{10ffff}`}`)}`;
}
