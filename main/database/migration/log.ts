import { type LogInput, type LogLevel, technicalLogger } from "../../runtime/technical-log.ts";

export type Log = (level: LogLevel, entry: Omit<LogInput, "category" | "correlationId">) => void;

/** The entries of one run, tied together by its correlation id. */
export const logFor =
  (correlationId: string): Log =>
  (level, entry) =>
    void technicalLogger[level]({ category: "database", correlationId, ...entry });
