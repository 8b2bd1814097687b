// The goods of a received order reach the stock as movements, not here.
import { AppError } from "../../runtime/errors.ts";
import { optionalLinks } from "../identity/optional-links.ts";
import { itemOf } from "./items.ts";
import { openEnvelope, type ReceivedEvent, receivedRows } from "./received-event.ts";
import { disambiguatedReference, fieldsOf, localIdOf, synced, writeRecord } from "./row-writing.ts";

const orderFields = ["status", "invoiceReference", "note", "subtotalCents", "receivedAt", "cancelledAt"] as const;

/**
 * A function, so that the error is made only when itemOf meets a service; throwing it refuses the
 * whole event.
 */
const serviceRefusal = () =>
  new AppError("SYNC_SERVICE_PURCHASE_INVALID", "Un service ne peut pas être réceptionné en stock.");

export function applyPurchase(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "PURCHASE_AGGREGATE_V1");
  for (const row of rows) {
    const purchaseId = localIdOf("PurchaseOrder", row);
    // If another local order already has PO-7, an id that ends in a1b2c3d4 gives PO-7-A1B2C3D4.
    // The result is used at creation only, so an existing order keeps its reference.
    const reference = disambiguatedReference("PurchaseOrder", row.reference, purchaseId);
    const links = optionalLinks("PurchaseOrder", purchaseId, row, { storeId });
    const order = { storeId, ...links, ...fieldsOf("PurchaseOrder", row, orderFields), ...synced };
    writeRecord("PurchaseOrder", row, purchaseId, order, { reference });
    // The order is written first, since its items carry its local id. An item that is here but not
    // in the list is left alone.
    for (const item of receivedRows(row.items)) {
      writeRecord("PurchaseItem", item, localIdOf("PurchaseItem", item), {
        purchaseId,
        ...itemOf(item, storeId, serviceRefusal),
        ...fieldsOf("PurchaseItem", item, ["quantityOrdered", "quantityReceived", "unitCostCents"]),
      });
    }
  }
}
