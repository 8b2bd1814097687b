// Several workstations can each receive goods of one order. The deliveries add up, as they do in the stock: those of this
// workstation are booked once more on top of a received version, and the order is sent again. Only an order that one has
// cancelled and another has received needs a person.
import { decidedMessages } from "../../../shared/cloud/messages.ts";
import { isRecord, type JsonObject } from "../../../shared/untrusted.ts";
import { closeWhenComplete } from "../../catalog/purchasing/purchase-receipt.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { increment } from "../../database/layer/index.ts";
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

  const before = new Map(payloadRows(common.payloadJson).flatMap(quantitiesIn));
  const deliveries = quantitiesIn(ours.row)
    .map(([id, quantity]) => ({ id, quantity: quantity - (before.get(id) ?? 0) }))
    .filter(({ quantity }) => quantity > 0);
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

const quantitiesIn = ({ items }: JsonObject): [id: string, quantityReceived: number][] =>
  (Array.isArray(items) ? items.filter(isRecord) : []).map((item) => [String(item.id), Number(item.quantityReceived)]);
