// The journal brings each image once. A file that is lost or damaged afterwards is repaired from the cloud's manifest.
// A local change always wins over a repair.
import { ZodError } from "zod";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { hashValue, stringValue } from "../../../shared/untrusted.ts";
import { isManagedCatalogImagePath } from "../../catalog/images/image-files.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { applyInboxPayload } from "../appliers/dispatch.ts";
import type { ReceivedEvent } from "../appliers/received-event.ts";
import { type CloudSettings, heartbeatMsOf } from "../connection/settings.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import { canonicalRevision, parseRevision } from "../contract/revisions.ts";
import { keptEventTypes } from "../kept-changes.ts";
import { createSyncLog, createSyncLogOnce } from "../log/sync-log.ts";
import { noteTypes, readNote } from "../outgoing/notes.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import { findCheckpoint, storeCheckpoint } from "../queue/checkpoints.ts";
import { syncFailureMessage } from "../queue/failures.ts";
import { waitingStatuses } from "../queue/rows.ts";
import { storedLink } from "../transport/cloud-request.ts";
import { hydrateCloudImageAssets } from "./asset-download.ts";
import type { ImageOwner } from "./image-owners.ts";
import { imageSyncPayloadFingerprint, isImageEventType } from "./image-payload.ts";
import { openImageEvent, withReceivedImage } from "./image-reception.ts";
import { storedImageFingerprint } from "./local-images.ts";
import { type Projection, walkMediaManifest } from "./manifest.ts";

export interface MediaReconciliation {
  /** False if the cloud has no manifest. */
  supported: boolean;
  inspectedCount: number;
  repairedCount: number;
  preservedLocalCount: number;
  /** Those of the preserved images whose local change waited in the outbox. */
  queuedChanges: ImageAggregates[];
}

/** One image, under every id that the cloud has for it. */
interface ImageAggregates {
  aggregateType: string;
  aggregateIds: string[];
}

const noCounts = { inspectedCount: 0, repairedCount: 0, preservedLocalCount: 0 };
export const notReconciled: MediaReconciliation = { supported: true, ...noCounts, queuedChanges: [] };

let lastWalkMs: number | null = null;

/** The walk costs a request per 50 images, which is too much for the run that follows every sale. */
export async function reconcileMediaOncePerHeartbeat(settings: CloudSettings): Promise<MediaReconciliation> {
  const isDue = lastWalkMs === null || Math.abs(now().getTime() - lastWalkMs) >= heartbeatMsOf(settings);
  return isDue ? reconcileCloudMediaProjections(settings) : notReconciled;
}

/** The caller holds the single flight. Repairs that were made before a failure stay. */
export async function reconcileCloudMediaProjections(settings: CloudSettings): Promise<MediaReconciliation> {
  const counts = { ...noCounts };
  const queuedChanges: ImageAggregates[] = [];
  const enabledTypes = enabledIncomingEventTypes(settings.modulesJson).filter(isImageEventType);
  const isConnected = settings.apiUrl && settings.encryptedDeviceToken;
  if (enabledTypes.length === 0 || !isConnected) return { supported: true, ...counts, queuedChanges };
  const link = await storedLink(settings);
  lastWalkMs = now().getTime();
  const supported = await walkMediaManifest(link, settings.storeId, async (page) => {
    const candidates: Projection[] = [];
    for (const projection of page.filter(({ eventType }) => enabledTypes.includes(eventType))) {
      counts.inspectedCount++;
      const image = await differingImage(projection).catch(passingOver(projection));
      if (!image) continue;
      if (hasQueuedChange(image)) {
        queuedChanges.push(image);
        counts.preservedLocalCount++;
      } else candidates.push(projection);
    }
    await hydrateCloudImageAssets(settings, candidates, async (hydrated) => {
      for (const projection of hydrated) {
        const outcome = await repair(projection).catch(passingOver(projection));
        if (outcome) counts[outcome === "REPAIRED" ? "repairedCount" : "preservedLocalCount"]++;
      }
    });
  });
  if (supported && counts.repairedCount + counts.preservedLocalCount > 0) {
    createSyncLog("INFO", `Réconciliation média Cloud terminée: ${counts.repairedCount} réparé(s).`, counts);
  }
  return { supported, ...counts, queuedChanges };
}

/** The walk comes before the push. An image that the push has confirmed since waits for nothing any more. */
export function withoutConfirmedChanges(media: MediaReconciliation): MediaReconciliation {
  const queuedChanges = media.queuedChanges.filter(hasQueuedChange);
  const confirmedCount = media.queuedChanges.length - queuedChanges.length;
  return { ...media, queuedChanges, preservedLocalCount: media.preservedLocalCount - confirmedCount };
}

