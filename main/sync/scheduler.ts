// Runs the synchronisation on its own. A tick every few seconds looks for work, and failures slow the ticks down.
import { now } from "../runtime/clock.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { ensureLocalSettings, heartbeatMsOf } from "./connection/settings.ts";
import { fetchNewsWith } from "./news.ts";
import { watchLocalChanges } from "./outgoing/marks.ts";
import { probeScheduledCloudSync } from "./run/probe.ts";
import { waitForFreeSingleFlight } from "./run/single-flight.ts";
import { syncNowFromScheduler } from "./run/sync-run.ts";

const soonMs = 1000;
const localChangeProbeDelayMs = 5000;
const minimumRetryDelayMs = 15_000;

let timer: NodeJS.Timeout | undefined;
let tickInProgress: Promise<void> | null = null;
let isStopped = false;
let consecutiveFailures = 0;
/** Null lets the next tick ask the cloud. */
let lastRemoteProbeMs: number | null = null;

/** A tick in progress starts no run any more and arms no successor. Only a restart ends the stop. */
export function stopCloudSyncScheduler(): void {
  clearTimeout(timer);
  isStopped = true;
  consecutiveFailures = 0;
  lastRemoteProbeMs = null;
}

/** Resolves when no run is in progress. A restore stops the scheduler and then waits here. */
export async function waitForCloudSyncRun(): Promise<void> {
  await tickInProgress;
  await waitForFreeSingleFlight();
}

export async function restartCloudSyncScheduler(): Promise<void> {
  stopCloudSyncScheduler();
  isStopped = false;
  fetchNewsWith(tickNow);
  await triggerCloudSyncSoon();
}

export async function triggerCloudSyncSoon(): Promise<void> {
  if (!readSchedulerConfiguration()) return;
  watchLocalChanges();
  schedule(soonMs);
}

/** Null when nothing is to run. The cloud is asked for news at most once per heartbeat. */
function readSchedulerConfiguration(): { heartbeatDelayMs: number } | null {
  if (isStopped) return null;
  const settings = ensureLocalSettings();
  if (!settings.enabled || !settings.apiUrl || !settings.autoSyncEnabled) return null;
  return { heartbeatDelayMs: heartbeatMsOf(settings) };
}

/** The spread keeps the workstations of a shop from asking together. */
function schedule(delayMs: number): void {
  clearTimeout(timer);
  timer = setTimeout(startTick, Math.max(soonMs, Math.round(delayMs * (0.9 + Math.random() * 0.2)))).unref();
}

/**
 * Asks the cloud without waiting for the heartbeat. A tick in progress may have asked before the news came. The pauses between
 * failed attempts begin anew: impatient presses must not keep the next sale back.
 */
async function tickNow(): Promise<void> {
  await tickInProgress;
  if (tickInProgress === null) {
    clearTimeout(timer);
    consecutiveFailures = 0;
    lastRemoteProbeMs = null;
    startTick();
  }
  await tickInProgress;
}

function startTick(): void {
  if (tickInProgress !== null) {
    restartCloudSyncScheduler().catch(logging("scheduler_restart_failed", "Cloud sync scheduler restart failed."));
    return;
  }
  tickInProgress = runScheduledSync()
    .catch((error) => {
      countFailure();
      logging("automatic_failed", "Automatic cloud sync failed.")(error);
    })
    .then(scheduleNextTick)
    .catch(logging("scheduler_configuration_failed", "Cloud sync scheduler configuration could not be read."))
    .finally(() => {
      tickInProgress = null;
    });
}

async function runScheduledSync(): Promise<void> {
  const configuration = readSchedulerConfiguration();
  if (!configuration) return;
  const startedMs = now().getTime();
  // The distance counts in both directions, so that setting the clock back does not silence the heartbeat.
  const mayAskCloud =
    lastRemoteProbeMs === null || Math.abs(startedMs - lastRemoteProbeMs) >= configuration.heartbeatDelayMs;
  const decision = await probeScheduledCloudSync(ensureLocalSettings(), mayAskCloud);
  if (decision.remoteChecked) lastRemoteProbeMs = startedMs;
  if (decision.shouldSync && !isStopped) {
    const { materializeSnapshots } = decision;
    const { success, sentCount } = await syncNowFromScheduler({ materializeSnapshots });
    // What was received can wait for events that are still in the outbox. They follow as long as the cloud takes some.
    if (!success && sentCount === 0) return countFailure();
    lastRemoteProbeMs = now().getTime();
  }
  consecutiveFailures = 0;
}

function countFailure(): void {
  consecutiveFailures++;
  lastRemoteProbeMs = null;
}

function scheduleNextTick(): void {
  const configuration = readSchedulerConfiguration();
  if (!configuration) return;
  const backoffMs = Math.min(
    configuration.heartbeatDelayMs,
    minimumRetryDelayMs * 2 ** Math.min(consecutiveFailures, 6),
  );
  schedule(consecutiveFailures === 0 ? localChangeProbeDelayMs : backoffMs);
}

const logging = (event: string, message: string) => (error: unknown) => {
  void technicalLogger.error({ category: "cloud-sync", event: `cloud_sync.${event}`, message, error });
};
