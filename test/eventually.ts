import { vi } from "vitest";

/** Waits until something is so. Patient, since a machine that runs many tests at once takes its time. */
export const eventually = <T>(condition: () => T | Promise<T>) => vi.waitUntil(condition, { timeout: 20_000 });
