import { createHash } from "node:crypto";

/** Two tills that cancel the same sale make the same id, so its goods come back into stock once. */
export function saleCancellationMovementId(storeIdentity: string, saleId: string, saleItemId: string): string {
  const identity = JSON.stringify([storeIdentity, saleId, saleItemId]);
  return `sale-cancel:${createHash("sha256").update(identity).digest("hex")}`;
}

/** Other tills recognise the movements of a cancellation by this wording. */
export const saleCancellationReasonStart = "Annulation vente ";

export const saleCancellationReason = (saleReference: string, reason: string): string =>
  `${saleCancellationReasonStart}${saleReference}: ${reason}`;
