// The catalog, users, sales and cash sessions are compared with what the queues hold before they are queued. An event
// then takes over an outbox row with the same data, is dropped because the cloud has that data, or becomes a new
// intention, whose key is made from the confirmed cloud version and the payload.
import { readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, newestFirst } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { overlayUsersRbacPublication } from "../access/overlay.ts";
import { stablePayloadHash } from "../contract/digests.ts";
import { type LocalSyncEvent, payloadSchemaVersion } from "../contract/envelope.ts";
import { eventTypes } from "../contract/event-types.ts";
import {
  catalogBusinessProjection,
  operationalBusinessProjection,
  usersRbacBusinessProjection,
} from "../contract/projections.ts";
import { canonicalRevision } from "../contract/revisions.ts";
import { type AggregateKey, type Checkpoint, findCheckpoint } from "../queue/checkpoints.ts";
import type { InboxRow, OutboxRow } from "../queue/rows.ts";
import { waitingStatuses } from "../queue/rows.ts";
import { becameVersion, type EventSubject, receivedEventOf, syncedOutboxRows } from "../queue/stored-events.ts";

export interface PreparationOptions {
  /** Send the cloud's own copy again instead of nothing, so that a snapshot can name the event. */
  force?: boolean;
}

/** What differs between the types. Each test comes on top of equal projections. */
interface Family {
  keyPrefix(event: LocalSyncEvent): string;
  projection(eventType: string, payload: unknown): string | null;
  /** Reads the checkpoint's version, or refuses it. */
  version(stored: string): string;
  canReuseWaiting(row: OutboxRow): boolean;
  canReuseSynced(row: OutboxRow, checkpoint: Checkpoint): boolean;
  isProof(row: InboxRow, checkpoint: Checkpoint): boolean;
}

function refuse(code: string, message: string): never {
  throw new AppError(code, message);
}

const hasHash = ({ payloadJson }: OutboxRow | InboxRow, hash: string | null) =>
  stablePayloadHash(readJson(payloadJson)) === hash;

const catalog: Family = {
  keyPrefix: ({ aggregateType, aggregateId }) => `catalog:v2:${stablePayloadHash([aggregateType, aggregateId])}`,
  projection: (_, payload) => catalogBusinessProjection(payload),
  version: (stored) =>
    canonicalRevision(stored) ??
    refuse("SYNC_CATALOG_CHECKPOINT_INVALID", "La version confirmée du catalogue est invalide."),
  canReuseWaiting: () => true,
  canReuseSynced: () => true,
  isProof: () => true,
};

const access: Family = {
  keyPrefix: ({ aggregateType, aggregateId }) => `rbac:v2:${stablePayloadHash([aggregateType, aggregateId])}`,
  projection: (_, payload) => usersRbacBusinessProjection(payload),
  version: (stored) =>
    canonicalRevision(stored) ??
    refuse("SYNC_USERS_RBAC_CHECKPOINT_INVALID", "La version confirmée des accès est invalide."),
  canReuseWaiting: ({ status, failureClass }) => status !== "QUARANTINED" || failureClass !== "REVIEW",
  canReuseSynced: (row, { payloadHash }) => hasHash(row, payloadHash),
  isProof: (row, { payloadHash }) => row.failureClass !== "REVIEW" && (!payloadHash || hasHash(row, payloadHash)),
};

const operations: Family = {
  keyPrefix: ({ eventType, aggregateType, aggregateId }) =>
    `operations:v2:${stablePayloadHash([eventType, aggregateType, aggregateId])}`,
  projection: operationalBusinessProjection,
  version: (stored) =>
    canonicalRevision(stored) === stored
      ? stored
      : refuse("SYNC_OPERATION_CHECKPOINT_INVALID", "La version confirmée de l’opération est invalide."),
  canReuseWaiting: (row) => !row.payloadHash || hasHash(row, row.payloadHash),
  canReuseSynced: (row, { cloudVersion, payloadHash }) =>
    row.syncedAt !== null && becameVersion(row, cloudVersion) && hasHash(row, payloadHash),
  isProof: (row, { payloadHash }) => row.appliedAt !== null && hasHash(row, payloadHash),
};

/** Null if the event has another aggregate type than its event type has, or no projection. */
const projectionOf = (family: Family, { eventType, aggregateType, payload }: LocalSyncEvent) =>
  aggregateType === eventTypes[eventType].aggregateType ? family.projection(eventType, payload) : null;

export function prepareCatalogSyncEvent(event: LocalSyncEvent, options: PreparationOptions): LocalSyncEvent | null {
  const projection =
    projectionOf(catalog, event) ??
    refuse(
      "SYNC_CATALOG_PROJECTION_INVALID",
      "Le catalogue à synchroniser est incomplet ou contient des identifiants ambigus.",
    );
  return prepare(catalog, event, projection, options);
}

