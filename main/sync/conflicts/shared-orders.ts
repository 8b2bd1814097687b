// Several workstations can each receive goods of one order. The deliveries add up, as they do in the stock: those of this
// workstation are booked once more on top of a received version, and the order is sent again. A person is needed where one
// has cancelled what another has received, or where more has come than was ordered: two may have booked the same delivery.
import { decidedMessages } from "../../../shared/cloud/messages.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { closeWhenComplete } from "../../catalog/purchasing/purchase-receipt.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { increment } from "../../database/layer/index.ts";
import { receivedRows } from "../appliers/received-event.ts";
import { fieldsOf } from "../appliers/row-writing.ts";
import { payloadRows } from "../contract/envelope.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { aggregateEvent } from "../outgoing/aggregates.ts";
import { commonRow } from "../outgoing/intentions.ts";
import { purchaseKind } from "../outgoing/kinds/operations.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import { endMergedStates } from "./version-conflict.ts";

const eventType = "PURCHASE_AGGREGATE_V1";

/** For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. */
export function beginOrderMerge(row: InboxRow) {
  const { changeType, aggregateId, sourceStoreId, payloadJson } = row;
  const storeId = changeType === eventType && sourceStoreId && boundStoreId(sourceStoreId);
  if (!storeId || !aggregateId || isOwnEvent(row)) return null;
  const [ours] = purchaseKind.read([aggregateId], storeId);
  const common = ours && commonRow(aggregateEvent(eventType, sourceStoreId, ours));
  const [theirs] = payloadRows(payloadJson);
  if (!common || [ours.row, theirs].some((order) => order?.status === "CANCELLED")) return null;

  const [before, arrived] = [payloadRows(common.payloadJson)[0], theirs].map(receivedOf);
  const deliveries = linesOf(ours.row)
    .map(({ id, quantityOrdered, quantityReceived }) => ({
      id,
      quantity: quantityReceived - (before?.get(id) ?? 0),
      openQuantity: quantityOrdered - (arrived?.get(id) ?? 0),
    }))
    .filter(({ quantity }) => quantity > 0);
  if (deliveries.some(({ quantity, openQuantity }) => quantity > openQuantity)) return null;
  return {
    isOwnReceipt: false,
    finish() {
      endMergedStates(row, "ROWS_MERGED", decidedMessages.merged);
      for (const { id, quantity } of deliveries) {
        getDatabaseClient().update("PurchaseItem", { id }, { quantityReceived: increment(quantity) });
      }
      if (deliveries.length > 0) closeWhenComplete(storeId, aggregateId);
    },
  };
}

const linesOf = (order: JsonObject | undefined) =>
  receivedRows(order?.items).map((item) =>
    fieldsOf("PurchaseItem", item, ["id", "quantityOrdered", "quantityReceived"]),
  );

const receivedOf = (order: JsonObject | undefined) =>
  new Map(linesOf(order).map(({ id, quantityReceived }) => [id, quantityReceived]));
