// The service has one clock. Tests set it; nobody else asks the system for the time.
let fakeClock: (() => Date) | null = null;

export function now(): Date {
  return fakeClock ? fakeClock() : new Date();
}

/** Puts another clock in place of the system's; null gives the system's back. */
export function setClock(clock: (() => Date) | null): void {
  fakeClock = clock;
}
