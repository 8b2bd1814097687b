export const syncOutboxStatuses = [
  "PENDING",
  "SYNCING",
  "SYNCED",
  "SUPERSEDED",
  "FAILED",
  "CONFLICT",
  "QUARANTINED",
] as const;
export const syncInboxStatuses = [
  "PENDING",
  "APPLIED",
  "SKIPPED",
  "FAILED",
  "BLOCKED_PROTOCOL",
  "QUARANTINED",
] as const;
export const syncLogLevels = ["INFO", "WARNING", "ERROR"] as const;

export type OutboxStatus = (typeof syncOutboxStatuses)[number];
export type InboxStatus = (typeof syncInboxStatuses)[number];
export type SyncLogLevel = (typeof syncLogLevels)[number];

/** The statuses from which an operator can put an event back into its queue. */
export const retryableOutboxStatuses: readonly OutboxStatus[] = ["FAILED", "QUARANTINED"];
export const retryableInboxStatuses: readonly InboxStatus[] = ["FAILED", "QUARANTINED", "BLOCKED_PROTOCOL"];

/** A received event in one of these has not come to its end. */
export const unfinishedInboxStatuses: readonly InboxStatus[] = ["PENDING", ...retryableInboxStatuses];

/** What the diagnostics export can be limited to. */
export const exportSources = ["ALL", "LOG", "INBOX", "OUTBOX", "CONFLICT"] as const;
