// Where the counts and sums over a whole catalog read their rows.
import { sql } from "../../database/layer/index.ts";

/**
 * The products as `p`, read from an index that holds every column in its name, five times faster than from the table.
 * It begins with the category so that SQLite does not choose it for queries that need other columns of every row.
 * A shorter name would need a migration.
 */
export const countedProducts = sql`Product p
  INDEXED BY Product_categoryId_storeId_kind_deletedAt_active_hasVariants_stockQuantity_lowStockThreshold_purchasePriceCents_idx`;

/** The variants as `v`, each with its product as `p`. CROSS JOIN stops SQLite from looking for every product's variants. */
export const variantsWithProduct = sql`ProductVariant v CROSS JOIN Product p ON p.id = v.productId`;
