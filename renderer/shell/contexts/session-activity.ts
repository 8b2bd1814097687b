interface Deadlines {
  idleExpiresAt: string;
  absoluteExpiresAt: string;
}

const quietMs = 15_000;
const marginMs = 250;
const unknownDeadlineMs = 60_000;
const clockCheckMs = 1000;

/**
 * Reports activity to the service at most every 15 seconds, and asks again right after each deadline, so that the
 * lock shows without waiting for the next touch. A forced signal ignores the 15 seconds; any other is reported at their
 * end, since it may have been the last touch for a while.
 */
export function startActivityReports(report: () => Promise<Deadlines>, onRefused: (error: unknown) => void) {
  let askedAt = 0;
  let isAsking = false;
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waiting: ReturnType<typeof setTimeout> | undefined;

  /** Looks at the clock every second, since a timer stands still while the computer sleeps. */
  function askAt(dueMs: number) {
    clearTimeout(timer);
    const waitMs = dueMs - Date.now();
    if (waitMs > 0) timer = setTimeout(() => askAt(dueMs), Math.min(waitMs, clockCheckMs));
    else void signal({ isForced: true });
  }

  async function signal({ isForced }: { isForced: boolean }) {
    if (isStopped || isAsking) return;
    clearTimeout(waiting);
    // The absolute value allows for a clock that has been set back.
    const quietForMs = quietMs - Math.abs(Date.now() - askedAt);
    if (quietForMs > 0 && !isForced) {
      waiting = setTimeout(() => signal({ isForced: true }), quietForMs);
      return;
    }
    askedAt = Date.now();
    isAsking = true;
    try {
      const deadlines = await report();
      if (!isStopped) askAt(Date.now() + delayUntil(deadlines));
    } catch (error) {
      if (!isStopped) onRefused(error);
    } finally {
      isAsking = false;
    }
  }

  function stop() {
    isStopped = true;
    clearTimeout(timer);
    clearTimeout(waiting);
  }

  void signal({ isForced: true });
  return { signal, stop };
}

function delayUntil({ idleExpiresAt, absoluteExpiresAt }: Deadlines): number {
  const deadline = Math.min(Date.parse(idleExpiresAt), Date.parse(absoluteExpiresAt));
  return Number.isNaN(deadline) ? unknownDeadlineMs : Math.max(marginMs, deadline - Date.now() + marginMs);
}
