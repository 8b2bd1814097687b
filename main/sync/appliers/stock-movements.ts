// A workstation's stock is the sum of the movements that it holds. A received movement adds its quantity, once; the
// stock before and after it is the sender's and is only kept as history. The sum may go below zero.
import { syncProductAggregateStock } from "../../catalog/stock/stock-ledger.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { increment } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";
import { awaitedId, optionalLinks } from "../identity/optional-links.ts";
import {
  claimsSaleCancellation,
  equivalentSaleCancellationMovement,
  type ReceivedMovement,
  recordSaleCancellationDuplicate,
} from "./cancellation-movements.ts";
import { itemOf } from "./items.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow } from "./received-event.ts";
import { fieldsOf, rowExists, synced } from "./row-writing.ts";

const movementFields = [
  "type",
  "sourceType",
  "sourceId",
  "quantity",
  "previousStock",
  "newStock",
  "reason",
  "reference",
  "createdAt",
] as const;

const serviceRefusal = () =>
  new AppError("SYNC_SERVICE_STOCK_INVALID", "Un service ne peut pas recevoir de mouvement de stock.");
const identityMismatch = (message: string) => new AppError("SYNC_STOCK_CANCELLATION_IDENTITY_MISMATCH", message);

export function applyStockMovement(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "STOCK_MOVEMENT_APPENDED_V1");
  for (const row of rows) applyMovement(row, storeId);
}

function applyMovement(row: ReceivedRow, storeId: string): void {
  const { id } = row;
  const knownId = mappedLocalId("StockMovement", id) ?? (rowExists("StockMovement", id) ? id : null);
  if (knownId && (!claimsSaleCancellation(row) || awaitsSameLine(knownId, row))) return;

  const item = itemOf(row, storeId, serviceRefusal);
  const links = optionalLinks("StockMovement", id, row, { storeId, ...item });
  const movement = { id, storeId, ...item, ...links, ...fieldsOf("StockMovement", row, movementFields) };
  const equivalentId = equivalentSaleCancellationMovement(movement, row.saleItemId);
  if (equivalentId) {
    if (knownId && knownId !== equivalentId) {
      throw identityMismatch("L’identité du mouvement d’annulation contredit la ligne de vente déjà enregistrée.");
    }
    recordSaleCancellationDuplicate(movement, equivalentId);
  } else if (knownId) throw identityMismatch("Un mouvement différent utilise déjà l’identité de cette annulation.");
  else addMovement(movement);
  rememberCloudEntityId("StockMovement", id, equivalentId ?? id);
}

/** Both copies of a cancellation can arrive before their sale. The second then can't be compared with the sold line. */
const awaitsSameLine = (knownId: string, row: ReceivedRow): boolean =>
  Boolean(row.saleItemId) && awaitedId("StockMovement", "saleItemId", knownId) === row.saleItemId;

function addMovement(movement: ReceivedMovement): void {
  const db = getDatabaseClient();
  const { productId, variantId, quantity } = movement;
  db.insert("StockMovement", { ...movement, ...synced });
  const stockQuantity = increment(quantity);
  if (variantId) {
    db.update("ProductVariant", { id: variantId }, { stockQuantity });
    syncProductAggregateStock(productId);
    // What was moved before the product had variants can arrive after them.
  } else db.update("Product", { id: productId, hasVariants: false }, { stockQuantity });
}
