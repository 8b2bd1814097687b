// How a run ends: one sentence for the user, the connection's status, the log and the audit log.
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { countRowConflicts } from "../conflicts/row-conflicts.ts";
import { updateLocalSettings } from "../connection/settings.ts";
import { createSyncLog } from "../log/sync-log.ts";
import type { MediaReconciliation } from "../media/reconciliation.ts";
import { awaitedRecordMessages, keepsData } from "../missing-rights.ts";
import { syncFailureMessage } from "../queue/failures.ts";
import { pruneLocalSyncHistory } from "../queue/pruning.ts";
import { type OpenCounts, openQueueCounts, queueCounts } from "../queue/rows.ts";
import type { JournalCatchUpResult } from "./catch-up.ts";
import type { PushReport } from "./push.ts";
import { auditRun, blockingCount, type Run, resultOf } from "./run-context.ts";
import type { SyncRunResult } from "./single-flight.ts";

/**
 * After a push, `totals` is the sum of the pull before it and the pull after it, while `media`
 * still comes from the reconciliation before the push.
 */
export interface Received {
  totals: JournalCatchUpResult;
  media: MediaReconciliation;
}

/**
 * Ends a run that found no row due for sending. `at` was read before the rows were claimed. An
 * error thrown here goes back to `runSyncNow`, which records the run as failed in its PULL phase.
 */
export async function summarizeWithoutPush(run: Run, received: Received, at: Date): Promise<SyncRunResult> {
  const { totals, media } = received;
  const counts = queueCounts();
  const success = isSettled(received, counts);
  const notes = notesOn(received, counts);
  // One statement is picked, and a null note passes the choice on to the next. With 2 repaired
  // images and 3 applied events, the user reads about the images alone. On failure the last choice
  // needs no test: one of the three counts in `isSettled` is above zero, so if nothing is blocked
  // or preserved, events are waiting.
  const outcome = success
    ? ((notes.repaired && `Synchronisation terminée: ${notes.repaired}`) ??
      (notes.received && `Pull API Cloud terminé: ${notes.received}`) ??
      (keepsData() ? keptMessage : "Aucun événement API Cloud à envoyer ou recevoir."))
    : `Synchronisation incomplète: ${notes.blocked ?? notes.preserved ?? waitingNote(waitingCount(counts))}`;
  const message = [outcome, ...notes.awaited, notes.questions].filter(Boolean).join(" ");
  const { insertedCount, duplicateCount, nextCursor } = totals;
  const details = { queueCounts: counts, insertedCount, mediaRepairedCount: media.repairedCount };
  // Applying an event that arrived in an earlier run is work too, so such a run is not skipped
  // even if it pulled nothing. `syncNow` relies on this flag: a successful later run that was
  // skipped does not replace its answer, and a `sentCount` of 0 ends its loop.
  return finish(run, totals, counts, {
    success,
    sentCount: 0,
    skipped: success && totals.pulledCount + totals.appliedCount + media.repairedCount === 0,
    message,
    at,
    logged: {
      ...details,
      ...mediaDetails(media),
      duplicateCount,
      nextCursor,
      mediaReconciliationSupported: media.supported,
    },
    audited: { ...details, sentCount: 0 },
  });
}

/**
 * Ends a run that pushed. A failed pull arrives as `pullError` instead of an exception, because
 * the push stands and has to be reported with it.
 */
export async function summarizeAfterPush(
  run: Run,
  push: PushReport,
  received: Received & { pullError: string | null },
): Promise<SyncRunResult> {
  const { acceptedCount, rejectedCount, conflictingIds } = push;
  const { pullError } = received;
  const counts = openQueueCounts();
  // Read from the database after the second pull, so a conflict that was settled by then counts as
  // converged.
  const converged = convergedCount(conflictingIds);
  // With 3 conflicting ids of which 2 have converged, 1 remains and the run is no success. The
  // subtraction presumes at most one converged conflict per outbox row.
  const remaining = conflictingIds.length - converged;
  // `push.message` knows nothing of the converged conflicts, so it gives way as soon as there is
  // one. The sentence counts the whole press: with 50 sent by earlier runs and 20 accepted now it
  // says 70. The result's `sentCount` stays 20, because `syncNow` does the adding itself.
  const pushLine =
    converged > 0
      ? `Synchronisation API Cloud: ${run.sentBefore + acceptedCount} événement(s) envoyé(s), ${converged} modification(s) déjà identique(s) au Cloud confirmée(s), ${remaining} conflit(s) restant(s), ${rejectedCount} non confirmé(s).`
      : push.message;
  const notes = notesOn(received, counts);
  const pullNote = pullError && `Le pull a échoué: ${pullError}`;
  // One addition at most, the most pressing first. `failed` comes before `waiting` because both
  // speak of received events that are not applied yet, and the failure says more.
  const addition = pullNote ?? notes.blocked ?? notes.failed ?? notes.waiting ?? notes.preserved ?? notes.received;
  const details = { acceptedCount, rejectedCount, pullError };
  return finish(run, received.totals, counts, {
    success: rejectedCount + remaining === 0 && pullError === null && isSettled(received, counts),
    sentCount: acceptedCount,
    skipped: false,
    message: [pushLine, addition, ...notes.awaited, notes.repaired, notes.questions].filter(Boolean).join(" "),
    at: push.completedAt,
    logged: { phase: "COMPLETE", ...details, ...mediaDetails(received.media), convergedConflictCount: converged },
    audited: details,
  });
}

