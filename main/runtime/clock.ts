// The only clock of the service. No other code reads the system time, so tests can set it.
let fakeClock: (() => Date) | null = null;

export function now(): Date {
  return fakeClock ? fakeClock() : new Date();
}

/** Replaces the system clock; null restores it. */
export function setClock(clock: (() => Date) | null): void {
  fakeClock = clock;
}
