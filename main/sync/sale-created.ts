// The one event that a business transaction queues itself. It commits or rolls back with its sale.
import { parseStoredModules } from "../../shared/cloud/modules.ts";
import { getDatabaseClient } from "../database/client.ts";
import { oldestFirst } from "../database/layer/index.ts";
import { assertFound } from "../runtime/errors.ts";
import { ensureLocalSettings } from "./connection/settings.ts";
import { enqueueLocalEvent } from "./queue/outbox.ts";

/** Writes nothing unless this workstation sends its sales to the cloud. */
export function enqueueSaleCreated(saleId: string): void {
  const { enabled, modulesJson } = ensureLocalSettings();
  // Both switches are checked before the sale is read, so a workstation that sends no sales does
  // not load its lines and payments here.
  if (!enabled || !parseStoredModules(modulesJson).sendSalesPayments) return;
  const payload = saleCreatedPayload(saleId);
  const { storeId, userId, clientRequestId, saleReference } = payload;
  // The key comes from the client's request where there is one: request r7 in store S1 gives
  // `sale:S1:clientRequest:r7`, and the same request queued twice gives the same key. Without one,
  // the key falls back to the sale's reference, whereas `operationId` falls back to its id.
  enqueueLocalEvent({
    eventType: "SALE_CREATED",
    aggregateType: "Sale",
    aggregateId: saleId,
    operationId: clientRequestId || saleId,
    idempotencyKey: `sale:${storeId}:${clientRequestId ? `clientRequest:${clientRequestId}` : saleReference}`,
    payload,
    actorUserId: userId,
    auditStoreId: storeId,
  });
}

/**
 * A missing sale throws, so no event is queued for it. Items and payments are read oldest first,
 * which gives the payload a settled order.
 */
function saleCreatedPayload(saleId: string) {
  const sale = assertFound(
    getDatabaseClient().one(
      "Sale",
      { id: saleId },
      { with: { items: { orderBy: oldestFirst }, payments: { orderBy: oldestFirst } } },
    ),
    "Vente introuvable.",
  );
  // The payload is a copy of the sale as it stands when it is queued. Fields are named one by one,
  // so a new column does not reach the cloud until it is added here. Amounts are in cents, and the
  // sale's status travels within `totals`.
  return {
    saleId,
    saleReference: sale.reference,
    storeId: sale.storeId,
    registerId: sale.registerId,
    cashSessionId: sale.cashSessionId,
    userId: sale.userId,
    customerId: sale.customerId,
    clientRequestId: sale.clientRequestId,
    createdAt: sale.createdAt.toISOString(),
    totals: {
      subtotalCents: sale.subtotalCents,
      discountTotalCents: sale.discountTotalCents,
      promotionTotalCents: sale.promotionTotalCents,
      taxTotalCents: sale.taxTotalCents,
      totalCents: sale.totalCents,
      amountPaidCents: sale.amountPaidCents,
      amountRemainingCents: sale.amountRemainingCents,
      status: sale.status,
    },
    payments: sale.payments.map(({ id, method, amountCents, status }) => ({ id, method, amountCents, status })),
    items: sale.items.map(({ id, productId, variantId, quantity, unitPriceCents, totalCents }) => ({
      id,
      productId,
      variantId,
      quantity,
      unitPriceCents,
      totalCents,
    })),
  };
}
