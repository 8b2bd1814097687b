// What each answer of the cloud means for the outbox row that it names.
import { capabilityRequiredMessage } from "../../../shared/cloud/messages.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { rememberLocalCloudAccessReceipt } from "../access/confirmation.ts";
import { isSupportedEventType } from "../contract/event-types.ts";
import { parseRevision } from "../contract/revisions.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { backupEventType } from "../media/backup-transfer.ts";
import { compactPayload } from "../media/event-files.ts";
import { confirmCloudAggregateCheckpoint } from "../queue/checkpoints.ts";
import { exponentialRetryDelayMs } from "../queue/failures.ts";
import { enqueueLocalEvent, parseOutboxPayload } from "../queue/outbox.ts";
import { confirmedAt, noClaim, type OutboxRow } from "../queue/rows.ts";
import type { PushEventResult } from "../transport/push-results.ts";

export function recordPushResult(result: PushEventResult, at: Date): void {
  const record = { ACCEPTED: confirm, DUPLICATE: confirmDuplicate, CONFLICT: openConflict, REJECTED: recordRefusal };
  record[result.status](result, at);
}

/** A row that the reply leaves out is tried again without limit. */
export function recordUnconfirmed(row: OutboxRow, at: Date): void {
  const lastError = "API Cloud n’a pas confirmé cet événement.";
  const changes = failedAttempt(row, at, { retry: "LATER", failureClass: "TRANSIENT", lastError });
  getDatabaseClient().update("SyncOutbox", { id: row.id }, changes);
}

/** The changes for a claimed row that the cloud did not take. One that is tried later lets all others pass from then on. */
export function failedAttempt(
  row: OutboxRow,
  at: Date,
  { retry, ...failure }: { retry: "NEXT" | "LATER" | "NEVER"; failureClass: string; lastError: string },
) {
  const retryCount = row.retryCount + 1;
  return {
    ...noClaim,
    ...failure,
    status: retry === "NEVER" ? "QUARANTINED" : "FAILED",
    retryCount,
    nextRetryAt: {
      NEXT: row.nextRetryAt,
      LATER: new Date(at.getTime() + exponentialRetryDelayMs(retryCount)),
      NEVER: null,
    }[retry],
    firstFailedAt: row.retryCount === 0 ? at : row.firstFailedAt,
  } as const;
}

function confirm({ row, aggregateVersion, cloudEventId, storeRevision }: PushEventResult, at: Date): void {
  // A confirmed image stays as it was pushed: a snapshot names it by its payload.
  const payloadJson = row.eventType === backupEventType ? compactPayload(row.eventType, row.payloadJson) : undefined;
  getDatabaseClient().update("SyncOutbox", { id: row.id }, { ...confirmedAt(at), payloadJson });
  const { aggregateType, aggregateId, payloadHash } = row;
  if (!aggregateVersion || !aggregateType || !aggregateId) return;
  const receipt = { aggregateType, aggregateId, aggregateVersion, payloadHash, cloudEventId, storeRevision };
  confirmCloudAggregateCheckpoint(receipt);
  rememberLocalCloudAccessReceipt(row.eventType, storeRevision, row.payloadJson);
}

/**
 * A key is made from the content. When a change is undone, the cloud may know the key from an old version while it
 * holds a newer one. The state has then not arrived, and goes out again under a new key.
 */
function confirmDuplicate(result: PushEventResult, at: Date): void {
  confirm(result, at);
  const { row } = result;
  const version = parseRevision(result.aggregateVersion);
  const base = parseRevision(row.baseAggregateVersion);
  if (version === null || base === null || version >= base || !isSupportedEventType(row.eventType)) return;
  const idempotencyKey = `${row.idempotencyKey}:${base}`;
  enqueueLocalEvent({ ...row, eventType: row.eventType, idempotencyKey, payload: parseOutboxPayload(row) });
}

/** The right went after the cloud had last told this till's rights. The next contact tells what becomes of the row. */
function recordRefusal({ row, requiredCapability }: PushEventResult, at: Date): void {
  const message = capabilityRequiredMessage(String(requiredCapability));
  const changes = failedAttempt(row, at, { retry: "NEVER", failureClass: "AUTH", lastError: message });
  getDatabaseClient().update("SyncOutbox", { id: row.id }, changes);
  createSyncLog("WARNING", "Publication refusée pour cet événement : autorisation Cloud manquante.", {
    phase: "OUTBOX_CAPABILITY_REJECTED",
    outboxId: row.id,
    eventType: row.eventType,
    aggregateType: row.aggregateType,
    aggregateId: row.aggregateId,
    requiredCapability,
    failureClass: changes.failureClass,
    status: changes.status,
    message,
  });
}

/** An outbox row has one conflict at most: a second one reopens the first. */
function openConflict(result: PushEventResult, at: Date): void {
  const db = getDatabaseClient();
  const { row, conflictReason, aggregateVersion } = result;
  const lastError =
    conflictReason === "IDEMPOTENCY_KEY_REUSED"
      ? "Conflit d’idempotence Cloud: cette clé désigne déjà une opération différente."
      : `Conflit de version Cloud: base ${row.baseAggregateVersion ?? "inconnue"}, actuelle ${aggregateVersion ?? "inconnue"}.`;
  db.update(
    "SyncOutbox",
    { id: row.id },
    { ...noClaim, status: "CONFLICT", failureClass: "CONFLICT", firstFailedAt: at, nextRetryAt: null, lastError },
  );
  const conflict = {
    aggregateType: row.aggregateType ?? "Unknown",
    aggregateId: row.aggregateId ?? row.id,
    eventType: row.eventType,
    baseAggregateVersion: row.baseAggregateVersion,
    currentAggregateVersion: aggregateVersion,
    localPayloadJson: row.payloadJson,
    remoteEventId: result.currentEventId,
    remotePayloadJson: JSON.stringify({ conflictReason, payloadHash: result.currentPayloadHash ?? undefined }),
    status: "OPEN",
    resolution: null,
    resolutionPayloadJson: null,
    detectedAt: at,
    resolvedAt: null,
    resolvedByUserId: null,
  } as const;
  db.upsert("SyncConflict", ["outboxId"], { outboxId: row.id, ...conflict }, conflict);
}
