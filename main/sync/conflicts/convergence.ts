// Some conflicts need no person: two workstations that change a sale alike or were given the same image, and two versions
// of a collection, which will be merged. They are closed here when the stored events prove it. Nothing is deleted.
import { alikeMessages } from "../../../shared/cloud/messages.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { imageSyncPayloadFingerprint, isImageEventType } from "../media/image-payload.ts";
import { isMergedByRow } from "../outgoing/merged-collections.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { confirmCloudAggregateCheckpoint } from "../queue/checkpoints.ts";
import { exponentialRetryDelayMs } from "../queue/failures.ts";
import { supersede } from "../queue/outbox.ts";
import { noFailure } from "../queue/rows.ts";
import { inboxRowsOfEvent } from "../queue/stored-events.ts";
import { isDoubleReturn, settleDoubleReturn } from "./double-returns.ts";
import { convergeSales } from "./equal-sales.ts";
import {
  type Conflict,
  closeAsConverged,
  conflictReasonOf,
  provenVersionConflict,
  type VersionConflict,
} from "./version-conflict.ts";

/** A conflict that is not proven stays open, and is looked at again the next time. */
export async function convergeEqualConflicts(cloudStoreId: string | null): Promise<void> {
  if (cloudStoreId && getDatabaseClient().count("SyncConflict", { status: "OPEN" }) > 0) {
    await inSlices(convergeAll(cloudStoreId));
  }
}

function* convergeAll(cloudStoreId: string): Steps {
  const order = { orderBy: { detectedAt: "asc", id: "asc" } } as const;
  for (const conflict of getDatabaseClient().many("SyncConflict", { status: "OPEN" }, order)) {
    if (isDoubleReturn(conflict)) settleDoubleReturn(conflict);
    const sides = provenVersionConflict(conflict, cloudStoreId);
    if (sides && conflict.eventType === "SALE_AGGREGATE_V1") convergeSales(sides);
    if (sides && isImageEventType(conflict.eventType)) convergeImages(sides);
    if (sides && isMergedByRow(conflict.eventType) && sides.remote.status !== "APPLIED") awaitMerge(sides);
    yield;
  }
}

/** People give a logo to each workstation in turn. */
function convergeImages({ conflict, local, remote }: VersionConflict): void {
  const fingerprint = imageSyncPayloadFingerprint(local.payloadJson);
  if (!fingerprint || fingerprint !== imageSyncPayloadFingerprint(remote.payloadJson)) return;
  supersede(local.id, alikeMessages.image);
  closeAsConverged(conflict, "SAME_IMAGE", { outboxId: local.id, inboxId: remote.id });
}

/** The cloud's version is merged as soon as it can be applied. It may wait for a record that another till has yet to send. */
function awaitMerge({ conflict, local, remote }: VersionConflict): void {
  const retryCount = local.retryCount + 1;
  const nextRetryAt = new Date(now().getTime() + exponentialRetryDelayMs(retryCount));
  const waiting = { status: "FAILED", failureClass: "TRANSIENT", retryCount, nextRetryAt } as const;
  getDatabaseClient().update("SyncOutbox", { id: local.id }, waiting);
  closeAsConverged(conflict, "ROWS_MERGED", { outboxId: local.id, inboxId: remote.id });
}

/**
 * Sends the local version again where the cloud's is older than this workstation's copy of the journal: nobody could
 * choose between the two. The snapshot with which it joined had all that still counts. Call it once the whole journal is
 * downloaded.
 */
export function replaceUnknownVersions(): void {
  const db = getDatabaseClient();
  for (const conflict of db.many("SyncConflict", { status: "OPEN" }).filter(hasUnknownVersion)) {
    const { outboxId, aggregateType, aggregateId, currentAggregateVersion: aggregateVersion } = conflict;
    if (!outboxId || !aggregateVersion) continue;
    const version = { aggregateType, aggregateId, aggregateVersion, payloadHash: null, cloudEventId: null };
    transaction(() => {
      if (confirmCloudAggregateCheckpoint(version) !== "ADVANCED") return;
      const again = { status: "PENDING", baseAggregateVersion: aggregateVersion, ...noFailure } as const;
      db.update("SyncOutbox", { id: outboxId, status: "CONFLICT" }, again);
      closeAsConverged(conflict, "MIGRATION_REBASED", { baseAggregateVersion: aggregateVersion });
    });
  }
}

const hasUnknownVersion = (conflict: Conflict): boolean =>
  conflictReasonOf(conflict) === "AGGREGATE_VERSION" &&
  conflict.remoteEventId !== null &&
  inboxRowsOfEvent(conflict.remoteEventId).length === 0;
