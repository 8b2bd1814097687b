// Merges a received chunk of a collection with the unsent edits of this workstation, row by row. A row that one side has
// changed keeps that change, and a row that both have changed in the same way is equal. Only a row that both have changed
// differently needs a person.
import { decidedMessages } from "../../../shared/cloud/messages.ts";
import { type JsonObject, readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { transaction } from "../../database/client.ts";
import { applyInboxPayload } from "../appliers/dispatch.ts";
import { envelopeOf, payloadRows } from "../contract/envelope.ts";
import type { EnvelopedEventType } from "../contract/event-types.ts";
import { mappedLocalId, rememberCloudEntityId } from "../identity/entity-map.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { isMergedByRow, rowsByKind } from "../outgoing/merged-collections.ts";
import { noteTypes, readNote, readNotes } from "../outgoing/notes.ts";
import { oweCollection } from "../outgoing/owed.ts";
import type { RecordKind } from "../outgoing/record-kind.ts";
import { hasUnsentEdits, noteHeldEdit, unsentEdits } from "../outgoing/unsent-edits.ts";
import type { InboxRow } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import { closeRowConflict, openRowConflict, rowKey } from "./row-conflicts.ts";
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
  /** The record as the cloud held it, as the received version leaves it, and as it is here. */
  before: string;
  theirs: string;
  ours: string;
}

/** The event without the rows that stay as they are here. Call it in the transaction that applies the event. */
export function withoutUnsentEdits(event: InboxRow): InboxRow {
  if (!isMergedByRow(event.changeType)) return event;
  const rows = payloadRows(event.payloadJson);
  const kept = new Set<JsonObject>();
  for (const { row, kind, id, before, theirs, ours } of contestedRows(event, rows)) {
    const isEdited = ours !== before && ours !== theirs;
    if (isEdited) kept.add(row);
    if (!isEdited) closeRowConflict(event.changeType, rowKey(kind, id));
    else if (theirs !== before) askAbout(event, kind, id, row);
    noteHeldEdit(kind, id, theirs, isEdited ? ours : theirs);
  }
  if (kept.size === 0) return event;
  const payload = { ...recordOrEmpty(readJson(event.payloadJson)), rows: rows.filter((row) => !kept.has(row)) };
  return { ...event, payloadJson: JSON.stringify(payload) };
}

function askAbout(event: InboxRow, kind: RecordKind, id: string, row: JsonObject): void {
  const type = event.changeType as EnvelopedEventType;
  const cloudStoreId = event.sourceStoreId ?? "";
  const ours = kind.read([id], boundStoreId(cloudStoreId) ?? "").map((record) => record.row);
  // Both can have entered the same new record.
  if (kind.name === kind.table) rememberCloudEntityId(kind.table, String(row.id), id);
  openRowConflict(event, rowKey(kind, id), envelopeOf(type, cloudStoreId, ours), envelopeOf(type, cloudStoreId, [row]));
}

/** The version is applied and taken back: the rows then compare as they are stored here, not as they were sent. */
function contestedRows(event: InboxRow, rows: readonly JsonObject[]): Contested[] {
  const byKind = rowsByKind(event.changeType, rows).filter(({ kind }) => hasUnsentEdits(kind));
  if (byKind.length === 0) return [];
  const received = tried(() => {
    applyInboxPayload(event);
    return byKind.flatMap(({ kind, rows }) => {
      const byId = new Map(rows.map((row) => [localIdOf(kind, row, event), row]));
      const unsent = unsentEdits(kind, [...byId.keys()]);
      const notes = readNotes(noteTypes.record(kind), [...unsent.keys()]);
      return [...unsent].map(([id, before]) => ({
        row: byId.get(id) ?? {},
        kind,
        id,
        before,
        theirs: notes.get(id) ?? "",
      }));
    });
  });
  return received.map((entry) => ({ ...entry, ours: readNote(noteTypes.record(entry.kind), entry.id) ?? "" }));
}

/** A row about the store itself names the sender's. */
const localIdOf = ({ table }: RecordKind, { id }: JsonObject, { sourceStoreId }: InboxRow): string =>
  (table === "Store" ? boundStoreId(sourceStoreId ?? "") : mappedLocalId(table, id)) ?? String(id);

class TakenBack<Result> extends Error {
  readonly result: Result;
  constructor(result: Result) {
    super("The work was only tried");
    this.result = result;
  }
}

function tried<Result>(work: () => Result): Result {
  try {
    return transaction(() => {
      throw new TakenBack(work());
    });
  } catch (error) {
    if (error instanceof TakenBack) return error.result;
    throw error;
  }
}
