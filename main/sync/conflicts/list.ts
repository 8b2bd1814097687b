// The conflicts as the console shows them. The list compares up to 400 payloads, so it is read in a worker thread.
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { inboxRowsOfEvent } from "../queue/stored-events.ts";
import { buildConflictComparison } from "./comparison.ts";
import { isDoubleReturn, saleOfDoubleReturn } from "./double-returns.ts";
import { cloudPayloadOf } from "./row-conflicts.ts";
import { settingsByAnswer } from "./shared-settings.ts";
import { type Conflict, conflictReasonOf } from "./version-conflict.ts";

/** The open ones first, then the newest. They are read one by one: a payload can hold an image. */
export function readConflicts() {
  const db = getDatabaseClient();
  const listed = db.query<{ id: string }>(
    sql`SELECT id FROM SyncConflict ORDER BY status, detectedAt DESC, id DESC LIMIT 200`,
  );
  const items = listed.map(({ id }) => {
    const conflict = db.get("SyncConflict", { id });
    return mapConflict(conflict, cloudPayloadOf(conflict) ?? inboxRowsOfEvent(conflict.remoteEventId)[0]?.payloadJson);
  });
  return { items, total: db.count("SyncConflict") };
}

export function mapConflict(conflict: Conflict, cloudPayloadJson: string | null = null) {
  const settings = settingsByAnswer(conflict, cloudPayloadJson);
  return {
    id: conflict.id,
    outboxId: conflict.outboxId,
    aggregateType: conflict.aggregateType,
    aggregateId: conflict.aggregateId,
    eventType: conflict.eventType,
    baseAggregateVersion: conflict.baseAggregateVersion,
    currentAggregateVersion: conflict.currentAggregateVersion,
    conflictReason: conflictReasonOf(conflict),
    comparison: buildConflictComparison(
      settings?.KEEP_LOCAL ?? conflict.localPayloadJson,
      settings?.USE_REMOTE ?? cloudPayloadJson,
      conflict.eventType,
      { isOneRecord: cloudPayloadOf(conflict) !== null },
    ),
    /** The sale of which two workstations took back the same article, if that is the question. */
    doubleReturnOf: isDoubleReturn(conflict) ? (saleOfDoubleReturn(conflict)?.reference ?? "") : null,
    status: conflict.status,
    resolution: conflict.resolution,
    detectedAt: conflict.detectedAt,
    resolvedAt: conflict.resolvedAt,
  };
}
