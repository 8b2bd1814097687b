// A chunk can name a record that was never published: a variant's product, say, whose own chunk lost a conflict. If the
// product then moves into a later version of the variant's chunk, the two versions would wait for each other for ever.
import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { applyInboxPayload } from "../appliers/dispatch.ts";
import type { EventFiles } from "../appliers/received-event.ts";
import { withoutUnsentEdits } from "../conflicts/row-merge.ts";
import { parseRevision } from "../contract/revisions.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { isMergedByRow } from "../outgoing/merged-collections.ts";
import { type InboxRow, inboxDiagnosticMetadata } from "../queue/rows.ts";

/**
 * Applies the event, but passes over a chunk that lacks a record when its next version is here. Nothing is lost: the
 * workstation that sent the next version had this one, and sends all its rows.
 */
export function applyUnlessOvertaken(row: InboxRow, files: EventFiles = []): void {
  try {
    applyInboxPayload(withoutUnsentEdits(row), files);
  } catch (error) {
    if (!(error instanceof AppError) || error.code !== "SYNC_DEPENDENCY_MISSING" || !isOvertakenChunk(row)) throw error;
    const metadata = { phase: "INBOX_CHUNK_OVERTAKEN", ...inboxDiagnosticMetadata(row), reason: error.message };
    createSyncLog("INFO", "Version reçue incomplète remplacée par la version Cloud suivante.", metadata);
  }
}

/** Users and roles are merged with each version in turn, so none of theirs can be left out. */
function isOvertakenChunk({ changeType, aggregateType, aggregateId, aggregateVersion }: InboxRow): boolean {
  const version = parseRevision(aggregateVersion);
  if (!isMergedByRow(changeType) || version === null) return false;
  const nextVersions = sql`SyncInbox
    WHERE aggregateType = ${aggregateType} AND aggregateId = ${aggregateId} AND +changeType = ${changeType}
      AND aggregateVersion = ${String(version + 1n)}
      AND (+status IN ('PENDING', 'FAILED') OR failureClass = 'DEPENDENCY')`;
  return getDatabaseClient().countFrom(nextVersions) > 0;
}