/**
 * Used when a successful run has nothing to tell, so that the user does not read that there is
 * nothing to send while data is being held back.
 */
const keptMessage =
  "Des données restent sur ce poste, qui n’est pas autorisé à les envoyer. Un poste administrateur l’y autorise dans Accès & sécurité › Appareils connectés.";

/**
 * A received event whose application failed is still waiting for it, so both counts keep a run
 * from being settled.
 */
const waitingCount = ({ inboxPending, inboxFailed }: OpenCounts): number => inboxPending + inboxFailed;

/** An event that failed and was applied later in the same run counts as applied. */
const isSettled = ({ media }: Received, counts: OpenCounts): boolean =>
  blockingCount(counts) + waitingCount(counts) + media.preservedLocalCount === 0;

const waitingNote = (count: number) =>
  `${count} événement(s) reçu(s) attendent leur application; les données locales sont conservées.`;

/** Each note is null when there is nothing to say. */
function notesOn({ totals, media }: Received, counts: OpenCounts) {
  // Null rather than an empty text for a count of 0: the callers chain the notes with `??`, and an
  // empty text would end the chain there.
  const note = (count: number, text: string) => (count > 0 ? `${count} ${text}` : null);
  // `failed` is silent once no event is waiting, even if an attempt failed during the run.
  // `received` can read "0 reçu(s), 2 appliqué(s)" when the applied events had arrived in an
  // earlier run.
  return {
    blocked: note(
      blockingCount(counts),
      "élément(s) bloqué(s), en conflit ou en quarantaine nécessitent une intervention.",
    ),
    failed: note(waitingCount(counts) && totals.failedCount, "événement(s) reçu(s) n’ont pas pu être appliqués."),
    waiting: waitingCount(counts) > 0 ? waitingNote(waitingCount(counts)) : null,
    awaited: waitingCount(counts) + blockingCount(counts) > 0 ? awaitedRecordMessages() : [],
    preserved: note(media.preservedLocalCount, "média(s) local(aux) conservé(s) en attente de confirmation."),
    // They hold nothing up, so the run is a success all the same.
    questions: note(countRowConflicts(), "fiche(s) modifiée(s) sur deux postes attendent votre choix."),
    repaired: note(media.repairedCount, "média(s) Cloud réparé(s) localement."),
    received:
      totals.appliedCount > 0
        ? `${totals.insertedCount} événement(s) reçu(s), ${totals.appliedCount} appliqué(s).`
        : note(totals.insertedCount, "événement(s) reçu(s)."),
  };
}

const mediaDetails = (media: MediaReconciliation) => ({
  mediaInspectedCount: media.inspectedCount,
  mediaRepairedCount: media.repairedCount,
  mediaPreservedLocalCount: media.preservedLocalCount,
});

/** The conflicts of this push that needed no person: both sides made the same change, or added to one cash day. */
const convergedCount = (outboxIds: string[]): number =>
  getDatabaseClient().countFrom(sql`SyncConflict
    WHERE outboxId ${among(outboxIds)} AND +status = 'RESOLVED'
      AND resolution IN ('CASH_DAY_MERGED', 'ROWS_MERGED', 'SAME_ACT', 'SAME_IMAGE', 'SALE_CANCELLATION_EQUIVALENT', 'SALE_EQUIVALENT')`);

/**
 * `logged` goes to the sync log and `audited`, the shorter one, to the audit log. `finish` adds
 * the same pull counts to both.
 */
interface Summary extends Pick<SyncRunResult, "success" | "skipped" | "sentCount" | "message"> {
  at: Date;
  logged: object;
  audited: object;
}

async function finish(run: Run, totals: JournalCatchUpResult, counts: OpenCounts, summary: Summary) {
  const { success, skipped, sentCount, message, at } = summary;
  const { pulledCount, appliedCount, failedCount: applyFailedCount } = totals;
  const details = { pulledCount, appliedCount, applyFailedCount };
  // Settings, log and audit entry are written together or not at all, so the status on display
  // cannot disagree with the logs.
  transaction(() => {
    updateLocalSettings({
      lastSyncAt: at,
      lastSuccessfulSyncAt: success ? at : undefined,
      lastError: success ? null : message,
    });
    createSyncLog(success ? "INFO" : "ERROR", message, { ...summary.logged, ...details });
    auditRun(run, success ? "cloud_api.sync_completed" : "cloud_api.sync_failed", { ...summary.audited, ...details });
  });
  // Comes after the commit, so a failed clean-up cannot undo the record of the run.
  await pruneHistory();
  // These are counts from the queue. Events that could not be applied are a different number,
  // logged as `applyFailedCount`.
  const failedCount = counts.failed + blockingCount(counts);
  // The result's `pulledCount` is the number of events new to the inbox, unlike the one in the
  // logs: of 10 pulled events with 4 new ones, the logs say 10 and the result 4.
  return resultOf(message, { success, skipped, failedCount, sentCount, pulledCount: totals.insertedCount }, counts);
}

/**
 * A rejected clean-up becomes a warning in the log, and the run keeps its result.
 */
const pruneHistory = (): Promise<void> =>
  pruneLocalSyncHistory().catch((error) =>
    createSyncLog("WARNING", "Le nettoyage de l’historique de synchronisation sera retenté.", {
      reason: syncFailureMessage(error),
    }),
  );
