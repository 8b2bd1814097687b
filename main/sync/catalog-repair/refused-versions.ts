// A version that turns services into products is refused and ends in quarantine, where it holds up all later versions
// of its chunk. This workstation then publishes the same version with its services back. Once the cloud has confirmed a
// newer version, the refused one is marked as applied without being applied.
import { productKindImmutableMessage } from "../../../shared/cloud/messages.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { is, oldestFirst } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { plainDigest, sha256, stablePayloadHash } from "../contract/digests.ts";
import { isChunkOf } from "../contract/envelope.ts";
import { catalogBusinessEquivalent } from "../contract/projections.ts";
import { parseRevision } from "../contract/revisions.ts";
import { boundStoreId } from "../identity/local-store.ts";
import { sanitizeCloudDiagnosticMetadata } from "../log/metadata-redaction.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { type Checkpoint, findCheckpoint } from "../queue/checkpoints.ts";
import { enqueueLocalEvent } from "../queue/outbox.ts";
import { type InboxRow, previousQuarantine } from "../queue/rows.ts";
import { isVersionOf } from "../queue/stored-events.ts";
import {
  type CatalogPayload,
  type CatalogRow,
  type CatalogVersionProof,
  catalogAggregateType,
  catalogEventType,
  chunkSubject,
  confirmedVersion,
  isCatalogAtRest,
  readCatalogPayload,
  sameRowIn,
  withServicesOf,
} from "./catalog-versions.ts";
import { matchesLocal } from "./local-catalog.ts";

/**
 * Finds quarantined catalog versions that were refused over a changed kind and works each one out
 * against the version its checkpoint confirms. `provenVersion` ties the two together, and
 * `relation` then picks the path: a predecessor leads to `queueCorrection`, a newer version to
 * `isCoveredByNewer` and `release`. One refused version passes through both in separate calls,
 * because the confirmed correction is what moves the checkpoint past it. Whatever can't be proven
 * stays in quarantine unchanged.
 */
interface RefusedVersion {
  row: InboxRow;
  payload: CatalogPayload;
  checkpoint: Checkpoint;
  /** The checkpoint's version, which the local catalog equals. */
  confirmed: CatalogVersionProof;
  /** How the confirmed version stands to the refused one. */
  relation: "PREDECESSOR" | "NEWER";
}

export function repairRefusedCatalogVersions(cloudStoreId: string): void {
  const rows = refusedRows(cloudStoreId);
  // With no refused rows this is false and the store is not looked up, so the usual call ends
  // after one query.
  const storeId = rows.length > 0 && boundStoreId(cloudStoreId);
  if (!storeId || !isCatalogAtRest()) return;
  transaction(() => {
    // Rows without proof drop out here, and the others go on.
    const refused = rows.flatMap((row) => provenVersion(row, cloudStoreId, storeId) ?? []);
    const correctedChunks = new Set<string | null>();
    for (const version of refused.filter(({ relation }) => relation === "PREDECESSOR")) {
      const { aggregateId } = version.row;
      // A chunk is marked once a correction is really queued. If the first candidate is turned
      // down, another refused row of the same chunk still gets its turn, but two corrections never
      // start from the same chunk in one run.
      if (!correctedChunks.has(aggregateId) && queueCorrection(version)) correctedChunks.add(aggregateId);
    }
    // A correction is a local change on its way, so the releases wait for it.
    if (correctedChunks.size === 0) refused.filter(isCoveredByNewer).forEach(release);
  });
}

/**
 * Rows are recognised by the start of their stored error. If the wording of that message changes,
 * rows refused under the old wording are no longer found.
 */
const refusedRows = (sourceStoreId: string): InboxRow[] =>
  getDatabaseClient()
    .many(
      "SyncInbox",
      { status: "QUARANTINED", lastError: is({ startsWith: productKindImmutableMessage }) },
      { orderBy: oldestFirst },
    )
    .filter(
      (row) =>
        isChunkOf(sourceStoreId, row.aggregateId) && isVersionOf(row, chunkSubject(sourceStoreId, row.aggregateId)),
    );

function provenVersion(row: InboxRow, cloudStoreId: string, storeId: string): RefusedVersion | null {
  const aggregateId = String(row.aggregateId);
  const payload = readCatalogPayload(row.payloadJson, cloudStoreId);
  const checkpoint = findCheckpoint({ aggregateType: catalogAggregateType, aggregateId });
  // For the refused version, `!version` below turns away both null and 0n. A checkpoint at 0n gets
  // past this function's own test, but `confirmedVersion` rejects it.
  const [version, known] = [parseRevision(row.aggregateVersion), parseRevision(checkpoint?.cloudVersion)];
  if (!payload?.rows.length || !checkpoint || !version || known === null) return null;
  // For a refused version 5, a checkpoint at 4 is the PREDECESSOR and one at 6 or later is NEWER.
  // At 3 there is a gap, and at 5 the checkpoint already stands at the refused version, so both
  // give null.
  const relation = known > version ? "NEWER" : known + 1n === version && "PREDECESSOR";
  if (!relation) return null;
  // The store revisions must tell the same order as the aggregate versions. If version 5 was
  // refused at store revision 12, a stored copy of version 4 must lie below 12 and a copy of
  // version 6 above it. The copy may not lie below the checkpoint's own store revision either,
  // where a missing one counts as 0.
  const isPlausible = (copy: InboxRow) => {
    const [refusedAt, copyAt] = [parseRevision(row.storeRevision), parseRevision(copy.storeRevision)];
    const checkpointAt = parseRevision(checkpoint.lastStoreRevision ?? "0");
    if (refusedAt === null || copyAt === null || checkpointAt === null || checkpointAt > copyAt) return false;
    return relation === "NEWER" ? copyAt > refusedAt : copyAt < refusedAt;
  };
  const confirmed = confirmedVersion(chunkSubject(cloudStoreId, aggregateId), checkpoint, isPlausible);
  // The proof also requires the local catalog to equal the confirmed version. Otherwise a
  // correction would publish something this workstation doesn't have.
  return confirmed && matchesLocal(confirmed.payload, storeId)
    ? { row, payload, checkpoint, confirmed, relation }
    : null;
}

