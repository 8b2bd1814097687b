import { vi } from "vitest";

/** Waits until the condition is truthy. The time-out allows for a heavily loaded machine. */
export const eventually = <T>(condition: () => T | Promise<T>) => vi.waitUntil(condition, { timeout: 20_000 });
