// One complete exchange with the cloud: queue the local changes, pull, push one batch, and pull what that caused.
import { isEnrolmentUnfinished } from "../../../shared/cloud/enrolment-state.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { isRestartRequiredAfterRestore } from "../../runtime/restore-state.ts";
import { convergeEqualConflicts, replaceUnknownVersions } from "../conflicts/convergence.ts";
import { maskApiUrl } from "../connection/api-url.ts";
import { requireCloudAction } from "../connection/permissions.ts";
import { ensureLocalSettings, statusFromSettings, updateLocalSettings } from "../connection/settings.ts";
import { mayPush } from "../contract/event-types.ts";
import { queueReferenceAliases } from "../identity/own-aliases.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { prepareOutboxImageAssets } from "../media/asset-upload.ts";
import {
  notReconciled,
  reconcileCloudMediaProjections,
  reconcileMediaOncePerHeartbeat,
  withoutConfirmedChanges,
} from "../media/reconciliation.ts";
import { enqueueEnabledModuleSnapshots, hasChangesToSend } from "../outgoing/materialize.ts";
import { syncFailureMessage } from "../queue/failures.ts";
import { type OutboxRow, openQueueCounts, queueCounts } from "../queue/rows.ts";
import { ensureV2AggregateBaseline } from "./baseline.ts";
import { recordCapabilities } from "./capability-resume.ts";
import { addTotals, catchUpCloudJournal, type JournalCatchUpResult } from "./catch-up.ts";
import { claimDueRows } from "./claim.ts";
import { confirmLostReplies, recoverInterruptedPushes } from "./lost-replies.ts";
import { localReason } from "./probe.ts";
import { pushClaimedRows, recordFailedPush, recordFailedUploads } from "./push.ts";
import { auditRun, blockingCount, type Run, type RunContext, recordRunFailure, resultOf } from "./run-context.ts";
import { type SyncRunResult, shareSyncRun, waitForFreeSingleFlight } from "./single-flight.ts";
import { type Received, summarizeAfterPush, summarizeWithoutPush } from "./summary.ts";

interface SyncRunOptions {
  /** False leaves the local changes for a later run. */
  materializeSnapshots?: boolean;
  /** Only rows with these keys are pushed. */
  outboxIdempotencyKeys?: readonly string[];
  sentBefore?: number;
}

/**
 * One press sends all that is due, push after push, as long as the cloud takes some. A restore holds up all other requests
 * until it begins, so it waits for one run at most.
 */
export async function syncNow(token: string): Promise<SyncRunResult> {
  const { storeId, userId } = requireCloudAction(token, "cloud_api.sync.run");
  // A run in progress may have begun before the last sale.
  await waitForFreeSingleFlight();
  let latest = await withoutBlockingRestore(() => runSyncSingleFlight({ storeId, userId }));
  let answer = latest;
  let { sentCount } = latest;
  while (latest.sentCount > 0 && hasMoreToDo()) {
    latest = await withoutBlockingRestore(() => syncNowFromScheduler({ sentBefore: sentCount }));
    sentCount += latest.sentCount;
    // A later success does not make up for an event that the cloud has refused.
    if (!latest.success || (!latest.skipped && latest.failedCount === 0)) answer = latest;
  }
  return { ...answer, sentCount };
}

const hasMoreToDo = () => !isRestartRequiredAfterRestore() && localReason(ensureLocalSettings()) !== null;

export const syncNowFromScheduler = (options?: SyncRunOptions) => runSyncSingleFlight(null, options);

/** A caller that arrives during a run gets that run's result: its own context and options then have no effect. */
const runSyncSingleFlight = (
  context: RunContext | null,
  { sentBefore = 0, ...options }: SyncRunOptions = {},
): Promise<SyncRunResult> =>
  shareSyncRun(() => runSyncNow({ settings: ensureLocalSettings(), context, sentBefore }, options));

async function runSyncNow(run: Run, options: SyncRunOptions): Promise<SyncRunResult> {
  const { settings, context } = run;
  recoverInterruptedPushes();
  if (context) {
    // Whoever asks for a run need not wait for what is set aside.
    const setAside = { status: "FAILED", nextRetryAt: is({ not: null }) } as const;
    getDatabaseClient().update("SyncOutbox", setAside, { nextRetryAt: now() });
    auditRun(run, "cloud_api.sync_requested", { status: statusFromSettings(settings), queueCounts: queueCounts() });
  }
  if (!settings.enabled) return skipDisabled(run);
  if (!settings.apiUrl) return skipUnconfigured(run);
  // A half-joined workstation would publish its first-run data to the whole shop.
  if (isEnrolmentUnfinished(settings)) return resultOf(enrolmentMessage, { skipped: true });

  try {
    await ensureV2AggregateBaseline(settings);
  } catch (error) {
    const message = recordRunFailure(run, error, { phase: "AGGREGATE_BASELINE" });
    const counts = openQueueCounts();
    return resultOf(message, { failedCount: counts.failed + blockingCount(counts) }, counts);
  }

  await convergeEqualConflicts(settings.storeId);
  const materialize =
    options.materializeSnapshots === false
      ? undefined
      : () => enqueueEnabledModuleSnapshots({ actorUserId: context?.userId, preferredLocalStoreId: context?.storeId });
  await materialize?.();

  let received: Received;
  try {
    received = await pullBeforePush(run, materialize);
  } catch (error) {
    return resultOf(recordRunFailure(run, error, { phase: "PULL_BEFORE_PUSH", isOffline: true }));
  }

  const claimedAt = now();
  confirmLostReplies(settings);
  const rows = claimDueRows(options.outboxIdempotencyKeys);
  return rows.length > 0
    ? uploadAndPush(run, rows, received)
    : summarizeWithoutPush(run, received, claimedAt).catch((error) =>
        resultOf(recordRunFailure(run, error, { phase: "PULL" })),
      );
}

