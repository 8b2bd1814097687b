/*
 * Registers the handlers on a plain `EventEmitter` with a recording logger and exit function, so
 * the events can be emitted without ending the test process.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { registerGlobalProcessErrorHandlers } from "./process-failures.ts";

test("a forgotten failure is logged; one that nobody caught also ends the process", () => {
  const source = new EventEmitter();
  // Log calls and the exit code share one list, which proves that the entry is written before the
  // process ends.
  const happened: unknown[] = [];
  const options = {
    source,
    logger: {
      error: async ({ event, error }: { event: string; error?: unknown }) => void happened.push(event, error),
      fatalSync: ({ event, error }: { event: string; error?: unknown }) => void happened.push(event, error),
    },
    exit: (code: number) => void happened.push(code),
  };
  expect(registerGlobalProcessErrorHandlers(options)).toBe(true);
  // Had this call added its handlers too, each event would appear twice in the list below.
  expect(registerGlobalProcessErrorHandlers(options)).toBe(false);
  source.emit("unhandledRejection", "first");
  source.emit("uncaughtException", "second");
  expect(happened).toEqual(["process.unhandled_rejection", "first", "process.uncaught_exception", "second", 1]);
});
