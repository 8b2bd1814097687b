// The queues keep the events that were exchanged, and so can prove what the cloud holds for an aggregate.
import { getDatabaseClient } from "../../database/client.ts";
import { ifGiven, is } from "../../database/layer/index.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { type EventType, eventTypes } from "../contract/event-types.ts";
import { parseRevision } from "../contract/revisions.ts";
import type { InboxRow, OutboxRow } from "./rows.ts";

/** One aggregate of one cloud store, and the type of its events. */
export interface EventSubject {
  eventType: EventType;
  aggregateId: string;
  cloudStoreId: string;
}

/** At most two rows. An event is stored once, so a second row means that neither proves anything. */
export const inboxRowsOfEvent = (remoteId: string | null): InboxRow[] =>
  remoteId ? getDatabaseClient().many("SyncInbox", { remoteId }, { take: 2 }) : [];

/** The received copy of a cloud event, if there is exactly one and it is about this subject. */
export function receivedEventOf(subject: EventSubject, remoteId: string | null): InboxRow | null {
  const [row, second] = inboxRowsOfEvent(remoteId);
  return row && !second && isVersionOf(row, subject) ? row : null;
}

export const isVersionOf = (row: InboxRow, { eventType, aggregateId, cloudStoreId }: EventSubject): boolean =>
  row.schemaVersion === payloadSchemaVersion &&
  row.changeType === eventType &&
  row.aggregateType === eventTypes[eventType].aggregateType &&
  row.aggregateId === aggregateId &&
  row.sourceStoreId === cloudStoreId;

/**
 * Whether the version is this row. Another workstation can have sent an equal one later, or this one after the backup that it
 * has restored.
 */
export function becameVersion({ baseAggregateVersion }: OutboxRow, version: string | null): boolean {
  const base = parseRevision(baseAggregateVersion);
  return base !== null && base + 1n === parseRevision(version);
}

/** Whether a row of the outbox has become the received version. */
export function isOwnEvent({ idempotencyKey, aggregateVersion }: InboxRow): boolean {
  const row = idempotencyKey ? getDatabaseClient().one("SyncOutbox", { idempotencyKey }) : null;
  return row !== null && becameVersion(row, aggregateVersion);
}

/** The events of this workstation that the cloud has confirmed, newest first. */
export function syncedOutboxRows(
  { eventType, aggregateId }: EventSubject,
  { payloadHash, baseAggregateVersion }: { payloadHash?: string | undefined; baseAggregateVersion?: string },
): OutboxRow[] {
  return getDatabaseClient().many(
    "SyncOutbox",
    {
      eventType,
      aggregateType: eventTypes[eventType].aggregateType,
      aggregateId,
      schemaVersion: payloadSchemaVersion,
      // With a plain value, SQLite would walk every synced row instead of those of the aggregate.
      status: is({ in: ["SYNCED"] }),
      payloadHash: ifGiven(payloadHash),
      baseAggregateVersion: ifGiven(baseAggregateVersion),
    },
    { orderBy: { syncedAt: "desc", createdAt: "desc", id: "desc" } },
  );
}
