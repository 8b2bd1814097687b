// The way of a built event into the outbox.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { isPublicationReview } from "../access/overlay.ts";
import { stablePayloadHash } from "../contract/digests.ts";
import type { LocalSyncEvent } from "../contract/envelope.ts";
import { type EventType, requiresAggregateConcurrency } from "../contract/event-types.ts";
import { type Checkpoint, checkpointVersion, findCheckpoint } from "../queue/checkpoints.ts";
import { enqueueLocalEvent, type OutgoingEvent, quarantineAccessPublication } from "../queue/outbox.ts";
import type { OutboxRow } from "../queue/rows.ts";
import { becameVersion } from "../queue/stored-events.ts";
import {
  aggregateOf,
  checkpointRow,
  confirmedRow,
  newestWaitingRow,
  type PreparationOptions,
  prepareCatalogSyncEvent,
  prepareOperationalSyncEvent,
  prepareUsersRbacSyncEvent,
  reuse,
} from "./intentions.ts";
import { haveSameRows, isMergedByRow } from "./merged-collections.ts";
import { noteTypes, writeNote } from "./notes.ts";

type Preparation = (event: LocalSyncEvent, options: PreparationOptions) => LocalSyncEvent | null;

const preparations: Partial<Record<EventType, Preparation>> = {
  CATALOG_SNAPSHOT_V1: prepareCatalogSyncEvent,
  USERS_RBAC_SNAPSHOT_V1: prepareUsersRbacSyncEvent,
  SALE_AGGREGATE_V1: prepareOperationalSyncEvent,
  CASH_SESSION_AGGREGATE_V1: prepareOperationalSyncEvent,
};

/** The row that now stands for the event, or null if the cloud already holds its data. */
export function queueBuiltEvent(event: OutgoingEvent, options: PreparationOptions): OutboxRow | null {
  return transaction(() => {
    let prepared: LocalSyncEvent | null;
    try {
      prepared = (preparations[event.eventType] ?? withUnusedKey)(event, options);
    } catch (error) {
      if (!isPublicationReview(error)) throw error;
      return holdForReview(event, error.message);
    }
    if (!prepared) return null;
    const { aggregateId } = aggregateOf(event);
    if (event.projectionFingerprint) {
      writeNote(noteTypes.image(event.eventType), aggregateId, event.projectionFingerprint);
    }
    return enqueueLocalEvent({ ...event, ...prepared });
  });
}

/**
 * A builder's key is made from the content. When a state comes back, its key would find the old row: the state would never be
 * sent, or a restored database would take it for the earlier one. The key then also names the version and the waiting row that
 * it follows.
 */
function withUnusedKey(event: LocalSyncEvent, { force }: PreparationOptions): LocalSyncEvent | null {
  if (!requiresAggregateConcurrency(event.eventType)) return event;
  const { idempotencyKey } = event;
  const known = getDatabaseClient().one("SyncOutbox", { idempotencyKey });
  const checkpoint = findCheckpoint(aggregateOf(event));
  const waiting = newestWaitingRow(event);
  if (!force && !waiting && checkpoint && isHeldChunk(event, checkpoint)) return null;
  if (force && checkpoint) {
    const confirmed = waiting ? null : confirmedRow(event, checkpoint);
    const isNewest = confirmed && becameVersion(confirmed, checkpoint.cloudVersion);
    if (isNewest && hasContentOf(confirmed, event)) return reuse(event, confirmed);
    // Another workstation may have used the key, or this one for a row that was pruned since.
  } else if (!known || known.id === waiting?.id) return event;
  const after = waiting ? `:after:${waiting.id}` : "";
  return { ...event, idempotencyKey: `${idempotencyKey}:${checkpoint?.cloudVersion ?? "0"}${after}` };
}

/** Every chunk of a collection is built when one of its rows has changed. The others need not travel again. */
function isHeldChunk(event: LocalSyncEvent, checkpoint: Checkpoint): boolean {
  if (!isMergedByRow(event.eventType)) return false;
  const held = checkpointRow(event, checkpoint);
  return held !== null && haveSameRows(event.eventType, held.payloadJson, JSON.stringify(event.payload));
}

/** The push replaces an image by a reference, so only the key still tells the content of such a row. */
const hasContentOf = (row: OutboxRow, event: LocalSyncEvent): boolean =>
  `${row.idempotencyKey}:`.startsWith(`${event.idempotencyKey}:`) ||
  row.payloadHash === stablePayloadHash(event.payload);

function holdForReview(event: OutgoingEvent, message: string): OutboxRow {
  const identity = [event.aggregateId, checkpointVersion(aggregateOf(event)), event.payload];
  const key = `users-rbac:review:${stablePayloadHash(identity)}`;
  const row = enqueueLocalEvent({ ...event, operationId: key, idempotencyKey: key });
  quarantineAccessPublication(row.id, message);
  return row;
}
