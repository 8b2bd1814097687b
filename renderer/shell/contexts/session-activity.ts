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
  /** When `timer` is to end, by the computer's clock. */
  let dueAt = Number.POSITIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function askIn(delayMs: number) {
    clearTimeout(timer);
    timer = setTimeout(() => signal({ isForced: true }), delayMs);
    dueAt = Date.now() + delayMs;
  }
  // The timer stands still while the computer sleeps.
  const clockCheck = setInterval(() => {
    if (Date.now() < dueAt) return;
    dueAt = Number.POSITIVE_INFINITY;
    void signal({ isForced: true });
  }, clockCheckMs);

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
      if (!isStopped) askIn(delayUntil(deadlines));
    } catch (error) {
      if (!isStopped) onRefused(error);
    } finally {
      isAsking = false;
    }
  }

  function stop() {
    isStopped = true;
    clearInterval(clockCheck);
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
