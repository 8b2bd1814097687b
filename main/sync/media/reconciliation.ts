// The journal brings each image once. A file that is lost or damaged afterwards is repaired from the cloud's manifest.
// A local change always wins over a repair.
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { applyInboxPayload } from "../appliers/dispatch.ts";
import type { ReceivedEvent } from "../appliers/received-event.ts";
import { type CloudSettings, heartbeatMsOf } from "../connection/settings.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import { canonicalRevision, parseRevision } from "../contract/revisions.ts";
import { createSyncLog, createSyncLogOnce } from "../log/sync-log.ts";
import { waitingStatuses } from "../outgoing/owed.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import { findCheckpoint, storeCheckpoint } from "../queue/checkpoints.ts";
import { storedLink } from "../transport/cloud-request.ts";
import { hashValue, stringValue } from "../transport/reply.ts";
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
}

const noCounts = { inspectedCount: 0, repairedCount: 0, preservedLocalCount: 0 };

let lastWalkMs: number | null = null;

/** The walk costs a request per 50 images, which is too much for the run that follows every sale. */
export async function reconcileMediaOncePerHeartbeat(settings: CloudSettings): Promise<MediaReconciliation> {
  const isDue = lastWalkMs === null || Math.abs(now().getTime() - lastWalkMs) >= heartbeatMsOf(settings);
  return isDue ? reconcileCloudMediaProjections(settings) : { supported: true, ...noCounts };
}

/** The caller holds the single flight. Repairs that were made before a failure stay. */
export async function reconcileCloudMediaProjections(settings: CloudSettings): Promise<MediaReconciliation> {
  const counts = { ...noCounts };
  const enabledTypes = enabledIncomingEventTypes(settings.modulesJson).filter(isImageEventType);
  const link = settings.apiUrl && enabledTypes.length > 0 ? await storedLink(settings) : null;
  if (!link?.headers.Authorization) return { supported: true, ...counts };
  lastWalkMs = now().getTime();
  const supported = await walkMediaManifest(link, settings.storeId, async (page) => {
    const candidates: Projection[] = [];
    for (const projection of page.filter(({ eventType }) => enabledTypes.includes(eventType))) {
      counts.inspectedCount++;
      const finding = await inspect(projection);
      if (finding === "DIFFERS") candidates.push(projection);
      if (finding === "CHANGED_HERE") counts.preservedLocalCount++;
    }
    await hydrateCloudImageAssets(settings, candidates, async (hydrated) => {
      for (const projection of hydrated) counts[(await repair(projection)) ? "repairedCount" : "preservedLocalCount"]++;
    });
  });
  if (supported && counts.repairedCount + counts.preservedLocalCount > 0) {
    createSyncLog("INFO", `Réconciliation média Cloud terminée: ${counts.repairedCount} réparé(s).`, counts);
  }
  return { supported, ...counts };
}

const eventOf = ({ eventType, storeId, payload }: Projection): ReceivedEvent => ({
  changeType: eventType,
  sourceStoreId: storeId,
  payloadJson: canonicalJson(payload),
});

const invalidProjection = (message: string) => new AppError("CLOUD_MEDIA_PROJECTION_INVALID", message);

async function inspect(projection: Projection): Promise<"NOTHING_TO_DO" | "CHANGED_HERE" | "DIFFERS"> {
  const expected = imageSyncPayloadFingerprint(eventOf(projection).payloadJson);
  if (!expected)
    throw invalidProjection("La projection média Cloud ne contient ni suppression ni référence R2 valide.");
  const owner = ownerIfArrived(projection);
  if (!owner || (await storedImageFingerprint(owner.currentPath)) === expected) return "NOTHING_TO_DO";
  if (isReplacedUnderOtherId(projection, owner)) return "NOTHING_TO_DO";
  return hasUnpublishedChange(projection, owner) ? "CHANGED_HERE" : "DIFFERS";
}

/** The product may wait behind a conflict that only a push can end, so its absence must not end the run. */
function ownerIfArrived(projection: Projection): ImageOwner | null {
  const { eventType, aggregateType, aggregateId, cloudEventId } = projection;
  try {
    const { owner } = openImageEvent(eventOf(projection), eventType);
    if (!owner) throw invalidProjection("La projection d’image produit Cloud est invalide.");
    return owner;
  } catch (error) {
    if (!(error instanceof AppError) || error.code !== "SYNC_DEPENDENCY_MISSING") throw error;
    const metadata = { phase: "MEDIA_RECONCILIATION", eventType, aggregateType, aggregateId };
    createSyncLogOnce(`media-dependency:${cloudEventId}`, "WARNING", error.message, metadata);
    return null;
  }
}

/** Of two aggregates for one image, the later one holds. Each would otherwise undo the other at every walk. */
function isReplacedUnderOtherId({ aggregateType, aggregateId, storeRevision }: Projection, owner: ImageOwner): boolean {
  const revision = parseRevision(stringValue(storeRevision)) ?? 0n;
  const revisionOf = (id: string) =>
    parseRevision(findCheckpoint({ aggregateType, aggregateId: id })?.lastStoreRevision);
  return owner.aggregateIds.some((id) => id !== aggregateId && (revisionOf(id) ?? 0n) > revision);
}

function hasUnpublishedChange({ aggregateType, aggregateId }: Projection, { aggregateIds }: ImageOwner): boolean {
  const ofOwner = { aggregateType, aggregateId: is({ in: [aggregateId, ...aggregateIds] }) };
  return getDatabaseClient().count("SyncOutbox", { ...ofOwner, status: is({ in: waitingStatuses }) }) > 0;
}

/**
 * Returns false if the local image is kept. No image is queued while the single flight is held, so a change that came
 * after the inspection shows on the clock.
 */
async function repair(projection: Projection): Promise<boolean> {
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
    return true;
  } catch (error) {
    if (error === kept) return false;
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
