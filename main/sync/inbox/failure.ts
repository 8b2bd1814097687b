// A received event that can't be applied is tried again later, or quarantined when that is hopeless.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { DatabaseError } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { classifySyncFailure, exponentialRetryDelayMs, syncFailureMessage } from "../queue/failures.ts";
import { type InboxRow, inboxDiagnosticMetadata } from "../queue/rows.ts";

/**
 * The scan for resumable dependencies uses the same limit to recognise rows that ran out of
 * attempts, so changing it moves both.
 */
export const maxInboxRetryCount = 12;

/**
 * Works out the next state from the row as it was before the attempt, then writes that state and
 * its log entry together or not at all.
 */
export function recordInboxFailure(row: InboxRow, error: unknown): void {
  const failedAt = now();
  const { failureClass, permanent } = classifySyncFailure(error);
  const message = syncFailureMessage(error);
  const retryCount = row.retryCount + 1;
  // With 11 earlier failures, this one is the twelfth and ends the retries. A network failure is
  // not ended by its count, since it says nothing about the event.
  const isFinal = permanent || (retryCount >= maxInboxRetryCount && failureClass !== "NETWORK");
  const changes = {
    status: isFinal ? "QUARANTINED" : "FAILED",
    retryCount,
    firstFailedAt: row.firstFailedAt ?? failedAt,
    failureClass,
    nextRetryAt: isFinal ? null : new Date(failedAt.getTime() + exponentialRetryDelayMs(retryCount)),
    lastError: message,
  } as const;
  // A failure that repeats the last one is not logged again, but the final one is. Twelve equal
  // failures thus leave two entries: the first and the twelfth.
  const isRepetition =
    row.firstFailedAt && row.retryCount > 0 && row.lastError === message && row.failureClass === failureClass;
  transaction(() => {
    getDatabaseClient().update("SyncInbox", { id: row.id }, changes);
    if (isRepetition && !isFinal) return;
    createSyncLog("ERROR", `Échec d’application de l’événement reçu ${row.id}: ${message}`, {
      phase: "INBOX_APPLY_FAILURE",
      ...inboxDiagnosticMetadata({ ...row, ...changes }),
      previousStatus: row.status,
      errorCode: error instanceof AppError ? error.code : error instanceof DatabaseError ? error.kind : null,
      errorName: error instanceof Error ? error.name : "UnknownError",
      message,
      failedAt,
    });
  });
}
