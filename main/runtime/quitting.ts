// Lets any subsystem see that the application is quitting, and delay the end until its work on files is done.
const unfinished = new Set<Promise<unknown>>();
let quitting = false;

export const isQuitting = (): boolean => quitting;

export function markQuitting(): void {
  quitting = true;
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
