// The format of one line of the technical log, including entries that are too long or cannot be serialised.
import { now } from "./clock.ts";
import { redactTechnicalText, redactTechnicalValue } from "./log-redaction.ts";

export type LogLevel = "debug" | "info" | "warn" | "error" | "fatal";

export interface LogInput {
  /** The area of the program, such as "database". */
  category: string;
  /** An area and a snake_case name, such as "runtime_mode.switch_requested". */
  event: string;
  /** An English sentence. */
  message: string;
  source?: string;
  correlationId?: string;
  error?: unknown;
  data?: unknown;
}

export interface LogRecord {
  timestamp: string;
  level: LogLevel;
  source: string;
  category: string;
  event: string;
  message: string;
  correlationId?: string | undefined;
  appVersion?: string;
  environment?: "packaged" | "development";
  error?: unknown;
  data?: unknown;
}

export interface SerializedError {
  name: string;
  code?: string;
  message: string;
  stack?: string;
  cause?: unknown;
}

export const redactShortText = (text: string, length: number): string => redactTechnicalText(text).slice(0, length);

export function serializeError(error: unknown): SerializedError | undefined {
  if (error === null || error === undefined) return undefined;
  if (!(error instanceof Error)) return { name: "NonError", message: redactTechnicalText(String(error)) };
  const { code } = error as { code?: unknown };
  return {
    name: redactTechnicalText(error.name || "Error"),
    ...(typeof code === "string" && { code: redactTechnicalText(code) }),
    message: redactTechnicalText(error.message),
    ...(error.stack && { stack: redactTechnicalText(error.stack) }),
    ...(error.cause !== undefined && { cause: redactTechnicalValue(error.cause) }),
  };
}

/** The record as one line; without its error and data when they make it too long. */
export function safeJsonLine(record: LogRecord, maxEntryBytes: number): string {
  let json: string;
  try {
    json = JSON.stringify(record);
  } catch {
    return unreadableEntryLine();
  }
  if (Buffer.byteLength(json) <= maxEntryBytes) return `${json}\n`;
  const { error: _, data: __, ...kept } = record;
  return `${JSON.stringify({ ...kept, message: kept.message.slice(0, 512), truncated: true })}\n`;
}

export function unreadableEntryLine(): string {
  const record: LogRecord = {
    timestamp: now().toISOString(),
    level: "error",
    source: "main",
    category: "logger",
    event: "logger.serialization_failed",
    message: "Technical log entry could not be serialized.",
  };
  return `${JSON.stringify(record)}\n`;
}
