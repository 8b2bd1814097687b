// What two workstations have both deleted or cancelled is the same act, although each notes the moment by itself. Nobody has
// to choose between them. Whatever else they do alike counts twice, such as two deliveries of one order.
import { alikeMessages } from "../../../shared/cloud/messages.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { payloadRows } from "../contract/envelope.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import { endMergedStates } from "./version-conflict.ts";

type Side = JsonObject | null | undefined;

/** Both rows are the same record. */
export const isSameAct = (one: Side, other: Side): boolean => isGone(one) && isGone(other);

const isGone = (row: Side): boolean => Boolean(row?.deletedAt || row?.archivedAt || row?.status === "CANCELLED");

const tables: Partial<Record<string, string>> = {
  PURCHASE_AGGREGATE_V1: "PurchaseOrder",
  RETURN_AGGREGATE_V1: "SaleReturn",
};

/** For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. */
export function beginSameActMerge(row: InboxRow) {
  const table = tables[row.changeType];
  if (!table || isOwnEvent(row)) return null;
  const [theirs] = payloadRows(row.payloadJson);
  const ours = getDatabaseClient().byName.one(table, { id: mappedLocalId(table, theirs?.id) ?? row.aggregateId });
  if (!isSameAct(ours, theirs)) return null;
  return {
    isOwnReceipt: false,
    finish: () => endMergedStates(row, "SAME_ACT", alikeMessages.act),
  };
}
