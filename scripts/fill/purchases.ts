/*
 * Tops up the suppliers and then writes purchase orders with their items. An order that has
 * arrived also moves its goods onto the shelves, which are shared by all orders and write their
 * counts once at the end. Orders are spread over a year, but everything received is dated to the
 * day the sales begin.
 */
import { formatSupplierCode } from "../../main/catalog/purchasing/supplier-code.ts";
import { purchaseReference } from "../../main/catalog/references.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { now } from "../../main/runtime/clock.ts";
import { addDays, dayOf, startOfDay } from "../../shared/days.ts";
import { type Filling, spread } from "./filling.ts";
import { type Shelf, Shelves } from "./shelves.ts";

/** Orders of the year before the sales. Most have arrived, and a few of every age still wait for their goods. */
export function fillPurchases(filling: Filling): void {
  const { size, store, random } = filling;
  const db = getDatabaseClient();
  // Numbering goes on from the suppliers already stored: with 15 present and 20 wanted, numbers 16
  // to 20 are added. If there are enough already, the loop doesn't run.
  for (let number = db.count("Supplier") + 1; number <= size.suppliers; number++) {
    const name = `Fournisseur ${String(number).padStart(3, "0")}`;
    db.insert("Supplier", { storeId: store.id, supplierCode: formatSupplierCode(number), name });
  }
  // The ordinary shop has no purchases and stops here, after its suppliers are complete.
  if (size.purchases === 0) return;
  const supplierIds = db.many("Supplier", { storeId: store.id }).map(({ id }) => id);
  const shelves = new Shelves(filling);
  const firstSale = startOfDay(addDays(dayOf(now()), -size.days));
  const at = spread(startOfDay(addDays(dayOf(now()), -size.days - 365)), firstSale, size.purchases);
  for (let index = 0; index < size.purchases; index++) {
    const createdAt = at(index);
    const hasArrived = random.happens(0.95);
    const lines = Array.from({ length: random.between(3, 15) }, () => orderLine(random.of(shelves.all)));
    // The index at the end keeps references distinct even if two orders get the same base. The
    // subtotal is computed from the same lines that are inserted as items below, so the two agree.
    const { id: purchaseId, reference } = db.insert("PurchaseOrder", {
      storeId: store.id,
      supplierId: random.of(supplierIds),
      reference: `${purchaseReference(createdAt)}-${index}`,
      status: hasArrived ? "RECEIVED" : "ORDERED",
      receivedAt: hasArrived ? firstSale : null,
      subtotalCents: lines.reduce((sum, line) => sum + line.quantity * line.unitCostCents, 0),
      createdAt,
    });
    for (const { shelf, quantity, unitCostCents } of lines) {
      const { id: sourceId } = db.insert("PurchaseItem", {
        purchaseId,
        productId: shelf.product.id,
        variantId: shelf.variant?.id,
        quantityOrdered: quantity,
        quantityReceived: hasArrived ? quantity : 0,
        unitCostCents,
        createdAt,
      });
      // The movement points to the purchase item as its source, so the item has to be inserted
      // first to have an id.
      const delivery = { sourceType: "PURCHASE", sourceId, purchaseId, createdAt: firstSale } as const;
      if (hasArrived) shelves.move(shelf, quantity, { ...delivery, reason: `Réception achat ${reference}`, reference });
    }
  }
  // Called after the last order, so that the counts include every delivery.
  shelves.writeCounts();
}

/**
 * Each line orders a dozen at the product's purchase price, also when the shelf holds a variant:
 * at 70,000 cents a piece the line costs 840,000.
 */
const orderLine = (shelf: Shelf) => ({ shelf, quantity: 12, unitCostCents: shelf.product.purchasePriceCents });
