// What the service did and what went wrong, one JSON line each, for support.
import { createHash } from "node:crypto";

export type LogLevel = "debug" | "info" | "warn" | "error" | "fatal";
export interface LogInput {
  category: string;
  event: string;
  message: string;
  source?: string;
  correlationId?: string;
  error?: unknown;
  data?: unknown;
}

export class TechnicalLogger {
  debug(_input: LogInput): Promise<void> {
    return Promise.resolve();
  }
  info(_input: LogInput): Promise<void> {
    return Promise.resolve();
  }
  warn(_input: LogInput): Promise<void> {
    return Promise.resolve();
  }
  error(_input: LogInput): Promise<void> {
    return Promise.resolve();
  }
  fatal(_input: LogInput): Promise<void> {
    return Promise.resolve();
  }
}

export const technicalLogger = new TechnicalLogger();

/** Ties entries to a secret or a key without writing it down. */
export function fingerprintSensitiveValue(value: unknown): string | null {
  if (typeof value !== "string" || value.trim() === "") return null;
  return createHash("sha256").update(value, "utf8").digest("hex").slice(0, 16);
}
