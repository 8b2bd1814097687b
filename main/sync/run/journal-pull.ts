// Fetches one page of the journal into the inbox. The cursor moves once all of it is stored, so after a failure the next
// pull asks for the same page.
import { now } from "../../runtime/clock.ts";
import { type CloudSettings, ensureLocalSettings, updateLocalSettings } from "../connection/settings.ts";
import { parseRevision } from "../contract/revisions.ts";
import { persistCloudEvents } from "../inbox/persist.ts";
import { hydrateCloudImageAssets } from "../media/asset-download.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { type CloudJournalItem, readJournalPage, syncPullBatchSize } from "../transport/journal-page.ts";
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
  const insertedCount = await hydrateCloudImageAssets(settings, items, (hydrated) =>
    inSlices(storeItems(settings, hydrated)),
  );
  updateLocalSettings({
    pullCursor: nextCursor,
    remoteHeadRevision: headRevision,
    appliedRevision: bridgedRevision ?? undefined,
    serverMaxProtocolVersion: protocol,
    lastConnectedAt: now(),
    offlineSince: null,
  });
  const { hasMore, capabilities, referenceAliasesVersion } = reply.body ?? {};
  return {
    insertedCount,
    duplicateCount: items.length - insertedCount,
    pulledCount: items.length,
    nextCursor,
    headRevision,
    hasMore: hasMore === true,
    capabilities: isTextList(capabilities) ? capabilities : null,
    referenceAliasesVersion: referenceAliasesVersion === 1 ? 1 : null,
  };
}

/** One by one, since each can bring an image of several megabytes. Returns how many are new. */
function* storeItems(settings: CloudSettings, items: Iterable<CloudJournalItem>): Steps<number> {
  let insertedCount = 0;
  for (const item of items) {
    insertedCount += persistCloudEvents(settings, [item]);
    yield;
  }
  return insertedCount;
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === "string");
