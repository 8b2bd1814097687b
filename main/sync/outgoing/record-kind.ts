// A record is one row of a payload: a row of a collection, the store settings, an aggregate with its children, a
// movement or an entry. Its note holds its hash as last sent or received, so a workstation sends only what changed on
// it.
import type { TableName } from "../../../schema/tables.ts";
import { isRecord, type JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { Sql } from "../../database/layer/sql.ts";
import { stablePayloadHash } from "../contract/digests.ts";
import { localMembers } from "../contract/projections.ts";
import { deleteNotes, noteTypes, readNotes, writeNote } from "./notes.ts";

/** Every write to the table marks one id. */
export interface Marking {
  table: TableName;
  /** An SQL expression, in which `ROW` is the written row: "ROW.saleId". */
  id: string;
  /** An update marks only if it changes this column. */
  column?: string;
}

/** Something whose ids are marked when its tables change. */
export interface Watched {
  name: string;
  /** The table whose ids are the marked ones. A full pass walks through it. */
  table: TableName;
  markings: readonly Marking[];
}

export interface LocalRecord {
  id: string;
  /** As it travels. */
  row: JsonObject;
}

export interface RecordKind extends Watched {
  /** The `entity` of its rows in a payload that mixes several kinds. */
  entity?: string | undefined;
  /** The row without what may differ where the data are the same, such as what the sales tell the other workstations. */
  comparedPart?: ((row: JsonObject) => JsonObject) | undefined;
  /**
   * Fields that a later version of the application has added, also those of child rows. They don't count while they are null,
   * so that no record seems edited after an update.
   */
  addedLater?: readonly string[] | undefined;
  /** In the order of their ids. An id that is no record of this store gives none. */
  read(ids: readonly string[], storeId: string): LocalRecord[];
  /** Puts all records of a collection into another order than that of their ids. */
  arrange?(records: LocalRecord[]): LocalRecord[];
}

export const pageSize = 100;

/** The next ids in order: those of the table, and those of noted records whose row is gone. */
function pageOfIds(watched: Watched, afterId: string): string[] {
  const text = `SELECT id FROM "${watched.table}" WHERE id > ?
    UNION SELECT aggregateId FROM SyncProjectionState WHERE aggregateType = ? AND aggregateId > ?
    ORDER BY 1 LIMIT ${pageSize}`;
  const rows = getDatabaseClient().query<{ id: string }>(new Sql(text, [afterId, noteTypes.record(watched), afterId]));
  return rows.map(({ id }) => id);
}

/** A page is read only when it is asked for, so the caller may write between two pages. */
export function* allIdPages(watched: Watched): Generator<string[]> {
  for (let ids = pageOfIds(watched, ""); ids.length > 0; ids = pageOfIds(watched, ids.at(-1) ?? "")) yield ids;
}

/** Nobody applies the name of the last editor, so it tells nothing about the data. */
const ownMembers = [...localMembers, "updatedByUserId"];

function sharedPart(value: unknown, own: readonly string[], addedLater: readonly string[] = []): unknown {
  if (Array.isArray(value)) return value.map((item) => sharedPart(item, own, addedLater));
  if (!isRecord(value)) return value;
  const shared: JsonObject = {};
  for (const name in value) {
    const counts = !own.includes(name) && (value[name] !== null || !addedLater.includes(name));
    if (counts) shared[name] = sharedPart(value[name], own, addedLater);
  }
  return shared;
}

/** What the note of a record says when it holds this row. The same on all workstations that hold the same data. */
export const fingerprintOf = ({ comparedPart, addedLater }: RecordKind, row: JsonObject): string =>
  stablePayloadHash(sharedPart(comparedPart?.(row) ?? row, ownMembers, addedLater));

/** The same also where each workstation has given the children of a record ids of its own. */
export const contentOf = (row: JsonObject = {}): string =>
  stablePayloadHash(sharedPart(row, [...ownMembers, "id", "createdAt"]));

/** What earlier versions of the application noted: the uses of a row and its last editor counted as data. */
export const olderFingerprintOf = (row: JsonObject): string => stablePayloadHash(sharedPart(row, localMembers));

interface ComparedRecord extends LocalRecord {
  hash: string;
  note: string | undefined;
  isChanged: boolean;
}

export function compareWithNotes(kind: RecordKind, records: readonly LocalRecord[]): ComparedRecord[] {
  const notes = readNotes(
    noteTypes.record(kind),
    records.map(({ id }) => id),
  );
  return records.map((record) => {
    const [hash, note] = [fingerprintOf(kind, record.row), notes.get(record.id)];
    return { ...record, hash, note, isChanged: note !== hash };
  });
}

export function noteRecord(kind: RecordKind, { id, hash, isChanged }: ComparedRecord): void {
  if (isChanged) writeNote(noteTypes.record(kind), id, hash);
}

/** The notes of those of the ids that have no record any more. */
export function vanishedNotes(
  kind: RecordKind,
  ids: readonly string[],
  records: readonly LocalRecord[],
): Map<string, string> {
  const found = new Set(records.map(({ id }) => id));
  const others = ids.filter((id) => !found.has(id));
  return others.length > 0 ? readNotes(noteTypes.record(kind), others) : new Map();
}

/** Reads the records of these ids and drops the notes of those that have vanished. */
export function readAndTidy(
  kind: RecordKind,
  ids: readonly string[],
  storeId: string,
  onVanished?: (id: string, note: string) => void,
): LocalRecord[] {
  const records = kind.read(ids, storeId);
  const vanished = vanishedNotes(kind, ids, records);
  for (const [id, note] of vanished) onVanished?.(id, note);
  if (vanished.size > 0) deleteNotes(noteTypes.record(kind), [...vanished.keys()]);
  return records;
}

/** Takes the present state of these records as known to the cloud. */
export function noteAsShared(kind: RecordKind, ids: readonly string[], storeId: string): LocalRecord[] {
  const records = readAndTidy(kind, ids, storeId);
  for (const record of compareWithNotes(kind, records)) noteRecord(kind, record);
  return records;
}
