// Sends the claimed rows in one request, and records what became of each.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { buildCloudEndpointUrl, maskApiUrl } from "../connection/api-url.ts";
import { type CloudSettings, updateLocalSettings } from "../connection/settings.ts";
import { createSyncLog } from "../log/sync-log.ts";
import type { FailedUpload } from "../media/asset-upload.ts";
import { classifySyncFailure, syncFailureMessage } from "../queue/failures.ts";
import { parseOutboxPayload } from "../queue/outbox.ts";
import type { OutboxRow } from "../queue/rows.ts";
import { cloudRequest, storedLink, transportProtocol } from "../transport/cloud-request.ts";
import { type PushEventResult, parsedPushResults } from "../transport/push-results.ts";
import { isRefused, syncRefusal } from "../transport/reply.ts";
import { notePushSize, pushSize } from "./claim.ts";
import { failedAttempt, recordPushResult, recordUnconfirmed } from "./push-outcomes.ts";
import { auditRun, type Run, recordRunFailure } from "./run-context.ts";

const pushPath = "/sync/push";

/**
 * What one push came to: acceptedCount, rejectedCount and the length of conflictingIds add up to
 * the number of rows sent.
 */
export interface PushReport {
  message: string;
  completedAt: Date;
  acceptedCount: number;
  /** The rows that are neither accepted nor in conflict. */
  rejectedCount: number;
  conflictingIds: string[];
}

/**
 * Waits for the reply before it opens the transaction, so no transaction is held open during the
 * request. If sendPush throws, nothing below it runs, and recordFailedPush is the function that
 * turns such an error into new row states.
 */
export async function pushClaimedRows(run: Run, rows: OutboxRow[]): Promise<PushReport> {
  const results = await sendPush(run.settings, rows);
  const report = reportOf(rows, results, run.sentBefore);
  const { message, completedAt, acceptedCount, rejectedCount } = report;
  // A conflict counts against completeness as well. With 50 rows, 49 accepted and 1 in conflict,
  // the log gets a WARNING, lastError holds the message and the audit action is
  // cloud_api.sync_partial.
  const isComplete = acceptedCount === rows.length;
  const counts = { sentCount: rows.length, acceptedCount, rejectedCount, conflictCount: report.conflictingIds.length };
  transaction(() => {
    for (const result of results) recordPushResult(result, completedAt);
    // Rows are matched by object identity, so each result has to carry the same row object that
    // was passed in. A copy would get its result recorded and then be recorded as unconfirmed too.
    for (const row of rows) if (!results.some((result) => result.row === row)) recordUnconfirmed(row, completedAt);
    // Doubles the stored size and not the number of rows sent, so a short last batch does not
    // shrink the next one. A partial push doubles it as well.
    notePushSize(pushSize() * 2);
    updateLocalSettings({ lastSyncAt: completedAt, lastError: isComplete ? null : message });
    createSyncLog(isComplete ? "INFO" : "WARNING", message, { pushUrl: pushUrlOf(run.settings), ...counts });
    const action = isComplete ? "cloud_api.push_completed" : "cloud_api.sync_partial";
    auditRun(run, action, { ...counts, apiUrl: maskApiUrl(run.settings.apiUrl) });
  });
  return report;
}

async function sendPush(settings: CloudSettings, rows: OutboxRow[]): Promise<PushEventResult[]> {
  const { organizationId, storeId, deviceId } = settings;
  const reply = await cloudRequest(await storedLink(settings), pushPath, {
    body: { protocolVersion: transportProtocol.maximum, organizationId, storeId, deviceId, events: rows.map(eventOf) },
    timeout: "bulk",
    replySize: "bulk",
  });
  if (isRefused(reply)) {
    const message = `API Cloud a rejeté la synchronisation HTTP ${reply.status}.`;
    throw syncRefusal(reply, "CLOUD_API_SYNC_PUSH_FAILED", message);
  }
  const results = parsedPushResults(reply.body, rows);
  // One usable result is enough for the push to count as answered. The rows without one are left
  // to recordUnconfirmed, while an empty list becomes an error and so a failure of the whole
  // batch.
  if (results.length > 0) return results;
  throw new AppError("CLOUD_API_SYNC_PUSH_FAILED", "API Cloud n’a accepté aucun événement.");
}

/**
 * Runs while the request body is built, so a payload that makes parseOutboxPayload throw stops the
 * whole batch before anything is sent.
 */