const enrolmentMessage = "Une activation Cloud est en cours ou doit être reprise. Aucune synchronisation exécutée.";

function skipDisabled(run: Run): SyncRunResult {
  const message = "API Cloud désactivée. Aucune synchronisation exécutée.";
  const counts = queueCounts();
  createSyncLog("INFO", message, { queueCounts: counts });
  auditRun(run, "cloud_api.sync_skipped", { reason: "DISABLED", queueCounts: counts });
  return resultOf(message, { success: true, skipped: true }, counts);
}

function skipUnconfigured(run: Run): SyncRunResult {
  const message = "API Cloud non configurée. Aucun appel réseau exécuté.";
  const counts = queueCounts();
  transaction(() => {
    updateLocalSettings({ lastSyncAt: now(), lastError: message });
    createSyncLog("WARNING", message, { apiUrlConfigured: false, queueCounts: counts });
    auditRun(run, "cloud_api.sync_skipped", { reason: "NOT_CONFIGURED", queueCounts: counts });
  });
  return resultOf(message, { success: true, skipped: true }, counts);
}

async function pullBeforePush(run: Run, materialize?: () => Promise<unknown>): Promise<Received> {
  const totals = await catchUpCloudJournal({ protectLocalChanges: materialize });
  const takesAliases =
    totals.referenceAliasesVersion === 1 && mayPush("REFERENCE_ALIASES_V1", totals.capabilities ?? []);
  if (takesAliases) await queueReferenceAliases(run.settings, run.context);
  recordCapabilities(run.settings, totals);
  replaceUnknownVersions();
  // What was merged with a received version leaves with this push, and so does what this workstation may send only now.
  // An image among it would otherwise be taken for a damaged one, and replaced by the cloud's.
  if (hasChangesToSend()) {
    if (!materialize) return { totals, media: notReconciled };
    await materialize();
  }
  const reconcileMedia = run.context ? reconcileCloudMediaProjections : reconcileMediaOncePerHeartbeat;
  return { totals, media: await reconcileMedia(ensureLocalSettings()) };
}

async function uploadAndPush(run: Run, claimed: OutboxRow[], before: Received): Promise<SyncRunResult> {
  const { ready, failed } = await prepareOutboxImageAssets(run.settings, claimed);
  const result =
    ready.length > 0
      ? await pushAndPull(run, ready, before).catch((error) => resultOf(recordFailedPush(run, ready, error)))
      : null;
  if (result && failed.length === 0) return result;
  const { sentCount = 0, pulledCount = 0 } = result ?? {};
  return resultOf(recordFailedUploads(run, failed), { sentCount, pulledCount });
}

/** A pull that fails after the push does not undo it: the run goes on and reports both. */
async function pushAndPull(run: Run, rows: OutboxRow[], before: Received): Promise<SyncRunResult> {
  const push = await pushClaimedRows(run, rows);
  const after = await pullAfterPush().then(
    (totals) => ({ totals: addTotals(before.totals, totals), pullError: null }),
    (error) => {
      const pullError = syncFailureMessage(error);
      const metadata = { reason: pullError, apiUrl: maskApiUrl(run.settings.apiUrl) };
      createSyncLog("WARNING", "Push API Cloud terminé, mais le rattrapage du journal a échoué.", metadata);
      return { pullError };
    },
  );
  return summarizeAfterPush(run, push, { ...before, ...after, media: withoutConfirmedChanges(before.media) });
}

async function pullAfterPush(): Promise<JournalCatchUpResult> {
  const totals = await catchUpCloudJournal();
  const { pulledCount, insertedCount, duplicateCount, nextCursor, headRevision } = totals;
  if (insertedCount > 0) {
    const metadata = { pulledCount, insertedCount, duplicateCount, nextCursor, headRevision };
    createSyncLog("INFO", `Rattrapage Cloud terminé: ${insertedCount} événement(s) reçu(s).`, metadata);
  }
  return totals;
}
