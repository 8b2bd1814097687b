import { plainDigest } from "./contract/digests.ts";

/** Two workstations that cancel the same sale make the same id, so its goods come back into stock once. */
export function saleCancellationMovementId(storeIdentity: string, saleId: string, saleItemId: string): string {
  return `sale-cancel:${plainDigest([storeIdentity, saleId, saleItemId])}`;
}

/** Other workstations recognise the movements of a cancellation by this wording. */
export const saleCancellationReasonStart = "Annulation vente ";

export const saleCancellationReason = (saleReference: string, reason: string): string =>
  `${saleCancellationReasonStart}${saleReference}: ${reason}`;
