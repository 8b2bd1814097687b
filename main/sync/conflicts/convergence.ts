// Some conflicts need no person: two workstations that cancel the same sale, and two versions of a collection, which will
// be merged. They are closed here when the stored events prove it. Nothing is deleted.
import { getDatabaseClient } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { isMergedByRow } from "../outgoing/merged-collections.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { exponentialRetryDelayMs } from "../queue/failures.ts";
import { convergeCancellations } from "./equal-cancellations.ts";
import { closeAsConverged, provenVersionConflict, type VersionConflict } from "./version-conflict.ts";

/** A conflict that is not proven stays open, and is looked at again the next time. */
export async function convergeEqualConflicts(cloudStoreId: string | null): Promise<void> {
  if (cloudStoreId && getDatabaseClient().count("SyncConflict", { status: "OPEN" }) > 0) {
    await inSlices(convergeAll(cloudStoreId));
  }
}

function* convergeAll(cloudStoreId: string): Steps {
  const order = { orderBy: { detectedAt: "asc", id: "asc" } } as const;
  for (const conflict of getDatabaseClient().many("SyncConflict", { status: "OPEN" }, order)) {
    const sides = provenVersionConflict(conflict, cloudStoreId);
    if (sides && conflict.eventType === "SALE_AGGREGATE_V1") convergeCancellations(sides);
    if (sides && isMergedByRow(conflict.eventType) && sides.remote.status !== "APPLIED") awaitMerge(sides);
    yield;
  }
}

/** The cloud's version is merged as soon as it can be applied. It may wait for a record that another till has yet to send. */
function awaitMerge({ conflict, local, remote }: VersionConflict): void {
  const retryCount = local.retryCount + 1;
  const nextRetryAt = new Date(now().getTime() + exponentialRetryDelayMs(retryCount));
  const waiting = { status: "FAILED", failureClass: "TRANSIENT", retryCount, nextRetryAt } as const;
  getDatabaseClient().update("SyncOutbox", { id: local.id }, waiting);
  closeAsConverged(conflict, "ROWS_MERGED", { outboxId: local.id, inboxId: remote.id });
}
