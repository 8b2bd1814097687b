// Publishes the store for a new workstation. The events go through the ordinary outbox; only the manifest is sent here.
import { randomUUID } from "node:crypto";
import { parseStoredModules, storeBootstrapModules } from "../../../shared/cloud/modules.ts";
import { readJson, recordOrEmpty, stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { ensureLocalSettings, hasCloudIdentity, updateLocalSettings } from "../../sync/connection/settings.ts";
import { bootstrapEventPriority, enabledIncomingEventTypes, mayPush } from "../../sync/contract/event-types.ts";
import { parseRevision } from "../../sync/contract/revisions.ts";
import { createSyncLog } from "../../sync/log/sync-log.ts";
import { enqueueEnabledModuleSnapshots } from "../../sync/outgoing/materialize.ts";
import { inSlices, type Steps } from "../../sync/outgoing/slices.ts";
import { holdingSingleFlight } from "../../sync/run/single-flight.ts";
import { type CloudLink, cloudRequest, storedLink } from "../../sync/transport/cloud-request.ts";
import { capabilityListSchema, isConfirmed } from "../../sync/transport/reply.ts";
import { healthPath, notConfigured, refuseNoReply, requireSignedLink } from "../requests.ts";
import { ManifestChecksum, maxCloudBootstrapItems } from "./manifest.ts";
import { catchUpWithRevision, uploadEvents, uploadIncomplete } from "./upload.ts";

/**
 * Publishing has a fixed order: check the cloud, take the base revision, switch the modules on,
 * catch up, upload the store, then hash the uploaded events and send the manifest that names them.
 * The base revision comes before the upload, so that what other workstations change meanwhile lies
 * after it in the journal, where the new workstation reads on. Each step throws when it fails, so
 * no manifest is sent for an incomplete upload. The keys keep one order from queueWholeStore
 * through the checksum to the manifest, since the downloading side hashes the events in the order
 * it receives them.
 */
export async function prepareCloudStoreBootstrap(actorUserId: string, preferredLocalStoreId: string) {
  const settings = ensureLocalSettings();
  if (!settings.enabled || !hasCloudIdentity(settings)) {
    throw notConfigured("La connexion Cloud du magasin doit être complète avant de créer un accès poste.");
  }
  const link = await requireSignedLink(settings, "Ce poste administrateur doit être activé dans le Cloud.");
  await assertCloudBootstrapInfrastructureReady(link);
  const baseRevision = await fetchCloudBootstrapCheckpoint(link);

  // These modules stay on: the new workstation will exchange all of them with this one.
  const modulesJson = JSON.stringify(storeBootstrapModules(parseStoredModules(ensureLocalSettings().modulesJson)));
  // Asked for the modules about to be switched on, and before they are stored, so that a refusal
  // leaves the settings as they were.
  await assertMayPush(link, enabledIncomingEventTypes(modulesJson));
  updateLocalSettings({ modulesJson });
  // The new workstation does not read the journal before this revision. Records older than it
  // would therefore be published as current, and their changes would not reach that workstation.
  await catchUpWithRevision(baseRevision);
  const eventKeys = await uploadWholeStore(actorUserId, preferredLocalStoreId);

  const checksum = new ManifestChecksum();
  await inSlices(addConfirmedEvents(checksum, eventKeys));
  const bootstrapId = `bootstrap_${randomUUID().replaceAll("-", "")}`;
  // The revision is a bigint, which JSON cannot carry, so it travels as text. The digest may be
  // taken only now, when inSlices has run through all the events.
  await publishManifest({ bootstrapId, baseRevision: String(baseRevision), checksum: checksum.digest(), eventKeys });
  const published = { bootstrapSnapshotId: bootstrapId, itemCount: eventKeys.length };
  createSyncLog("INFO", `Snapshot d’activation Cloud publié: ${eventKeys.length} élément(s).`, published);
  return published;
}

const notReadyMessage = (status: number) => `Le serveur Cloud n’est pas prêt pour l’activation (HTTP ${status}).`;

/** Without its storage the cloud would give the new workstation a store without images. */
async function assertCloudBootstrapInfrastructureReady(link: CloudLink): Promise<void> {
  const failed = "CLOUD_ACTIVATION_PREFLIGHT_FAILED";
  // A missing reply and a refusal end in the same error code; the refusal keeps the cloud's own
  // message if it has one.
  const reply = await cloudRequest(link, healthPath).catch(refuseNoReply(failed));
  if (!isConfirmed(reply)) throw new AppError(failed, reply.message ?? notReadyMessage(reply.status));
  const { r2Configured, imageAssets } = recordOrEmpty(reply.body.storage);
  if (r2Configured === true && stringValue(imageAssets) === "cloudflare-r2") return;
  throw new AppError(
    "CLOUD_R2_NOT_READY",
    "Le serveur Cloud doit être mis à jour et Cloudflare R2 configuré avant de générer un code d’activation.",
  );
}

/** The revision from which the new workstation will read the journal. */
async function fetchCloudBootstrapCheckpoint(link: CloudLink): Promise<bigint> {
  const failed = "CLOUD_BOOTSTRAP_CHECKPOINT_FAILED";
  const reply = await cloudRequest(link, "/sync/bootstrap/checkpoint").catch(refuseNoReply(failed));
  // An unconfirmed reply and an unreadable revision both become null and share the refusal below.
  // The test is against null because a bigint of zero would count as false.
  const revision = isConfirmed(reply) ? parseRevision(stringValue(reply.body.baseRevision)) : null;
  if (revision !== null) return revision;
  throw new AppError(
    failed,
    reply.message ?? `Le Cloud n’a pas fourni de point de reprise valide (HTTP ${reply.status}).`,
  );
}

/**
 * A refused event would stay in quarantine, and hold back what this workstation receives about the same records.
 * An older cloud names no capabilities.
 */
async function assertMayPush(link: CloudLink, eventTypes: readonly string[]): Promise<void> {
  const failed = "CLOUD_ACTIVATION_PREFLIGHT_FAILED";
  const reply = await cloudRequest(link, "/sync/head").catch(refuseNoReply(failed));
  // A cloud that does not know this request cannot be asked, and the publication goes on without
  // the check.
  if (reply.status === 404 || reply.status === 405) return;
  if (!isConfirmed(reply)) throw new AppError(failed, reply.message ?? notReadyMessage(reply.status));
  const capabilities = capabilityListSchema.safeParse(reply.body.capabilities).data;
  // A list that does not parse leaves `capabilities` undefined and passes, while an empty list
  // that parses is still checked against each event type.
  if (!capabilities || eventTypes.every((type) => mayPush(type, capabilities))) return;
  throw new AppError(
    "CLOUD_BOOTSTRAP_NOT_ALLOWED",
    "Ce poste n’est pas autorisé à envoyer toutes les données du magasin. Générez le code sur le poste principal.",
  );
}

const maxUploads = 5;

/** Each sale for cash on another workstation changes the cash day. What was replaced meanwhile is queued anew. */
async function uploadWholeStore(actorUserId: string, preferredLocalStoreId: string): Promise<string[]> {
  // Each round queues the whole store again, and only the keys of the last round are returned. If
  // the rounds replace 2, 1 and 0 events, the third one's keys go into the manifest. A fifth round
  // that still has replacements throws.
  for (let upload = 1; ; upload++) {
    const eventKeys = await queueWholeStore(actorUserId, preferredLocalStoreId);
    const { replacedCount } = await uploadEvents(eventKeys);
    if (replacedCount === 0) return eventKeys;
    if (upload === maxUploads) throw uploadIncomplete(replacedCount);
  }
}

/** Returns the keys of the events, those of records before those that refer to them. */
async function queueWholeStore(actorUserId: string, preferredLocalStoreId: string): Promise<string[]> {
  // The single flight is held only while the events are queued; the upload starts after it is
  // released.
  const events = await holdingSingleFlight(() =>
    enqueueEnabledModuleSnapshots({ actorUserId, preferredLocalStoreId, force: true }),
  );
  // The sort is stable, so events of equal priority stay in the order in which they were queued.
  events.sort((a, b) => bootstrapEventPriority(a.eventType) - bootstrapEventPriority(b.eventType));
  // A Set keeps the first place of a repeated key: a, b, a becomes a, b. The download refuses a
  // snapshot that brings a key twice.
  const keys = [...new Set(events.map(({ idempotencyKey }) => idempotencyKey))];
  if (keys.length === 0) throw new AppError("CLOUD_BOOTSTRAP_EMPTY", "Aucune donnée du magasin n’a pu être préparée.");
  // The download has the same limit, so a larger snapshot could be published but not received.
  // Exactly 20,000 keys still pass.
  if (keys.length <= maxCloudBootstrapItems) return keys;
  throw new AppError(
    "CLOUD_BOOTSTRAP_TOO_LARGE",
    `Le snapshot contient ${keys.length} éléments; la limite V1 est ${maxCloudBootstrapItems}.`,
  );
}

/** Read after the upload, which replaces an image in its payload by a reference. */
function* addConfirmedEvents(checksum: ManifestChecksum, eventKeys: readonly string[]): Steps {
  for (const idempotencyKey of eventKeys) {
    const row = getDatabaseClient().one("SyncOutbox", { idempotencyKey });
    if (!row) {
      throw new AppError("CLOUD_BOOTSTRAP_UPLOAD_INCOMPLETE", `Élément de snapshot introuvable: ${idempotencyKey}.`);
    }
    const payload = readJson(row.payloadJson);
    if (!payload) {
      throw new AppError("CLOUD_BOOTSTRAP_PAYLOAD_INVALID", `Payload de snapshot invalide: ${idempotencyKey}.`);
    }
    // `add` takes its four members by name, so the row's other columns do not reach the hash.
    checksum.add({ ...row, payload });
    // Gives inSlices a place to pause after each event, as reading and hashing thousands of rows
    // is synchronous work.
    yield;
  }
}

async function publishManifest(manifest: {
  bootstrapId: string;
  baseRevision: string;
  checksum: string;
  eventKeys: string[];
}): Promise<void> {
  // The token is read again, since it may have been rotated during the upload.
  const link = await storedLink(ensureLocalSettings());
  const request = { body: manifest, timeout: "bulk", replySize: "bulk" } as const;
  const failed = "CLOUD_BOOTSTRAP_PUBLISH_FAILED";
  const reply = await cloudRequest(link, "/sync/bootstrap/publish", request).catch(refuseNoReply(failed));
  // The cloud must repeat the id just sent. A confirmation that names another snapshot counts as a
  // failure.
  if (isConfirmed(reply) && stringValue(reply.body.bootstrapId) === manifest.bootstrapId) return;
  throw new AppError(failed, reply.message ?? `Publication du snapshot refusée (HTTP ${reply.status}).`);
}
