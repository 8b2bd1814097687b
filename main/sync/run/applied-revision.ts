// The applied revision tells how far the journal is finished here without a gap. The cloud is told after each catch-up.
import { setImmediate as yieldToOthers } from "node:timers/promises";
import { syncInboxStatuses } from "../../../shared/cloud/queue-statuses.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { type CloudSettings, ensureLocalSettings, updateLocalSettings } from "../connection/settings.ts";
import { parseRevision } from "../contract/revisions.ts";
import type { InboxRow } from "../queue/rows.ts";
import { cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { isConfirmed } from "../transport/reply.ts";

/**
 * A long journal is read in slices, with a pause between them for other work. From 0 to a
 * downloaded 1200, the slices end at 500, 1000 and 1200.
 */
const revisionsPerRead = 500n;

export async function advanceAppliedRevision(): Promise<string | null> {
  const { appliedRevision, pullCursor } = ensureLocalSettings();
  const downloaded = parseRevision(pullCursor);
  // Without a readable cursor nothing can be concluded, so the stored value is returned unchanged.
  if (downloaded === null) return appliedRevision;
  let applied = parseRevision(appliedRevision) ?? 0n;
  while (applied < downloaded) {
    const last = applied + revisionsPerRead < downloaded ? applied + revisionsPerRead : downloaded;
    applied = lastFinishedRevision(applied, last);
    // The slice stopped early at a gap or an unfinished event, so no later revision can count.
    if (applied < last) break;
    await yieldToOthers();
  }
  if (String(applied) !== appliedRevision) updateLocalSettings({ appliedRevision: String(applied) });
  return String(applied);
}

/**
 * Counts on from `after` while each row is the next revision and is applied or skipped. After 4,
 * the rows 5 APPLIED, 6 SKIPPED and 8 APPLIED give 6, because 7 is absent. A second row with the
 * same revision also ends the count. Without rows the result is `after`.
 */
function lastFinishedRevision(after: bigint, last: bigint): bigint {
  // Naming every status lets SQLite use the index of status and revision.
  const rows = getDatabaseClient().query<Pick<InboxRow, "status" | "storeRevisionNumber">>(sql`
    SELECT status, storeRevisionNumber FROM SyncInbox
    WHERE status ${among(syncInboxStatuses)} AND storeRevisionNumber > ${after} AND storeRevisionNumber <= ${last}
    ORDER BY storeRevisionNumber, id`);
  let finished = after;
  for (const { status, storeRevisionNumber } of rows) {
    if (storeRevisionNumber !== finished + 1n || (status !== "APPLIED" && status !== "SKIPPED")) break;
    finished++;
  }
  return finished;
}

/**
 * Without a revision or a token it returns quietly. A refusal is thrown, and the caller decides
 * whether it matters.
 */
export async function acknowledgeAppliedRevision(settings: CloudSettings, appliedRevision: string | null) {
  if (appliedRevision === null || !settings.encryptedDeviceToken) return;
  const reply = await cloudRequest(await storedLink(settings), "/sync/ack", { body: { appliedRevision } });
  if (isConfirmed(reply)) return;
  throw new AppError("CLOUD_SYNC_ACK_FAILED", reply.message ?? `Accusé de réception refusé (HTTP ${reply.status}).`);
}
