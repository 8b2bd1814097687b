// After a lost reply or a killed process, this workstation does not know whether the cloud got its push.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { among, increment, is, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { accessEventType } from "../access/payload.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { appendOnlySyncEventTypes, requiresAggregateConcurrency } from "../contract/event-types.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { imageEventTypes } from "../media/image-payload.ts";
import { type CheckpointReceipt, confirmCloudAggregateCheckpoint } from "../queue/checkpoints.ts";
import { waitingStates } from "../queue/due-rows.ts";
import { replacedByLaterState, supersede } from "../queue/outbox.ts";
import { confirmedAt, noClaim, type OutboxRow } from "../queue/rows.ts";

type Claim = Pick<
  OutboxRow,
  "id" | "eventType" | "aggregateType" | "aggregateId" | "createdAt" | "firstFailedAt" | "failureClass"
>;

/**
 * Sends the events of an interrupted push again, except a state that a later one has overtaken. Runs never overlap, so a
 * claim that a run finds belongs to one that has ended, even if its lease has not: its process is gone.
 */
export function recoverInterruptedPushes(): void {
  const db = getDatabaseClient();
  transaction(() => {
    const claims = db.query<Claim>(sql`
      SELECT id, eventType, aggregateType, aggregateId, createdAt, firstFailedAt, failureClass FROM SyncOutbox
      WHERE status = 'SYNCING'`);
    // Earlier versions of the application gave an event up after twenty failed pushes.
    const givenUp = { status: "QUARANTINED", failureClass: is({ in: ["NETWORK", "UNKNOWN"] }) } as const;
    let recoveredCount = db.update("SyncOutbox", givenUp, { status: "FAILED", nextRetryAt: null });
    for (const claim of claims) {
      if (hasLaterState(claim)) supersede(claim.id, replacedByLaterState, claim.failureClass);
      else recoveredCount += db.update("SyncOutbox", { id: claim.id }, interrupted(claim));
    }
    if (recoveredCount === 0) return;
    const message = `${recoveredCount} événement(s) interrompu(s) remis dans la file de synchronisation.`;
    createSyncLog("WARNING", message, { recoveredCount });
  });
}

const interrupted = ({ firstFailedAt }: Claim) =>
  ({
    ...noClaim,
    status: "FAILED",
    retryCount: increment(1),
    nextRetryAt: null,
    firstFailedAt: firstFailedAt ?? now(),
    failureClass: "TRANSIENT",
    lastError: "Synchronisation interrompue avant confirmation; reprise automatique.",
  }) as const;

/** What is dated in the future was queued before, while the clock was ahead. */
const hasLaterState = ({ id, eventType, aggregateType, aggregateId, createdAt }: Claim): boolean =>
  requiresAggregateConcurrency(eventType) &&
  getDatabaseClient().countFrom(sql`SyncOutbox
    WHERE aggregateType = ${aggregateType} AND aggregateId = ${aggregateId}
      AND (+createdAt, id) > (${createdAt}, ${id}) AND +createdAt <= ${now()}
      AND NOT eventType ${among(appendOnlySyncEventTypes)}`) > 0;

/**
 * An own event in the journal proves that its push arrived. When the aggregate has changed again since, the newer state
 * must build on that version, or this workstation would be in conflict with itself. Without a newer state the event is
 * simply sent again, and the cloud answers that it has it.
 */
export function confirmLostReplies(settings: CloudSettings): void {
  const db = getDatabaseClient();
  transaction(() => {
    for (const { outboxId, ...receipt } of ownReceipts(settings)) {
      const others = waitingStates(receipt).filter(({ id }) => id !== outboxId);
      if (others.length === 0 || confirmCloudAggregateCheckpoint(receipt) !== "ADVANCED") continue;
      db.update("SyncOutbox", { id: outboxId }, confirmedAt(now()));
      const unsent = others.filter(({ status }) => status === "PENDING" || status === "FAILED").map(({ id }) => id);
      db.update("SyncOutbox", { id: is({ in: unsent }) }, { baseAggregateVersion: receipt.aggregateVersion });
    }
  });
}

/**
 * A restored database can hold the key of a version that was sent after its backup, but then with another base. Users and
 * roles are left out: the inbox confirms those, together with their merge. A received image is compared without the data
 * that was downloaded into it.
 */
const ownReceipts = ({ storeId, deviceId }: CloudSettings) =>
  getDatabaseClient().query<CheckpointReceipt & { outboxId: string }>(sql`
    SELECT sent.id AS outboxId, sent.payloadHash, received.aggregateType, received.aggregateId,
      received.aggregateVersion, received.remoteId AS cloudEventId, received.storeRevision
    FROM SyncInbox received CROSS JOIN SyncOutbox sent ON sent.idempotencyKey = received.idempotencyKey
    WHERE received.status IN ('PENDING', 'FAILED') AND received.aggregateVersion IS NOT NULL
      AND received.sourceStoreId = ${storeId} AND received.sourceDeviceId = ${deviceId}
      AND NOT received.changeType ${among([...appendOnlySyncEventTypes, accessEventType])}
      AND sent.aggregateType = received.aggregateType AND sent.aggregateId = received.aggregateId
      AND CAST(sent.baseAggregateVersion AS INTEGER) + 1 = CAST(received.aggregateVersion AS INTEGER)
      AND (sent.payloadJson = received.payloadJson OR received.changeType ${among(imageEventTypes)}
        AND sent.payloadJson = json_remove(received.payloadJson, '$.rows[0].imageData'))
    ORDER BY received.storeRevisionNumber`);
