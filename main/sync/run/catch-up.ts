/*
 * Brings this workstation level with the cloud's journal. It downloads page by page and applies
 * what is waiting after each page, then repeats the applying alone while that still makes
 * progress. Only then does it move the applied revision forward and report it to the cloud. The
 * stored settings link the steps: they hold the download cursor and the applied revision, and are
 * read afresh before each step that depends on them.
 */
import { unfinishedInboxStatuses } from "../../../shared/cloud/queue-statuses.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { type CloudSettings, ensureLocalSettings, updateLocalSettings } from "../connection/settings.ts";
import { parseRevision } from "../contract/revisions.ts";
import { type ApplyResult, applyPendingInboxEvents } from "../inbox/application.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { announceReceivedEvents } from "../news.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import { syncFailureMessage } from "../queue/failures.ts";
import type { InboxRow } from "../queue/rows.ts";
import { cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { syncPullBatchSize } from "../transport/journal-page.ts";
import { isConfirmed } from "../transport/reply.ts";
import { type JournalPullResult, pullCloudEvents } from "./journal-pull.ts";

/**
 * Limits both loops below. Reaching it is an error while pages are downloaded, but simply ends the
 * repeated applying.
 */
const maxPasses = 500;

/** The counts are sums over all pages and passes; the rest is what the last page said. */
export type JournalCatchUpResult = JournalPullResult & ApplyResult;

interface CatchUpOptions {
  /** Queues what was changed here while the first page was on its way, before any received event is applied. */
  protectLocalChanges?: (() => Promise<unknown>) | undefined;
}

/**
 * The announcement also follows a failure, because earlier pages may already have been applied.
 */
export const catchUpCloudJournal = (options: CatchUpOptions = {}): Promise<JournalCatchUpResult> =>
  catchUp(options).finally(announceReceivedEvents);

async function catchUp(options: CatchUpOptions): Promise<JournalCatchUpResult> {
  let totals = await pullAndApplyPages(options);
  // One event can make another applicable, so the waiting ones are tried again. The attempted
  // count is a sum and never falls back to 0; it only skips the loop when nothing was tried. The
  // loop ends at the first pass that applies nothing.
  for (let pass = 1; pass <= maxPasses && totals.attemptedCount > 0; pass++) {
    const applied = await applyPendingInboxEvents(ensureLocalSettings());
    totals = addTotals(totals, applied);
    if (applied.appliedCount === 0) break;
  }
  const appliedRevision = advanceAppliedRevision();
  // The data are already applied here, so a failed acknowledgement is only logged. The next
  // catch-up sends the revision again even if it has not moved.
  await acknowledgeAppliedRevision(ensureLocalSettings(), appliedRevision).catch((error) =>
    createSyncLog("WARNING", "Les données sont appliquées localement, mais l’accusé de réception Cloud sera retenté.", {
      appliedRevision,
      reason: syncFailureMessage(error),
    }),
  );
  return totals;
}

async function pullAndApplyPages({ protectLocalChanges }: CatchUpOptions): Promise<JournalCatchUpResult> {
  let totals: JournalCatchUpResult | undefined;
  for (let pass = 1; pass <= maxPasses; pass++) {
    // This copy keeps the cursor from before the download, for the comparison below. The applying
    // step reads the settings again.
    const settings = ensureLocalSettings();
    const page = await pullCloudEvents(settings);
    // It must run between download and applying: a received event could otherwise overwrite a
    // local change that is not queued yet.
    if (pass === 1 && hasPendingLocalChanges()) await protectLocalChanges?.();
    const done = { ...page, ...(await applyPendingInboxEvents(ensureLocalSettings())) };
    totals = totals ? addTotals(totals, done) : done;
    // The journal ends only when the cloud announces no more and the page is not full. After a
    // full page it asks once more, whatever the cloud said.
    if (!page.hasMore && page.pulledCount < syncPullBatchSize) return totals;
    // More is expected but the cursor stood still, so the next request would bring the same page.
    if (page.nextCursor === settings.pullCursor) {
      throw new AppError(
        "CLOUD_SYNC_CURSOR_STALLED",
        "Le curseur Cloud n’avance plus pendant le rattrapage du journal.",
      );
    }
  }
  throw new AppError(
    "CLOUD_SYNC_CATCHUP_LIMIT",
    "Le journal Cloud est trop volumineux pour un seul cycle; la reprise continuera automatiquement.",
  );
}

const counters = [
  "pulledCount",
  "insertedCount",
  "duplicateCount",
  "appliedCount",
  "failedCount",
  "attemptedCount",
] as const;

/**
 * The later values win, except that counters are added up and a missing one counts as 0. An
 * earlier appliedCount of 3 and a later { appliedCount: 2 } give 5, while pulledCount stays as it
 * was.
 */
export function addTotals(earlier: JournalCatchUpResult, later: Partial<JournalCatchUpResult>): JournalCatchUpResult {
  const totals = { ...earlier, ...later };
  for (const counter of counters) totals[counter] = earlier[counter] + (later[counter] ?? 0);
  return totals;
}

/**
 * The applied revision tells how far the journal is finished here. The journal is downloaded without gaps, so a revision
 * that is missing was applied and pruned.
 */
function advanceAppliedRevision(): string | null {
  const { appliedRevision, pullCursor } = ensureLocalSettings();
  const downloaded = parseRevision(pullCursor);
  if (downloaded === null) return appliedRevision;
  const applied = parseRevision(appliedRevision) ?? 0n;
  const [unfinished] = getDatabaseClient().query<Pick<InboxRow, "storeRevisionNumber">>(sql`
    SELECT storeRevisionNumber FROM SyncInbox
    WHERE status ${among(unfinishedInboxStatuses)} AND storeRevisionNumber > ${applied}
    ORDER BY storeRevisionNumber LIMIT 1`);
  // The revision before the first unfinished event is the last finished one: an unfinished 8 gives
  // 7. If nothing is unfinished, everything downloaded is finished.
  const finished = unfinished?.storeRevisionNumber ? unfinished.storeRevisionNumber - 1n : downloaded;
  // The revision never moves back, even if the cursor is behind it.
  const advanced = String(finished > applied ? finished : applied);
  if (advanced !== appliedRevision) updateLocalSettings({ appliedRevision: advanced });
  return advanced;
}

async function acknowledgeAppliedRevision(settings: CloudSettings, appliedRevision: string | null) {
  if (appliedRevision === null || !settings.encryptedDeviceToken) return;
  const reply = await cloudRequest(await storedLink(settings), "/sync/ack", { body: { appliedRevision } });
  if (isConfirmed(reply)) return;
  throw new AppError("CLOUD_SYNC_ACK_FAILED", reply.message ?? `Accusé de réception refusé (HTTP ${reply.status}).`);
}
