// A version conflict: the cloud refused an event because its aggregate had moved on since the event's base version.
import type { Row } from "../../../schema/tables.ts";
import { safeJsonObject, stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { isSupportedEventType } from "../contract/event-types.ts";
import { waitingStates } from "../queue/due-rows.ts";
import { supersede } from "../queue/outbox.ts";
import type { InboxRow, OutboxRow } from "../queue/rows.ts";
import { type EventSubject, receivedEventOf } from "../queue/stored-events.ts";

export type Conflict = Row<"SyncConflict">;

/** The resolutions that need no person. */
type Convergence =
  | "CASH_DAY_MERGED"
  | "MIGRATION_REBASED"
  | "RETURN_CANCELLED"
  | "ROWS_MERGED"
  | "SAME_ACT"
  | "SAME_IMAGE"
  | "SALE_CANCELLATION_EQUIVALENT"
  | "SALE_EQUIVALENT"
  | "USERS_RBAC_RECONCILED";

export interface VersionConflict {
  conflict: Conflict;
  subject: EventSubject;
  /** The event that was refused. */
  local: OutboxRow;
  /** The version that the cloud kept. */
  remote: InboxRow;
}

export const conflictReasonOf = ({ remotePayloadJson }: Pick<Conflict, "remotePayloadJson">): string | null =>
  stringValue(safeJsonObject(remotePayloadJson)?.conflictReason);

/** Both sides of a conflict. Null unless both are stored, and exactly as the conflict describes them. */
export function provenVersionConflict(conflict: Conflict, cloudStoreId: string): VersionConflict | null {
  const { outboxId, eventType, aggregateType, aggregateId, baseAggregateVersion, localPayloadJson } = conflict;
  if (!outboxId || !isSupportedEventType(eventType) || conflictReasonOf(conflict) !== "AGGREGATE_VERSION") return null;
  const local = getDatabaseClient().one("SyncOutbox", {
    id: outboxId,
    status: "CONFLICT",
    schemaVersion: payloadSchemaVersion,
    eventType,
    aggregateType,
    aggregateId,
    baseAggregateVersion,
    payloadJson: localPayloadJson,
  });
  const subject = { eventType, aggregateId, cloudStoreId };
  const remote = receivedEventOf(subject, conflict.remoteEventId);
  return local && remote && { conflict, subject, local, remote };
}

export function closeAsConverged({ id }: Conflict, resolution: Convergence, proof: object): void {
  const resolved = { resolution, resolutionPayloadJson: JSON.stringify(proof), resolvedAt: now() };
  getDatabaseClient().update("SyncConflict", { id }, { status: "RESOLVED", ...resolved, resolvedByUserId: null });
}

/** Ends the unsent states of an aggregate, and their conflicts, after a received version was merged with them. */
export function endMergedStates(merged: InboxRow, resolution: Convergence, reason: string): void {
  const { id: inboxId, aggregateType, aggregateId } = merged;
  if (!aggregateType || !aggregateId) return;
  const aggregate = { aggregateType, aggregateId };
  for (const { id } of waitingStates(aggregate)) supersede(id, reason);
  for (const conflict of getDatabaseClient().many("SyncConflict", { ...aggregate, status: "OPEN" })) {
    closeAsConverged(conflict, resolution, { outboxId: conflict.outboxId, inboxId });
  }
}

/** The version of every received event of the aggregate that has one. */
export const receivedVersions = ({ aggregateType, aggregateId }: Conflict): string[] =>
  getDatabaseClient()
    .query<{ aggregateVersion: string }>(sql`
      SELECT aggregateVersion FROM SyncInbox
      WHERE aggregateType = ${aggregateType} AND aggregateId = ${aggregateId} AND aggregateVersion IS NOT NULL`)
    .map(({ aggregateVersion }) => aggregateVersion);

/** A proof is stored as it is: the usual log writer would drop its digests. */
export function logConvergence(message: string, proof: object): void {
  getDatabaseClient().insert("SyncLog", { level: "INFO", message, metadataJson: JSON.stringify(proof) });
}
