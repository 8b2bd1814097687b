import { type LogInput, type LogLevel, technicalLogger } from "../../runtime/technical-log.ts";

export type Log = (level: LogLevel, entry: Omit<LogInput, "category" | "correlationId">) => void;

/** Returns a logger that adds the correlation id of one migration run. */
export const logFor =
  (correlationId: string): Log =>
  (level, entry) =>
    void technicalLogger[level]({ category: "database", correlationId, ...entry });
