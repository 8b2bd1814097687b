// What is kept on this till leaves the queue, where it would be a failure for ever. Its records then differ from their
// notes again, so a till that may send them later does so in the full pass that follows.
import { getDatabaseClient } from "../../database/client.ts";
import { among, is, sql } from "../../database/layer/index.ts";
import { requiresAggregateConcurrency } from "../contract/event-types.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { keptEventTypes, refusals, refusedEventTypes } from "../kept-changes.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { backupEventType } from "../media/backup-transfer.ts";
import { isImageEventType, unknownImage } from "../media/image-payload.ts";
import { unsentEvents } from "../queue/due-rows.ts";
import { supersede } from "../queue/outbox.ts";
import { noFailure, type OutboxRow } from "../queue/rows.ts";
import { outgoingModules } from "./modules.ts";
import { deleteNotes, noteTypes, writeNote } from "./notes.ts";
import { oweCollection } from "./owed.ts";
import { takeBackEdits } from "./unsent-edits.ts";

type Subject = Pick<OutboxRow, "id" | "eventType" | "aggregateId">;

/** Call it in a transaction. */
export function withdrawKeptChanges(): void {
  const refused = refusedEventTypes();
  // The first till of a shop may send everything, and has hundreds of thousands of events waiting at first.
  if (refused.length === 0) return;
  const db = getDatabaseClient();
  // What waits for a right is no failure, whether an earlier push was refused or did not arrive.
  const eventType = is({ in: refused });
  for (const failed of [{ status: "QUARANTINED", lastError: is({ in: refusals }) }, { status: "FAILED" }] as const) {
    db.update("SyncOutbox", { eventType, ...failed }, { status: "PENDING", ...noFailure });
  }
  const kept = keptEventTypes();
  const rows = db.query<Subject>(sql`
    SELECT id, eventType, aggregateId FROM ${unsentEvents} AND eventType ${among(kept)}
    UNION ALL SELECT id, eventType, aggregateId FROM SyncOutbox
    WHERE status = 'QUARANTINED' AND +eventType ${among(kept)}`);
  if (rows.length === 0) return;
  for (const [eventType, events] of Map.groupBy(rows, (row) => row.eventType)) forgetQueuing(eventType, events);
  for (const { id } of rows.filter(canComeBack)) supersede(id, keptHere);
  db.delete("SyncOutbox", { id: is({ in: rows.filter((row) => !canComeBack(row)).map(({ id }) => id) }) });
  createSyncLog("INFO", keptHere, {
    eventTypes: [...new Set(rows.map(({ eventType }) => eventType))],
    eventCount: rows.length,
  });
}

const keptHere = "Modifications gardées sur ce poste, qui n’est pas autorisé à les envoyer.";

/**
 * The reply to a push may have been lost. The event then comes back with the journal, and its row tells that it is not
 * news. A fact does no harm when it comes back, and the content of backups must not stay in the queue.
 */
const canComeBack = ({ eventType }: Subject): boolean =>
  requiresAggregateConcurrency(eventType) && eventType !== backupEventType;

function forgetQueuing(eventType: string, events: readonly Subject[]): void {
  const module = outgoingModules.find((module) => module.eventType === eventType);
  if (!module) return;
  if (module.isCollection) {
    module.kinds.forEach(takeBackEdits);
    oweCollection(eventType);
    return;
  }
  const ids = events.map(({ aggregateId }) => String(aggregateId));
  if (isImageEventType(eventType)) for (const id of ids) writeNote(noteTypes.image(eventType), id, unknownImage);
  // The settings of a store are noted under the id that it has here.
  for (const kind of module.kinds) {
    deleteNotes(noteTypes.record(kind), kind.table === "Store" ? ids.map((id) => boundStoreId(id) ?? id) : ids);
  }
}
