// Merges a received chunk of a collection with the unsent edits of this workstation, row by row. A row that one side has
// changed keeps that change, and a row that both have changed in the same way is equal. Only a row that both have changed
// differently needs a person.
import { decidedMessages } from "../../../shared/cloud/messages.ts";
import { type JsonObject, readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { settleCategoryIds } from "../appliers/category-identity.ts";
import { readAsIfApplied } from "../appliers/dispatch.ts";
import type { ReceivedEvent } from "../appliers/received-event.ts";
import { envelopeOf, payloadRows } from "../contract/envelope.ts";
import type { EnvelopedEventType } from "../contract/event-types.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { isMergedByRow, rowsByKind } from "../outgoing/merged-collections.ts";
import { noteTypes, readNotes } from "../outgoing/notes.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { contentOf, type RecordKind } from "../outgoing/record-kind.ts";
import { hasUnsentEdits, noteHeldEdit, unsentEdits } from "../outgoing/unsent-edits.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import { closeRowConflict, openRowConflict, rowKey } from "./row-conflicts.ts";
import { isSameAct } from "./same-acts.ts";
import { endMergedStates } from "./version-conflict.ts";

/**
 * For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them, as the event of a
 * push does whose reply was lost.
 */
export function beginRowMerge(row: InboxRow) {
  const { changeType } = row;
  if (!isMergedByRow(changeType) || isOwnEvent(row)) return null;
  return {
    isOwnReceipt: false,
    finish() {
      endMergedStates(row, "ROWS_MERGED", decidedMessages.merged);
      oweCollection(changeType);
    },
  };
}

/** A received row whose record has an unsent edit here. */
interface Contested {
  row: JsonObject;
  kind: RecordKind;
  id: string;
  /** The note of the record as the cloud held it. */
  before: string;
  /** The record as the received version leaves it, and as it is here. */
  theirs: State;
  ours: State;
}

interface State {
  note: string;
  row: JsonObject | undefined;
}

/** The event without the rows that stay as they are here. Call it in the transaction that applies the event. */
export function withoutUnsentEdits(event: InboxRow): ReceivedEvent {
  if (!isMergedByRow(event.changeType)) return event;
  settleCategoryIds(event);
  const rows = payloadRows(event.payloadJson);
  const kept = new Set<JsonObject>();
  for (const { row, kind, id, before, theirs, ours } of contestedRows(event, rows)) {
    const isEdited = ours.note !== before && !areAlike(ours, theirs);
    if (isEdited) kept.add(row);
    if (!isEdited) closeRowConflict(event.changeType, rowKey(kind, id));
    else if (theirs.note !== before) askAbout(event, kind, id, row, ours);
    noteHeldEdit(kind, id, theirs.note, isEdited ? ours.note : theirs.note);
  }
  if (kept.size === 0) return event;
  const payload = { ...recordOrEmpty(readJson(event.payloadJson)), rows: rows.filter((row) => !kept.has(row)) };
  return { ...event, payloadJson: JSON.stringify(payload), leftOutRows: [...kept] };
}

/** Two workstations can aim a promotion at the same goods. */
const areAlike = (ours: State, theirs: State): boolean =>
  ours.note === theirs.note || contentOf(ours.row) === contentOf(theirs.row) || isSameAct(ours.row, theirs.row);

function askAbout(event: InboxRow, kind: RecordKind, id: string, row: JsonObject, ours: State): void {
  const type = event.changeType as EnvelopedEventType;
  // Both can have entered the same new record.
  if (kind.name === kind.table) rememberCloudEntityId(kind.table, String(row.id), id);
  const envelopeWith = (rows: JsonObject[]) => envelopeOf(type, event.sourceStoreId ?? "", rows);
  openRowConflict(event, rowKey(kind, id), envelopeWith(ours.row ? [ours.row] : []), envelopeWith([row]));
}

/** The rows compare as they are stored here, not as they were sent. */
function contestedRows(event: InboxRow, rows: readonly JsonObject[]): Contested[] {
  const byKind = rowsByKind(event.changeType, rows).filter(({ kind }) => hasUnsentEdits(kind));
  if (byKind.length === 0) return [];
  const storeId = boundStoreId(event.sourceStoreId ?? "") ?? "";
  const contested = readAsIfApplied(event, () =>
    byKind.map(({ kind, rows }) => {
      const byId = new Map(rows.map((row) => [localIdOf(kind, row, event), row]));
      const unsent = unsentEdits(kind, [...byId.keys()]);
      return { kind, byId, unsent, theirs: statesOf(kind, [...unsent.keys()], storeId) };
    }),
  );
  return contested.flatMap(({ kind, byId, unsent, theirs }) => {
    const ours = statesOf(kind, [...unsent.keys()], storeId);
    return [...unsent].map(([id, before]) => ({
      row: byId.get(id) ?? {},
      kind,
      id,
      before,
      theirs: theirs(id),
      ours: ours(id),
    }));
  });
}

function statesOf(kind: RecordKind, ids: readonly string[], storeId: string): (id: string) => State {
  const notes = readNotes(noteTypes.record(kind), ids);
  const rows = new Map(kind.read(ids, storeId).map(({ id, row }) => [id, row]));
  return (id) => ({ note: notes.get(id) ?? "", row: rows.get(id) });
}

/** A row about the store itself names the sender's. */
const localIdOf = ({ table }: RecordKind, { id }: JsonObject, { sourceStoreId }: InboxRow): string =>
  (table === "Store" ? boundStoreId(sourceStoreId ?? "") : mappedLocalId(table, id)) ?? String(id);
