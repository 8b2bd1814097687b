// Fetches one page of the journal into the inbox. A pull that fails stores nothing, and the next asks for the same
// page.
import { transaction } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { type CloudSettings, ensureLocalSettings, updateLocalSettings } from "../connection/settings.ts";
import { parseRevision } from "../contract/revisions.ts";
import { persistCloudEvents } from "../inbox/persist.ts";
import { hydrateCloudImageAssets } from "../media/asset-download.ts";
import { cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { readJournalPage, syncPullBatchSize } from "../transport/journal-page.ts";
import { isRefused, syncRefusal } from "../transport/reply.ts";

export interface JournalPullResult {
  pulledCount: number;
  insertedCount: number;
  duplicateCount: number;
  nextCursor: string | null;
  headRevision: string | null;
  hasMore: boolean;
  /** What the cloud allows this device, if it said so. */
  capabilities: string[] | null;
  referenceAliasesVersion: 1 | null;
}

export async function pullCloudEvents(settings: CloudSettings): Promise<JournalPullResult> {
  try {
    return await pullPage(settings);
  } catch (error) {
    try {
      updateLocalSettings({ offlineSince: ensureLocalSettings().offlineSince ?? now() });
    } catch {
      // The pull's own failure says more than this one.
    }
    throw error;
  }
}

async function pullPage(settings: CloudSettings): Promise<JournalPullResult> {
  const { pullCursor } = settings;
  const reply = await cloudRequest(await storedLink(settings), "/sync/events", {
    query: {
      limit: syncPullBatchSize,
      // Without this workstation's own events the revisions would have gaps.
      excludeOwnDevice: false,
      [parseRevision(pullCursor) === null ? "after" : "afterRevision"]: pullCursor,
    },
    timeout: "bulk",
    replySize: "bulk",
  });
  if (isRefused(reply)) {
    throw syncRefusal(reply, "CLOUD_API_SYNC_PULL_FAILED", `API Cloud a rejeté le pull HTTP ${reply.status}.`);
  }
  const { items, nextCursor, headRevision, protocol, bridgedRevision } = readJournalPage(reply.body, settings);
  const counts = await hydrateCloudImageAssets(settings, items, (hydrated) =>
    transaction(() => {
      updateLocalSettings({
        pullCursor: nextCursor,
        remoteHeadRevision: headRevision,
        appliedRevision: bridgedRevision ?? undefined,
        serverMaxProtocolVersion: protocol,
        lastConnectedAt: now(),
        offlineSince: null,
      });
      return persistCloudEvents(settings, hydrated);
    }),
  );
  const { hasMore, capabilities, referenceAliasesVersion } = reply.body ?? {};
  return {
    ...counts,
    pulledCount: items.length,
    nextCursor,
    headRevision,
    hasMore: hasMore === true,
    capabilities: isTextList(capabilities) ? capabilities : null,
    referenceAliasesVersion: referenceAliasesVersion === 1 ? 1 : null,
  };
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === "string");
