import { vi } from "vitest";

/** Waits until the condition is truthy. The time-out allows for a heavily loaded machine. */
export const eventually = <T>(condition: () => T | Promise<T>, timeout = 20_000) =>
  vi.waitUntil(condition, { timeout });
