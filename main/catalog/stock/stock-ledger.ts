// The only place where stock changes. Each change is a movement, written in the transaction of the sale, return or
// receipt that causes it.
import { writeAuditLog } from "../../access/audit/audit.ts";
import { getDatabaseClient, inTransaction } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import {
  mapMovement,
  type StockMovementDetail,
  type StockMovementSource,
  type StockMovementType,
} from "./stock-movement.ts";
import { type StockTarget, validateStockTarget } from "./stock-target.ts";

/** The most that the product form accepts, so that every product can still be edited. */
const maxStock = 2 ** 31 - 1;

interface ChosenTarget {
  storeId: string;
  productId: string;
  variantId?: string | null;
}

/** The records that a movement belongs to. */
interface MovementLinks {
  saleId?: string | null;
  saleItemId?: string | null;
  purchaseId?: string | null;
  returnId?: string | null;
  returnItemId?: string | null;
}

interface Movement extends MovementLinks {
  /** Given when the same movement may be recorded on two workstations. */
  movementId?: string;
  type: StockMovementType;
  /** Signed: what comes in is positive. */
  quantityChange: number;
  /** Stored verbatim, because synchronisation recognises cancelled sales by this text. */
  reason: string;
  reference?: string | null;
  sourceType: StockMovementSource;
  sourceId?: string | null;
  createdById: string;
}

export interface StockSupply extends ChosenTarget {
  quantity: number;
  reason?: string | null;
  reference?: string | null;
  sourceType?: StockMovementSource;
  sourceId?: string | null;
  purchaseId?: string | null;
  createdById: string;
  /**
   * Counts as true when left out, for supplies as well as for movements created directly. Only an
   * explicit false refuses inactive items.
   */
  allowInactive?: boolean;
}

export interface StockAdjustment extends ChosenTarget {
  /** The counted quantity. Give either this or `delta`. */
  countedStock?: number;
  delta?: number;
  reason: string;
  reference?: string | null;
  createdById: string;
}

export interface SoldStock extends ChosenTarget {
  saleId: string;
  saleItemId: string;
  saleReference: string;
  quantity: number;
  createdById: string;
  /** As on the ticket. */
  productName: string;
}

/**
 * A return never belongs to a purchase, so that link can't be given.
 */
export interface ReturnedStock extends ChosenTarget, Omit<MovementLinks, "purchaseId"> {
  movementId?: string;
  quantity: number;
  reason: string;
  reference?: string | null;
  createdById: string;
}

/**
 * A change writes the stock, the movement and the audit entry, and some checks fail only after the
 * first write. Without a surrounding transaction, such a failure would leave part of the change
 * behind.
 */
function assertStockTransaction(): void {
  if (inTransaction()) return;
  throw new AppError(
    "STOCK_TRANSACTION_REQUIRED",
    "Les mutations de stock doivent être exécutées dans une transaction métier.",
  );
}

/**
 * The general entry, for callers that choose the type and the sign themselves. Unlike the
 * functions below, it takes quantityChange as it is: -1 takes one piece out.
 */
export function createMovementInTransaction(
  movement: ChosenTarget & Movement & { allowInactive?: boolean },
): StockMovementDetail {
  assertStockTransaction();
  const { quantityChange, allowInactive = true } = movement;
  if (!Number.isInteger(quantityChange) || quantityChange === 0) {
    throw invalidQuantity("La quantité de stock doit être un entier non nul.");
  }
  // This comes before the search for a writable target, which would refuse the same product with a
  // message that offers no way out.
  if (movement.returnId) {
    assertVariantIsNamed(
      movement,
      "a reçu des variantes depuis ce retour, qui ne peut plus être annulé. Vendez l’article de nouveau.",
    );
  }
  return move(findWritableTarget(movement, allowInactive), movement);
}

/**
 * Receives goods, whether from a purchase or by hand. The purchaseId decides between the two when
 * no sourceType is given, and it also brings the check for products that have since got variants.
 */
export function supplyStockInternal(supply: StockSupply): StockMovementDetail {
  assertStockTransaction();
  assertPositive(supply.quantity, "La quantité de stock doit être un entier positif.");
  const { purchaseId, allowInactive = true } = supply;
  if (purchaseId) {
    assertVariantIsNamed(
      supply,
      "a reçu des variantes depuis cette commande. Mettez 0 pour cet article, puis ajoutez ce qui est arrivé au stock de sa variante.",
    );
  }
  // The reason uses || because a blank one is an empty string after trimming, which ?? would keep.
  return move(findWritableTarget(supply, allowInactive), {
    type: "IN",
    quantityChange: supply.quantity,
    reason: supply.reason?.trim() || "Approvisionnement manuel",
    reference: supply.reference,
    sourceType: supply.sourceType ?? (purchaseId ? "PURCHASE" : "MANUAL"),
    sourceId: supply.sourceId,
    purchaseId,
    createdById: supply.createdById,
  });
}

