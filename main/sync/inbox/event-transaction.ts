// Applies one received event, unless that would skip a version or overwrite a change that the cloud does not have yet.
import { versionGapMessage } from "../../../shared/cloud/messages.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { rememberLocalCloudAccessReceipt } from "../access/confirmation.ts";
import { inboxAccessReview } from "../access/import.ts";
import { accessEventType } from "../access/payload.ts";
import { type AccessRecovery, beginAccessRecovery } from "../access/reconciliation.ts";
import type { EventFiles } from "../appliers/received-event.ts";
import { beginRowMerge } from "../conflicts/row-merge.ts";
import { beginSameActMerge } from "../conflicts/same-acts.ts";
import { beginCashDayMerge } from "../conflicts/shared-cash-days.ts";
import { beginOrderMerge } from "../conflicts/shared-orders.ts";
import { beginSettingsMerge } from "../conflicts/shared-settings.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { sha256 } from "../contract/digests.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { requiresAggregateConcurrency } from "../contract/event-types.ts";
import { parseRevision, positiveRevision } from "../contract/revisions.ts";
import { awaitsProof } from "../identity/received-aliases.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { hydrateStoredEvent } from "../media/asset-download.ts";
import { noRoomForBackup, refetchChunk, roomRetryMs } from "../media/backup-reception.ts";
import { compactPayload, withEventFiles } from "../media/event-files.ts";
import { confirmEdits } from "../outgoing/merged-collections.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import { type AggregateKey, findCheckpoint, storeCheckpoint } from "../queue/checkpoints.ts";
import { waitingStates } from "../queue/due-rows.ts";
import { type InboxRow, inboxDiagnosticMetadata } from "../queue/rows.ts";
import { isOwnEvent } from "../queue/stored-events.ts";
import { applyUnlessOvertaken } from "./overtaken-chunks.ts";

/** A held row stays exactly as it was, and is due again at the next pass. */
export type Outcome = "APPLIED" | "HELD_BY_CLOCK" | "HELD_BY_OUTBOX" | "SET_ASIDE";

export interface ApplyContext {
  settings: CloudSettings;
  /** The event is part of a snapshot: neither its version nor a local change holds it. */
  bootstrap: boolean;
}

export const applyEvent = (row: InboxRow, context: ApplyContext, files: EventFiles = []): Outcome =>
  transaction(() => applyUnlessHeld(row, files, context));

export async function applyEventWithFiles(stored: InboxRow, context: ApplyContext): Promise<Outcome> {
  if (obstacleTo(stored, context)) return applyEvent(stored, context);
  // A sale can come while the files are written. The event is then held, and the old image must stay.
  const held = new Error("The event is held");
  try {
    const row = await refetchChunk(context.settings, await hydrateStoredEvent(context.settings, stored));
    return await withEventFiles(row, (files) => {
      if (obstacleTo(row, context)) throw held;
      return applyEvent(row, context, files);
    });
  } catch (error) {
    if (error === held) return "HELD_BY_CLOCK";
    if (error === noRoomForBackup) return setAside(stored);
    throw error;
  }
}

/** As if its module were off for a while: nothing waits for it. */
function setAside({ id, changeType, payloadJson }: InboxRow): "SET_ASIDE" {
  const nextRetryAt = new Date(now().getTime() + roomRetryMs);
  const changes = {
    payloadJson: compactPayload(changeType, payloadJson),
    lastError: noRoomForBackup.message,
    nextRetryAt,
  };
  getDatabaseClient().update("SyncInbox", { id }, { ...changes, status: "SKIPPED" });
  return "SET_ASIDE";
}

interface Merge extends AccessRecovery {
  /** Applied in place of the received one. */
  event?: InboxRow;
}

/** The guards read in the transaction that writes, so no sale can come between them. A failure rolls all of it back. */
function applyUnlessHeld(row: InboxRow, files: EventFiles, context: ApplyContext): Outcome {
  const { settings } = context;
  const obstacle = obstacleTo(row, context);
  if (obstacle === "ALREADY_APPLIED") return markAlreadyApplied(row, settings);
  if (obstacle === "OWN_PAST") {
    markApplied(row);
    confirmEdits(row);
    return "APPLIED";
  }
  const merge: Merge | null =
    obstacle === "HELD_BY_OUTBOX"
      ? (beginAccessRecovery(row, settings) ??
        beginCashDayMerge(row) ??
        beginSettingsMerge(row) ??
        beginRowMerge(row) ??
        beginSameActMerge(row) ??
        beginOrderMerge(row))
      : null;
  if (obstacle && !merge) return obstacle;
  if (!merge?.isOwnReceipt) applyUnlessOvertaken(merge?.event ?? row, files);
  markApplied(row);
  merge?.finish();
  return "APPLIED";
}

type Obstacle = "ALREADY_APPLIED" | "OWN_PAST" | "HELD_BY_CLOCK" | "HELD_BY_OUTBOX";

