// Timing helpers for scripts/bench. They report medians, because a busy machine produces outliers.

/** Adds a row to the table that `npm run bench` prints. */
export type Report = (what: string, figure: string) => void;

export function medianMs(work: () => void, rounds = 50): number {
  return median(Array.from({ length: rounds }, () => elapsedMs(work)));
}

/**
 * Times two implementations in turns, each going first in half of the rounds, so that both see the same disk and cache.
 */
export function compare(ours: () => void, other: () => void, rounds = 200): { oursMs: number; otherMs: number } {
  const [oursMs, otherMs]: [number[], number[]] = [[], []];
  for (let round = 0; round < rounds; round++) {
    if (round % 2 === 0) oursMs.push(elapsedMs(ours));
    otherMs.push(elapsedMs(other));
    if (round % 2 === 1) oursMs.push(elapsedMs(ours));
  }
  return { oursMs: median(oursMs), otherMs: median(otherMs) };
}

export interface Stall {
  totalMs: number;
  /** The longest time for which the work keeps the service from answering anything else. */
  stallMs: number;
  /** The same in the thread's processor time, which a busy machine distorts less. It leaves out waits for the disk. */
  stallCpuMs: number;
}

export async function measureStall(work: () => unknown): Promise<Stall> {
  const start = performance.now();
  let [last, lastCpu, stallMs, stallCpuMs] = [start, threadCpuMs(), 0, 0];
  const tick = () => {
    const [time, cpu] = [performance.now(), threadCpuMs()];
    stallMs = Math.max(stallMs, time - last);
    stallCpuMs = Math.max(stallCpuMs, cpu - lastCpu);
    [last, lastCpu] = [time, cpu];
  };
  const timer = setInterval(tick, 1);
  try {
    await work();
    tick();
    return { totalMs: last - start, stallMs, stallCpuMs };
  } finally {
    clearInterval(timer);
  }
}

function threadCpuMs(): number {
  const { user, system } = process.threadCpuUsage();
  return (user + system) / 1000;
}

/** The medians of `measureStall`. */
export async function medianStall(work: () => unknown, rounds: number): Promise<Omit<Stall, "stallCpuMs">> {
  const runs = [];
  for (let round = 0; round < rounds; round++) runs.push(await measureStall(work));
  return { totalMs: median(runs.map((run) => run.totalMs)), stallMs: median(runs.map((run) => run.stallMs)) };
}

function elapsedMs(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
}
