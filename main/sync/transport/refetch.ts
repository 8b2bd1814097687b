/*
 * Reads one past event from the cloud's journal again, by asking for a page of a single item just
 * after the revision before it. A refused reply throws, while an item with another id gives null.
 */
import type { JsonObject } from "../../../shared/untrusted.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { parseRevision } from "../contract/revisions.ts";
import { cloudRequest, storedLink } from "./cloud-request.ts";
import { cloudPullEventsFromResponse } from "./journal-page.ts";
import { isRefused, syncRefusal } from "./reply.ts";

interface Place {
  storeRevision?: string | null;
  remoteId?: string | null;
}

/** The payload of an event that this till has read before. Null if the journal no longer has it. */
export async function refetchPayload(
  settings: CloudSettings,
  { storeRevision, remoteId }: Place,
): Promise<JsonObject | null> {
  // Revision 7 is asked for as the first one after 6. Without a usable revision, the page starts
  // after 0.
  const revision = parseRevision(storeRevision) ?? 1n;
  const reply = await cloudRequest(await storedLink(settings), "/sync/events", {
    query: { limit: 1, excludeOwnDevice: false, afterRevision: String(revision - 1n) },
    timeout: "bulk",
    replySize: "bulk",
  });
  if (isRefused(reply)) {
    throw syncRefusal(reply, "CLOUD_API_SYNC_PULL_FAILED", `API Cloud a rejeté le pull HTTP ${reply.status}.`);
  }
  const [item] = cloudPullEventsFromResponse(reply.body);
  // The first item after that position may be another event, so its id decides. A missing
  // `remoteId` matches nothing.
  return item && item.cloudEventId.trim() === remoteId ? item.payload : null;
}
