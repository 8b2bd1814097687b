// At most one sync run exists at a time. Work that a run must not interleave with takes the same slot.
import { asSharedWork } from "../../runtime/dispatcher.ts";

export interface SyncRunResult {
  /** The run finished and left nothing that needs attention. */
  success: boolean;
  /** Nothing was exchanged. */
  skipped: boolean;
  simulated: false;
  message: string;
  pendingCount: number;
  failedCount: number;
  /** The events that the cloud has taken. */
  sentCount: number;
  /** The events that this run added to the inbox. */
  pulledCount: number;
}

/** `run` is null while other work holds the slot. */
let activeSyncRun: { ended: Promise<unknown>; run: Promise<SyncRunResult> | null } | null = null;

export const isSyncInProgress = (): boolean => activeSyncRun !== null;

export async function waitForFreeSingleFlight(): Promise<void> {
  while (activeSyncRun) await activeSyncRun.ended;
}

/** Starts a run, unless one is in progress: the caller then shares its result. */
export async function shareSyncRun(start: () => Promise<SyncRunResult>): Promise<SyncRunResult> {
  while (activeSyncRun && !activeSyncRun.run) await activeSyncRun.ended;
  return activeSyncRun?.run ?? occupy(start, (run) => run);
}

/**
 * Waits for the slot and keeps it until the task ends. A run that is asked for meanwhile starts afterwards, so the task
 * must not wait for one.
 */
export async function holdingSingleFlight<T>(task: () => Promise<T>): Promise<T> {
  while (activeSyncRun) await activeSyncRun.ended;
  return occupy(task, () => null);
}

function occupy<T>(task: () => Promise<T>, shared: (work: Promise<T>) => Promise<SyncRunResult> | null): Promise<T> {
  // The task starts a moment later, when the slot is already taken.
  const work = Promise.resolve()
    .then(() => asSharedWork(task))
    .finally(() => {
      activeSyncRun = null;
    });
  activeSyncRun = { ended: work.catch(() => {}), run: shared(work) };
  return work;
}
