/*
 * Adds up the stock of one store in two queries, one over products without variants and one over
 * variants. A product with variants is left out of the first, so its stock is not counted twice.
 * Both queries share `summarize`, which is told which table holds the quantity.
 */
import { getDatabaseClient } from "../../database/client.ts";
import { type Sql, sql } from "../../database/layer/index.ts";
import { countedProducts, variantsWithProduct } from "../products/counted-products.ts";

export interface InventorySummary {
  /** Products without variants, and variants; inactive ones too. */
  trackedItemCount: number;
  /** Counts active items only. */
  lowStockCount: number;
  /**
   * An item counted here is not in `lowStockCount`.
   */
  outOfStockCount: number;
  /** At purchase prices; 0 for users who may not see costs. */
  stockValueCents: number;
}

export function getInventorySummary(storeId: string): InventorySummary {
  // Both row sources must call the product table `p`, as this condition and the purchase price
  // rely on it.
  const inStore = sql`p.storeId = ${storeId} AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL`;
  const products = summarize(sql`p`, sql`${countedProducts} WHERE ${inStore} AND NOT p.hasVariants`);
  const variants = summarize(sql`v`, sql`${variantsWithProduct} WHERE ${inStore} AND v.deletedAt IS NULL`);
  return {
    trackedItemCount: products.trackedItemCount + variants.trackedItemCount,
    lowStockCount: products.lowStockCount + variants.lowStockCount,
    outOfStockCount: products.outOfStockCount + variants.outOfStockCount,
    stockValueCents: products.stockValueCents + variants.stockValueCents,
  };
}

/** `holder` is the table that holds the stock. */
function summarize(holder: Sql, rows: Sql): InventorySummary {
  // A variant also needs an active product. With a threshold of 5, a quantity of 5 is low and 0 is
  // out.
  const isShort = sql`p.active AND ${holder}.active AND ${holder}.stockQuantity <= ${holder}.lowStockThreshold`;
  // SQLite's `total` gives 0 when there are no rows, but `sum` gives null, hence the `coalesce`.
  const [summary] = getDatabaseClient().query<InventorySummary>(sql`
    SELECT count(*) AS trackedItemCount,
      total(${isShort} AND ${holder}.stockQuantity > 0) AS lowStockCount,
      total(${isShort} AND ${holder}.stockQuantity <= 0) AS outOfStockCount,
      coalesce(sum(${holder}.stockQuantity * p.purchasePriceCents), 0) AS stockValueCents
    FROM ${rows}`);
  // An aggregate without GROUP BY returns one row even for an empty store.
  return summary as InventorySummary;
}
