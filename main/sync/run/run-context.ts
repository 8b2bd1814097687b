// What the steps of one sync run share.
import { transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { maskApiUrl } from "../connection/api-url.ts";
import { type CloudSettings, updateLocalSettings } from "../connection/settings.ts";
import { auditConnection } from "../log/cloud-audit.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { syncFailureMessage } from "../queue/failures.ts";
import { type OpenCounts, openQueueCounts } from "../queue/rows.ts";
import type { SyncRunResult } from "./single-flight.ts";

/** The user who asked for a run. */
export interface RunContext {
  storeId: string;
  userId: string;
}

export interface Run {
  /** As they stood when the run began. */
  settings: CloudSettings;
  /** Null for a run that the service started itself. */
  context: RunContext | null;
  /** How many events the earlier runs of the same press have sent. */
  sentBefore: number;
}

/** Only a run that a user asked for is audited. */
export function auditRun({ context }: Run, action: `cloud_api.${string}`, metadata: object): void {
  if (context) auditConnection(context, action, { metadata });
}

/** The rows that wait for a person. */
export const blockingCount = ({ conflicts, quarantined, inboxBlocked }: OpenCounts): number =>
  conflicts + quarantined + inboxBlocked;

export function resultOf(
  message: string,
  outcome: Partial<SyncRunResult> = {},
  counts = openQueueCounts(),
): SyncRunResult {
  const { pending: pendingCount, failed: failedCount } = counts;
  const failure = { success: false, skipped: false, simulated: false, sentCount: 0, pulledCount: 0 } as const;
  return { ...failure, message, pendingCount, failedCount, ...outcome };
}

/** Shows a failure in the connection's status and in the log, and returns its text. */
export function recordRunFailure(
  { settings }: Run,
  error: unknown,
  { isOffline = false, ...metadata }: { phase: string; isOffline?: boolean; [detail: string]: unknown },
): string {
  const message = syncFailureMessage(error);
  const at = now();
  transaction(() => {
    const offlineSince = isOffline ? (settings.offlineSince ?? at) : undefined;
    updateLocalSettings({ lastSyncAt: at, lastError: message, offlineSince });
    createSyncLog("ERROR", message, { ...metadata, apiUrl: maskApiUrl(settings.apiUrl) });
  });
  return message;
}
