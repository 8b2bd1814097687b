// Both workstations changed a sale in the same way: each cancelled it, or took back another article of it. Money is
// involved, so the proof is strict: the cloud must be exactly one version ahead, and nothing else may have happened to the
// sale on either side. How much of it has come back does not count: every workstation tells that from the returns.
import { alikeMessages } from "../../../shared/cloud/messages.ts";
import { safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { sha256 } from "../contract/digests.ts";
import { operationalBusinessProjection, stableJson } from "../contract/projections.ts";
import { strictRevision } from "../contract/revisions.ts";
import { findCheckpoint } from "../queue/checkpoints.ts";
import { waitingStates } from "../queue/due-rows.ts";
import { supersede } from "../queue/outbox.ts";
import { type InboxRow, previousFailure } from "../queue/rows.ts";
import type { EventSubject } from "../queue/stored-events.ts";
import { closeAsConverged, logConvergence, receivedVersions, type VersionConflict } from "./version-conflict.ts";

/**
 * Closes a conflict over a sale without asking anyone when both sides left it with the same
 * business content. Each payload is reduced to a comparable text, then the local queue and the
 * cloud's versions must show that nothing else happened. A failed check returns before the first
 * write, so the conflict stays open. Once all hold, the local row is superseded, the conflict is
 * closed with the proof, and an inbox row that waited for the local change becomes due again.
 */
const cancellation = {
  phase: "SALE_CANCELLATION_CONVERGENCE",
  resolution: "SALE_CANCELLATION_EQUIVALENT",
  reason: alikeMessages.cancellation,
  message:
    "Deux annulations strictement équivalentes ont convergé. Les ventes, paiements et mouvements de stock sont conservés.",
} as const;

const otherChange = {
  phase: "SALE_CONVERGENCE",
  resolution: "SALE_EQUIVALENT",
  reason: alikeMessages.sale,
  message: "Deux versions identiques d’une vente ont été réunies.",
} as const;

export function convergeSales(sides: VersionConflict): void {
  const { conflict, subject, local, remote } = sides;
  const sale = businessOf(local.payloadJson, subject);
  // A cloud payload that is not this sale gives undefined, which never equals the local text, so
  // it ends the attempt just as a difference would.
  if (!sale || sale.projection !== businessOf(remote.payloadJson, subject)?.projection) return;
  if (!isOnlyLocalState(sides) || !isNextAndLastVersion(sides)) return;

  // The compared texts include the status, so the local one speaks for both sides.
  const { reason, message, ...kind } = sale.status === "CANCELLED" ? cancellation : otherChange;
  const proof = { ...kind, ...proofOf(sides, sale.projection) };
  supersede(local.id, reason);
  closeAsConverged(conflict, kind.resolution, proof);
  if (isHeldByLocalChanges(remote)) {
    getDatabaseClient().update("SyncInbox", { id: remote.id }, { status: "PENDING", nextRetryAt: null });
  }
  logConvergence(message, proof);
}

const refundStatuses = ["PARTIALLY_REFUNDED", "REFUNDED"];

/** Null unless the payload is this sale. */
function businessOf(payloadJson: string, subject: EventSubject) {
  const projection = operationalBusinessProjection(subject.eventType, safeJsonObject(payloadJson));
  if (!projection) return null;
  const business: { cloudStoreId: string; rows: [{ id: string; status: string }] } = JSON.parse(projection);
  const [sale] = business.rows;
  // This changes the object inside business, so it reaches the text built below. With
  // PARTIALLY_REFUNDED here and REFUNDED in the cloud, both become PAID and can match, while
  // CANCELLED still differs from PAID.
  if (refundStatuses.includes(sale.status)) sale.status = "PAID";
  const { id, status } = sale;
  const isSubject = business.cloudStoreId === subject.cloudStoreId && id === subject.aggregateId;
  const text = stableJson(business);
  return isSubject && text ? { status, projection: text } : null;
}

/**
 * A payload stored without a hash passes, but one with a hash must still match it. Another waiting
 * row of the aggregate would be a change that the comparison does not cover.
 */
const isOnlyLocalState = ({ conflict, local }: VersionConflict): boolean =>
  (!local.payloadHash || local.payloadHash === sha256(local.payloadJson)) &&
  waitingStates(conflict).every(({ id }) => id === local.id);

function isNextAndLastVersion({ conflict, remote }: VersionConflict): boolean {
  const base = strictRevision(conflict.baseAggregateVersion);
  if (base === null) return false;
  const next = base + 1n;
  // With base 4, both the conflict and the received row must name 5. A version that reads as null
  // fails as well.
  if ([conflict.currentAggregateVersion, remote.aggregateVersion].some((text) => strictRevision(text) !== next)) {
    return false;
  }
  const isUpToNext = (version: bigint | null) => version !== null && version <= next;
  if (!receivedVersions(conflict).map(strictRevision).every(isUpToNext)) return false;

  const checkpoint = findCheckpoint(conflict);
  const known = strictRevision(checkpoint?.cloudVersion ?? "0");
  // Not applied yet, so the checkpoint must still stand at the base, 4 in that example. A missing
  // checkpoint is read as 0.
  if (remote.status !== "APPLIED") {
    return (
      known === base && (remote.status === "PENDING" || remote.status === "FAILED" || isHeldByLocalChanges(remote))
    );
  }
  // Once applied, the checkpoint must stand at 5 and name this very event with the same payload
  // hash, or another event has moved it.
  return (
    remote.appliedAt !== null &&
    known === next &&
    checkpoint?.lastEventId === remote.remoteId &&
    checkpoint.payloadHash === sha256(remote.payloadJson)
  );
}

/** Earlier versions stored these texts as a failure. Now a row that waits for local changes stays pending. */
const localChangesErrors: readonly (string | null)[] = [
  "Des modifications locales doivent être conservées avant l’application Cloud.",
  "Une modification locale attend sa confirmation ou la résolution de son conflit.",
];

/**
 * Class and exact text must both match, so a row that failed for another reason is neither
 * accepted as proof nor set back to pending.
 */
const isHeldByLocalChanges = ({ status, failureClass, lastError }: InboxRow): boolean =>
  (status === "FAILED" || status === "QUARANTINED") &&
  (failureClass === "LOCAL_CHANGES" || failureClass === "UNKNOWN") &&
  localChangesErrors.includes(lastError);

const proofOf = ({ conflict, subject, local, remote }: VersionConflict, projection: string) => ({
  cloudStoreId: subject.cloudStoreId,
  conflictId: conflict.id,
  aggregateType: conflict.aggregateType,
  aggregateId: conflict.aggregateId,
  baseAggregateVersion: conflict.baseAggregateVersion,
  currentAggregateVersion: conflict.currentAggregateVersion,
  outboxId: local.id,
  inboxId: remote.id,
  remoteEventId: remote.remoteId,
  ...previousFailure(local),
  previousStatus: remote.status,
  context: { ...previousFailure(remote), firstFailedAt: remote.firstFailedAt },
  businessProjectionSha256: sha256(projection),
  localPayloadSha256: sha256(local.payloadJson),
  remotePayloadSha256: sha256(remote.payloadJson),
});
