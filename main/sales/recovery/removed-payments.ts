import { sumCents } from "../../../shared/pricing/amounts.ts";
import { type CartRecoveryPayment, receivedCents } from "../../../shared/sales/cart-recovery-draft.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import type { CartRecoveryRecord } from "./record.ts";

/** Credit and points are taken only by the sale. */
const moneyMethods = ["CASH", "MOBILE_MONEY"] as const;

/**
 * Money that is taken off a ticket ends in no sale, and no other record tells of it: a cashier could keep what a customer
 * has paid, and clear the ticket. `kept` are the payments that the ticket still has.
 */
export function auditRemovedPayments(
  { storeId, userId, draftId, cashSessionId, draft }: CartRecoveryRecord,
  kept: readonly CartRecoveryPayment[] = [],
): void {
  for (const method of moneyMethods) {
    const amountCents = takenCents(draft.payments, method) - takenCents(kept, method);
    if (amountCents <= 0) continue;
    writeAuditLog({
      storeId,
      userId,
      action: "payments.removed_from_ticket",
      entityType: "Ticket",
      entityId: draftId,
      metadata: { method, amountCents, ticketTotalCents: draft.observedTotalCents ?? null, cashSessionId },
    });
  }
}

const takenCents = (payments: readonly CartRecoveryPayment[], wanted: CartRecoveryPayment["method"]): number =>
  sumCents(payments.filter(({ method }) => method === wanted).map(receivedCents));