function obstacleTo(row: InboxRow, { settings, bootstrap }: ApplyContext): Obstacle | null {
  if (row.schemaVersion !== payloadSchemaVersion) {
    throw new AppError("SYNC_SCHEMA_UNSUPPORTED", `Version de synchronisation non supportée: ${row.schemaVersion}.`);
  }
  const version = versionOf(row);
  if (version?.isKnown) return "ALREADY_APPLIED";
  if (bootstrap) return null;
  // An append-only event is complete by itself, and each snapshot of the store may have sent it anew.
  if (version && version.received !== version.expected && requiresAggregateConcurrency(row.changeType)) {
    throw new AppError("SYNC_DEPENDENCY_MISSING", versionGapMessage(version));
  }
  if (hasPendingLocalChanges()) return "HELD_BY_CLOCK";
  if (unconfirmedStates(row).length > 0 || awaitsProof(row)) return "HELD_BY_OUTBOX";
  return isOwnPast(row, settings) ? "OWN_PAST" : null;
}

/**
 * The reply to the push was lost, and a missing right then took the change out of the queue. What is here is as new, or
 * newer. Users and roles have a merge of their own.
 */
const isOwnPast = (row: InboxRow, { deviceId }: CloudSettings): boolean =>
  requiresAggregateConcurrency(row.changeType) &&
  row.changeType !== accessEventType &&
  row.sourceDeviceId === deviceId &&
  isOwnEvent(row);

const namedAggregate = ({ aggregateType, aggregateId }: InboxRow): AggregateKey | null =>
  aggregateType && aggregateId ? { aggregateType, aggregateId } : null;

/** Null for an event without a version. */
function versionOf(row: InboxRow) {
  const aggregate = namedAggregate(row);
  const received = parseRevision(row.aggregateVersion);
  if (!aggregate || received === null) return null;
  const known = parseRevision(findCheckpoint(aggregate)?.cloudVersion);
  return { ...aggregate, received, expected: (known ?? 0n) + 1n, isKnown: known !== null && known >= received };
}

function unconfirmedStates(row: InboxRow) {
  const aggregate = requiresAggregateConcurrency(row.changeType) && namedAggregate(row);
  return aggregate ? waitingStates(aggregate) : [];
}

/** An applied row can still ask for an administrator's review. */
const applied = ({ changeType, payloadJson }: InboxRow, review: string | null) =>
  ({
    status: "APPLIED",
    appliedAt: now(),
    payloadJson: compactPayload(changeType, payloadJson),
    lastError: review,
    failureClass: review && "REVIEW",
    nextRetryAt: null,
  }) as const;

/** Marks the row, and moves its aggregate's checkpoint to its version. */
export function markApplied(row: InboxRow): void {
  const { message, reviewCount } = inboxAccessReview(row);
  const marked = getDatabaseClient().updateOne("SyncInbox", { id: row.id }, applied(row, message));
  if (message) {
    createSyncLog("WARNING", message, {
      phase: "INBOX_APPLIED_WITH_REVIEW",
      ...inboxDiagnosticMetadata(marked),
      reviewCount,
    });
  }
  const aggregate = namedAggregate(row);
  const { aggregateVersion, remoteId: cloudEventId, storeRevision } = row;
  if (!aggregate || !aggregateVersion) return;
  storeCheckpoint({
    ...aggregate,
    aggregateVersion,
    payloadHash: sha256(row.payloadJson),
    cloudEventId,
    storeRevision,
  });
}

function markAlreadyApplied(row: InboxRow, settings: CloudSettings): "APPLIED" {
  if (isOwnConfirmedEvent(row, settings)) {
    completeCheckpoint(row);
    confirmEdits(row);
    rememberLocalCloudAccessReceipt(row.changeType, row.storeRevision, row.payloadJson);
  }
  getDatabaseClient().update("SyncInbox", { id: row.id }, applied(row, inboxAccessReview(row).message));
  return "APPLIED";
}

function isOwnConfirmedEvent(row: InboxRow, { storeId, deviceId }: CloudSettings): boolean {
  const { idempotencyKey, changeType: eventType, schemaVersion, aggregateType, aggregateId } = row;
  if (!storeId || !deviceId || !idempotencyKey) return false;
  if (row.sourceStoreId !== storeId || row.sourceDeviceId !== deviceId) return false;
  const payloadJson = compactPayload(eventType, row.payloadJson);
  const sent = { idempotencyKey, eventType, schemaVersion, aggregateType, aggregateId, payloadJson };
  return getDatabaseClient().count("SyncOutbox", { ...sent, status: "SYNCED" }) > 0;
}

/** The reply to a push need not name the event's revision. The journal always does. */
function completeCheckpoint(row: InboxRow): void {
  const { aggregateVersion: cloudVersion, remoteId: lastEventId, storeRevision } = row;
  const aggregate = namedAggregate(row);
  if (!aggregate || !cloudVersion || !lastEventId || !positiveRevision(storeRevision)) return;
  // An image was pushed without the data that it has here.
  const hashes = [row.payloadJson, compactPayload(row.changeType, row.payloadJson)].map(sha256);
  getDatabaseClient().update(
    "SyncAggregateCheckpoint",
    { ...aggregate, cloudVersion, lastEventId, payloadHash: is({ in: hashes }) },
    { lastStoreRevision: storeRevision },
  );
}
