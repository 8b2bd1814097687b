// After a lost reply, a publication of users and roles comes back in the journal while its outbox row still waits.
import { getDatabaseClient } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { sha256 } from "../contract/digests.ts";
import { strictRevision } from "../contract/revisions.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { confirmCloudAggregateCheckpoint } from "../queue/checkpoints.ts";
import { confirmedAt, type OutboxRow } from "../queue/rows.ts";
import { rememberLocalCloudAccessReceipt } from "./confirmation.ts";
import { type AccessVersion, accessAggregateType, accessEventType } from "./payload.ts";

/** The outbox row of which the received version is the exact copy. */
export function ownPublicationOf(row: AccessVersion, { deviceId }: CloudSettings): OutboxRow | null {
  const { idempotencyKey, schemaVersion, aggregateType, aggregateId, operationId, actorUserId, payloadJson } = row;
  if (!deviceId || row.sourceDeviceId !== deviceId || !idempotencyKey) return null;
  const copy = { idempotencyKey, schemaVersion, aggregateType, aggregateId, operationId, actorUserId, payloadJson };
  const sent = getDatabaseClient().one("SyncOutbox", { ...copy, eventType: accessEventType });
  if (!sent || (sent.payloadHash && sent.payloadHash !== sha256(payloadJson))) return null;
  return strictRevision(sent.baseAggregateVersion) === BigInt(row.aggregateVersion) - 1n ? sent : null;
}

/** Takes the received copy as the reply that was lost. Returns false, and writes nothing, if the row expects none. */
export function confirmOwnAccessJournalReceipt(row: AccessVersion, { id: outboxId, status }: OutboxRow): boolean {
  const db = getDatabaseClient();
  const awaitsReply = status === "PENDING" || status === "FAILED" || status === "SYNCING";
  if (!awaitsReply || db.count("SyncConflict", { outboxId, status: "OPEN" }) > 0) return false;
  const { aggregateId, aggregateVersion, storeRevision, remoteId } = row;
  const version = { aggregateType: accessAggregateType, aggregateId, aggregateVersion, storeRevision };
  const payloadHash = sha256(row.payloadJson);
  db.update("SyncOutbox", { id: outboxId }, { ...confirmedAt(now()), payloadHash });
  confirmCloudAggregateCheckpoint({ ...version, payloadHash, cloudEventId: remoteId });
  rememberLocalCloudAccessReceipt(row.changeType, storeRevision, row.payloadJson);
  createSyncLog(
    "INFO",
    "Envoi des accès confirmé par son reçu Cloud exact après une interruption. Aucune nouvelle opération créée.",
    { phase: "USERS_RBAC_OWN_RECEIPT_CONFIRMED", inboxId: row.id, outboxId, ...version, remoteEventId: remoteId },
  );
  return true;
}
