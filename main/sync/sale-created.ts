// The one event that a business transaction queues itself. It commits or rolls back with its sale.
import { createHash } from "node:crypto";
import { canonicalJson } from "../../shared/canonical-json.ts";
import { readJson, recordOrEmpty } from "../../shared/settings/fields.ts";
import { getDatabaseClient } from "../database/client.ts";
import { assertFound } from "../runtime/errors.ts";

/** Writes nothing unless this workstation sends its sales to the cloud. */
export function enqueueSaleCreated(saleId: string): void {
  const db = getDatabaseClient();
  const connection = db.one("CloudConnectionSettings", { id: "local" });
  if (!connection?.enabled || !recordOrEmpty(readJson(connection.modulesJson)).sendSalesPayments) return;
  const payload = saleCreatedPayload(saleId);
  const payloadJson = canonicalJson(payload);
  db.insertOrKeep("SyncOutbox", {
    eventType: "SALE_CREATED",
    aggregateType: "Sale",
    aggregateId: saleId,
    operationId: payload.clientRequestId,
    actorUserId: payload.userId,
    idempotencyKey: `sale:${payload.storeId}:clientRequest:${payload.clientRequestId}`,
    payloadJson,
    payloadHash: createHash("sha256").update(payloadJson).digest("hex"),
  });
}

function saleCreatedPayload(saleId: string) {
  const asWritten = { orderBy: { createdAt: "asc", id: "asc" } } as const;
  const sale = assertFound(
    getDatabaseClient().one("Sale", { id: saleId }, { with: { items: asWritten, payments: asWritten } }),
    "Vente introuvable.",
  );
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