const sourceOf = ({ inboxId, outboxId }: CatalogVersionProof) => ({
  source: inboxId ? "APPLIED_INBOX" : "CONFIRMED_OUTBOX",
  inboxId,
  outboxId,
});

/** Returns whether it queued one. The refused version must have changed nothing but those kinds. */
function queueCorrection({ row, payload, checkpoint, confirmed }: RefusedVersion): boolean {
  // If the refused version calls "Coupe" a product and the confirmed one calls it a service,
  // `corrected` equals the confirmed version and may be sent. If the name changed as well, the two
  // still differ and nothing is queued.
  const { turned, corrected } = withServicesOf(confirmed.payload, payload);
  if (turned.length === 0 || !catalogBusinessEquivalent(corrected, confirmed.payload)) return false;
  const { aggregateType, aggregateId, aggregateVersion, remoteId } = row;
  const { cloudStoreId } = payload;
  // These facts name the refused event, its exact content and the confirmed state it was judged
  // against. The same refusal therefore gives the same key in every run, which is how an earlier
  // correction is recognised below.
  const facts = [
    cloudStoreId,
    aggregateId,
    remoteId,
    aggregateVersion,
    sha256(row.payloadJson),
    checkpoint.payloadHash,
  ];
  const key = `catalog:historical-kind-repair:${plainDigest(facts)}`;
  // A correction that the cloud did not take would meet the same answer again.
  if (getDatabaseClient().count("SyncOutbox", { idempotencyKey: key }) > 0) return false;
  // The base is the refused version, not the older one the local catalog equals, because the cloud
  // already stands there. With version 5 refused, the correction is based on 5 and becomes 6, and
  // `sentProofs` later finds it by looking for base 5.
  const queued = enqueueLocalEvent({
    eventType: catalogEventType,
    aggregateType,
    aggregateId,
    operationId: key,
    idempotencyKey: key,
    baseAggregateVersion: aggregateVersion,
    payload: corrected,
  });
  createSyncLogOnce(
    `inbox-catalog-kind-correction:${stablePayloadHash(key)}`,
    "INFO",
    "Correction du type de services préparée à partir du catalogue Cloud confirmé. Le message historique reste bloqué jusqu’à confirmation du nouvel envoi.",
    sanitizeCloudDiagnosticMetadata({
      phase: "INBOX_CATALOG_KIND_CORRECTION",
      inboxId: row.id,
      aggregateType,
      aggregateId,
      aggregateVersion,
      baseAggregateVersion: aggregateVersion,
      currentAggregateVersion: checkpoint.cloudVersion,
      cloudStoreId,
      remoteEventId: remoteId,
      previousError: row.lastError,
      rowCount: payload.rows.length,
      changedCount: turned.length,
      context: sourceOf(confirmed),
      outboxId: queued.id,
    }),
  );
  return true;
}

/**
 * A row without a kind counts as a product, so going from no kind to SERVICE is a change, while
 * going from no kind to PRODUCT is not.
 */
const kindOf = (row: CatalogRow | undefined) => row?.kind ?? "PRODUCT";

/** The newer version holds every row of the refused one, and has changed the kind of at least one product. */
const isCoveredByNewer = ({ relation, payload, confirmed: { payload: newer } }: RefusedVersion): boolean =>
  relation === "NEWER" &&
  payload.rows.every((row) => sameRowIn(newer, row)) &&
  payload.rows.some((row) => row.entity === "PRODUCT" && kindOf(row) !== kindOf(sameRowIn(newer, row)));

/**
 * The log entry comes first and decides whether the row is touched, so a row is released at most
 * once. Entry and update must stay in the caller's transaction: an entry kept without its update
 * would block the release for good.
 */
function release({ row, payload, checkpoint, confirmed }: RefusedVersion): void {
  const isFirstRelease = createSyncLogOnce(
    `inbox-catalog-history-recovery:${sha256(row.id)}`,
    "INFO",
    "Ancien catalogue traité après vérification de sa couverture complète par une version Cloud plus récente déjà intégrée. Les produits et services locaux sont conservés.",
    {
      phase: "INBOX_CATALOG_HISTORY_RECOVERY",
      resolution: "CATALOG_HISTORICAL_SUPERSEDED",
      inboxId: row.id,
      changeType: row.changeType,
      aggregateType: row.aggregateType,
      aggregateId: row.aggregateId,
      aggregateVersion: row.aggregateVersion,
      currentAggregateVersion: checkpoint.cloudVersion,
      cloudStoreId: payload.cloudStoreId,
      storeRevision: row.storeRevision,
      lastStoreRevision: checkpoint.lastStoreRevision,
      remoteEventId: checkpoint.lastEventId,
      ...previousQuarantine(row),
      rowCount: payload.rows.length,
      currentRowCount: confirmed.payload.rows.length,
      context: sourceOf(confirmed),
    },
  );
  if (!isFirstRelease) return;
  // The status and `appliedAt` are set together because `appliedVersions` in
  // service-restoration.ts asks for both.
  const released = {
    status: "APPLIED",
    appliedAt: now(),
    failureClass: null,
    lastError: null,
    nextRetryAt: null,
  } as const;
  getDatabaseClient().update("SyncInbox", { id: row.id }, released);
}
