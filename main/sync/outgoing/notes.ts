// A note is a small fact that synchronisation keeps about a record, such as the hash that was last sent or received.
// Notes are the rows of `SyncProjectionState`, and commit or roll back with what they describe.
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { type EventType, eventTypes } from "../contract/event-types.ts";

interface Named {
  name: string;
}

/** What is noted, and the type under which it is stored. */
export const noteTypes = {
  /** A record's hash, as last sent or received. */
  record: ({ name }: Named) => `Row:${name}` as const,
  /** What the cloud holds of a record whose edit it has not confirmed yet. */
  unsentEdit: ({ name }: Named) => `Unsent:${name}` as const,
  /** That every materialization must look at this id. */
  owed: ({ name }: Named) => `Owed:${name}` as const,
  /** The received id or code that a row's field can't hold yet. */
  awaited: (table: string, field: string) => `Unlinked:${table}.${field}` as const,
  /** An image's fingerprint, as last sent or received. */
  image: (eventType: EventType) => eventTypes[eventType].aggregateType,
  /** Whether a collection is sent or owed, by its event type. */
  collection: "Collection",
  /** What the cloud allows a device, by the device's id. */
  capabilities: "Capabilities",
  /** For which store, modules and rights the last full pass was. */
  fullPass: "FullPass",
  /** The types that the last full pass kept on this workstation. */
  leftOut: "LeftOut",
  /** How many events the next push takes. */
  pushSize: "PushSize",
  /** That the notes of earlier versions of the application were adopted. */
  adoption: "Unsent",
} as const;

type Produced<Type> = Type extends (...args: never[]) => infer Result ? Result : Type;
export type NoteType = Produced<(typeof noteTypes)[keyof typeof noteTypes]>;

export const readNote = (type: NoteType, id: string): string | null =>
  getDatabaseClient().one("SyncProjectionState", { aggregateType: type, aggregateId: id })?.fingerprint ?? null;

/** The notes of one type by id: those of the given ids, or all. */
export function readNotes(type: NoteType, ids?: readonly string[]): Map<string, string> {
  const notes = getDatabaseClient().query<{ aggregateId: string; fingerprint: string }>(sql`
    SELECT aggregateId, fingerprint FROM SyncProjectionState
    WHERE aggregateType = ${type} ${ids ? sql`AND aggregateId ${among(ids)}` : sql``}`);
  return new Map(notes.map(({ aggregateId, fingerprint }) => [aggregateId, fingerprint]));
}

export function writeNote(type: NoteType, id: string, fingerprint: string): void {
  const note = { aggregateType: type, aggregateId: id, fingerprint };
  getDatabaseClient().upsert("SyncProjectionState", ["aggregateType", "aggregateId"], note, { fingerprint });
}

export function deleteNotes(type: NoteType, ids: readonly string[]): void {
  getDatabaseClient().run(
    sql`DELETE FROM SyncProjectionState WHERE aggregateType = ${type} AND aggregateId ${among(ids)}`,
  );
}
