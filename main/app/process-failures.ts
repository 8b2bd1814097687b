// Writes uncaught errors and unhandled rejections to the technical log.
import type { EventEmitter } from "node:events";
import { type TechnicalLogger, technicalLogger } from "../runtime/technical-log.ts";

/**
 * What is left out falls back to the running process, the technical log and `process.exit`.
 */
interface Options {
  source?: EventEmitter;
  logger?: Pick<TechnicalLogger, "error" | "fatalSync">;
  exit?: (code: number) => void;
}

/**
 * Holds its sources weakly, so remembering one does not keep it in memory.
 */
const registeredSources = new WeakSet<EventEmitter>();

/** Returns false if the handlers are already registered for this source. */
export function registerGlobalProcessErrorHandlers(options: Options = {}): boolean {
  const { source = process, logger = technicalLogger, exit = (code) => process.exit(code) } = options;
  if (registeredSources.has(source)) return false;
  registeredSources.add(source);
  // With this listener in place, Node no longer turns an unhandled rejection into an uncaught
  // exception, so the process goes on running.
  source.on("unhandledRejection", (error: unknown) => {
    void logger.error({
      source: "main",
      category: "process",
      event: "process.unhandled_rejection",
      message: "An unhandled promise rejection reached the main process.",
      error,
    });
  });
  source.on("uncaughtException", (error: unknown) => {
    // Written synchronously, because `exit` follows at once and would cut off a write still in
    // progress.
    logger.fatalSync({
      source: "main",
      category: "process",
      event: "process.uncaught_exception",
      message: "An uncaught exception reached the main process.",
      error,
    });
    // Needed because Node does not end the process by itself once an `uncaughtException` listener
    // exists.
    exit(1);
  });
  return true;
}