const eventOf = ({ eventType, storeId, payload }: Projection): ReceivedEvent => ({
  changeType: eventType,
  sourceStoreId: storeId,
  payloadJson: canonicalJson(payload),
});

const invalidProjection = (message: string) => new AppError("CLOUD_MEDIA_PROJECTION_INVALID", message);

/** Null if the local image needs no repair. */
async function differingImage(projection: Projection): Promise<ImageAggregates | null> {
  const event = eventOf(projection);
  const expected = imageSyncPayloadFingerprint(event.payloadJson);
  if (!expected) {
    throw invalidProjection("La projection média Cloud ne contient ni suppression ni référence R2 valide.");
  }
  const { owner } = openImageEvent(event, projection.eventType);
  if (!owner) throw invalidProjection("La projection d’image produit Cloud est invalide.");
  // A file or an address that the owner chose for the logo is theirs to replace.
  if (owner.currentPath && !isManagedCatalogImagePath(owner.currentPath)) return null;
  const stored = await storedImageFingerprint(owner.currentPath);
  if (stored === expected || isKeptHere(projection, stored) || isReplacedUnderOtherId(projection, owner)) return null;
  return { aggregateType: projection.aggregateType, aggregateIds: [projection.aggregateId, ...owner.aggregateIds] };
}

/** An image that is malformed, foreign or still without its product must not end the run: the push comes after it. */
const passingOver =
  ({ eventType, aggregateType, aggregateId, cloudEventId }: Projection) =>
  (error: unknown): null => {
    if (!(error instanceof AppError || error instanceof ZodError)) throw error;
    const metadata = { phase: "MEDIA_RECONCILIATION", eventType, aggregateType, aggregateId };
    createSyncLogOnce(`media-passed-over:${cloudEventId}`, "WARNING", syncFailureMessage(error), metadata);
    return null;
  };

/** An image that was chosen here and may not be sent has no outbox row to defend it. */
const isKeptHere = ({ eventType, aggregateId }: Projection, stored: string | null): boolean =>
  stored !== null &&
  keptEventTypes().includes(eventType) &&
  readNote(noteTypes.image(eventType), aggregateId) !== stored;

/** Of two aggregates for one image, the later one holds. Each would otherwise undo the other at every walk. */
function isReplacedUnderOtherId({ aggregateType, aggregateId, storeRevision }: Projection, owner: ImageOwner): boolean {
  const revision = parseRevision(stringValue(storeRevision)) ?? 0n;
  const revisionOf = (id: string) =>
    parseRevision(findCheckpoint({ aggregateType, aggregateId: id })?.lastStoreRevision);
  return owner.aggregateIds.some((id) => id !== aggregateId && (revisionOf(id) ?? 0n) > revision);
}

function hasQueuedChange({ aggregateType, aggregateIds }: ImageAggregates): boolean {
  const ofImage = { aggregateType, aggregateId: is({ in: aggregateIds }) };
  return getDatabaseClient().count("SyncOutbox", { ...ofImage, status: is({ in: waitingStatuses }) }) > 0;
}

/** No image is queued while the single flight is held, so a change since the inspection shows on the clock. */
async function repair(projection: Projection): Promise<"REPAIRED" | "PRESERVED"> {
  const event = eventOf(projection);
  const aggregateVersion = canonicalRevision(stringValue(projection.aggregateVersion));
  const kept = new AppError("SYNC_LOCAL_CHANGES_PENDING", "Le média local est conservé en attente de synchronisation.");
  try {
    await withReceivedImage(event, projection.eventType, (files) =>
      transaction(() => {
        if (hasPendingLocalChanges() || isBelowCheckpoint(projection, aggregateVersion)) throw kept;
        applyInboxPayload(event, files);
        if (aggregateVersion) storeCheckpoint({ ...receiptOf(projection), aggregateVersion });
      }),
    );
    return "REPAIRED";
  } catch (error) {
    if (error === kept) return "PRESERVED";
    throw error;
  }
}

function isBelowCheckpoint(projection: Projection, aggregateVersion: string | null): boolean {
  const checkpoint = findCheckpoint(projection);
  if (!checkpoint) return false;
  return aggregateVersion === null || BigInt(aggregateVersion) < (parseRevision(checkpoint.cloudVersion) ?? 0n);
}

const receiptOf = ({ aggregateType, aggregateId, payloadHash, cloudEventId, storeRevision }: Projection) => ({
  aggregateType,
  aggregateId,
  payloadHash: hashValue(payloadHash),
  cloudEventId: cloudEventId.trim(),
  storeRevision: stringValue(storeRevision),
});
