// A workstation that applied events before aggregates had versions lacks its checkpoints. It downloads them once.
import { hashValue, isRecord, type JsonObject, stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { AppError } from "../../runtime/errors.ts";
import {
  type CloudSettings,
  ensureLocalSettings,
  hasCloudIdentity,
  updateLocalSettings,
} from "../connection/settings.ts";
import { canonicalRevision, parseRevision } from "../contract/revisions.ts";
import { createSyncLog } from "../log/sync-log.ts";
import { type CheckpointReceipt, checkpointVersion, findCheckpoint, storeCheckpoint } from "../queue/checkpoints.ts";
import { syncFailureMessage } from "../queue/failures.ts";
import { noFailure } from "../queue/rows.ts";
import { type CloudLink, cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { syncPullBatchSize } from "../transport/journal-page.ts";
import { cloudRefusal, isConfirmed } from "../transport/reply.ts";
import { recoverLegacyBaselineConflicts } from "./legacy-conflicts.ts";

/**
 * Ends an import whose cloud keeps announcing more. If the 500th page still promises another, the
 * import throws.
 */
const maxPages = 500;

/** Every step can be repeated, so an import that fails starts over at the next run. */
export async function ensureV2AggregateBaseline(settings: CloudSettings): Promise<void> {
  // Null means that the import was never finished. Any stored revision, even "0", ends the matter
  // for good.
  if (settings.checkpointBaselineRevision !== null) return;
  const baselineRevision = canonicalRevision(settings.appliedRevision) ?? "0";
  // Nothing was applied yet, or the stored revision cannot be read. There is then nothing to
  // download, and the mark is set without asking the cloud.
  if (baselineRevision === "0") {
    updateLocalSettings({ checkpointBaselineRevision: baselineRevision });
    return;
  }
  // The requests run before the transaction below, and the mark is written only after them. A
  // failure here leaves it null, which is what makes the next run start over.
  const itemCount = await importCheckpoints(await requireLink(settings), baselineRevision, isNotBehindLocal);
  const conflictCounts = await recoverLegacyBaselineConflicts(baselineRevision);
  // The released events and the mark are saved together. If the mark were saved alone, this
  // function would return at once next time and the events would stay failed.
  transaction(() => {
    // These may have failed only because their version did not follow the missing checkpoint.
    getDatabaseClient().update(
      "SyncInbox",
      { status: "FAILED", failureClass: "DEPENDENCY", aggregateVersion: is({ not: null }) },
      { status: "PENDING", ...noFailure },
    );
    updateLocalSettings({ checkpointBaselineRevision: baselineRevision });
    const metadata = { baselineRevision, itemCount, ...conflictCounts };
    createSyncLog("INFO", "Versions d’agrégats V2 initialisées depuis le journal Cloud.", metadata);
  });
}

/**
 * It is not async and throws at once when something is missing. Both callers call it inside an
 * async function, so their callers see a rejected promise all the same.
 */
function requireLink(settings: CloudSettings): Promise<CloudLink> {
  if (!hasCloudIdentity(settings)) {
    const message = "La connexion Cloud est incomplète pour initialiser les versions V2.";
    throw new AppError("CLOUD_SYNC_BASELINE_UNAVAILABLE", message);
  }
  if (settings.encryptedDeviceToken) return storedLink(settings);
  throw new AppError("CLOUD_API_TOKEN_REQUIRED", "Token Cloud absent pour initialiser les versions V2.");
}

/**
 * A snapshot lacks what its publisher no longer has, or names by an id of its own. Without the versions of these
 * aggregates, a workstation that joined could never follow the changes of others, nor send its own.
 */
export async function completeSnapshotCheckpoints(baseRevision: string): Promise<void> {
  // Only aggregates without a checkpoint are filled in, so those already stored here are left as
  // they are. A failure is logged and not passed on, and pages stored before it remain.
  try {
    await importCheckpoints(await requireLink(ensureLocalSettings()), baseRevision, (item) => !findCheckpoint(item));
  } catch (error) {
    // A store that sends its audit log can have more aggregates than one import reads, and must still be joined.
    const reason = syncFailureMessage(error);
    createSyncLog("WARNING", "Les versions de certaines données Cloud n’ont pas pu être lues.", { reason });
  }
}

/** Returns how many the cloud sent. */
async function importCheckpoints(
  link: CloudLink,
  atRevision: string,
  isNews: (item: CheckpointReceipt) => boolean,
): Promise<number> {
  // Holds every cursor received so far: the last one asks for the next page, the number of them
  // limits the import, and the whole list reveals a loop. The first request has no cursor.
  const cursors: string[] = [];
  let itemCount = 0;
  while (cursors.length < maxPages) {
    const page = await requestPage(link, atRevision, cursors.at(-1));
    // The whole page is checked before any of it is stored, so one invalid item rejects its page.
    // A page without a list counts as empty.
    const items = Array.isArray(page.items) ? page.items.map(checkpointOf) : [];
    // Each page has its own transaction, and no transaction stays open during a request.
    transaction(() => {
      for (const item of items.filter(isNews)) storeCheckpoint(item);
    });
    // Counts the items that isNews left out too.
    itemCount += items.length;
    if (page.hasMore !== true) return itemCount;
    const next = stringValue(page.nextCursor);
    // Any earlier cursor is refused, not just the last one, since a cycle such as a, b, a would
    // otherwise run up to the page limit.
    if (!next || cursors.includes(next)) {
      throw new AppError("CLOUD_SYNC_BASELINE_CURSOR_STALLED", "Le curseur des checkpoints V2 n’avance plus.");
    }
    cursors.push(next);
  }
  throw new AppError(
    "CLOUD_SYNC_BASELINE_LIMIT",
    "Le magasin contient trop d’agrégats pour une seule initialisation V2.",
  );
}

/**
 * A missing local version counts as 0, so the cloud's checkpoint is taken. Equal versions are
 * stored again. With 5 here and 3 from the cloud, the local one stays, because going back would
 * undo progress made since the baseline.
 */
const isNotBehindLocal = (item: CheckpointReceipt): boolean =>
  (parseRevision(checkpointVersion(item)) ?? 0n) <= BigInt(item.aggregateVersion);

const invalid = (message: string) => new AppError("CLOUD_SYNC_BASELINE_INVALID", message);

async function requestPage(link: CloudLink, atRevision: string, cursor: string | undefined): Promise<JsonObject> {
  const query = { atRevision, limit: syncPullBatchSize, cursor };
  const reply = await cloudRequest(link, "/sync/checkpoints", { query, timeout: "bulk", replySize: "bulk" });
  if (!isConfirmed(reply)) {
    const message = `Initialisation des versions V2 refusée (HTTP ${reply.status}).`;
    throw cloudRefusal(reply, "CLOUD_SYNC_BASELINE_FAILED", message);
  }
  // The reply must name the requested revision. Versions from another point of the journal would
  // be recorded under the wrong baseline.
  if (stringValue(reply.body.atRevision) === atRevision) return reply.body;
  throw invalid("Le Cloud a retourné un point de référence différent de la révision demandée.");
}

function checkpointOf(item: unknown): CheckpointReceipt {
  if (!isRecord(item)) throw invalid("Le Cloud a retourné un checkpoint d’agrégat invalide.");
  const [aggregateType, aggregateId, cloudEventId] = [item.aggregateType, item.aggregateId, item.lastEventId].map(
    stringValue,
  );
  const aggregateVersion = canonicalRevision(stringValue(item.aggregateVersion));
  const storeRevision = canonicalRevision(stringValue(item.lastStoreRevision));
  const payloadHash = hashValue(item.payloadHash);
  // A checkpoint may come without a hash, which is stored as null. A text that is not a valid hash
  // is refused, so that it does not pass for an absent one.
  const hasBadHash = stringValue(item.payloadHash) !== null && payloadHash === null;
  if (!aggregateType || !aggregateId || !cloudEventId || !aggregateVersion || !storeRevision || hasBadHash) {
    throw invalid("Le Cloud a retourné un checkpoint d’agrégat incomplet.");
  }
  return { aggregateType, aggregateId, aggregateVersion, payloadHash, cloudEventId, storeRevision };
}
