// Before it had checkpoints, a workstation named version 0 as the base of every push. This settles those conflicts.
import { setImmediate as yieldToOthers } from "node:timers/promises";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import type { Conflict } from "../conflicts/version-conflict.ts";
import { imageSyncPayloadFingerprint, isImageEventType } from "../media/image-payload.ts";
import { noteTypes, writeNote } from "../outgoing/notes.ts";
import { checkpointVersion } from "../queue/checkpoints.ts";
import { confirmedAt, noClaim, noFailure, type OutboxRow } from "../queue/rows.ts";

/**
 * Walks the open conflicts by id, 25 at most in each transaction, so a failure in a later batch
 * leaves the earlier ones settled.
 */
export async function recoverLegacyBaselineConflicts(baselineRevision: string) {
  const at = now();
  const counts = { convergedConflictCount: 0, rebasedConflictCount: 0 };
  // The id of the last row moves the walk on. Conflicts that recover() skips stay open, and
  // without this cursor the same batch would come back for ever.
  for (let batch = legacyConflicts(""); batch.length > 0; batch = legacyConflicts(batch.at(-1)?.id ?? "")) {
    transaction(() => {
      for (const conflict of batch) {
        const resolution = recover(conflict, baselineRevision, at);
        // A skipped conflict gives null and counts as neither.
        if (resolution === "MIGRATION_REBASED") counts.rebasedConflictCount++;
        else if (resolution) counts.convergedConflictCount++;
      }
    });
    // The batch is committed by now, so other work that runs here finds no open transaction.
    await yieldToOthers();
  }
  return counts;
}

const legacyConflicts = (afterId: string): Conflict[] =>
  getDatabaseClient().many(
    "SyncConflict",
    { status: "OPEN", or: [{ baseAggregateVersion: null }, { baseAggregateVersion: "0" }], id: is({ gt: afterId }) },
    { orderBy: { id: "asc" }, take: 25 },
  );

function recover(conflict: Conflict, baselineRevision: string, at: Date) {
  const db = getDatabaseClient();
  // A conflict without an outbox row, or whose row has left CONFLICT, stays open and untouched.
  const row = conflict.outboxId === null ? null : db.one("SyncOutbox", { id: conflict.outboxId, status: "CONFLICT" });
  if (!row) return null;
  // The match goes first, since rebasing would queue a state that has already been sent. Either
  // one changes the outbox row in the transaction that also closes the conflict.
  const { resolution, proof } = matchPrevious(conflict, row, at) ?? rebase(conflict, row);
  const resolutionPayloadJson = JSON.stringify({ baselineRevision, ...proof });
  db.update(
    "SyncConflict",
    { id: conflict.id },
    { status: "RESOLVED", resolution, resolutionPayloadJson, resolvedAt: at },
  );
  return resolution;
}

/** A state that this workstation had already sent needs no second push. */
function matchPrevious({ aggregateType, aggregateId }: Conflict, row: OutboxRow, at: Date) {
  const db = getDatabaseClient();
  // Only the newest synced row counts. If A and then B were sent and this row holds A again, it
  // differs from B and must be pushed.
  const previous = db.one(
    "SyncOutbox",
    // With a plain status, SQLite would walk every synced row instead of those of the aggregate.
    { aggregateType, aggregateId, status: is({ in: ["SYNCED"] }) },
    { orderBy: { syncedAt: "desc", createdAt: "desc", id: "desc" } },
  );
  // A projection of null never matches, or two payloads without one would pass as equal.
  const projection = projectionOf(row);
  if (!previous || projection === null || projectionOf(previous) !== projection) return null;
  if (isImageEventType(row.eventType)) writeNote(noteTypes.image(row.eventType), aggregateId, projection);
  db.update("SyncOutbox", { id: row.id }, confirmedAt(previous.syncedAt ?? at));
  return { resolution: "MIGRATION_BASELINE_MATCH", proof: { previousOutboxId: previous.id } };
}

const projectionOf = ({ eventType, payloadJson }: OutboxRow): string | null =>
  isImageEventType(eventType) ? imageSyncPayloadFingerprint(payloadJson) : canonicalJson(readJson(payloadJson));

/**
 * Puts the row back in the queue on the version of its checkpoint, with its payload unchanged.
 * With a checkpoint at 7, a row that named 0 waits as PENDING with base 7.
 */
function rebase(conflict: Conflict, { id }: OutboxRow) {
  const baseAggregateVersion = checkpointVersion(conflict);
  getDatabaseClient().update(
    "SyncOutbox",
    { id },
    { status: "PENDING", baseAggregateVersion, ...noFailure, ...noClaim },
  );
  return { resolution: "MIGRATION_REBASED", proof: { baseAggregateVersion } };
}
