// The collections whose received versions are merged with the unsent edits row by row.
import { isDeepStrictEqual } from "node:util";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import { accessEventType } from "../access/payload.ts";
import { rowKey, rowsInConflict } from "../conflicts/row-conflicts.ts";
import type { Conflict } from "../conflicts/version-conflict.ts";
import { ensureLocalSettings } from "../connection/settings.ts";
import { payloadRows } from "../contract/envelope.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { refusals } from "../kept-changes.ts";
import { type InboxRow, type OutboxRow, waitingStatuses } from "../queue/rows.ts";
import { promotionKinds } from "./kinds/master-data.ts";
import { outgoingModules } from "./modules.ts";
import { noteTypes, readNote, readNotes, writeNote } from "./notes.ts";
import { oweCollection } from "./owed.ts";
import { allIdPages, fingerprintOf, olderFingerprintOf, type RecordKind } from "./record-kind.ts";
import { inSlices, type Steps } from "./slices.ts";
import { confirmRows, forgetUnsentEdits, noteUnknownEdit } from "./unsent-edits.ts";

/** Users and roles have a merge of their own. */
const mergedCollection = (type: string) =>
  outgoingModules.find(({ eventType, isCollection }) => isCollection && eventType === type && type !== accessEventType);

export const isMergedByRow = (eventType: string): boolean => mergedCollection(eventType) !== undefined;

interface RowsOfKind {
  kind: RecordKind;
  rows: JsonObject[];
}

/** A type that is not merged by row has none. */
export function rowsByKind(eventType: string, rows: readonly JsonObject[]): RowsOfKind[] {
  const { kinds = [] } = mergedCollection(eventType) ?? {};
  return kinds.map((kind) => ({ kind, rows: rows.filter(({ entity }) => entity === kind.entity) }));
}

const rowsOf = ({ eventType, payloadJson }: Pick<OutboxRow, "eventType" | "payloadJson">): RowsOfKind[] =>
  rowsByKind(eventType, payloadRows(payloadJson));

/** Whether two payloads hold the same rows, apart from what follows from sales. */
export function haveSameRows(eventType: string, ...payloads: [string, string]): boolean {
  const [one, other] = payloads.map((payloadJson) =>
    rowsOf({ eventType, payloadJson }).map(({ kind, rows }) => rows.map((row) => fingerprintOf(kind, row))),
  );
  return isDeepStrictEqual(one, other);
}

/**
 * An event of this workstation has come back with the journal. Rows move to another chunk as others are added, so it may
 * have overwritten what another workstation had sent in that one. The present state is then sent once more.
 */
export function confirmEdits({ changeType: eventType, payloadJson, storeRevisionNumber }: InboxRow): void {
  // An earlier version that could not be applied yet must still find the edits that it may be in conflict with.
  const earlier = sql`SyncInbox WHERE status IN ('PENDING', 'FAILED') AND +changeType = ${eventType}
    AND storeRevisionNumber < ${storeRevisionNumber}`;
  if (!isMergedByRow(eventType) || getDatabaseClient().countFrom(earlier) > 0) return;
  const inConflict = rowsInConflict(eventType);
  const areCurrent = rowsOf({ eventType, payloadJson }).map(({ kind, rows }) =>
    confirmRows(
      kind,
      rows.filter(({ id }) => !inConflict.has(rowKey(kind, String(id)))),
    ),
  );
  if (areCurrent.includes(false)) oweCollection(eventType);
}

/** The record of this row conflict holds the cloud's row now. */
export function forgetRowEdit({ eventType, aggregateId: key }: Pick<Conflict, "eventType" | "aggregateId">): void {
  for (const kind of mergedCollection(eventType)?.kinds ?? []) {
    const prefix = rowKey(kind, "");
    if (key.startsWith(prefix)) forgetUnsentEdits(kind, [{ id: key.slice(prefix.length) }]);
  }
}

/** Earlier versions of the application did not note what the cloud held, and noted promotions in another form. */
export async function adoptOlderNotes(): Promise<void> {
  if (!readNote(noteTypes.adoption, "scope")) await inSlices(adoptNotes());
}

function* adoptNotes(): Steps {
  const { storeId: cloudStoreId } = ensureLocalSettings();
  const storeId = cloudStoreId && boundStoreId(cloudStoreId);
  if (storeId) for (const kind of promotionKinds) yield* renewNotes(kind, storeId);
  const eventType = is({ in: outgoingModules.map((module) => module.eventType).filter(isMergedByRow) });
  const waiting = getDatabaseClient().many("SyncOutbox", { eventType, status: is({ in: waitingStatuses }) });
  const sendable = waiting.filter(({ lastError }) => !refusals.includes(String(lastError)));
  for (const { kind, rows } of sendable.flatMap(rowsOf)) for (const { id } of rows) noteUnknownEdit(kind, String(id));
  writeNote(noteTypes.adoption, "scope", "1");
}

/** A record without an edit would otherwise seem to have one, and be defended against the others. */
function* renewNotes(kind: RecordKind, storeId: string): Steps {
  for (const ids of allIdPages(kind)) {
    const notes = readNotes(noteTypes.record(kind), ids);
    for (const { id, row } of kind.read(ids, storeId)) {
      if (notes.get(id) === olderFingerprintOf(row)) writeNote(noteTypes.record(kind), id, fingerprintOf(kind, row));
    }
    yield;
  }
}
