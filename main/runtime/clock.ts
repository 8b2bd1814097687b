// The only clock of the service. No other code reads the system time, so tests can set it.
let fakeClock: (() => Date) | null = null;

export function now(): Date {
  return fakeClock ? fakeClock() : new Date();
}

/** Replaces the system clock; null restores it. Returns the clock that was set before. */
export function setClock(clock: (() => Date) | null): (() => Date) | null {
  const previous = fakeClock;
  fakeClock = clock;
  return previous;
}
