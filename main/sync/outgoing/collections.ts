// Modules that send all their records, in chunks, as soon as one of them has changed.
import { createHash } from "node:crypto";
import type { JsonObject } from "../../../shared/untrusted.ts";
import { accessEventType } from "../access/payload.ts";
import { renewRowConflict, rowKey, rowsInConflict } from "../conflicts/row-conflicts.ts";
import { type Envelope, envelopeOf, type LocalSyncEvent, rowChunks } from "../contract/envelope.ts";
import { type EnvelopedEventType, eventTypes } from "../contract/event-types.ts";
import { addSelfRows } from "../identity/entity-map.ts";
import { resolveLocalCloudStore } from "../identity/local-store.ts";
import type { OutgoingModule, Round } from "./module.ts";
import { isCollectionDue, isHeldForReview, setCollectionState } from "./owed.ts";
import {
  allIdPages,
  compareWithNotes,
  type LocalRecord,
  noteRecord,
  type RecordKind,
  readAndTidy,
  vanishedNotes,
} from "./record-kind.ts";
import { atOnce, type Steps } from "./slices.ts";
import { forgetUnsentEdits, noteUnsentEdit } from "./unsent-edits.ts";

/** How the keys of a collection's events are made. */
interface KeyForm {
  /** The text of a row within the digest of the whole list. */
  serialize(row: object): string;
  /** Stands before the chunk's number in the operation id. */
  chunkLabel: string;
}

interface Collection extends OutgoingModule {
  keyForm: KeyForm;
}

export function collectionModule(
  eventType: EnvelopedEventType,
  kinds: readonly RecordKind[],
  keyForm: KeyForm = { serialize: JSON.stringify, chunkLabel: "" },
): Collection {
  const collection: Collection = {
    eventType,
    kinds,
    keyForm,
    isCollection: true,
    sendRecords: (round) => sendCollection(collection, round),
  };
  return collection;
}

/** The chunk events of a collection as it is now. Nothing is queued or noted. */
export function collectionEvents(collection: Collection, cloudStoreId: string): LocalSyncEvent<Envelope>[] {
  const storeId = resolveLocalCloudStore(cloudStoreId).id;
  const chunks = atOnce(buildChunks(collection, cloudStoreId, (kind, ids) => kind.read(ids, storeId)));
  return chunks.map(({ event }) => event);
}

function* sendCollection(collection: Collection, round: Round): Steps {
  const { eventType } = collection;
  const isDue = round.isForced || isCollectionDue(eventType) || isHeldForReview(eventType);
  if (!isDue && !(yield* hasChanged(collection, round))) return;
  // If the rebuild is cut short, the change that caused it may already have its note.
  setCollectionState(eventType, "OWED");
  // Users and roles have a merge of their own.
  const noteEdit = eventType === accessEventType ? () => {} : noteUnsentEdit;
  const read = (kind: RecordKind, ids: string[]) =>
    readAndTidy(kind, ids, round.storeId, (id, note) => noteEdit(kind, id, note));
  for (const { event, records } of yield* buildChunks(collection, round.cloudStoreId, read)) {
    const isHeld = round.queue(event);
    for (const [kind, ofKind] of Map.groupBy(records, (record) => record.kind)) {
      noteQueued(kind, ofKind, noteEdit);
      for (const record of ofKind) if (record.row !== record.sentRow) renewRowConflict(eventType, kind, record);
      if (isHeld) {
        forgetUnsentEdits(
          kind,
          ofKind.filter(({ row, sentRow }) => row === sentRow),
        );
      }
    }
    yield;
  }
  setCollectionState(eventType, "SENT");
}

function* hasChanged({ kinds }: Collection, round: Round): Steps<boolean> {
  for (const kind of kinds) {
    for (const ids of round.idPages(kind)) {
      const records = kind.read(ids, round.storeId);
      if (compareWithNotes(kind, records).some(({ isChanged }) => isChanged)) return true;
      if (vanishedNotes(kind, ids, records).size > 0) return true;
      yield;
    }
  }
  return false;
}

function noteQueued(kind: RecordKind, records: LocalRecord[], noteEdit: typeof noteUnsentEdit): void {
  for (const record of compareWithNotes(kind, records)) {
    if (record.isChanged) noteEdit(kind, record.id, record.note);
    noteRecord(kind, record);
  }
  // Other workstations will refer to these rows, and references between collections are followed by mapping only.
  const ids = records.map(({ id }) => id);
  if (kind.name === kind.table) addSelfRows(kind.table, ids);
}

type Reader = (kind: RecordKind, ids: string[]) => LocalRecord[];
interface CollectedRecord extends LocalRecord {
  kind: RecordKind;
  /** The cloud's row, while it is in conflict with the local one. */
  sentRow: JsonObject;
}
interface Chunk {
  event: LocalSyncEvent<Envelope>;
  records: CollectedRecord[];
}

function* buildChunks({ eventType, kinds, keyForm }: Collection, cloudStoreId: string, read: Reader): Steps<Chunk[]> {
  const inConflict = rowsInConflict(eventType);
  const records = (yield* readAllRecords(kinds, read)).map(
    (record): CollectedRecord => ({ ...record, sentRow: inConflict.get(rowKey(record.kind, record.id)) ?? record.row }),
  );
  const chunks = rowChunks(records);
  const digest = yield* digestOf(chunks, keyForm);
  const { module, aggregateType } = eventTypes[eventType];
  return chunks.map((records, index) => {
    const rows = records.map(({ sentRow }) => sentRow);
    const event = {
      eventType,
      aggregateType,
      aggregateId: `${cloudStoreId}:${index}`,
      operationId: `${module.toLowerCase()}:${digest}:${keyForm.chunkLabel}${index}`,
      idempotencyKey: `${module.toLowerCase()}:${cloudStoreId}:${digest}:${index}`,
      payload: envelopeOf(eventType, cloudStoreId, rows),
    };
    return { event, records };
  });
}

/** The last kind is read first: rows are added meanwhile, and a variant must not be sent without its product. */
function* readAllRecords(kinds: readonly RecordKind[], read: Reader) {
  let all: Omit<CollectedRecord, "sentRow">[] = [];
  for (const kind of kinds.toReversed()) {
    const records: LocalRecord[] = [];
    for (const ids of allIdPages(kind)) {
      records.push(...read(kind, ids));
      yield;
    }
    all = (kind.arrange?.(records) ?? records).map(({ id, row }) => ({ id, row, kind })).concat(all);
  }
  return all;
}

/** The digest of the JSON list of all rows, without building that text. */
function* digestOf(chunks: readonly CollectedRecord[][], { serialize }: KeyForm): Steps<string> {
  const hash = createHash("sha256").update("[");
  for (const [index, records] of chunks.entries()) {
    hash.update(`${index > 0 ? "," : ""}${records.map(({ sentRow }) => serialize(sentRow)).join(",")}`);
    yield;
  }
  return hash.update("]").digest("hex");
}
