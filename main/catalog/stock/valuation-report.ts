// What the stock is worth, at cost and at the till, line by line and as a whole. Runs in a worker thread.

import { targetKey } from "../../../shared/catalog/stock-target-key.ts";
import {
  summarizeValuation,
  type ValuationAmounts,
  type ValuationSummary,
  valuationAmounts,
} from "../../../shared/catalog/valuation-amounts.ts";
import { assertFound } from "../../runtime/errors.ts";
import { pageCount } from "../../runtime/schemas.ts";
import { type CategoryDetail, findEveryCategory } from "../categories/categories.ts";
import { byName } from "../name-order.ts";
import { findProductsByIds, type Product } from "../products/products.ts";
import { sortedSlice } from "../sorted-slice.ts";
import { findValuationLines, type ValuationFilter, type ValuationLine } from "./valuation-lines.ts";

export interface ValuationItem extends ValuationLine, ValuationAmounts {
  /**
   * Identifies the line among products and variants alike, for example "variant:shirt:L".
   */
  key: string;
  /** The variant's SKU, or else the product's. The same applies to barcode and image. */
  sku: string | null;
  barcode: string | null;
  imagePath: string | null;
  categoryId: string | null;
  categoryName: string | null;
  supplierName: string | null;
  /**
   * For a variant, true only if its product is active as well.
   */
  active: boolean;
}

export interface StockValuation {
  /** Totals of all matching lines, not only of the current page. */
  summary: ValuationSummary;
  items: ValuationItem[];
  categories: CategoryDetail[];
  /** The last page, if a later one was requested. */
  page: number;
  pageSize: number;
  total: number;
  totalPages: number;
}

type Sort = "NAME_ASC" | "STOCK_DESC" | "PURCHASE_VALUE_DESC" | "RETAIL_VALUE_DESC" | "MARGIN_DESC";

/**
 * The caller names one category, and `readStockValuation` turns it into the list of ids that the
 * filter expects.
 */
interface StockValuationQuery extends Omit<ValuationFilter, "categoryIds"> {
  categoryId?: string | null;
  includeDescendants: boolean;
  sort: Sort;
  page: number;
  pageSize: number;
}

/**
 * Reads all matching lines in their slim form, because the summary and the page count need them
 * all. The full products are then fetched for the lines of the shown page alone.
 */
export function readStockValuation(storeId: string, query: StockValuationQuery): StockValuation {
  const { categoryId, includeDescendants, sort, pageSize, ...filter } = query;
  const categories = findEveryCategory(storeId);
  // Without a category the list stays null, which leaves the lines unrestricted. An id that is not
  // among the store's categories throws before any line is read.
  const categoryIds = categoryId ? chooseCategories(categories, categoryId, includeDescendants) : null;
  const lines = findValuationLines(storeId, { ...filter, categoryIds });

  const total = lines.length;
  const totalPages = pageCount(total, pageSize);
  // Brings a page past the end back to the last one. With 5 lines and a page size of 2 there are 3
  // pages, so page 9 becomes 3 and the slice from 4 to 6 holds one line.
  const page = Math.min(filter.page, totalPages);
  const shown = sortedSlice(lines, compareBy(sort), (page - 1) * pageSize, page * pageSize);
  return {
    summary: summarizeValuation(lines),
    items: describeLines(storeId, shown),
    categories,
    page,
    pageSize,
    total,
    totalPages,
  };
}

function chooseCategories(categories: readonly CategoryDetail[], id: string, withDescendants: boolean): string[] {
  const isKnown = categories.some((category) => category.id === id);
  assertFound(isKnown, "Catégorie introuvable pour ce magasin.");
  // Being a set, it takes each id once, so the loop below ends even if categories were to name
  // each other as parents. Starting from Food it adds Dry, then Grains when Dry's turn comes.
  const chosen = new Set([id]);
  if (!withDescendants) return [...chosen];
  // Iterating over a set also visits the items added during the loop.
  for (const parent of chosen) {
    for (const category of categories) if (category.parentId === parent) chosen.add(category.id);
  }
  return [...chosen];
}

/**
 * The larger value comes first. `NAME_ASC` gives every line the same value, which leaves the order
 * to the names. The margin is reckoned from the price before tax, whereas the retail value keeps
 * the price as charged.
 */
const sortValues: Record<Sort, (line: ValuationLine) => number> = {
  NAME_ASC: () => 0,
  STOCK_DESC: (line) => line.stockQuantity,
  PURCHASE_VALUE_DESC: (line) => line.stockQuantity * line.purchasePriceCents,
  RETAIL_VALUE_DESC: (line) => line.stockQuantity * line.salePriceCents,
  MARGIN_DESC: (line) => line.stockQuantity * (line.priceBeforeTaxCents - line.purchasePriceCents),
};

function compareBy(sort: Sort): (a: ValuationLine, b: ValuationLine) => number {
  const worth = sortValues[sort];
  // The id breaks ties between equal names, so that no line appears on two pages.
  return (a, b) => worth(b) - worth(a) || byName(a, b) || compareIds(a, b);
}

/**
 * Compares the keys by plain string order. Two different lines need different keys here, or their
 * order would be left open.
 */
const compareIds = (a: ValuationLine, b: ValuationLine) => {
  const [first, second] = [targetKey(a), targetKey(b)];
  return first < second ? -1 : Number(first > second);
};

/**
 * Variants of one product share its id, so the ids are made unique before the lookup. The result
 * follows the order of `lines`, whatever order the products come back in. A line whose product is
 * not returned is left out, so the page may then be shorter than the slice.
 */
function describeLines(storeId: string, lines: readonly ValuationLine[]): ValuationItem[] {
  const ids = [...new Set(lines.map(({ productId }) => productId))];
  const products = new Map(findProductsByIds(storeId, ids).map((product) => [product.id, product]));
  return lines.flatMap((line) => {
    const product = products.get(line.productId);
    return product ? [describeLine(line, product)] : [];
  });
}

function describeLine(line: ValuationLine, product: Product): ValuationItem {
  // A line without a variant has a null id, which matches nothing, so each field below falls back
  // to the product.
  const variant = product.variants.find(({ id }) => id === line.variantId);
  return {
    key: targetKey(line),
    ...line,
    sku: variant?.sku ?? product.sku,
    barcode: variant?.barcode ?? product.barcode,
    imagePath: variant?.imagePath ?? product.imagePath,
    categoryId: product.categoryId,
    categoryName: product.category?.name ?? null,
    supplierName: product.supplier?.name ?? null,
    active: product.active && (variant?.active ?? true),
    ...valuationAmounts(line.stockQuantity, line.purchasePriceCents, line.salePriceCents, line.priceBeforeTaxCents),
  };
}
