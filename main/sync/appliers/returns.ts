// A return changes neither stock nor a balance: each of them arrives as an event of its own. The status of its sale follows
// from all returns that are here, since no till knew those that others took back at the same time.
import { recalculateSaleRefundStatus } from "../../cash/returns/returnable-sale.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { askAboutDoubleReturn } from "../conflicts/double-returns.ts";
import { requiredMappedId } from "../identity/dependencies.ts";
import { optionalLinks } from "../identity/optional-links.ts";
import { isServiceItem, itemOf } from "./items.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, receivedRows } from "./received-event.ts";
import { date, disambiguatedReference, fieldsOf, localIdOf, synced, writeRecord, writeRow } from "./row-writing.ts";
import { taxLineFields } from "./sales.ts";

const returnFields = [
  "refundMethod",
  "refundAmountCents",
  "subtotalCents",
  "discountAmountCents",
  "taxAmountCents",
  "totalAmountCents",
  "status",
  "type",
  "reason",
  "note",
] as const;

export function applyReturn(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "RETURN_AGGREGATE_V1");
  for (const row of rows) {
    const returnId = localIdOf("SaleReturn", row);
    const reference = disambiguatedReference("SaleReturn", row.reference, returnId);
    const saleId = requiredMappedId("Sale", row.saleId, { storeId });
    const fields = {
      saleId,
      ...optionalLinks("SaleReturn", returnId, row, { storeId }),
      userId: requiredMappedId("User", row.userId, { storeId }),
      ...fieldsOf("SaleReturn", row, returnFields),
      ...synced,
    };
    // The reference and the idempotency key are given at creation only, so a later version of the
    // return leaves both as they are here.
    writeRecord("SaleReturn", row, returnId, fields, { reference, ...fieldsOf("SaleReturn", row, ["idempotencyKey"]) });
    for (const item of receivedRows(row.items)) applyReturnItem(item, returnId, saleId, storeId);
    for (const refund of receivedRows(row.refunds)) {
      const payment = fieldsOf("RefundPayment", refund, ["method", "amountCents", "reference", "note"]);
      // Payments and tax lines keep the sender's id and get no mapping, unlike the return and its
      // items. Their link to the return and their creation time are set at insertion only.
      writeRow("RefundPayment", refund.id, payment, { returnId, createdAt: date(refund.createdAt) });
    }
    for (const line of receivedRows(row.taxLines)) {
      const amounts = fieldsOf("ReturnTaxLine", line, taxLineFields);
      writeRow("ReturnTaxLine", line.id, amounts, { returnId, createdAt: date(line.createdAt) });
    }
    // Runs after the return and its items are stored, so that this return counts among those of
    // the sale.
    recalculateSaleRefundStatus(storeId, saleId);
    // Reads the row back, so that the stored record with its local ids is passed on, not the
    // received one.
    askAboutDoubleReturn(getDatabaseClient().get("SaleReturn", { id: returnId }));
  }
}

function applyReturnItem(row: ReceivedRow, returnId: string, saleId: string, storeId: string): void {
  const item = itemOf(row, storeId);
  // The sale line is looked up within this sale and for this product, so the product has to be
  // resolved first.
  const saleItemId = requiredMappedId("SaleItem", row.saleItemId, { storeId, saleId, productId: item.productId });
  const fields = fieldsOf("ReturnItem", row, [
    "quantity",
    "unitPriceCents",
    "subtotalCents",
    "discountCents",
    "taxAmountCents",
    "refundAmountCents",
    "restockable",
    "reason",
  ]);
  // Overrides what the sender said, and must come before the write: a service has no stock to go
  // back to. itemOf gets no refusal above, so a service can be returned.
  if (isServiceItem(item.productId)) fields.restockable = false;
  writeRecord("ReturnItem", row, localIdOf("ReturnItem", row), { returnId, saleItemId, ...item, ...fields });
}
