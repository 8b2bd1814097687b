// Rows for tests of the catalog, in the shop that is open.
import type { Row } from "../../schema/tables.ts";
import { getDatabaseClient, transaction } from "../database/client.ts";

type ProductRow = Row<"Product">;
type VariantRow = Row<"ProductVariant">;

export const storeId = (): string => getDatabaseClient().get("User", { isRootSuperAdmin: true }).storeId;

/** A product as it would lie there after its stock had come in. */
export function insertProduct(product: Partial<ProductRow>, variants: readonly Partial<VariantRow>[] = []): ProductRow {
  return transaction(() => {
    const db = getDatabaseClient();
    const hasVariants = variants.length > 0;
    const row = db.insert("Product", {
      name: "Article",
      salePriceCents: 100,
      hasVariants,
      ...product,
      storeId: storeId(),
    });
    for (const variant of variants) {
      db.insert("ProductVariant", { name: "Variante", ...variant, productId: row.id, storeId: row.storeId });
    }
    return row;
  });
}