export function adjustStockInternal(adjustment: StockAdjustment): StockMovementDetail {
  assertStockTransaction();
  // The target is read first, because a count can be turned into a difference only against the
  // current stock.
  const target = findWritableTarget(adjustment, true);
  const { stockQuantity, displayName } = target;
  const { countedStock, delta = 0, reason, reference, createdById } = adjustment;
  // If both are given, the count wins. A count of 0 with 5 in stock gives -5. With neither, the
  // difference is 0 and is refused below.
  const quantityChange = countedStock === undefined ? delta : countedStock - stockQuantity;
  if (!Number.isInteger(quantityChange) || quantityChange === 0) {
    throw invalidQuantity("Aucune différence de stock à enregistrer.");
  }
  // move makes the same test. It is made here first so that the message can show the resulting
  // stock, such as -1 for 5 - 6.
  if (takesTooMuch(stockQuantity, quantityChange)) {
    throw new AppError(
      "STOCK_INSUFFICIENT",
      `Ajustement impossible pour ${displayName}. Stock disponible : ${stockQuantity}, résultat calculé : ${stockQuantity + quantityChange}.`,
    );
  }
  return move(target, { type: "ADJUSTMENT", quantityChange, reason, reference, sourceType: "MANUAL", createdById });
}

/** Call it for each line of goods, after the sale's lines are written. Inactive items are refused. */
export function decreaseStockForSale(sold: SoldStock): StockMovementDetail {
  assertStockTransaction();
  assertPositive(sold.quantity, "La quantité vendue doit être un entier positif.");
  const target = findWritableTarget(sold, false);
  // Checked here as well as in move, so that the message carries the name on the ticket and not
  // the product's current one. A stock that is already negative fails too, since the quantity is
  // at least 1.
  if (target.stockQuantity < sold.quantity) {
    throw insufficientStock(sold.productName, target.stockQuantity, sold.quantity);
  }
  return move(target, {
    type: "OUT",
    quantityChange: -sold.quantity,
    reason: `Vente ${sold.saleReference}`,
    reference: sold.saleReference,
    sourceType: "SALE",
    saleId: sold.saleId,
    saleItemId: sold.saleItemId,
    createdById: sold.createdById,
  });
}

/** Puts stock back for a return or a cancelled sale. */
export function increaseStockForReturn(returned: ReturnedStock): StockMovementDetail {
  assertStockTransaction();
  assertPositive(returned.quantity, "La quantité retournée doit être un entier positif.");
  // Refuses with advice that fits a return, before the search below can refuse with its general
  // message.
  assertVariantIsNamed(
    returned,
    "a reçu des variantes depuis cette vente. Faites un retour sans remise en stock, puis ajoutez l’article au stock de sa variante.",
  );
  // The spread comes first so that the fields after it prevail. It passes on movementId, the
  // reason and the links unchanged. The source is the most specific record known: the return, then
  // the sale item, then the sale. Inactive items are accepted, because what was sold before can
  // still come back.
  return move(findWritableTarget(returned, true), {
    ...returned,
    type: "RETURN",
    quantityChange: returned.quantity,
    sourceType: "RETURN",
    sourceId: returned.returnId ?? returned.saleItemId ?? returned.saleId,
  });
}

/**
 * A product has variants as long as one of them is not deleted. It then has no stock of its own, but the sum of theirs, which
 * is returned. Call it after each change of a variant or its stock.
 */
export function syncProductAggregateStock(productId: string): number {
  // On the right of SET, SQLite reads hasVariants as it was before the update. When the last
  // variant is deleted, the count is 0 but the old flag is still set, so the stock becomes 0 and
  // doesn't keep the former sum. A product that had no variants and has none now keeps its own
  // stock.
  const [product] = getDatabaseClient().query<{ stockQuantity: number }>(sql`
    UPDATE Product SET updatedAt = ${now()}, hasVariants = live.count > 0,
      stockQuantity = iif(hasVariants OR live.count > 0, live.stock, stockQuantity)
    FROM (
      SELECT count(*) AS count, coalesce(sum(stockQuantity), 0) AS stock FROM ProductVariant
      WHERE productId = ${productId} AND deletedAt IS NULL
    ) live WHERE id = ${productId} RETURNING stockQuantity`);
  // No row comes back if the product doesn't exist, and the sum is then 0.
  const sum = product?.stockQuantity ?? 0;
  // The product is already updated at this point, so a sum above the cap is undone only if the
  // caller's transaction rolls back.
  assertWithinCap(sum);
  return sum;
}

/**
 * Names the change for the audit log. The type alone isn't enough: goods coming in may be a
 * purchase or a manual supply, and goods going out may be a sale or a cancelled return.
 */
function movementAction({ type, sourceType }: Pick<Movement, "type" | "sourceType">): string {
  switch (type) {
    case "IN":
      return sourceType === "PURCHASE" ? "stock.received" : "stock.supplied";
    case "OUT":
      return sourceType === "RETURN" ? "stock.return_cancelled" : "stock.decreased_for_sale";
    case "RETURN":
      return "stock.returned";
    default:
      return "stock.adjusted";
  }
}

