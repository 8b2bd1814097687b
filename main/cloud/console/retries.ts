// An operator puts a failed event back into its queue. The next run picks it up.
import { z } from "zod";
import { moduleDisabledMessage } from "../../../shared/cloud/messages.ts";
import { retryableInboxStatuses, retryableOutboxStatuses } from "../../../shared/cloud/queue-statuses.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { requireCloudAction } from "../../sync/connection/permissions.ts";
import { ensureLocalSettings } from "../../sync/connection/settings.ts";
import { payloadSchemaVersion } from "../../sync/contract/envelope.ts";
import { enabledIncomingEventTypes, isSupportedEventType } from "../../sync/contract/event-types.ts";
import { writeCloudAuditLog } from "../../sync/log/cloud-audit.ts";
import { sanitizeCloudDiagnosticMetadata } from "../../sync/log/metadata-redaction.ts";
import { createSyncLog } from "../../sync/log/sync-log.ts";
import {
  inboxDiagnosticMetadata,
  mapInbox,
  mapOutbox,
  noFailure,
  outboxDiagnosticMetadata,
} from "../../sync/queue/rows.ts";

/**
 * The text is trimmed before its length is checked, so an id made only of spaces is refused.
 */
export const syncRecordIdSchema = z.string().trim().min(1).max(200);

/**
 * The keys are the table names, which also serve as the entity type in the audit log. `direction`
 * is the word put into the French log message.
 */
const queues = {
  SyncOutbox: { phase: "OUTBOX_RETRY_REQUESTED", action: "cloud_api.outbox_retried", direction: "sortant" },
  SyncInbox: { phase: "INBOX_RETRY_REQUESTED", action: "cloud_api.inbox_retried", direction: "reçu" },
} as const;

export function retrySyncOutbox(token: string, outboxId: string) {
  const session = requireCloudAction(token, "cloud_api.queue.retry");
  const id = syncRecordIdSchema.parse(outboxId);
  const db = getDatabaseClient();
  // The check, the two log entries and the reset share one transaction, so a failure in between
  // does not leave a cleared row without its proof.
  return transaction(() => {
    const row = assertFound(db.one("SyncOutbox", { id }), "Événement sortant introuvable.");
    if (!retryableOutboxStatuses.includes(row.status)) {
      throw new AppError("SYNC_RETRY_STATE_INVALID", "Seul un événement en échec ou en quarantaine peut être relancé.");
    }
    // The metadata is built from the row as read before the update. After the update the failure
    // would be gone.
    recordRetry(session, "SyncOutbox", id, outboxDiagnosticMetadata(row));
    return mapOutbox(db.updateOne("SyncOutbox", { id }, { status: "PENDING", ...noFailure }));
  });
}

export function retrySyncInbox(token: string, inboxId: string) {
  const session = requireCloudAction(token, "cloud_api.queue.retry");
  const id = syncRecordIdSchema.parse(inboxId);
  const db = getDatabaseClient();
  return transaction(() => {
    const row = assertFound(db.one("SyncInbox", { id }), "Événement reçu introuvable.");
    if (!retryableInboxStatuses.includes(row.status)) {
      throw new AppError(
        "SYNC_RETRY_STATE_INVALID",
        "Cet événement reçu ne peut pas être relancé dans son état actuel.",
      );
    }
    // A retry cannot help an event that this workstation does not know how to apply. It is refused
    // before anything is logged or changed, and the row keeps its failure.
    if (row.schemaVersion !== payloadSchemaVersion || !isSupportedEventType(row.changeType)) {
      throw new AppError(
        "SYNC_PROTOCOL_UNSUPPORTED",
        "La version actuelle du poste ne sait toujours pas appliquer cet événement.",
      );
    }
    recordRetry(session, "SyncInbox", id, inboxDiagnosticMetadata(row));
    // The module settings are read at the time of the retry. An event whose module is off goes to
    // SKIPPED with a reason, not back into the queue.
    const next = enabledIncomingEventTypes(ensureLocalSettings().modulesJson).includes(row.changeType)
      ? ({ status: "PENDING" } as const)
      : ({ status: "SKIPPED", lastError: moduleDisabledMessage } as const);
    // The order of the spreads matters: `noFailure` sets `lastError` to null, and `next` must come
    // later so that the reason for a skipped event survives.
    return mapInbox(db.updateOne("SyncInbox", { id }, { ...noFailure, blockedAt: null, ...next }));
  });
}

/** The retry clears the row's failure, so both logs keep it. */
function recordRetry(
  { storeId, userId }: SessionContext,
  table: keyof typeof queues,
  id: string,
  failure: object,
): void {
  const { phase, action, direction } = queues[table];
  // The phase tells which queue was retried, and the user id who asked for it. The fields in
  // between describe the failure that is about to be cleared.
  const proof = { phase, ...failure, requestedByUserId: userId };
  createSyncLog(
    "WARNING",
    `Relance manuelle de l’événement ${direction} ${id}; état d’échec conservé avant réinitialisation.`,
    proof,
  );
  // The audit log gets a sanitized copy of the same proof, since a stored error text may hold
  // something private.
  const metadata = sanitizeCloudDiagnosticMetadata(proof);
  writeCloudAuditLog({ storeId, userId, action, entityType: table, entityId: id, metadata });
}
