// Two workstations can cancel the same sale. Each writes movements for its lines, but the goods came back only once.
import type { Row } from "../../../schema/tables.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { plainDigest } from "../contract/digests.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { saleCancellationReason, saleCancellationReasonStart } from "../sale-cancellation.ts";

/** With local ids in its references. */
export type ReceivedMovement = Omit<Row<"StockMovement">, "syncStatus">;

/**
 * It accepts plain JSON as well as typed rows, so the reason has to be known to be text before its
 * start is compared.
 */
export const claimsSaleCancellation = ({ type, sourceType, reason }: JsonObject): boolean =>
  type === "RETURN" &&
  sourceType === "RETURN" &&
  typeof reason === "string" &&
  reason.startsWith(saleCancellationReasonStart);

/**
 * A return of goods from a customer or a purchase can look alike, but it is linked to its own
 * document and must not count as a cancellation.
 */
const isCancellation = (movement: ReceivedMovement): boolean =>
  claimsSaleCancellation(movement) && !movement.purchaseId && !movement.returnId && !movement.returnItemId;

/** The reason must name the movement's own reference, and go on with what the user typed. */
function hasCompleteReason({ reference, reason }: ReceivedMovement): boolean {
  // A missing or blank reference gives no start and fails. So does a reason that ends where the
  // user's words should begin.
  const start = reference?.trim() && saleCancellationReason(reference, "");
  return Boolean(start && reason.startsWith(start) && reason.length > start.length);
}

/** The id of the local movement that already records this cancellation. Null for any other movement. */
export function equivalentSaleCancellationMovement(
  received: ReceivedMovement,
  sendersSaleItemId: unknown,
): string | null {
  const db = getDatabaseClient();
  const { storeId, productId, variantId, saleId, saleItemId, quantity } = received;
  // While the sale or its line is unknown here, nothing can be compared, so the movement counts as
  // new.
  if (!saleId || !saleItemId || !isCancellation(received)) return null;
  const line = db.one("SaleItem", { id: saleItemId, saleId, productId, variantId, sale: { storeId } });
  // `saleItemId` is already a local id, but `sourceId` still is the sender's, so it is compared
  // with the sender's id of the line. A movement of 3 for a line of 2 is refused.
  const isOfLine = line?.quantity === quantity && quantity > 0 && received.sourceId === sendersSaleItemId;
  if (!isOfLine || !hasCompleteReason(received)) {
    throw new AppError(
      "SYNC_STOCK_CANCELLATION_INVALID",
      "Le mouvement d’annulation reçu ne correspond pas exactement à la ligne vendue.",
    );
  }
  // Taking two is enough: one may be the same cancellation, and a second already makes it unclear
  // which.
  const [local, second] = db
    .many("StockMovement", { saleId, saleItemId })
    .filter((movement) => movement.productId === productId && movement.variantId === variantId)
    .filter(isCancellation);
  if (!local) return null;
  // The local movement has to name the local id of the line as its source, unlike the received
  // one.
  if (second || local.quantity !== quantity || local.sourceId !== saleItemId || !hasCompleteReason(local)) {
    throw new AppError(
      "SYNC_STOCK_CANCELLATION_AMBIGUOUS",
      "Plusieurs mouvements ou des quantités incompatibles représentent cette annulation. Les données sont conservées pour vérification.",
    );
  }
  return local.id;
}

export function recordSaleCancellationDuplicate({ id, saleId, saleItemId }: ReceivedMovement, localId: string): void {
  // The key depends only on the two ids, so receiving the same duplicate again leads to the same
  // log entry.
  createSyncLogOnce(
    `stock-cancel-duplicate:${plainDigest([id, localId])}`,
    "INFO",
    "Annulation déjà intégrée : le stock n’a pas été remis une deuxième fois.",
    {
      phase: "STOCK_CANCELLATION_DUPLICATE",
      eventType: "STOCK_MOVEMENT_APPENDED_V1",
      remoteId: id,
      localId,
      saleId,
      saleItemId,
    },
  );
}
