// One line of the stock journal as screens see it.
import type { Row } from "../../../schema/tables.ts";

/**
 * Taken from the table's row type, so a value added to the schema reaches this type without an
 * edit here.
 */
export type StockMovementType = Row<"StockMovement">["type"];
export type StockMovementSource = Row<"StockMovement">["sourceType"];

export interface StockMovementDetail {
  id: string;
  productId: string;
  variantId: string | null;
  productName: string;
  variantName: string | null;
  type: StockMovementType;
  sourceType: StockMovementSource;
  sourceId: string | null;
  /** Signed: what came in is positive. */
  quantity: number;
  /**
   * The quantity without its sign: -3 gives 3.
   */
  absoluteQuantity: number;
  previousStock: number | null;
  newStock: number | null;
  reason: string;
  reference: string | null;
  saleId: string | null;
  saleItemId: string | null;
  purchaseId: string | null;
  returnId: string | null;
  returnItemId: string | null;
  /** Null until the user of a received movement has arrived, too. */
  createdById: string | null;
  userName: string | null;
  createdAt: Date;
}

/**
 * The query that feeds `mapMovement` has to load these three relations along with the row. The
 * product is required, while the variant and the user may be null.
 */
type NamedMovement = Row<"StockMovement"> & {
  product: { name: string };
  variant: { name: string } | null;
  createdBy: { fullName: string } | null;
};

/**
 * Copies field by field instead of spreading the row, so the loaded relation objects stay out of
 * the result and only their names go in. A movement without a variant or a user gets a null name
 * instead of failing.
 */
export const mapMovement = (movement: NamedMovement): StockMovementDetail => ({
  id: movement.id,
  productId: movement.productId,
  variantId: movement.variantId,
  productName: movement.product.name,
  variantName: movement.variant?.name ?? null,
  type: movement.type,
  sourceType: movement.sourceType,
  sourceId: movement.sourceId,
  quantity: movement.quantity,
  absoluteQuantity: Math.abs(movement.quantity),
  previousStock: movement.previousStock,
  newStock: movement.newStock,
  reason: movement.reason,
  reference: movement.reference,
  saleId: movement.saleId,
  saleItemId: movement.saleItemId,
  purchaseId: movement.purchaseId,
  returnId: movement.returnId,
  returnItemId: movement.returnItemId,
  createdById: movement.createdById,
  userName: movement.createdBy?.fullName ?? null,
  createdAt: movement.createdAt,
});
