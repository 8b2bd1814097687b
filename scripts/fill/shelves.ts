/*
 * Holds one stock figure for each product without variants and for each variant of the others.
 * move inserts a movement whose before and after figures come from memory, then changes the figure
 * and remembers the shelf. The quantities in the database stay behind until writeCounts is called,
 * so call it before other code reads them.
 */
import { getDatabaseClient } from "../../main/database/client.ts";
import type { Row } from "../../schema/tables.ts";
import type { Filling } from "./filling.ts";

/** Something on a shelf: a product, or one of its variants. */
export interface Shelf {
  readonly product: Row<"Product">;
  readonly variant: Row<"ProductVariant"> | null;
  stock: number;
}
/** Tracks stock in memory while movements are inserted, and writes the totals to the products at the end. */
export class Shelves {
  readonly all: readonly Shelf[];
  readonly #filling: Filling;
  readonly #moved = new Set<Shelf>();

  constructor(filling: Filling) {
    this.#filling = filling;
    this.all = getDatabaseClient()
      .many("Product", { kind: "PRODUCT" }, { with: { variants: true }, orderBy: { id: "asc" } })
      .flatMap(({ variants, ...product }): Shelf[] =>
        variants.length > 0
          ? variants.map((variant) => ({ product, variant, stock: variant.stockQuantity }))
          : [{ product, variant: null, stock: product.stockQuantity }],
      );
  }

  /**
   * A negative quantity takes stock away. The caller's movement replaces the defaults above it,
   * but not the store, product, variant or stock figures, which come after it.
   */
  move(shelf: Shelf, quantity: number, movement: Partial<Row<"StockMovement">>): void {
    const { store, user } = this.#filling;
    getDatabaseClient().insert("StockMovement", {
      type: "IN",
      sourceType: "MANUAL",
      reason: "Approvisionnement manuel",
      createdById: user.id,
      ...movement,
      storeId: store.id,
      productId: shelf.product.id,
      variantId: shelf.variant?.id,
      quantity,
      previousStock: shelf.stock,
      newStock: shelf.stock + quantity,
    });
    shelf.stock += quantity;
    this.#moved.add(shelf);
  }

  writeCounts(): void {
    const db = getDatabaseClient();
    const totals = new Map<string, number>();
    // Adds up all shelves, not just the moved ones: if one of three variants moved and they now
    // hold 10, 5 and 3, the product needs 18.
    for (const { product, stock } of this.all) totals.set(product.id, (totals.get(product.id) ?? 0) + stock);
    for (const { product, variant, stock } of this.#moved) {
      if (variant) db.update("ProductVariant", { id: variant.id }, { stockQuantity: stock });
      db.update("Product", { id: product.id }, { stockQuantity: totals.get(product.id) });
    }
  }
}
