// The stock lines that match a search or a selection. This may run in a worker thread.

import type { z } from "zod";
import { withStockCode } from "../../../shared/catalog/stock-codes.ts";
import { getStockStatus, type StockStatus, shownStatus } from "../../../shared/catalog/stock-status.ts";
import { targetKey } from "../../../shared/catalog/stock-target-key.ts";
import { nameRankFor } from "../../../shared/searchable.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { nameOrder, sql } from "../../database/layer/index.ts";
import { byName } from "../name-order.ts";
import { variantsWithProduct } from "../products/counted-products.ts";
import { findProductsPage } from "../products/product-search.ts";
import { findProductById, findProductsByIds, type Product, type ProductVariant } from "../products/products.ts";
import { closestNamesFirst, variantContaining } from "../products/searched-text.ts";
import type { StockTrackingMode, stockTargetSchema } from "./stock-target.ts";

/**
 * A line stands for one variant, or for the product itself when `variantId` is null. `key`
 * identifies it when found and selected lines are merged.
 */
export interface InventoryTarget {
  key: string;
  productId: string;
  variantId: string | null;
  productName: string;
  variantName: string | null;
  label: string;
  stockQuantity: number;
  lowStockThreshold: number;
  stockTrackingMode: StockTrackingMode;
  stockStatus: StockStatus;
  isLowStock: boolean;
  isOutOfStock: boolean;
  active: boolean;
  /** Whether stock movements can be recorded on it. False for a product with variants. */
  writable: boolean;
  productSku: string | null;
  productBarcode: string | null;
  variantSku: string | null;
  variantBarcode: string | null;
  imagePath: string | null;
  categoryName: string | null;
  supplierName: string | null;
  /** 0 for users who may not see costs. */
  purchasePriceCents: number;
}

type SelectedTarget = z.output<typeof stockTargetSchema>;

/**
 * An empty `query` means no search: the variants are then neither filtered nor ranked by it.
 */
interface TargetSearch {
  query: string;
  selectedTargets: SelectedTarget[];
  pageSize: number;
}

/**
 * One page of the search result plus every selected line, and the number of matches on all pages. What has exactly the
 * searched code or name is on that page.
 */
export function findInventoryTargets(storeId: string, { query, selectedTargets, pageSize }: TargetSearch) {
  // Products and variants are each asked for a full page, since either kind alone might fill it.
  // With a page size of 2, two products and two variants are then ranked together and cut to two
  // lines.
  const products = findProductsPage(storeId, { query, pageSize });
  const variants = findVariants(storeId, query, pageSize);
  const lines = [...products.items.map(productLine), ...variants.lines];
  const named = withStockCode(lines, query);
  const rankOfName = nameRankFor(query);
  // Lines with the searched code get -1 and go to the front before the cut. `includes` compares by
  // identity, so `named` must hold the very objects of `lines`.
  const rank = (line: InventoryTarget) => (named.includes(line) ? -1 : rankOfName(line.productName));
  const found = lines.sort((a, b) => rank(a) - rank(b) || byName(a, b)).slice(0, pageSize);
  // Selected lines are added after the cut, whether they match the search or not, so the result
  // can be longer than `pageSize`.
  const chosen = selectedTargets.flatMap((target) => findSelectedLines(storeId, target));
  // The map keeps one line per key, so a line that is both found and selected appears once.
  const shown = new Map([...found, ...chosen].map((line) => [line.key, line]));
  // The ranking only decided what stays on the page; the lines are shown by name. The total counts
  // matches and leaves out lines that are there only because they were selected.
  return { targets: [...shown.values()].sort(byName), targetTotal: products.total + variants.total };
}

/**
 * SQL picks the ids of the closest variants, then their products are loaded to build the lines.
 * The order of the query is not kept on purpose here, as the caller sorts again.
 */
