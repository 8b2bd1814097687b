// Both workstations saved a chunk of the catalog, and the two differ only in local bookkeeping.
import { sha256 } from "../contract/digests.ts";
import { catalogBusinessProjection, localMembers } from "../contract/projections.ts";
import { parseRevision } from "../contract/revisions.ts";
import { type Checkpoint, findCheckpoint } from "../queue/checkpoints.ts";
import { supersede } from "../queue/outbox.ts";
import type { InboxRow } from "../queue/rows.ts";
import { receivedEventOf } from "../queue/stored-events.ts";
import { safeJsonObject } from "../transport/reply.ts";
import { closeAsConverged, logConvergence, receivedVersions, type VersionConflict } from "./version-conflict.ts";

/**
 * Used both as the resolution of the conflict and as the reason inside its proof.
 */
const resolution = "CATALOG_METADATA_MATCH";

/** The received version is not touched: if it still waits, the inbox applies it as usual. */
export function convergeCatalogs(sides: VersionConflict): void {
  // The proof is complete before anything is written, so a conflict that fails a condition keeps
  // its local row and stays open.
  const proof = proofOf(sides);
  if (!proof) return;
  const { conflict, local } = sides;
  supersede(
    local.id,
    "Projection de catalogue équivalente aux données métier Cloud; seules les métadonnées locales diffèrent.",
  );
  closeAsConverged(conflict, resolution, proof);
  logConvergence(
    "Conflit de catalogue résolu après vérification de l’égalité des données métier avec l’événement Cloud conservé.",
    { conflictId: conflict.id, ...proof },
  );
}

const versionOf = (row: InboxRow) => parseRevision(row.aggregateVersion);

/**
 * Gives null at the first condition that isn't met, and otherwise the evidence that goes to the
 * conflict and the log.
 */
function proofOf(sides: VersionConflict) {
  const { conflict, subject, local, remote } = sides;
  const checkpoint = findCheckpoint(conflict);
  const confirming = confirmingRow(sides, checkpoint);
  const confirmed = confirming && versionOf(confirming);
  // A received version above the confirmed one keeps the conflict open: with 3 confirmed, a
  // received 4 might hold other data. Revisions are compared as bigints, so 10 ranks above 9.
  if (!confirmed || receivedVersions(conflict).some((text) => (parseRevision(text) ?? 0n) > confirmed)) return null;
  const payload = safeJsonObject(local.payloadJson);
  const projection = catalogBusinessProjection(payload);
  const isEqual = ({ payloadJson }: InboxRow) => catalogBusinessProjection(safeJsonObject(payloadJson)) === projection;
  // Has to come before the comparison: two payloads without a projection would both give null and
  // pass as equal.
  if (!projection || payload?.cloudStoreId !== subject.cloudStoreId) return null;
  // The set holds one row when the winning version is also the confirming one. Otherwise both must
  // equal the local data.
  if (![...new Set([remote, confirming])].every(isEqual)) return null;
  return {
    reason: resolution,
    cloudStoreId: subject.cloudStoreId,
    outboxId: local.id,
    remoteInboxId: remote.id,
    remoteEventId: remote.remoteId,
    aggregateType: conflict.aggregateType,
    aggregateId: conflict.aggregateId,
    baseAggregateVersion: conflict.baseAggregateVersion,
    currentAggregateVersion: conflict.currentAggregateVersion,
    originalConflictVersion: conflict.currentAggregateVersion,
    confirmedVersion: confirmed.toString(),
    confirmedRemoteEventId: confirming.remoteId,
    confirmedRemoteInboxId: confirming.id,
    remoteStatus: remote.status,
    checkpointVersion: checkpoint?.cloudVersion ?? "0",
    checkpointLastEventId: checkpoint?.lastEventId ?? null,
    rowCount: (payload.rows as unknown[]).length,
    ignoredRowMetadata: localMembers,
    businessProjectionSha256: sha256(projection),
    localPayloadSha256: sha256(local.payloadJson),
    remotePayloadSha256: sha256(remote.payloadJson),
    confirmedPayloadSha256: sha256(confirming.payloadJson),
  };
}

/** The version that won the conflict, or the later one that was applied here since. */
function confirmingRow({ conflict, subject, remote }: VersionConflict, checkpoint: Checkpoint | null): InboxRow | null {
  // The received event must have exactly the version that the conflict names. Without a
  // checkpoint, the known version counts as 0.
  const winning = parseRevision(conflict.currentAggregateVersion);
  const known = parseRevision(checkpoint?.cloudVersion ?? "0");
  if (!winning || known === null || versionOf(remote) !== winning) return null;
  // An event that still waits must be ahead of the checkpoint: version 5 qualifies while 4 is
  // known, but not once 5 is.
  if (remote.status === "PENDING" || remote.status === "FAILED") return known < winning ? remote : null;
  if (remote.status !== "APPLIED" || !checkpoint || known < winning) return null;
  // The same number isn't enough: the checkpoint must also name this very event.
  if (known === winning) return checkpoint.lastEventId === remote.remoteId ? remote : null;
  // If version 5 won and the checkpoint stands at 7, the event it names takes over, provided that
  // it was applied and has version 7 itself.
  const later = receivedEventOf(subject, checkpoint.lastEventId);
  return later?.status === "APPLIED" && versionOf(later) === known ? later : null;
}
