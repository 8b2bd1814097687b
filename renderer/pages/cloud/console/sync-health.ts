// One answer to "is everything in sync?", and the place in the console where something can be done about it.
import { noReplyMessages } from "../../../../shared/cloud/messages.ts";
import type { ModuleFlags } from "../../../../shared/cloud/modules.ts";
import type { InboxStatus, OutboxStatus } from "../../../../shared/cloud/queue-statuses.ts";
import type { CloudSyncStatus } from "../records.ts";
import { countEnabled, moduleOptions } from "./module-groups.ts";

export type ConsolePlace =
  | { name: "configuration" | "modules" | "conflicts" | "logs" }
  | { name: "outbox"; status?: OutboxStatus }
  | { name: "inbox"; status?: InboxStatus };

export interface SyncHealth {
  state: keyof typeof healthTones;
  remedy?: ConsolePlace;
  /** The names of the records that need a look. */
  names?: string[];
  /** What the service advises, in place of the state's own advice. */
  messages?: string[];
}

export const healthTones = {
  disabled: "neutral",
  notConfigured: "warning",
  offline: "warning",
  conflicts: "danger",
  notSent: "danger",
  recordsAwaited: "danger",
  notApplied: "danger",
  failed: "danger",
  access: "warning",
  noModules: "warning",
  salesKept: "warning",
  recordsKept: "warning",
  waiting: "warning",
  neverSynced: "warning",
  manual: "neutral",
  partlyShared: "success",
  inSync: "success",
} as const;

/** Causes come before their effects: without a network every event fails, and only the network needs a look. */
export function syncHealth(status: CloudSyncStatus, modules: ModuleFlags): SyncHealth {
  const counts = status.queueCounts;
  if (status.status === "DISABLED") return { state: "disabled", remedy: { name: "configuration" } };
  // Without a store's id, the cloud has not accepted a code yet.
  if (status.status === "NOT_CONFIGURED" || !status.storeId)
    return { state: "notConfigured", remedy: { name: "configuration" } };
  if (status.offlineSince) {
    // The service also counts as offline when the cloud refuses it, as it does a revoked device.
    const isUnanswered = Object.values(noReplyMessages).includes(status.lastError ?? "");
    return { state: isUnanswered ? "offline" : "failed", remedy: { name: "logs" } };
  }
  if (counts.conflicts > 0) return { state: "conflicts", remedy: { name: "conflicts" } };
  if (counts.quarantined > 0) return { state: "notSent", remedy: { name: "outbox", status: "QUARANTINED" } };
  if (counts.failed > 0) return { state: "notSent", remedy: { name: "outbox", status: "FAILED" } };
  const names = status.accessUnderReview;
  // The sales of two users with one username wait until either is renamed.
  if (names.length > 0 && counts.inboxFailed + counts.inboxBlocked > 0)
    return { state: "access", names, remedy: { name: "inbox" } };
  if (status.awaitedRecords.length > 0)
    return { state: "recordsAwaited", messages: status.awaitedRecords, remedy: { name: "inbox" } };
  if (counts.inboxFailed > 0) return { state: "notApplied", remedy: { name: "inbox", status: "FAILED" } };
  // This count covers two statuses, so the list is not narrowed to one.
  if (counts.inboxBlocked > 0) return { state: "notApplied", remedy: { name: "inbox" } };
  if (status.status === "ERROR") return { state: "failed", remedy: { name: "logs" } };
  if (names.length > 0) return { state: "access", names };
  if (countEnabled(modules, moduleOptions).enabled === 0) return { state: "noModules", remedy: { name: "modules" } };
  // Sales are queued even where the cloud does not take them, and wait for the right to be sent.
  if (counts.pending > 0 && status.keptModules.includes("sendSalesPayments")) return { state: "salesKept" };
  if (status.missingRights.length > 0) return { state: "recordsKept" };
  if (counts.pending + counts.syncing + counts.inboxPending + (status.revisionLag ?? 0) > 0)
    return { state: "waiting" };
  if (!status.lastSuccessfulSyncAt) return { state: "neverSynced" };
  // Changes are queued only by a run, so empty queues prove nothing where no run starts by itself.
  if (!status.autoSyncEnabled) return { state: "manual" };
  return { state: status.keptModules.length > 0 ? "partlyShared" : "inSync" };
}
