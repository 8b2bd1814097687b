// The cloud lists the newest event of every image of the store, page by page.
import { stringValue } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { eventTypes } from "../contract/event-types.ts";
import { type CloudLink, cloudRequest } from "../transport/cloud-request.ts";
import { type CloudJournalItem, cloudPullEventsFromResponse, syncPullBatchSize } from "../transport/journal-page.ts";
import { cloudRefusal, isConfirmed } from "../transport/reply.ts";
import { type ImageEventType, isImageEventType } from "./image-payload.ts";

/**
 * A manifest that still names a next page after the 500th is given up with an error, although
 * those 500 pages have been visited by then.
 */
const maxPages = 500;

export interface Projection extends CloudJournalItem {
  eventType: ImageEventType;
  aggregateType: string;
  aggregateId: string;
  storeId: string;
}

const invalidManifest = (message: string) => new AppError("CLOUD_MEDIA_RECONCILIATION_INVALID", message);

/** Returns false if the cloud has no manifest. */
export async function walkMediaManifest(
  link: CloudLink,
  cloudStoreId: string | null,
  visit: (page: Projection[]) => Promise<void>,
): Promise<boolean> {
  // Serves both as the count of pages and as the memory of cursors already followed. It is empty
  // at first, so the first request carries no cursor.
  const cursors: string[] = [];
  while (cursors.length < maxPages) {
    const page = await fetchPage(link, cursors.at(-1));
    if (!page) return false;
    // The whole page is checked before `visit` sees any of it. One bad item therefore keeps its
    // page from being visited, but not the pages before it.
    await visit(page.items.map((item) => projectionOf(item, cloudStoreId)));
    if (!page.nextCursor) return true;
    // Compared with every earlier cursor, not just the last, so a cycle such as A, B, A ends as
    // well.
    if (cursors.includes(page.nextCursor)) throw invalidManifest("Le curseur du manifeste média Cloud n’avance plus.");
    cursors.push(page.nextCursor);
  }
  throw new AppError("CLOUD_MEDIA_RECONCILIATION_LIMIT", "Le manifeste média Cloud dépasse la limite de sécurité.");
}

async function fetchPage(link: CloudLink, cursor: string | undefined) {
  const query = { limit: syncPullBatchSize, cursor };
  const reply = await cloudRequest(link, "/sync/media-projections", { query, timeout: "bulk", replySize: "bulk" });
  const { status } = reply;
  // These two mean that the cloud does not offer the route. Any other unconfirmed reply is an
  // error, so that a passing failure is not taken for a missing manifest.
  if (status === 404 || status === 501) return null;
  if (!isConfirmed(reply)) {
    const message = `Réconciliation des médias refusée (HTTP ${status}).`;
    throw cloudRefusal(reply, "CLOUD_MEDIA_RECONCILIATION_FAILED", message);
  }
  const items = cloudPullEventsFromResponse(reply.body);
  const nextCursor = stringValue(reply.body.nextCursor);
  // More pages need both a cursor and at least one item here. The last page must have no cursor:
  // one that comes without `hasMore` is refused, since it is unclear whether the list is complete.
  const isCoherent = reply.body.hasMore === true ? nextCursor && items.length > 0 : !nextCursor;
  if (!isCoherent) throw invalidManifest("Le manifeste média Cloud est incomplet ou incohérent.");
  return { items, nextCursor };
}

function projectionOf(item: CloudJournalItem, cloudStoreId: string | null): Projection {
  const eventType = item.eventType.trim();
  const aggregateType = stringValue(item.aggregateType);
  const aggregateId = stringValue(item.aggregateId);
  const storeId = stringValue(item.storeId);
  const isImage = isImageEventType(eventType) && aggregateType === eventTypes[eventType].aggregateType;
  // While `cloudStoreId` is null no item can be ours, so any page that is not empty is refused.
  const isOurs = storeId !== null && storeId === cloudStoreId && item.schemaVersion === payloadSchemaVersion;
  if (isImage && isOurs && aggregateType && aggregateId) {
    return { ...item, eventType, aggregateType, aggregateId, storeId };
  }
  throw invalidManifest("Le manifeste média Cloud contient une projection invalide ou hors magasin.");
}
