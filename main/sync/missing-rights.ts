// What a till keeps to itself is missing on the others, and so are the sales that name it. Both sides say which right
// would mend that: the till that lacks it, and those that wait.
import { awaitedRecordMessage } from "../../shared/cloud/messages.ts";
import { getDatabaseClient } from "../database/client.ts";
import { among, Sql, sql } from "../database/layer/sql.ts";
import { ensureLocalSettings } from "./connection/settings.ts";
import { writeCapabilityForEvent } from "./contract/event-types.ts";
import { boundStoreId } from "./identity/local-store.ts";
import { keptEventTypes, refusedEventTypes } from "./kept-changes.ts";
import { enabledModules } from "./outgoing/modules.ts";
import { noteTypes } from "./outgoing/notes.ts";
import type { RecordKind } from "./outgoing/record-kind.ts";
import { unsentEvents } from "./queue/due-rows.ts";

/** What to tell about the records of other tills that received events wait for. */
export function awaitedRecordMessages(): string[] {
  const waiting = getDatabaseClient().query<{ lastError: string }>(sql`
    SELECT DISTINCT lastError FROM SyncInbox
    WHERE status IN ('FAILED', 'QUARANTINED') AND failureClass = 'DEPENDENCY' AND lastError IS NOT NULL`);
  return [...new Set(waiting.flatMap(({ lastError }) => awaitedRecordMessage(lastError) ?? []))];
}

/** The rights that this till needs to send what was made on it and what its sales name. */
export function missingRights(): string[] {
  const settings = ensureLocalSettings();
  const storeId = settings.storeId && boundStoreId(settings.storeId);
  const kept = storeId ? keptEventTypes() : [];
  const lacking = enabledModules(settings).filter(
    ({ eventType, kinds }) => kept.includes(eventType) && kinds.some((kind) => hasUnsent(kind, String(storeId))),
  );
  return [...new Set(lacking.map(({ eventType }) => writeCapabilityForEvent(eventType)))];
}

/** True where sales wait for the right to be sent, or something that was made here does. */
export const keepsData = (): boolean =>
  getDatabaseClient().query(sql`SELECT 1 FROM ${unsentEvents} AND eventType ${among(refusedEventTypes())} LIMIT 1`)
    .length > 0 || missingRights().length > 0;

const namedBySales = ["Customer", "Product", "ProductVariant", "User"];

/**
 * A record without a note was neither sent nor received. A till that keeps its users notes none, but has a merge state for
 * each that it has received.
 */
function hasUnsent(kind: RecordKind, storeId: string): boolean {
  if (!namedBySales.includes(kind.name)) return false;
  const unnoted = `SELECT id FROM "${kind.table}" AS own WHERE deletedAt IS NULL AND NOT EXISTS (
    SELECT 1 FROM SyncProjectionState WHERE aggregateType = ? AND aggregateId = own.id) AND NOT EXISTS (
    SELECT 1 FROM CloudRbacMergeState WHERE entityType = ? AND localId = own.id) LIMIT 10`;
  const rows = getDatabaseClient().query<{ id: string }>(new Sql(unnoted, [noteTypes.record(kind), kind.table]));
  const ids = rows.map(({ id }) => id);
  return kind.read(ids, storeId).length > 0;
}
