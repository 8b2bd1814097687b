// What synchronisation did, for the console and for support. An entry commits or rolls back with its step.
import type { SyncLogLevel } from "../../../shared/cloud/queue-statuses.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sanitizedMetadataJson } from "./metadata-redaction.ts";
import { sanitizeCloudDiagnosticText } from "./text-redaction.ts";

/** Metadata under a key that `metadata-redaction.ts` does not list is dropped. */
export function createSyncLog(level: SyncLogLevel, message: string, metadata?: object): void {
  getDatabaseClient().insert("SyncLog", {
    level,
    message: sanitizeCloudDiagnosticText(message),
    metadataJson: sanitizedMetadataJson(metadata),
  });
}

/**
 * Logs a fact once, under an id made of a prefix and a digest of the fact. Returns whether the entry is new.
 * Message and metadata are stored as given, since they can be a proof; the console redacts what it shows.
 */
export function createSyncLogOnce(id: string, level: SyncLogLevel, message: string, metadata: object | null): boolean {
  const metadataJson = metadata && JSON.stringify(metadata);
  return getDatabaseClient().insertOrKeep("SyncLog", { id, level, message, metadataJson });
}
