// The console's overview: whether all is in sync.
import { accessUnderReview } from "../../sync/access/open-reviews.ts";
import { countRowConflicts } from "../../sync/conflicts/row-conflicts.ts";
import { requireCloudAccess } from "../../sync/connection/permissions.ts";
import { type CloudSettings, ensureLocalSettings, statusFromSettings } from "../../sync/connection/settings.ts";
import { parseRevision } from "../../sync/contract/revisions.ts";
import { keptModules } from "../../sync/kept-changes.ts";
import { awaitedRecordMessages, missingRights } from "../../sync/missing-rights.ts";
import { queueCounts } from "../../sync/queue/rows.ts";
import { showSettings } from "./settings.ts";

export async function getCloudStatus(token: string) {
  requireCloudAccess(token);
  const settings = ensureLocalSettings();
  const view = await showSettings(settings);
  const queued = queueCounts();
  // A row in conflict holds up nothing else, but a person has to see it.
  const counts = { ...queued, conflicts: queued.conflicts + countRowConflicts() };
  const failures = counts.failed + counts.conflicts + counts.quarantined + counts.inboxFailed + counts.inboxBlocked;
  // An address alone connects nothing.
  const configured = statusFromSettings(view.hasDeviceToken ? settings : { ...settings, apiUrl: null });
  const hasOnlyQueueFailures = configured === "READY" && failures > 0;
  return {
    enabled: view.enabled,
    status: hasOnlyQueueFailures ? "ERROR" : configured,
    organizationId: view.organizationId,
    storeId: view.storeId,
    deviceId: view.deviceId,
    hasDeviceToken: view.hasDeviceToken,
    autoSyncEnabled: view.autoSyncEnabled,
    autoSyncIntervalMinutes: view.autoSyncIntervalMinutes,
    lastSyncAt: view.lastSyncAt,
    lastSuccessfulSyncAt: view.lastSuccessfulSyncAt,
    lastError: hasOnlyQueueFailures
      ? `Synchronisation incomplète: ${failures} événement(s) en échec, en conflit ou bloqué(s). Consultez les files de synchronisation.`
      : view.lastError,
    pullCursor: view.pullCursor,
    appliedRevision: view.appliedRevision,
    remoteHeadRevision: view.remoteHeadRevision,
    revisionLag: revisionLag(settings),
    lastConnectedAt: view.lastConnectedAt,
    offlineSince: view.offlineSince,
    queueCounts: counts,
    keptModules: keptModules(),
    missingRights: missingRights(),
    awaitedRecords: awaitedRecordMessages(),
    accessUnderReview: view.storeId ? accessUnderReview(view.storeId) : [],
  };
}

/** How many of the cloud's revisions are not applied yet, or null while that is unknown. */
function revisionLag({ appliedRevision, pullCursor, remoteHeadRevision }: CloudSettings): number | null {
  const applied = parseRevision(appliedRevision ?? pullCursor);
  const head = parseRevision(remoteHeadRevision);
  return applied === null || head === null ? null : Math.max(0, Number(head - applied));
}
