// Finding products by text, state and category: the same rules for every list of products.

import { z } from "zod";
import { longestProductList } from "../../../shared/catalog/list-length.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, nameOrder, type Sql, sql } from "../../database/layer/index.ts";
import { pageWindow, paging } from "../../runtime/schemas.ts";
import { categoryIdSchema } from "../categories/categories.ts";
import { countedProducts, variantsWithProduct } from "./counted-products.ts";
import { findProductsByIds, type Product } from "./products.ts";
import { productContaining, variantContaining } from "./searched-text.ts";

const defaultPageSize = 25;

export const productListSchema = z.object({
  uncategorized: z.boolean().optional(),
  kind: z.enum(["PRODUCT", "SERVICE"]).optional(),
  query: z.string().trim().max(120).optional(),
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
  const search = productSearch(storeId, options);
  const counted = query?.trim() ? search.products : countedProducts;
  const total = getDatabaseClient().countFrom(sql`${counted} WHERE ${search.where}`);
  const { skip } = pageWindow({ page, pageSize });
  if (skip >= total) return { items: [], total, page, pageSize };
  const items = readInNameOrder(storeId, search, { code: query, take: pageSize, skip });
  return { items, total, page, pageSize };
}

/** For lists without pages: the first products, as many as `longestProductList` allows. */
export function findProducts(storeId: string, options: ProductSearchOptions): Product[] {
  const text = options.query?.trim();
  const search = productSearch(storeId, options);
  return readInNameOrder(storeId, search, { code: text, take: longestProductList(text), skip: 0 });
}

/** The products as `p`, in the order of their names, from an index that has all that a search compares. */
const namedProducts = sql`Product p
  INDEXED BY Product_name_id_storeId_kind_deletedAt_active_categoryId_name_sku_barcode_idx`;

/** Hundreds of barcodes contain a short code such as "12": the product that has exactly this code comes first. */
const exactCodeFirst = (code: string): Sql => sql`p.id IN (
  SELECT id FROM Product WHERE ${code} COLLATE NOCASE IN (sku, barcode)
  UNION ALL SELECT productId FROM ProductVariant WHERE deletedAt IS NULL AND ${code} COLLATE NOCASE IN (sku, barcode)
) DESC,`;

interface Slice {
  /** The text that is searched, which may be a code. */
  code: string | undefined;
  take: number;
  skip: number;
}

function readInNameOrder(storeId: string, { products: source, where }: Search, { code, take, skip }: Slice): Product[] {
  const first = code?.trim() ? exactCodeFirst(code.trim()) : sql``;
  const found = getDatabaseClient().query<{ id: string }>(
    sql`SELECT p.id FROM ${source} WHERE ${where}
      ORDER BY ${first} ${nameOrder("p.name")}, p.id LIMIT ${take} OFFSET ${skip}`,
  );
  const ids = found.map(({ id }) => id);
  const products = new Map(findProductsByIds(storeId, ids).map((product) => [product.id, product]));
  return ids.flatMap((id) => products.get(id) ?? []);
}

interface Search {
  /** The products as `p`. */
  products: Sql;
  where: Sql;
}

function productSearch(storeId: string, options: ProductSearchOptions): Search {
  const { kind = "PRODUCT", activeOnly, status = "ALL", query = "" } = options;
  const text = query.trim();
  const { products, where } = text ? productsWithText(text) : { products: namedProducts, where: sql`TRUE` };
  return {
    products,
    where: sql`${where} AND p.storeId = ${storeId} AND p.deletedAt IS NULL AND p.kind = ${kind}
      ${statusCondition[activeOnly ? "ACTIVE" : status]} ${categoryCondition(options)}`,
  };
}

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

const fewAtMost = 20_000;

/**
 * Comparing the texts takes the most time. A page needs it for its rows and for their total, so the matches are looked up
 * once, unless they are a large part of a large catalog.
 */
function productsWithText(text: string): Search {
  const where = sql`(${productContaining(text)} OR p.id IN (
    SELECT v.productId FROM ${variantsWithProduct} WHERE v.deletedAt IS NULL AND ${variantContaining(text)}))`;
  const found = getDatabaseClient().query<{ place: number }>(
    sql`SELECT p.rowid AS place FROM ${namedProducts} WHERE ${where} LIMIT ${fewAtMost + 1}`,
  );
  if (found.length > fewAtMost) return { products: namedProducts, where };
  // Without an index to go through, SQLite looks the found rows up.
  return { products: sql`Product p NOT INDEXED`, where: sql`p.rowid ${among(found.map(({ place }) => place))}` };
}
