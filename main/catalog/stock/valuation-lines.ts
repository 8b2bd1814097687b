// Reads the stock lines that match a valuation filter, with their prices.
import { withoutIncludedTax } from "../../../shared/pricing/taxes.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, containing, everyWord, type Searched, type Sql, sql } from "../../database/layer/index.ts";
import { includedRates } from "../../pricing/taxes/tax-categories.ts";
import { variantsWithProduct } from "../products/counted-products.ts";
import { namesArticle, productsMentioning, variantContaining } from "../products/searched-text.ts";

/** Only the fields needed to sum and sort, because there may be 100,000 lines. */
export interface ValuationLine {
  productId: string;
  variantId: string | null;
  productName: string;
  variantName: string | null;
  stockQuantity: number;
  purchasePriceCents: number;
  salePriceCents: number;
  priceBeforeTaxCents: number;
}

interface StoredLine extends Omit<ValuationLine, "priceBeforeTaxCents"> {
  /**
   * These two columns are read only to find the tax rate, and are dropped before the lines are
   * returned.
   */
  taxable: 0 | 1;
  taxCategoryId: string | null;
}

export interface ValuationFilter {
  query: string;
  /**
   * Null sets no condition on the category.
   */
  categoryIds: readonly string[] | null;
  includeZeroStock: boolean;
  activity: "ALL" | "ACTIVE" | "INACTIVE";
}

/** Products without variants, and variants. */
export function findValuationLines(storeId: string, filter: ValuationFilter): ValuationLine[] {
  const { categoryIds, includeZeroStock, activity, query } = filter;
  const inCategory = categoryIds ? sql`AND p.categoryId ${among(categoryIds)}` : sql``;
  const inStore = sql`p.storeId = ${storeId} AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL ${inCategory}`;
  // `holder` is the alias of the row that holds the stock, `p` or `v`. The product's own flag
  // counts in both cases, so an active variant of an inactive product is listed under INACTIVE and
  // not under ACTIVE.
  const fits = (holder: Sql) => sql`
    ${includeZeroStock ? sql`` : sql`AND ${holder}.stockQuantity > 0`}
    ${activity === "ALL" ? sql`` : sql`AND (p.active AND ${holder}.active) = ${activity === "ACTIVE"}`}`;
  // A query that names an article is matched as one piece. Any other is split into words that must
  // all match, though each may do so in a different place: "riz grossiste" finds a product through
  // its name and its supplier's.
  const isOfArticle = query !== "" && namesArticle(query);
  const isFound = (mentions: (words: Searched) => Sql) =>
    sql`AND (${isOfArticle ? mentions(query) : everyWord(query, mentions)})`;
  // The halves exclude each other through `hasVariants`, so UNION ALL yields no line twice.
  // Columns are matched by position and named by the first SELECT, so both lists must keep the
  // same order. A variant without a price of its own takes the product's sale price, while the
  // purchase price comes from the product in either half.
  const lines = getDatabaseClient().query<StoredLine>(sql`
    SELECT p.id AS productId, NULL AS variantId, p.name AS productName, NULL AS variantName,
      p.stockQuantity, p.purchasePriceCents, p.salePriceCents, p.taxable, p.taxCategoryId
    FROM Product p WHERE ${inStore} AND NOT p.hasVariants ${fits(sql`p`)}
      ${isFound((words) => sql`p.id IN (${productsMentioning(words)}) OR ${groupMentioning(words)}`)}
    UNION ALL
    SELECT p.id, v.id, p.name, v.name, v.stockQuantity, p.purchasePriceCents, coalesce(v.priceCents, p.salePriceCents),
      p.taxable, p.taxCategoryId
    FROM ${variantsWithProduct}
    WHERE ${inStore} AND p.hasVariants AND v.deletedAt IS NULL ${fits(sql`v`)}
      ${isFound((words) => sql`${variantContaining(words)} OR ${groupMentioning(words)}`)}`);
  const includedRateBps = includedRates(storeId);
  return lines.map(({ taxable, taxCategoryId, ...line }) => ({
    ...line,
    priceBeforeTaxCents: withoutIncludedTax(line.salePriceCents, includedRateBps({ taxable, taxCategoryId })),
  }));
}

/** The condition on the category and the supplier of a product `p`. */
const groupMentioning = (words: Searched): Sql => sql`
  p.categoryId IN (SELECT id FROM Category WHERE ${containing(words, sql`name`)})
    OR p.supplierId IN (SELECT id FROM Supplier WHERE ${containing(words, sql`name`)})`;