const eventOf = (row: OutboxRow) => ({
  id: row.id,
  eventType: row.eventType,
  aggregateType: row.aggregateType,
  aggregateId: row.aggregateId,
  schemaVersion: row.schemaVersion,
  operationId: row.operationId,
  actorUserId: row.actorUserId,
  baseAggregateVersion: row.baseAggregateVersion,
  idempotencyKey: row.idempotencyKey,
  payload: parseOutboxPayload(row),
  createdAt: row.createdAt,
});

function reportOf(rows: OutboxRow[], results: PushEventResult[], sentBefore: number): PushReport {
  // A DUPLICATE counts as accepted, so an event that is sent again after a lost reply does not
  // make the push partial.
  const acceptedCount = results.filter(({ status }) => status === "ACCEPTED" || status === "DUPLICATE").length;
  const conflictingIds = results.filter(({ status }) => status === "CONFLICT").map(({ row }) => row.id);
  // Found by subtraction, so it covers rows with another status and rows without a result. Of 3
  // rows with 1 accepted and 1 in conflict, 3 - 1 - 1 leaves 1. This needs at most one result per
  // row.
  const rejectedCount = rows.length - acceptedCount - conflictingIds.length;
  const message =
    acceptedCount === rows.length
      ? `Synchronisation API Cloud terminée: ${sentBefore + acceptedCount} événement(s) envoyé(s).`
      : `Synchronisation API Cloud partielle: ${sentBefore + acceptedCount}/${sentBefore + rows.length} accepté(s), ${conflictingIds.length} conflit(s), ${rejectedCount} non confirmé(s).`;
  return { message, completedAt: now(), acceptedCount, rejectedCount, conflictingIds };
}

const pushUrlOf = ({ apiUrl }: CloudSettings) => apiUrl && buildCloudEndpointUrl(apiUrl, pushPath);

/**
 * Returns the failure's text. The events keep their places in the queue, and the next push takes half as many. Only one that
 * fails alone is set aside. A row whose result is already recorded keeps it.
 */
export function recordFailedPush(run: Run, rows: OutboxRow[], error: unknown): string {
  const { failureClass, permanent } = classifySyncFailure(error);
  // A refused token or a permanent failure does not start an offline period, since neither passes
  // by waiting for the line.
  const isOffline = !permanent && failureClass !== "AUTH";
  return recordFailure(run, error, { phase: "PUSH", sentCount: rows.length, isOffline }, (lastError) => {
    // Before each push the cloud has answered a pull, so the line is not to blame for four failures.
    const isSetAside = rows.length === 1 && rows.every(({ retryCount }) => retryCount >= 3);
    // Halves what was really sent, not the stored size. Odd numbers give fractions, such as 1.5
    // for 3 rows, which notePushSize has to cope with.
    if (!isSetAside) notePushSize(rows.length / 2);
    const retry = isSetAside ? "LATER" : "NEXT";
    for (const row of rows) recordAttempt(row, { retry, failureClass, lastError });
  });
}

/** Returns the text of the first failure. Only an image that is itself unusable is given up. */
export function recordFailedUploads(run: Run, failed: readonly FailedUpload[]): string {
  // No isOffline is given, so a failed upload does not mark the connection as offline.
  const details = { phase: "ASSET_PREPARATION", sentCount: failed.length };
  return recordFailure(run, failed[0]?.error, details, () => {
    for (const { row, error } of failed) {
      const { failureClass, permanent } = classifySyncFailure(error);
      recordAttempt(row, { retry: permanent ? "NEVER" : "LATER", failureClass, lastError: syncFailureMessage(error) });
    }
  });
}

/**
 * The filter on SYNCING leaves a row alone whose status has changed since it was claimed.
 */
const recordAttempt = (row: OutboxRow, failure: Parameters<typeof failedAttempt>[2]) =>
  getDatabaseClient().update("SyncOutbox", { id: row.id, status: "SYNCING" }, failedAttempt(row, now(), failure));

function recordFailure(
  run: Run,
  error: unknown,
  { isOffline, ...details }: { phase: string; sentCount: number; isOffline?: boolean },
  recordRows: (lastError: string) => void,
): string {
  // Row states, connection status, log and audit are written together or not at all.
  // recordRunFailure opens a transaction inside this one, so transaction has to allow nesting.
  return transaction(() => {
    const reason = recordRunFailure(run, error, { ...details, pushUrl: pushUrlOf(run.settings), isOffline });
    recordRows(reason);
    auditRun(run, "cloud_api.sync_failed", { ...details, apiUrl: maskApiUrl(run.settings.apiUrl), reason });
    return reason;
  });
}
