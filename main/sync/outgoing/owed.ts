import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { type EventType, isSupportedEventType } from "../contract/event-types.ts";
import { deleteNotes, noteTypes, readNote, readNotes, writeNote } from "./notes.ts";
import type { Watched } from "./record-kind.ts";

export const owedIds = (watched: Watched): string[] => [...readNotes(noteTypes.owed(watched)).keys()];

/** An owed id is looked at by every materialization until it is no longer owed. */
export function setOwed(watched: Watched, id: string, isOwed: boolean): void {
  if (isOwed) writeNote(noteTypes.owed(watched), id, "OWED");
  else deleteNotes(noteTypes.owed(watched), [id]);
}

type CollectionState = "SENT" | "OWED";

/** Null until the collection is sent for the first time. */
const collectionState = (type: EventType) => readNote(noteTypes.collection, type) as CollectionState | null;

export const setCollectionState = (type: EventType, state: CollectionState): void =>
  writeNote(noteTypes.collection, type, state);

/** A product's tax category travels in both. */
const owedTogether: readonly EventType[] = ["CATALOG_SNAPSHOT_V1", "TAXES_SNAPSHOT_V1"];

/** After a conflict on a chunk, rows can be missing from the cloud's chunks. Any other type is ignored. */
export function oweCollection(type: string): void {
  if (!isSupportedEventType(type)) return;
  for (const owed of owedTogether.includes(type) ? owedTogether : [type]) {
    if (collectionState(owed)) setCollectionState(owed, "OWED");
  }
}

/** A held collection is built at every materialization: its records are noted, so they no longer count as changed. */
export const isHeldForReview = (type: EventType): boolean =>
  getDatabaseClient().countFrom(
    sql`SyncOutbox WHERE status = 'QUARANTINED' AND failureClass = 'REVIEW' AND +eventType = ${type}`,
  ) > 0;

/** Null until it is sent for the first time. */
export const isCollectionDue = (type: EventType): boolean => collectionState(type) !== "SENT";
