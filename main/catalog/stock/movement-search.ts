// Finds one page of the ledger's movements and counts them all. It runs in a worker thread.
import type { SearchedWord } from "../../../shared/searchable.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, containing, everyWord, is, type Searched, type Sql, sql } from "../../database/layer/index.ts";
import { shopLanguage, shownWordsContaining } from "../../database/shown-words.ts";
import { pageWindow } from "../../runtime/schemas.ts";
import { variantsWithProduct } from "../products/counted-products.ts";
import { namesArticle, productsMentioning, variantContaining } from "../products/searched-text.ts";
import type { MovementSearch } from "./stock-journal.ts";
import { mapMovement, type StockMovementDetail } from "./stock-movement.ts";

export interface StockMovementPage {
  items: StockMovementDetail[];
  page: number;
  pageSize: number;
  total: number;
}

/**
 * The conditions are built once and used for both the count and the page, so the total describes
 * the same set of movements that is being paged through. The page is read in two steps: first only
 * the ids, in order, then the full rows for those ids.
 */
export function findMovements(storeId: string, search: MovementSearch): StockMovementPage {
  const { page, pageSize } = search;
  const matches = movementConditions(storeId, search);
  const total = getDatabaseClient().countFrom(sql`StockMovement m WHERE m.storeId = ${storeId} ${matches}`);
  const { skip } = pageWindow(search);
  // A page that starts at or past the end needs no second query. With 120 matches and a skip of
  // 150, the items are empty and the total is still 120.
  const ids = skip < total ? findNewest(storeId, matches, total, sql`LIMIT ${pageSize} OFFSET ${skip}`) : [];
  return { items: readMovements(ids).map(mapMovement), page, pageSize, total };
}

/**
 * With many matches, scanning the time index finds a page quickly. With few, it is faster to look them up and sort
 * them: unary + then stops SQLite from using the store and time index.
 */
function findNewest(storeId: string, matches: Sql, total: number, limit: Sql): string[] {
  // Exactly 5000 matches still take the second form. Both forms sort the same way, and rowid
  // settles the order of movements with the same time, so that a movement doesn't change places
  // between two pages.
  const found =
    total > 5000
      ? sql`m.storeId = ${storeId} ${matches} ORDER BY m.createdAt DESC, m.rowid DESC`
      : sql`+m.storeId = ${storeId} ${matches} ORDER BY +m.createdAt DESC, m.rowid DESC`;
  return getDatabaseClient()
    .query<{ id: string }>(sql`SELECT m.id FROM StockMovement m WHERE ${found} ${limit}`)
    .map(({ id }) => id);
}

/**
 * Loads the rows with the product, variant and user that mapMovement needs.
 */
function readMovements(ids: readonly string[]) {
  const named = { product: true, variant: true, createdBy: true } as const;
  const rows = getDatabaseClient().many("StockMovement", { id: is({ in: ids }) }, { with: named });
  // A query by a list of ids promises no order, so the rows are put back in the order of the ids.
  // An id without a row is dropped.
  const byId = new Map(rows.map((row) => [row.id, row]));
  return ids.flatMap((id) => byId.get(id) ?? []);
}

/**
 * Each condition brings its own AND, because the result is appended to a WHERE that already tests
 * the store. A filter that is undefined adds nothing.
 */
function movementConditions(storeId: string, filter: MovementSearch): Sql {
  const { productId, variantId, type, createdById, dateFrom, dateTo, query } = filter;
  const conditions = [withoutServices(storeId)];
  if (productId !== undefined) conditions.push(sql`AND m.productId = ${productId}`);
  // IS also matches null, where = would find no row. Null therefore selects movements without a
  // variant, while undefined means that the variant doesn't matter.
  if (variantId !== undefined) conditions.push(sql`AND m.variantId IS ${variantId}`);
  if (type !== "ALL") conditions.push(sql`AND m.type = ${type}`);
  if (createdById !== undefined) conditions.push(sql`AND m.userId = ${createdById}`);
  // Both bounds are inclusive: a movement made exactly at dateFrom or dateTo is found.
  if (dateFrom !== undefined) conditions.push(sql`AND m.createdAt >= ${new Date(dateFrom)}`);
  if (dateTo !== undefined) conditions.push(sql`AND m.createdAt <= ${new Date(dateTo)}`);
  if (query) conditions.push(sql`AND ${isFound(query, storeId)}`);
  return conditions.reduce((all, condition) => sql`${all} ${condition}`);
}

/** Services almost never have movements, so excluding those few is much faster than joining each movement's product. */
function withoutServices(storeId: string): Sql {
  // Only services that do have a movement are read, which keeps the list of excluded ids short.
  const services = getDatabaseClient().query<{ id: string }>(sql`
    SELECT p.id FROM Product p WHERE p.storeId = ${storeId} AND p.kind = 'SERVICE'
    AND EXISTS (SELECT 1 FROM StockMovement m WHERE m.productId = p.id)`);
  // Without such services the condition is left out altogether.
  return services.length === 0 ? sql`` : sql`AND NOT m.productId ${among(services.map(({ id }) => id))}`;
}

/** By its own texts and those of its article. */
function isFound(query: string, storeId: string): Sql {
  const language = shopLanguage(storeId);
  const ofArticle = (words: Searched) => sql`m.productId IN (${productsMentioning(words)})
    OR m.variantId IN (SELECT v.id FROM ${variantsWithProduct} WHERE ${variantContaining(words)})`;
  // The reason is searched with the shop's language, the reference without it.
  const own = (word: SearchedWord) =>
    sql`${shownWordsContaining(sql`m.reason`, word, language)} OR ${containing(word, sql`m.reference`)}`;
  // In the first case the query as a whole must match the article, or else every word must be in
  // the movement's own texts. In the second each word is tried on both, so one word may match the
  // article and another the reason.
  return namesArticle(query)
    ? sql`(${ofArticle(query)} OR ${everyWord(query, own)})`
    : everyWord(query, (word) => sql`${ofArticle(word)} OR ${own(word)}`);
}
