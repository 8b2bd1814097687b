// Two workstations can do the same to a record: remove it, cancel it, or aim a promotion at the same goods. Each then notes the
// moment by itself, and gives what is new inside the record an id. That is no difference about which to ask anybody.
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { alikeMessages } from "../../../shared/cloud/messages.ts";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { readAsIfApplied } from "../appliers/dispatch.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { purchaseKind, returnKind } from "../outgoing/kinds/operations.ts";
import { ownMembers, type RecordKind } from "../outgoing/record-kind.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import { endMergedStates } from "./version-conflict.ts";

/** Both rows as they are stored here. */
export const isSameAct = (one: JsonObject | undefined, other: JsonObject | undefined): boolean =>
  one !== undefined && other !== undefined && decisionsIn(one) === decisionsIn(other);

const ownMoments = ["archivedAt", "cancelledAt", "deletedAt"];

/** What people have decided about the record, as one text. */
function decisionsIn(row: JsonObject): string {
  const members = Object.entries(row).filter(([name]) => !ownMembers.includes(name));
  return canonicalJson(Object.fromEntries(members.map(([name, value]) => [name, decisionIn(name, value)])));
}

function decisionIn(name: string, value: unknown): unknown {
  if (ownMoments.includes(name)) return value !== null;
  return Array.isArray(value) ? value.map(({ id: _, createdAt: __, ...row }) => decisionsIn(row)).sort() : value;
}

const kinds: Partial<Record<string, RecordKind>> = {
  PURCHASE_AGGREGATE_V1: purchaseKind,
  RETURN_AGGREGATE_V1: returnKind,
};

/** For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. */
export function beginSameActMerge(row: InboxRow) {
  const { changeType, aggregateId, sourceStoreId } = row;
  const kind = kinds[changeType];
  const storeId = sourceStoreId && boundStoreId(sourceStoreId);
  if (!kind || !aggregateId || !storeId || isOwnEvent(row)) return null;
  const read = () => kind.read([mappedLocalId(kind.table, aggregateId) ?? aggregateId], storeId)[0]?.row;
  if (!isSameAct(read(), readAsIfApplied(row, read))) return null;
  return {
    isOwnReceipt: false,
    finish: () => endMergedStates(row, "SAME_ACT", alikeMessages.act),
  };
}