function findVariants(storeId: string, query: string, take: number): { total: number; lines: InventoryTarget[] } {
  const db = getDatabaseClient();
  const fits = query ? sql`AND ${variantContaining(query)}` : sql``;
  // The IN test gives 1 for an exact SKU or barcode, and DESC puts it before the 0 and null of the
  // others, so LIMIT cannot drop it. The fragment ends in a comma because more sort keys follow.
  const closestFirst = query
    ? sql`${query} COLLATE NOCASE IN (v.sku, v.barcode) DESC, ${closestNamesFirst(query)},`
    : sql``;
  // Used for both the limited query and the count, so that the two agree on what matches.
  const matching = sql`${variantsWithProduct}
    WHERE p.storeId = ${storeId} AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL AND v.deletedAt IS NULL ${fits}`;
  // The ids settle the order of equal names, so LIMIT cuts at the same place each time.
  const found = db.query<{ id: string; productId: string }>(sql`
    SELECT v.id, v.productId FROM ${matching} ORDER BY ${closestFirst} ${nameOrder("p.name")}, p.id, ${nameOrder("v.name")}, v.id
    LIMIT ${take}`);
  // Several found variants may belong to one product, which is loaded once.
  const products = findProductsByIds(storeId, [...new Set(found.map(({ productId }) => productId))]);
  const ids = new Set(found.map(({ id }) => id));
  // A loaded product brings its other variants along; only those the query found are kept.
  const lines = products.flatMap(variantLines).filter(({ variantId }) => variantId && ids.has(variantId));
  return { total: db.countFrom(matching), lines };
}

/** A selected product or variant that has been deleted is skipped. */
function findSelectedLines(storeId: string, { productId, variantId }: SelectedTarget): InventoryTarget[] {
  // Services hold no stock and are skipped like missing products. A selection without a variant
  // gives the product's line and those of its variants: a shirt with three sizes gives four lines.
  const product = findProductById(storeId, productId);
  if (product?.kind !== "PRODUCT") return [];
  const variants = variantLines(product);
  return variantId ? variants.filter((line) => line.variantId === variantId) : [productLine(product), ...variants];
}

const variantLines = (product: Product) => product.variants.map((variant) => variantLine(product, variant));

/** For a product with variants, this is their stored sum with the product's own threshold. */
const productLine = (product: Product): InventoryTarget => ({
  ...commonFields(product, product),
  variantId: null,
  variantName: null,
  key: targetKey({ productId: product.id }),
  label: product.hasVariants ? `${product.name} (toutes variantes)` : product.name,
  stockTrackingMode: product.hasVariants ? "AGGREGATED_VARIANTS" : "PRODUCT",
  active: product.active,
  writable: !product.hasVariants,
  variantSku: null,
  variantBarcode: null,
  imagePath: product.imagePath,
});

/**
 * A variant is active only if its product is too, and it borrows the product's image when it has
 * none.
 */
const variantLine = (product: Product, variant: ProductVariant): InventoryTarget => ({
  ...commonFields(product, variant),
  variantId: variant.id,
  variantName: variant.name,
  key: targetKey({ productId: product.id, variantId: variant.id }),
  label: `${product.name} - ${variant.name}`,
  stockTrackingMode: "VARIANT",
  active: variant.active && product.active,
  writable: true,
  variantSku: variant.sku,
  variantBarcode: variant.barcode,
  imagePath: variant.imagePath ?? product.imagePath,
});

/**
 * The second argument owns the stock: the product for its own line, the variant for a variant's
 * line. Codes, category, supplier and purchase price come from the product in both cases.
 */
const commonFields = (product: Product, { stockQuantity, lowStockThreshold }: Product | ProductVariant) => ({
  productId: product.id,
  productName: product.name,
  stockQuantity,
  lowStockThreshold,
  ...shownStatus(getStockStatus(stockQuantity, lowStockThreshold)),
  productSku: product.sku,
  productBarcode: product.barcode,
  categoryName: product.category?.name ?? null,
  supplierName: product.supplier?.name ?? null,
  purchasePriceCents: product.purchasePriceCents,
});
