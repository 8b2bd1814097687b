// An edit is unsent until the cloud has confirmed it. Until then, a second note tells what the cloud holds of the record,
// and so which side has changed it when a version of its collection arrives (`conflicts/row-merge.ts`).
import type { JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { deleteNotes, noteTypes, readNotes, writeNote } from "./notes.ts";
import { fingerprintOf, type RecordKind } from "./record-kind.ts";

export const hasUnsentEdits = (kind: RecordKind): boolean =>
  getDatabaseClient().one("SyncProjectionState", { aggregateType: noteTypes.unsentEdit(kind) }) !== null;

/** What the cloud holds of those of the records that have an unsent edit. */
export const unsentEdits = (kind: RecordKind, ids: readonly string[]): Map<string, string> =>
  readNotes(noteTypes.unsentEdit(kind), ids);

/** For a record whose note is about to change. An earlier edit that is still unsent keeps what it says. */
export function noteUnsentEdit(kind: RecordKind, id: string, before = ""): void {
  const edit = { aggregateType: noteTypes.unsentEdit(kind), aggregateId: id, fingerprint: before };
  getDatabaseClient().insertOrKeep("SyncProjectionState", edit);
}

/** `held` is what the cloud holds of the record now, `note` the record's own note. */
export function noteHeldEdit(kind: RecordKind, id: string, held: string, note: string | undefined): void {
  if (held === note) forgetUnsentEdits(kind, [{ id }]);
  else writeNote(noteTypes.unsentEdit(kind), id, held);
}

export const forgetUnsentEdits = (kind: RecordKind, records: readonly { id?: unknown }[]): void =>
  deleteNotes(
    noteTypes.unsentEdit(kind),
    records.map(({ id }) => String(id)),
  );

/** As if none of the edits had been queued: each record differs from its note again. */
export function takeBackEdits(kind: RecordKind): void {
  const edits = readNotes(noteTypes.unsentEdit(kind));
  for (const [id, before] of edits) {
    if (before) writeNote(noteTypes.record(kind), id, before);
    else deleteNotes(noteTypes.record(kind), [id]);
  }
  deleteNotes(noteTypes.unsentEdit(kind), [...edits.keys()]);
}

/** What the cloud held is unknown: any other state of the record is a conflict. */
export const noteUnknownEdit = (kind: RecordKind, id: string): void => writeNote(noteTypes.unsentEdit(kind), id, "");

/** The cloud holds these rows of this workstation now. Returns false if a record has another state by now, but no edit. */
export function confirmRows(kind: RecordKind, rows: readonly JsonObject[]): boolean {
  const ids = rows.map(({ id }) => String(id));
  const [unsent, notes] = [unsentEdits(kind, ids), readNotes(noteTypes.record(kind), ids)];
  let isCurrent = true;
  for (const row of rows) {
    const [id, held] = [String(row.id), fingerprintOf(kind, row)];
    if (unsent.has(id)) noteHeldEdit(kind, id, held, notes.get(id));
    else if (held !== notes.get(id)) isCurrent = false;
  }
  forgetRemovals(kind);
  return isCurrent;
}

/** A removed record is in no event that could confirm its removal. */
const forgetRemovals = (kind: RecordKind) =>
  getDatabaseClient().run(sql`
    DELETE FROM SyncProjectionState AS unsent WHERE aggregateType = ${noteTypes.unsentEdit(kind)} AND NOT EXISTS (
      SELECT 1 FROM SyncProjectionState
      WHERE aggregateType = ${noteTypes.record(kind)} AND aggregateId = unsent.aggregateId)`);
