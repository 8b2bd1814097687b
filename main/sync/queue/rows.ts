// The rows of the outbox and the inbox, and what the console and the log may show of them: never a payload.
import type { Row } from "../../../schema/tables.ts";
import type { InboxStatus, OutboxStatus } from "../../../shared/cloud/queue-statuses.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sanitizeLastError } from "../log/text-redaction.ts";

export type OutboxRow = Row<"SyncOutbox">;
export type InboxRow = Row<"SyncInbox">;

type Hidden = "payloadJson" | "payloadHash" | "operationId" | "actorUserId";
type ShownOutbox = Omit<OutboxRow, Hidden | "idempotencyKey" | keyof typeof noClaim>;
type ShownInbox = Omit<InboxRow, Hidden | "storeRevisionNumber">;

/** An outbox row waits until the cloud has taken it or a later row has replaced it. */
export const waitingStatuses: readonly OutboxStatus[] = ["PENDING", "SYNCING", "FAILED", "CONFLICT", "QUARANTINED"];

/** The changes that let a row start afresh. */
export const noFailure = { retryCount: 0, nextRetryAt: null, firstFailedAt: null, failureClass: null, lastError: null };
/** The changes that take an outbox row from the push that holds it. */
export const noClaim = { claimedAt: null, claimToken: null, leaseExpiresAt: null };
/** The changes for an outbox row that the cloud has. */
export const confirmedAt = (syncedAt: Date) =>
  ({ status: "SYNCED", syncedAt, lastError: null, nextRetryAt: null, failureClass: null, ...noClaim }) as const;

const progressOf = (row: ShownOutbox | ShownInbox) => ({
  schemaVersion: row.schemaVersion,
  aggregateType: row.aggregateType,
  aggregateId: row.aggregateId,
  failureClass: row.failureClass,
  retryCount: row.retryCount,
  firstFailedAt: row.firstFailedAt,
  nextRetryAt: row.nextRetryAt,
  lastError: sanitizeLastError(row.lastError),
});

const describeOutbox = (row: ShownOutbox) => ({
  eventType: row.eventType,
  baseAggregateVersion: row.baseAggregateVersion,
  status: row.status,
  ...progressOf(row),
});

const describeInbox = (row: ShownInbox) => ({
  changeType: row.changeType,
  remoteId: row.remoteId,
  aggregateVersion: row.aggregateVersion,
  sourceStoreId: row.sourceStoreId,
  sourceDeviceId: row.sourceDeviceId,
  storeRevision: row.storeRevision,
  status: row.status,
  blockedAt: row.blockedAt,
  ...progressOf(row),
});

export const outboxDiagnosticMetadata = (row: ShownOutbox) => ({
  outboxId: row.id,
  ...describeOutbox(row),
});

export const inboxDiagnosticMetadata = (row: ShownInbox) => ({ inboxId: row.id, ...describeInbox(row) });

/** The failure of a row, for the log entry that is written when it is cleared. */
export const previousFailure = ({ lastError, failureClass, retryCount }: ShownOutbox | ShownInbox) => ({
  previousError: lastError,
  previousFailureClass: failureClass,
  previousRetryCount: retryCount,
});

/** For the log entry that proves why a row left the quarantine. */
export const previousQuarantine = (row: ShownOutbox | ShownInbox) => ({
  previousStatus: row.status,
  ...previousFailure(row),
  firstFailedAt: row.firstFailedAt,
});

export const mapOutbox = (row: ShownOutbox) => ({
  id: row.id,
  ...describeOutbox(row),
  createdAt: row.createdAt,
  updatedAt: row.updatedAt,
  syncedAt: row.syncedAt,
});

export const mapInbox = (row: ShownInbox) => ({
  id: row.id,
  ...describeInbox(row),
  idempotencyKey: row.idempotencyKey,
  createdAt: row.createdAt,
  appliedAt: row.appliedAt,
});

export type OpenCounts = ReturnType<typeof openQueueCounts>;

/** Counting the sent rows reads the whole history. */
export const queueCounts = () => ({
  ...openQueueCounts(),
  synced: getDatabaseClient().count("SyncOutbox", { status: "SYNCED" }),
});

export function openQueueCounts() {
  const db = getDatabaseClient();
  const outbox = (status: OutboxStatus) => db.count("SyncOutbox", { status });
  const inbox = (status: InboxStatus) => db.count("SyncInbox", { status });
  return {
    pending: outbox("PENDING"),
    syncing: outbox("SYNCING"),
    failed: outbox("FAILED"),
    conflicts: outbox("CONFLICT"),
    quarantined: outbox("QUARANTINED"),
    inboxPending: inbox("PENDING"),
    inboxFailed: inbox("FAILED"),
    inboxBlocked: inbox("BLOCKED_PROTOCOL") + inbox("QUARANTINED"),
  };
}
