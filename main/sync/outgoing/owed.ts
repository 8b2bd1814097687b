// What is owed must be sent although no record differs from its note: the cloud lacks something that this till holds.
import type { OutboxStatus } from "../../../shared/cloud/queue-statuses.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import { type EventType, eventTypes, isSupportedEventType } from "../contract/event-types.ts";
import { deleteNotes, readNote, readNotes, writeNote } from "./notes.ts";
import type { Watched } from "./record-kind.ts";

/** An outbox row waits until the cloud has taken it or a later row has replaced it. */
export const waitingStatuses: readonly OutboxStatus[] = ["PENDING", "SYNCING", "FAILED", "CONFLICT", "QUARANTINED"];

const owedNoteType = ({ name }: Watched) => `Owed:${name}`;

export const owedIds = (watched: Watched): string[] => [...readNotes(owedNoteType(watched)).keys()];

/** An owed id is looked at by every materialization until it is no longer owed. */
export function setOwed(watched: Watched, id: string, isOwed: boolean): void {
  if (isOwed) writeNote(owedNoteType(watched), id, "OWED");
  else deleteNotes(owedNoteType(watched), [id]);
}

type CollectionState = "SENT" | "OWED";

/** Null until the collection is sent for the first time. */
const collectionState = (type: EventType) => readNote("Collection", type) as CollectionState | null;

export const setCollectionState = (type: EventType, state: CollectionState): void =>
  writeNote("Collection", type, state);

/** A product's tax category travels in both. */
const owedTogether: readonly EventType[] = ["CATALOG_SNAPSHOT_V1", "TAXES_SNAPSHOT_V1"];

/** After a conflict on a chunk, rows can be missing from the cloud's chunks. Other types than collections are ignored. */
export function oweCollection(type: string): void {
  if (!isSupportedEventType(type)) return;
  for (const owed of owedTogether.includes(type) ? owedTogether : [type]) {
    if (collectionState(owed)) setCollectionState(owed, "OWED");
  }
}

/** Its records have their notes already, so no change would bring it up again once it can be published. */
export const isHeldForReview = (type: EventType): boolean =>
  getDatabaseClient().countFrom(
    sql`SyncOutbox WHERE status = 'QUARANTINED' AND failureClass = 'REVIEW' AND +eventType = ${type}`,
  ) > 0;

/** An owed collection waits until both queues are through with it. Sent earlier, it would conflict again. */
export function isCollectionDue(type: EventType): boolean {
  const state = collectionState(type);
  if (state !== "OWED") return state === null;
  const db = getDatabaseClient();
  const { aggregateType } = eventTypes[type];
  return (
    !db.one("SyncOutbox", { aggregateType, status: is({ in: waitingStatuses }) }) &&
    !db.one("SyncInbox", { aggregateType, status: "PENDING" })
  );
}
