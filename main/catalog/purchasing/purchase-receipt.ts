// Receives the goods of a purchase order, in one delivery or in several.
import { z } from "zod";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { idSchema, parseForm } from "../../runtime/schemas.ts";
import { supplyStockInternal } from "../stock/stock-ledger.ts";
import { purchaseSnapshot } from "./purchase-orders.ts";
import { canViewPurchaseCosts, loadPurchase, mapPurchase, type Purchase, type PurchaseDetail } from "./purchases.ts";

const receiveSchema = z.object({
  purchaseId: idSchema,
  items: z.array(z.object({ purchaseItemId: idSchema, quantityReceived: z.int32().positive() })).min(1),
});
export type PurchaseReceiptInput = z.input<typeof receiveSchema>;

/**
 * The line is kept as loaded, before the booking: its quantityReceived stays the old value, which
 * bookDelivery filters by and describeDelivery reports.
 */
interface Delivery {
  line: Purchase["items"][number];
  quantity: number;
}

export function receivePurchase(token: string, receipt: PurchaseReceiptInput): PurchaseDetail {
  const session = requireAuth(token, "purchases.receive");
  const { storeId, userId } = session;
  const { purchaseId, items } = parseForm(
    receiveSchema,
    receipt,
    "PURCHASE_RECEIVE_VALIDATION_ERROR",
    "Réception achat invalide.",
  );
  // checkDelivery measures the entries against quantities loaded once, so two entries of 6 for a
  // line with 10 open would each pass on their own.
  if (new Set(items.map(({ purchaseItemId }) => purchaseItemId)).size < items.length) {
    throw new AppError(
      "PURCHASE_RECEIVE_DUPLICATE_ITEM",
      "Une ligne achat ne peut pas être réceptionnée deux fois dans la même opération.",
    );
  }
  // Line quantities, purchase price, stock, status and audit entry stand or fall together: a throw
  // in a later step also undoes the lines already booked.
  return transaction(() => {
    const before = loadPurchase(storeId, purchaseId);
    assertOpen(before);
    // Every line is checked before the first one is written.
    const deliveries = items.map((item) => checkDelivery(before, item.purchaseItemId, item.quantityReceived));
    const stockMovementIds = deliveries.map((delivery) => bookDelivery(before, delivery, userId));
    // Runs after the bookings, because it reads the lines again to see whether anything is still
    // open.
    const after = closeWhenComplete(storeId, purchaseId);
    writeAuditLog({
      storeId,
      userId,
      action: "purchases.received",
      entityType: "PurchaseOrder",
      entityId: purchaseId,
      before: { status: before.status },
      after: {
        ...purchaseSnapshot(after),
        previousStatus: before.status,
        receivedAt: after.receivedAt,
        receivedItems: deliveries.map(describeDelivery),
        stockMovementIds,
      },
    });
    // Receiving and seeing costs are separate permissions; without the second the answer carries 0
    // for them.
    return mapPurchase(after, canViewPurchaseCosts(session));
  });
}

/**
 * Any other status passes, DRAFT too, so an order can be received right after it was created.
 */
function assertOpen({ status }: Purchase): void {
  if (status === "CANCELLED") {
    throw new AppError("PURCHASE_LOCKED", "Cette commande ne peut plus être réceptionnée.");
  }
  if (status === "RECEIVED") {
    throw new AppError("PURCHASE_ALREADY_RECEIVED", "Cette commande est déjà entièrement réceptionnée.");
  }
}

/**
 * Looks only among the lines of this order, so a line id of another order counts as not found.
 * With 10 ordered and 4 received, 6 remain: 7 are refused, 6 accepted.
 */
function checkDelivery(purchase: Purchase, lineId: string, quantity: number): Delivery {
  const line = assertFound(
    purchase.items.find(({ id }) => id === lineId),
    "Ligne achat introuvable.",
  );
  const remaining = line.quantityOrdered - line.quantityReceived;
  if (remaining <= 0) {
    throw new AppError("PURCHASE_ITEM_ALREADY_RECEIVED", "Cette ligne achat est déjà entièrement réceptionnée.");
  }
  if (quantity > remaining) throw new AppError("RECEIVE_TOO_HIGH", "Quantité reçue supérieure au restant.");
  return { line, quantity };
}

/** Returns the id of the stock movement. */
function bookDelivery(purchase: Purchase, { line, quantity }: Delivery, userId: string): string {
  const db = getDatabaseClient();
  const { id, productId, variantId, quantityReceived, unitCostCents } = line;
  // The old quantity is part of the filter. If the line has moved on since it was loaded, no row
  // matches and the whole receipt is refused instead of overwriting the newer count.
  const changed = db.update(
    "PurchaseItem",
    { id, quantityReceived },
    { quantityReceived: quantityReceived + quantity },
  );
  if (changed !== 1) {
    throw new AppError(
      "PURCHASE_RECEIVE_CONFLICT",
      "La réception achat a changé pendant l’opération. Recommencez avec les données à jour.",
    );
  }
  // The latest cost becomes the purchase price, which a product shares with its variants. Free units don't change it.
  if (unitCostCents > 0) db.updateOne("Product", { id: productId }, { purchasePriceCents: unitCostCents });
  // The movement points to the order line through sourceId. Its reference falls back to that of
  // the order when the invoice reference is null or empty.
  const movement = supplyStockInternal({
    storeId: purchase.storeId,
    productId,
    variantId,
    quantity,
    reason: `Réception achat ${purchase.reference}`,
    reference: purchase.invoiceReference || purchase.reference,
    sourceType: "PURCHASE",
    sourceId: id,
    purchaseId: purchase.id,
    createdById: userId,
  });
  return movement.id;
}

/**
 * Judges all lines of the order, not just those of this delivery: with 10 and 3 ordered, 4 and 3
 * received make it PARTIALLY_RECEIVED. An order without lines would count as complete.
 */
export function closeWhenComplete(storeId: string, purchaseId: string): Purchase {
  const purchase = loadPurchase(storeId, purchaseId);
  const isComplete = purchase.items.every((line) => line.quantityReceived >= line.quantityOrdered);
  const changes = isComplete
    ? ({ status: "RECEIVED", receivedAt: now() } as const)
    : ({ status: "PARTIALLY_RECEIVED" } as const);
  // The written columns are laid over the loaded order, which keeps the supplier and items that
  // mapPurchase needs.
  return { ...purchase, ...getDatabaseClient().updateOne("PurchaseOrder", { id: purchaseId }, changes) };
}

/**
 * A line with 4 of 10 received and 6 coming is logged as previous 4, next 10.
 */
const describeDelivery = ({ line, quantity }: Delivery) => ({
  purchaseItemId: line.id,
  productId: line.productId,
  variantId: line.variantId,
  quantityReceived: quantity,
  quantityOrdered: line.quantityOrdered,
  previousQuantityReceived: line.quantityReceived,
  nextQuantityReceived: line.quantityReceived + quantity,
});
