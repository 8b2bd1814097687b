// Every event that this workstation sends is first a row of the outbox, and every such row is written here.
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { sha256, stablePayloadHash } from "../contract/digests.ts";
import { type LocalSyncEvent, payloadSchemaVersion } from "../contract/envelope.ts";
import { appendOnlySyncEventTypes, requiresAggregateConcurrency } from "../contract/event-types.ts";
import { writeCloudAuditLog } from "../log/cloud-audit.ts";
import { sanitizeCloudDiagnosticMetadata } from "../log/metadata-redaction.ts";
import { createSyncLog, createSyncLogOnce } from "../log/sync-log.ts";
import { type AggregateKey, checkpointVersion } from "./checkpoints.ts";
import { noClaim, noFailure, type OutboxRow, outboxDiagnosticMetadata } from "./rows.ts";

export interface OutgoingEvent extends LocalSyncEvent {
  actorUserId?: string | null | undefined;
  /** In place of the checkpoint's version. */
  baseAggregateVersion?: string | null | undefined;
  /** Also records the new event in the audit log of this store, in the actor's name. */
  auditStoreId?: string | undefined;
}

const trimmed = (text: string | null | undefined): string | null => text?.trim() || null;

/**
 * Queues an event and returns its row. A key that is already queued keeps its first payload. The state of an aggregate
 * replaces the older states of it that are still unsent.
 */
export function enqueueLocalEvent(event: OutgoingEvent): OutboxRow {
  const idempotencyKey = trimmed(event.idempotencyKey);
  if (!idempotencyKey) throw new AppError("SYNC_EVENT_INVALID", "Événement sync invalide.");
  const aggregate = requiresAggregateConcurrency(event.eventType) ? requireAggregate(event) : null;
  return transaction(() => {
    const known = getDatabaseClient().one("SyncOutbox", { idempotencyKey });
    if (aggregate) supersedeOtherStates(aggregate, idempotencyKey);
    if (!known) return insertEvent({ ...event, idempotencyKey }, aggregate);
    return aggregate && known.status === "SUPERSEDED" ? revive(known, aggregate) : known;
  });
}

export function requireAggregate(event: OutgoingEvent | OutboxRow): AggregateKey {
  const aggregateType = trimmed(event.aggregateType);
  const aggregateId = trimmed(event.aggregateId);
  if (aggregateType && aggregateId) return { aggregateType, aggregateId };
  throw new AppError("SYNC_AGGREGATE_ID_REQUIRED", `L’événement ${event.eventType} doit identifier son agrégat.`);
}

function insertEvent(event: OutgoingEvent, versioned: AggregateKey | null): OutboxRow {
  const payloadJson = canonicalJson(event.payload);
  const subject = {
    eventType: event.eventType,
    aggregateType: trimmed(event.aggregateType),
    aggregateId: trimmed(event.aggregateId),
  };
  const row = getDatabaseClient().insert("SyncOutbox", {
    ...subject,
    schemaVersion: payloadSchemaVersion,
    operationId: trimmed(event.operationId),
    actorUserId: trimmed(event.actorUserId),
    baseAggregateVersion: event.baseAggregateVersion ?? (versioned && checkpointVersion(versioned)),
    payloadJson,
    payloadHash: sha256(payloadJson),
    idempotencyKey: event.idempotencyKey,
  });
  createSyncLog("INFO", "Événement ajouté à la file API Cloud.", subject);
  if (event.auditStoreId) {
    writeCloudAuditLog({
      storeId: event.auditStoreId,
      userId: row.actorUserId,
      action: "cloud_api.outbox_event_created",
      entityType: "SyncOutbox",
      entityId: row.id,
      metadata: subject,
    });
  }
  return row;
}

/** The row goes to the end of the queue: of two rows of an aggregate, the later one must be its newer state. */
function revive({ id }: OutboxRow, aggregate: AggregateKey): OutboxRow {
  const queued = { status: "PENDING", baseAggregateVersion: checkpointVersion(aggregate), createdAt: now() } as const;
  return getDatabaseClient().updateOne("SyncOutbox", { id }, { ...queued, ...noFailure });
}

export const replacedByLaterState = "Projection locale remplacée par une modification plus récente du même agrégat.";

const superseded = (reason: string) =>
  ({ status: "SUPERSEDED", nextRetryAt: null, ...noClaim, lastError: reason }) as const;

/** The row is never sent again. It keeps its payload, and tells why it ended. */
export function supersede(outboxId: string, reason: string, failureClass: string | null = null): void {
  getDatabaseClient().update("SyncOutbox", { id: outboxId }, { ...superseded(reason), failureClass });
}

/** A row that is being pushed waits for its reply, and one in conflict for its resolution. */
function supersedeOtherStates(aggregate: AggregateKey, idempotencyKey: string): void {
  getDatabaseClient().update(
    "SyncOutbox",
    {
      ...aggregate,
      idempotencyKey: is({ not: idempotencyKey }),
      eventType: is({ notIn: appendOnlySyncEventTypes }),
      status: is({ in: ["PENDING", "FAILED", "QUARANTINED"] }),
    },
    superseded(replacedByLaterState),
  );
}

/** Holds back a publication of users and roles until an administrator has reviewed it. */
export function quarantineAccessPublication(outboxId: string, message: string): void {
  const db = getDatabaseClient();
  const row = db.one("SyncOutbox", { id: outboxId });
  if (!row || row.status === "SYNCED" || row.status === "SUPERSEDED") return;
  const held = { status: "QUARANTINED", failureClass: "REVIEW" } as const;
  const metadata = { phase: "USERS_RBAC_PUBLICATION_REVIEW", ...outboxDiagnosticMetadata(row), ...held, message };
  transaction(() => {
    db.update(
      "SyncOutbox",
      { id: outboxId },
      { ...held, ...noClaim, lastError: message, firstFailedAt: row.firstFailedAt ?? now(), nextRetryAt: null },
    );
    const logId = `rbac-publication-review:${stablePayloadHash([outboxId, message])}`;
    createSyncLogOnce(logId, "WARNING", message, sanitizeCloudDiagnosticMetadata(metadata));
  });
}

export function parseOutboxPayload({ id, payloadJson }: Pick<OutboxRow, "id" | "payloadJson">): unknown {
  try {
    return JSON.parse(payloadJson);
  } catch {
    throw new AppError("SYNC_EVENT_PAYLOAD_INVALID", `Payload sync invalide pour l’événement ${id}.`);
  }
}