/** `reconcile` always makes a new intention, to replace rows that were built before a received version. */
export function prepareUsersRbacSyncEvent(
  built: LocalSyncEvent,
  options: PreparationOptions & { reconcile?: boolean },
): LocalSyncEvent | null {
  const invalid = (message: string) => refuse("SYNC_USERS_RBAC_PROJECTION_INVALID", message);
  const validProjectionOf = (event: LocalSyncEvent) =>
    projectionOf(access, event) ?? invalid("Le référentiel des accès à synchroniser est invalide ou ambigu.");
  validProjectionOf(built);
  if (/^(.*):\d+$/s.exec(built.aggregateId ?? "")?.[1] !== recordOrEmpty(built.payload).cloudStoreId) {
    invalid("Le référentiel des accès ne correspond pas au magasin Cloud.");
  }
  const event = { ...built, payload: overlayUsersRbacPublication(built.payload) };
  if (!options.reconcile) return prepare(access, event, validProjectionOf(event), options);
  const version = access.version(findCheckpoint(aggregateOf(event))?.cloudVersion ?? "0");
  return intention(access, event, version, newestWaitingRow(event)?.id);
}

const invalidOperationCode = "SYNC_OPERATION_PROJECTION_INVALID";

export const isInvalidOperation = (error: unknown): error is AppError =>
  error instanceof AppError && error.code === invalidOperationCode;

export function prepareOperationalSyncEvent(event: LocalSyncEvent, options: PreparationOptions): LocalSyncEvent | null {
  const projection = projectionOf(operations, event);
  if (!projection || (event.payload as { rows: [{ id: string }] }).rows[0].id !== event.aggregateId) {
    refuse(invalidOperationCode, "L’opération à synchroniser est invalide ou ne correspond pas à son identité.");
  }
  return prepare(operations, event, projection, options);
}

function prepare(family: Family, event: LocalSyncEvent, projection: string, { force }: PreparationOptions) {
  const checkpoint = findCheckpoint(aggregateOf(event));
  const version = family.version(checkpoint?.cloudVersion ?? "0");
  const holdsSameData = ({ payloadJson }: OutboxRow | InboxRow) =>
    family.projection(event.eventType, readJson(payloadJson)) === projection;

  const waiting = newestWaitingRow(event);
  if (waiting) {
    const canReuse = family.canReuseWaiting(waiting) && holdsSameData(waiting);
    return canReuse ? reuse(event, waiting) : intention(family, event, version, waiting.id);
  }
  if (!checkpoint) return intention(family, event, version);

  const synced = confirmedRow(event, checkpoint);
  const canStand = synced && (!force || becameVersion(synced, version));
  if (canStand && family.canReuseSynced(synced, checkpoint) && holdsSameData(synced)) return reuse(event, synced);

  const applied = appliedRow(event, checkpoint);
  if (applied && family.isProof(applied, checkpoint) && holdsSameData(applied)) {
    return force ? intention(family, { ...event, payload: readJson(applied.payloadJson) }, version) : null;
  }
  return intention(family, event, version);
}

/** The predecessor makes the key differ from that of the row it replaces, even with the same payload and version. */
function intention(family: Family, event: LocalSyncEvent, version: string, predecessorId?: string): LocalSyncEvent {
  const after = predecessorId ? `:after:${stablePayloadHash(predecessorId)}` : "";
  const key = `${family.keyPrefix(event)}:${version}:${stablePayloadHash(event.payload)}${after}`;
  return { ...event, operationId: key, idempotencyKey: key };
}

export const reuse = (event: LocalSyncEvent, row: OutboxRow): LocalSyncEvent => ({
  ...event,
  operationId: row.operationId,
  idempotencyKey: row.idempotencyKey,
  payload: readJson(row.payloadJson),
});

export const aggregateOf = ({
  aggregateType,
  aggregateId,
}: Pick<LocalSyncEvent, "aggregateType" | "aggregateId">): AggregateKey => ({
  aggregateType: aggregateType ?? "",
  aggregateId: aggregateId ?? "",
});

const rowsLike = (event: LocalSyncEvent) => ({
  ...aggregateOf(event),
  eventType: event.eventType,
  schemaVersion: payloadSchemaVersion,
});

export const newestWaitingRow = (event: LocalSyncEvent): OutboxRow | null =>
  getDatabaseClient().one(
    "SyncOutbox",
    { ...rowsLike(event), status: is({ in: waitingStatuses }) },
    { orderBy: newestFirst },
  );

const subjectOf = (event: LocalSyncEvent): EventSubject => ({
  eventType: event.eventType,
  aggregateId: aggregateOf(event).aggregateId,
  cloudStoreId: String(recordOrEmpty(event.payload).cloudStoreId),
});

/** The outbox row that is the checkpoint's version, if this workstation sent that version. */
export const confirmedRow = (event: LocalSyncEvent, { payloadHash }: Checkpoint): OutboxRow | null =>
  (payloadHash && syncedOutboxRows(subjectOf(event), { payloadHash })[0]) || null;

/** The inbox row that is the checkpoint's version, if it was applied here. */
function appliedRow(event: LocalSyncEvent, { lastEventId, cloudVersion }: Checkpoint): InboxRow | null {
  const row = receivedEventOf(subjectOf(event), lastEventId);
  return row?.status === "APPLIED" && row.aggregateVersion === cloudVersion ? row : null;
}

/** The row that is the checkpoint's version, whoever sent it. */
export const checkpointRow = (event: LocalSyncEvent, checkpoint: Checkpoint): OutboxRow | InboxRow | null =>
  confirmedRow(event, checkpoint) ?? appliedRow(event, checkpoint);

/** The last version that this workstation and the cloud both had. Null if it is unknown. */
export function commonRow(event: LocalSyncEvent): OutboxRow | InboxRow | null {
  const checkpoint = findCheckpoint(aggregateOf(event));
  return checkpoint && checkpointRow(event, checkpoint);
}