/** What was sold or ordered before its product had variants names none, and there nobody can choose one. */
function assertVariantIsNamed({ storeId, productId, variantId }: ChosenTarget, refusal: string): void {
  // The target needn't be writable here, so a product with variants is returned and not refused.
  // That lets this function give its own message. Inactive items are let through, since only the
  // missing variant matters.
  const target = validateStockTarget({ storeId, productId, variantId, allowInactive: true });
  if (target.stockTrackingMode !== "AGGREGATED_VARIANTS") return;
  throw new AppError("PRODUCT_HAS_VARIANTS_SELECT_VARIANT", `${target.displayName} ${refusal}`);
}

const findWritableTarget = ({ storeId, productId, variantId }: ChosenTarget, allowInactive: boolean) =>
  validateStockTarget({ storeId, productId, variantId, allowInactive, requireWritableTarget: true });

/**
 * The common end of every change. It checks the new stock, replaces the old one, then writes the
 * movement and its audit entry. The target must have been read in the same transaction, because
 * its stock is taken as the previous one.
 */
function move(target: StockTarget, movement: Movement): StockMovementDetail {
  const { product, variant, stockQuantity: previousStock } = target;
  const { quantityChange, createdById } = movement;
  const newStock = previousStock + quantityChange;
  if (takesTooMuch(previousStock, quantityChange))
    throw insufficientStock(target.displayName, previousStock, Math.abs(quantityChange));
  // For a variant this checks only its own stock. The product's sum is checked once replaceStock
  // has recomputed it.
  assertWithinCap(newStock);
  // Done before the movement is inserted, so a conflict stops the change before the ledger is
  // touched.
  replaceStock(target, newStock);

  const db = getDatabaseClient();
  // Without a sourceId of its own, a movement points to the first link it has, in the order sale
  // item, sale, purchase, return. A sale thus refers to the line on its ticket and not just to the
  // ticket.
  const row = db.insert("StockMovement", {
    id: movement.movementId,
    storeId: product.storeId,
    productId: product.id,
    variantId: variant?.id,
    type: movement.type,
    sourceType: movement.sourceType,
    sourceId: movement.sourceId ?? movement.saleItemId ?? movement.saleId ?? movement.purchaseId ?? movement.returnId,
    quantity: quantityChange,
    previousStock,
    newStock,
    reason: movement.reason,
    reference: movement.reference,
    createdById,
    saleId: movement.saleId,
    saleItemId: movement.saleItemId,
    purchaseId: movement.purchaseId,
    returnId: movement.returnId,
    returnItemId: movement.returnItemId,
  });
  // What is taken out here is either passed to the audit entry separately or, like the sync status
  // and the time, left out of it. The rest of the row becomes its content.
  const { id, storeId, createdById: userId, syncStatus, createdAt, ...after } = row;
  writeAuditLog({ storeId, userId, action: movementAction(row), entityType: "STOCK_MOVEMENT", entityId: id, after });
  return mapMovement({ ...row, product, variant, createdBy: db.get("User", { id: createdById }) });
}

/** Writes only if the stock still has the value that the new one was computed from. */
function replaceStock({ product, variant, stockQuantity }: StockTarget, newStock: number): void {
  const db = getDatabaseClient();
  // The old stock is part of the condition. If 5 was read and the row now holds 4, no row matches
  // and the count is 0.
  const changed = variant
    ? db.update("ProductVariant", { id: variant.id, stockQuantity }, { stockQuantity: newStock })
    : db.update("Product", { id: product.id, stockQuantity }, { stockQuantity: newStock });
  if (changed !== 1) {
    throw new AppError("STOCK_CONFLICT", "Le stock a changé pendant l’opération. Recommencez avec le stock à jour.");
  }
  // The product's stock is the sum over its variants, so it must follow each change of one of
  // them.
  if (variant) syncProductAggregateStock(product.id);
}

/** Tills that sold the same goods while offline leave less than nothing: goods can then only come in. */
const takesTooMuch = (stock: number, change: number): boolean => change < 0 && stock + change < 0;

/**
 * Checks the upper limit only; takesTooMuch guards the lower one. A stock of exactly maxStock is
 * accepted.
 */
function assertWithinCap(stock: number): void {
  if (stock > maxStock) throw invalidQuantity("La quantité de stock dépasse le maximum autorisé.");
}

function assertPositive(quantity: number, message: string): void {
  // Number.isInteger also turns away NaN, infinities and fractions, which a comparison with zero
  // alone would not all catch.
  if (!Number.isInteger(quantity) || quantity <= 0) throw invalidQuantity(message);
}

const invalidQuantity = (message: string) => new AppError("STOCK_QUANTITY_INVALID", message);

const insufficientStock = (name: string, available: number, asked: number) =>
  new AppError(
    "STOCK_INSUFFICIENT",
    `Stock insuffisant pour ${name}. Stock disponible : ${available}, demandé : ${asked}.`,
  );
