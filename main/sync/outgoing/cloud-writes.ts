// Whatever comes from the cloud is written here, so that it is not taken for a local change and sent back.
import { isRecord, type JsonObject } from "../../../shared/untrusted.ts";
import { accessEventType } from "../access/payload.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { payloadRows } from "../contract/envelope.ts";
import { requiresAggregateConcurrency } from "../contract/event-types.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { uncheckedEventTypes } from "../kept-changes.ts";
import { absorbingWrites } from "../queue/change-clock.ts";
import type { InboxRow } from "../queue/rows.ts";
import { type Marks, takeMarksOf, watchLocalChanges } from "./marks.ts";
import { enabledModules } from "./modules.ts";
import { setOwed } from "./owed.ts";
import { type LocalRecord, noteAsShared, type RecordKind } from "./record-kind.ts";

type AppliedEvent = Pick<InboxRow, "changeType" | "payloadJson">;

/**
 * Runs the write in a transaction, notes every record that it touched, and keeps a clock that was caught up so.
 * `applied` is the event that the write applies, if there is one.
 */
export function writeCloudData(write: () => void, applied?: AppliedEvent): void {
  watchLocalChanges();
  absorbingWrites(() => noteMarkedRecords(takeMarksOf(write), applied));
}

/** Records that this workstation does not send get no note: it could hide a local change that is still to be sent. */
function noteMarkedRecords(marks: Marks, applied: AppliedEvent | undefined): void {
  const settings = ensureLocalSettings();
  const storeId = marks.size > 0 && settings.storeId && boundStoreId(settings.storeId);
  if (!storeId) return;
  const unchecked = uncheckedEventTypes();
  for (const { eventType, kinds, isCollection } of enabledModules(settings)) {
    // Users and roles are merged with what is here. Of the others, the event itself leaves only what the cloud holds.
    const mayDiffer = eventType === accessEventType || eventType !== applied?.changeType;
    if (mayDiffer && unchecked.includes(eventType)) continue;
    const canBeOwed = eventType === applied?.changeType && !isCollection && requiresAggregateConcurrency(eventType);
    for (const kind of kinds) {
      const marked = marks.get(kind.name);
      const ids =
        marked && applied && isCollection && unchecked.includes(eventType) ? receivedOf(kind, marked, applied) : marked;
      const records = ids ? noteAsShared(kind, ids, storeId) : [];
      if (canBeOwed) oweIncomplete(kind, records, applied.payloadJson);
    }
  }
}

/** A supplier that only this workstation has can get another code, because a received one has its own. */
function receivedOf(kind: RecordKind, marked: Iterable<string>, { payloadJson }: AppliedEvent): string[] {
  const ids = new Set(payloadRows(payloadJson).map(({ id }) => mappedLocalId(kind.table, id)));
  return [...marked].filter((id) => ids.has(id));
}

/** Applying removes no child, so an aggregate can now hold a payment or a cash operation that the cloud lacks. */
function oweIncomplete(kind: RecordKind, records: readonly LocalRecord[], payloadJson: string): void {
  for (const received of payloadRows(payloadJson)) {
    const localId = mappedLocalId(kind.table, received.id);
    const record = records.find(({ id }) => id === localId);
    if (!record) continue;
    const known = new Set(lastingFacts(received));
    const isIncomplete = lastingFacts(record.row).some((fact) => !known.has(fact));
    setOwed(kind, record.id, isIncomplete);
  }
}

/** What applying never undoes: a cash day's closing, the children at any depth, and their cancellation. */
function lastingFacts(row: JsonObject): unknown[] {
  const children = Object.values(row).filter(Array.isArray).flat().filter(isRecord);
  const ofChildren = children.flatMap((child) => [
    child.id,
    ...(child.status === "CANCELLED" ? [`${child.id} cancelled`] : []),
    ...lastingFacts(child),
  ]);
  return row.status === "CLOSED" ? ["closed", ...ofChildren] : ofChildren;
}
