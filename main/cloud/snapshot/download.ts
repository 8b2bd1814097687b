// Fetches a snapshot into the inbox, page by page, and proves that it is the one that was published.
import { hashValue, type JsonObject, stringValue, wholeNumber } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { among, sql } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import { type CloudSettings, hasCloudIdentity, updateLocalSettings } from "../../sync/connection/settings.ts";
import { parseRevision } from "../../sync/contract/revisions.ts";
import { persistCloudEvents } from "../../sync/inbox/persist.ts";
import { hydrateCloudImageAssets } from "../../sync/media/asset-download.ts";
import { type CloudLink, cloudRequest } from "../../sync/transport/cloud-request.ts";
import {
  type CloudJournalItem,
  cloudPullEventsFromResponse,
  syncPullBatchSize,
} from "../../sync/transport/journal-page.ts";
import { isConfirmed } from "../../sync/transport/reply.ts";
import { notConfigured, requireSignedLink } from "../requests.ts";
import { ManifestChecksum, maxCloudBootstrapItems } from "./manifest.ts";

/**
 * A download asks for page after page, checks that each announces the same manifest, and stores
 * its events in the inbox while a checksum runs over them in the order received. Only when the
 * count and the checksum agree are the leftovers of other attempts deleted and the pull cursor
 * set, in one transaction. The manifest holds what the pages must repeat: the number of items,
 * their checksum, and the revision from which the journal takes over.
 */
interface Manifest {
  itemCount: number;
  checksum: string;
  baseRevision: string;
}

const invalid = (message: string) => new AppError("CLOUD_BOOTSTRAP_INVALID", message);

/** Nothing is applied here. `insertedCount` leaves out the events that an earlier attempt had already fetched. */
export async function downloadCloudBootstrap(settings: CloudSettings, bootstrapId: string) {
  if (!hasCloudIdentity(settings)) throw notConfigured("Connexion Cloud incomplète pour télécharger le magasin.");
  const link = await requireSignedLink(settings, "Token Cloud absent après activation du poste.");
  // Serves three ends: it finds duplicates, its size is the offset of the next page, and at the
  // end it names the rows to keep.
  const keys = new Set<string>();
  const checksum = new ManifestChecksum();
  let manifest: Manifest | undefined;
  let insertedCount = 0;
  do {
    const { items, ...announced } = await fetchPage(link, bootstrapId, keys.size);
    manifest ??= announced;
    // Comparing the text works because readManifest builds its members in one fixed order.
    if (JSON.stringify(announced) !== JSON.stringify(manifest)) {
      throw new AppError("CLOUD_BOOTSTRAP_CHANGED", "Le snapshot du magasin a changé pendant son téléchargement.");
    }
    for (const item of items) {
      const idempotencyKey = keyOf(item);
      const schemaVersion = wholeNumber(item.schemaVersion);
      if (schemaVersion === null || stringValue(item.storeId) !== settings.storeId || keys.has(idempotencyKey)) {
        throw invalid("Le snapshot contient un élément dupliqué, incomplet ou hors magasin.");
      }
      keys.add(idempotencyKey);
      // Hashed as received, before storePage passes the items on for their images. The order of
      // the calls is part of the checksum.
      checksum.add({ idempotencyKey, eventType: item.eventType.trim(), schemaVersion, payload: item.payload });
    }
    insertedCount += await storePage(settings, items);
  } while (keys.size < manifest.itemCount);

  // The pages are in the inbox by now. On a mismatch their rows stay unapplied and the cursor is
  // not moved.
  if (checksum.digest() !== manifest.checksum) {
    throw new AppError(
      "CLOUD_BOOTSTRAP_CHECKSUM_FAILED",
      "Le snapshot téléchargé ne correspond pas au manifeste publié par le poste administrateur.",
    );
  }
  const { itemCount, baseRevision } = manifest;
  transaction(() => {
    getDatabaseClient().run(sql`DELETE FROM ${unappliedRows} AND NOT idempotencyKey ${among([...keys])}`);
    updateLocalSettings({ pullCursor: baseRevision });
  });
  return { itemCount, insertedCount, baseRevision };
}

async function fetchPage(link: CloudLink, bootstrapId: string, offset: number) {
  const request = { query: { offset, limit: syncPullBatchSize }, timeout: "bulk", replySize: "bulk" } as const;
  const reply = await cloudRequest(link, `/sync/bootstrap/${encodeURIComponent(bootstrapId)}`, request);
  if (!isConfirmed(reply)) {
    throw new AppError(
      "CLOUD_BOOTSTRAP_DOWNLOAD_FAILED",
      reply.message ?? `Téléchargement du magasin refusé (HTTP ${reply.status}).`,
    );
  }
  const { body } = reply;
  const items = cloudPullEventsFromResponse(body);
  const manifest = stringValue(body.bootstrapId) === bootstrapId && readManifest(body);
  const end = offset + items.length;
  // The cloud's own count must agree with the items: 50 items from offset 200 need a nextOffset of
  // 250, and `complete` must be true exactly when itemCount is 250 too.
  const continues = body.offset === offset && body.nextOffset === end && end > offset;
  if (
    !manifest ||
    !continues ||
    end > manifest.itemCount ||
    (body.complete === true) !== (end === manifest.itemCount)
  ) {
    throw invalid("Le manifeste de première synchronisation est incomplet ou incohérent.");
  }
  return { ...manifest, items };
}

function readManifest(body: JsonObject): Manifest | null {
  const itemCount = wholeNumber(body.itemCount);
  const checksum = hashValue(body.checksum);
  const baseRevision = stringValue(body.baseRevision);
  // `!itemCount` refuses zero as well as null, so a manifest that passes names at least one item.
  if (!itemCount || itemCount > maxCloudBootstrapItems || !checksum || !baseRevision) return null;
  // The revision is parsed only to check it; the text itself is kept and later becomes the cursor.
  return parseRevision(baseRevision) === null ? null : { itemCount, checksum, baseRevision };
}

const keyOf = (item: CloudJournalItem) => item.idempotencyKey.trim();

/**
 * What an earlier attempt left may be the very events that failed its checksum, so none of it is applied: this download
 * replaces the rows that it brings again, and deletes the others once it is verified.
 */
const unappliedRows = sql`SyncInbox WHERE status <> 'APPLIED'`;

/** Returns how many of the events are new. */
function storePage(settings: CloudSettings, items: readonly CloudJournalItem[]): Promise<number> {
  const store = (hydrated: Iterable<CloudJournalItem>) =>
    transaction(() => {
      const replacedCount = getDatabaseClient().run(
        sql`DELETE FROM ${unappliedRows} AND idempotencyKey ${among(items.map(keyOf))}`,
      );
      // The rows deleted above come back as inserts and are not new: 100 inserted after 30 deleted
      // gives 70. One transaction holds both steps, so a failed insert brings the old rows back.
      return persistCloudEvents(settings, hydrated, { strict: true }) - replacedCount;
    });
  // A till joins with the whole store or not at all, and says which image it could not get.
  return hydrateCloudImageAssets(settings, items, store, { required: true });
}
