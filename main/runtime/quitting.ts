// Lets any subsystem see that the application is quitting, and delay the end until its work on files is done.
const unfinished = new Set<Promise<unknown>>();
const stops: (() => void)[] = [];
let quitting = false;

export const isQuitting = (): boolean => quitting;

export function beginQuitting(): void {
  quitting = true;
  for (const stop of stops.splice(0)) stop();
}

/** Stops a background service when quitting begins, or at once if it has begun already. */
export function stopOnQuit(stop: () => void): void {
  if (quitting) stop();
  else stops.push(stop);
}

/** For a backup, a restore or a migration: quitting waits until the work has ended, whatever its outcome. */
export async function finishBeforeQuit<T>(work: Promise<T>): Promise<T> {
  unfinished.add(work);
  try {
    return await work;
  } finally {
    unfinished.delete(work);
  }
}

export async function waitForUnfinishedWork(): Promise<void> {
  while (unfinished.size > 0) await Promise.allSettled(unfinished);
}
