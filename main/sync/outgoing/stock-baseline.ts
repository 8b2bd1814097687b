// Other workstations learn a stock only from its movements. Stock that no movement explains gets one, once in its life.
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import type { Watched } from "./record-kind.ts";
import type { Steps } from "./slices.ts";

export const watchedStock: Watched = {
  name: "StockBaseline",
  table: "Product",
  markings: [
    { table: "Product", id: "ROW.id" },
    { table: "ProductVariant", id: "ROW.productId" },
  ],
};

export function* writeStockBaselines(productIdPages: Iterable<string[]>, storeId: string): Steps {
  for (const productIds of productIdPages) {
    for (const target of unexplainedStocks(productIds, storeId)) writeBaseline(target, storeId);
    yield;
  }
}

interface StockTarget {
  productId: string;
  variantId: string | null;
  stock: number;
  moved: number;
}

/** A product with variants counts by variant. Unary + keeps SQLite on the indexes by product. */
const unexplainedStocks = (productIds: readonly string[], storeId: string) =>
  getDatabaseClient()
    .query<StockTarget>(sql`
      SELECT p.id AS productId, v.id AS variantId, coalesce(v.stockQuantity, p.stockQuantity) AS stock, (
        SELECT coalesce(sum(quantity), 0) FROM StockMovement m
        WHERE m.productId = p.id AND m.variantId IS v.id AND +m.storeId = p.storeId
      ) AS moved
      FROM Product p LEFT JOIN ProductVariant v ON v.productId = p.id AND v.deletedAt IS NULL
      WHERE p.id ${among(productIds)} AND +p.storeId = ${storeId} AND p.kind = 'PRODUCT' AND p.deletedAt IS NULL
      ORDER BY p.id, v.id`)
    .filter(({ stock, moved }) => stock !== moved);

function writeBaseline({ productId, variantId, stock, moved }: StockTarget, storeId: string): void {
  const targetId = variantId ?? productId;
  getDatabaseClient().insertOrKeep("StockMovement", {
    id: `sync-baseline-v2:${variantId ? "variant" : "product"}:${targetId}`,
    storeId,
    productId,
    variantId,
    type: "SYNC_BASELINE",
    sourceType: "SYNC_BASELINE",
    sourceId: targetId,
    quantity: stock - moved,
    previousStock: moved,
    newStock: stock,
    reason: "Réconciliation initiale du registre de stock pour la synchronisation Cloud.",
    reference: `SYNC-BASELINE-${targetId}`,
    createdById: signerId(storeId),
  });
}

/** Nobody made this movement, but the cloud and older workstations expect a name: the root's, or the oldest user's. */
function signerId(storeId: string): string {
  const orderBy = { isRootSuperAdmin: "desc", createdAt: "asc", id: "asc" } as const;
  const signer = getDatabaseClient().one("User", { storeId }, { orderBy });
  if (signer) return signer.id;
  const message = "Aucun utilisateur local ne peut signer la base de stock synchronisée.";
  throw new AppError("SYNC_STOCK_BASELINE_USER_MISSING", message);
}
