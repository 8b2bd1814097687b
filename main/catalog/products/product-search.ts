// Finding products by text, state and category: the same rules for every list of products.

import { z } from "zod";
import { longestProductList } from "../../../shared/catalog/list-length.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { nameOrder, type Sql, sql } from "../../database/layer/index.ts";
import { pageWindow, paging, searchTextSchema } from "../../runtime/schemas.ts";
import { categoryIdSchema } from "../categories/categories.ts";
import { countedProducts, variantsWithProduct } from "./counted-products.ts";
import { findProductsByIds, type Product } from "./products.ts";
import { closestNamesFirst, namedProducts, productContaining, variantContaining } from "./searched-text.ts";

const defaultPageSize = 25;

export const productListSchema = z.object({
  uncategorized: z.boolean().optional(),
  kind: z.enum(["PRODUCT", "SERVICE"]).optional(),
  query: searchTextSchema.optional(),
  activeOnly: z.boolean().optional(),
  status: z.enum(["ALL", "ACTIVE", "INACTIVE", "LOW_STOCK"]).optional(),
  categoryId: categoryIdSchema.nullish(),
  ...paging(defaultPageSize, 100),
});
export type ProductSearchOptions = z.input<typeof productListSchema>;
type Status = NonNullable<ProductSearchOptions["status"]>;

export interface ProductRowPage {
  items: Product[];
  total: number;
  page: number;
  pageSize: number;
}

export function findProductsPage(storeId: string, options: ProductSearchOptions): ProductRowPage {
  const { page = 1, pageSize = defaultPageSize, query } = options;
  const where = searchCondition(storeId, options);
  const counted = query?.trim() ? namedProducts : countedProducts;
  const total = getDatabaseClient().countFrom(sql`${options.kind === "SERVICE" ? services : counted} WHERE ${where}`);
  const { skip } = pageWindow({ page, pageSize });
  if (skip >= total) return { items: [], total, page, pageSize };
  const items = readInOrder(storeId, options, { take: pageSize, skip });
  return { items, total, page, pageSize };
}

/** For lists without pages: the first products, as many as `longestProductList` allows. */
export function findProducts(storeId: string, options: ProductSearchOptions): Product[] {
  return readInOrder(storeId, options, { take: longestProductList(options.query?.trim()), skip: 0 });
}

/** Hundreds of barcodes contain a short code such as "12": the product that has exactly this code comes first. */
const exactCodeFirst = (code: string): Sql => sql`(${code} COLLATE NOCASE IN (p.sku, p.barcode) OR p.id IN (
  SELECT productId FROM ProductVariant WHERE deletedAt IS NULL AND ${code} COLLATE NOCASE IN (sku, barcode)
)) IS TRUE DESC`;

/** The services as `p`: so few among the products that their names need no index. */
const services = sql`Product p INDEXED BY Product_storeId_kind_active_idx`;

/** By name, after what comes closest to the searched text. */
function readInOrder(
  storeId: string,
  options: ProductSearchOptions,
  { take, skip }: { take: number; skip: number },
): Product[] {
  const search = options.query?.trim();
  const closestFirst = search ? sql`${exactCodeFirst(search)}, ${closestNamesFirst(search)},` : sql``;
  const found = getDatabaseClient().query<{ id: string }>(
    sql`SELECT p.id FROM ${options.kind === "SERVICE" ? services : namedProducts}
      WHERE ${searchCondition(storeId, options)}
      ORDER BY ${closestFirst} ${nameOrder("p.name")}, p.id LIMIT ${take} OFFSET ${skip}`,
  );
  const ids = found.map(({ id }) => id);
  const products = new Map(findProductsByIds(storeId, ids).map((product) => [product.id, product]));
  return ids.flatMap((id) => products.get(id) ?? []);
}

/** The condition on a product `p`. */
function searchCondition(storeId: string, options: ProductSearchOptions): Sql {
  const { kind = "PRODUCT", activeOnly, status = "ALL", query = "" } = options;
  return sql`p.storeId = ${storeId} AND p.deletedAt IS NULL AND p.kind = ${kind}
    ${statusCondition[activeOnly ? "ACTIVE" : status]} ${categoryCondition(options)} ${textCondition(query.trim())}`;
}

const textCondition = (text: string): Sql =>
  text
    ? sql`AND (${productContaining(text)} OR p.id IN (
        SELECT v.productId FROM ${variantsWithProduct} WHERE v.deletedAt IS NULL AND ${variantContaining(text)}))`
    : sql``;

const statusCondition: Record<Status, Sql> = {
  ALL: sql``,
  ACTIVE: sql`AND p.active`,
  INACTIVE: sql`AND NOT p.active`,
  // Looked up apart: the order by name comes from an index without the stock, which changes with every sale.
  LOW_STOCK: sql`AND p.rowid IN (SELECT p.rowid FROM ${countedProducts} WHERE p.kind = 'PRODUCT' AND CASE WHEN p.hasVariants
    THEN EXISTS (SELECT 1 FROM ProductVariant v WHERE v.productId = p.id AND v.active AND v.deletedAt IS NULL
      AND v.stockQuantity <= v.lowStockThreshold)
    ELSE p.stockQuantity <= p.lowStockThreshold END)`,
};

function categoryCondition({ uncategorized, categoryId }: ProductSearchOptions): Sql {
  if (uncategorized) return sql`AND p.categoryId IS NULL`;
  return categoryId ? sql`AND p.categoryId = ${categoryId}` : sql``;
}
