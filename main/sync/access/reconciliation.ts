// A received version of users and roles need not wait for unsent local changes: it is merged with them, and the result
// is published in place of the waiting rows. All of it happens in the transaction that applies the version.
import { readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { closeAsConverged } from "../conflicts/version-conflict.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { plainDigest, sha256 } from "../contract/digests.ts";
import type { LocalSyncEvent } from "../contract/envelope.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { collectionEvents } from "../outgoing/collections.ts";
import { aggregateOf, prepareUsersRbacSyncEvent } from "../outgoing/intentions.ts";
import { oweCollection } from "../outgoing/owed.ts";
import { checkpointVersion } from "../queue/checkpoints.ts";
import { enqueueLocalEvent, supersede } from "../queue/outbox.ts";
import type { InboxRow, OutboxRow } from "../queue/rows.ts";
import { type CapturePlan, captureRbacLocalIntent } from "./capture.ts";
import { accessCollection } from "./collection.ts";
import { rememberLocalCloudAccessReceipt } from "./confirmation.ts";
import { isCollision, mergeStatesOf } from "./merge-state.ts";
import { assertUsersRbacPublicationSafe, isPublicationReview } from "./overlay.ts";
import { confirmOwnAccessJournalReceipt, ownPublicationOf } from "./own-receipt.ts";
import {
  type AccessRow,
  type AccessVersion,
  accessAggregateType,
  accessEventType,
  entityTypeOf,
  identityOf,
  readAccessPayload,
  type UserRow,
  usersOf,
  validIncoming,
} from "./payload.ts";

export interface AccessRecovery {
  /** The version is this workstation's own publication, so there is nothing to apply. */
  isOwnReceipt: boolean;
  /** Call it once the row is applied and the checkpoint holds its version. */
  finish(): void;
}

/** For a received row whose aggregate has waiting outbox rows. Null if the row has to wait for them. */
export function beginAccessRecovery(row: InboxRow, settings: CloudSettings): AccessRecovery | null {
  if (!settings.storeId || !validIncoming(row, settings.storeId)) return null;
  const plan = captureRbacLocalIntent(row);
  const own = ownPublicationOf(row, settings);
  const isOwnReceipt = own !== null && confirmOwnAccessJournalReceipt(row, own);
  if (!plan) return isOwnReceipt ? { isOwnReceipt, finish() {} } : null;
  // An own publication that a later edit has replaced becomes the common value first. Otherwise the merge would take it
  // for the change of another workstation, in conflict with that edit.
  if (own?.status === "SUPERSEDED") rememberLocalCloudAccessReceipt(row.changeType, row.storeRevision, row.payloadJson);
  const originals = plan.originals.filter(({ outbox }) => !isOwnReceipt || outbox.id !== own.id);
  return {
    isOwnReceipt,
    finish() {
      if (originals.length > 0) reconcileCapturedRbacIntent({ ...plan, originals }, row);
    },
  };
}

function reconcileCapturedRbacIntent(plan: CapturePlan, row: AccessVersion): void {
  const replacements = queueReplacements(row.sourceStoreId);
  // A conflict stays open until the version that caused it has been merged.
  const conflictVersions = plan.originals.map(({ conflict }) => BigInt(conflict?.currentAggregateVersion ?? 0));
  if (conflictVersions.some((version) => version > BigInt(row.aggregateVersion))) return;
  const covered = replacementIdentities(plan, replacements);
  const carried = replacements.length > 0 ? plan.originals.flatMap(({ rows }) => rows) : [];
  if (!covered || !carried.every((original) => isCovered(original, covered, row.sourceStoreId))) {
    throw new AppError(
      "SYNC_USERS_RBAC_RECONCILIATION_PROOF_MISSING",
      "La reprise des anciens accès ne couvre pas toutes les intentions locales. Les données et les anciens messages sont conservés.",
    );
  }
  closeOriginals(plan, replacements, row);
}

/** Without the proof that a chunk needs, the next materialization holds it for review. The received version stays. */
function queueReplacements(cloudStoreId: string): OutboxRow[] {
  try {
    return transaction(() => collectionEvents(accessCollection, cloudStoreId).map(queueReplacement));
  } catch (error) {
    if (!isPublicationReview(error)) throw error;
    oweCollection(accessEventType);
    return [];
  }
}

function queueReplacement(event: LocalSyncEvent): OutboxRow {
  const prepared = prepareUsersRbacSyncEvent(event, { reconcile: true });
  if (!prepared) {
    throw new AppError(
      "SYNC_USERS_RBAC_PROJECTION_INVALID",
      "La reprise des accès ne contient aucune intention durable.",
    );
  }
  const row = enqueueLocalEvent(prepared);
  assertUsersRbacPublicationSafe(row.payloadJson);
  return row;
}

/**
 * Also holds the usernames, which stand for the local accounts that wait for theirs. Null unless every replacement is on
 * its way or has arrived, and no user or role is in two of them.
 */
function replacementIdentities({ originals }: CapturePlan, replacements: readonly OutboxRow[]): Set<string> | null {
  const isSound = (row: OutboxRow) =>
    !originals.some(({ outbox }) => outbox.id === row.id) &&
    row.payloadHash === sha256(row.payloadJson) &&
    (row.status === "SYNCED" || (isOnItsWay(row) && row.baseAggregateVersion === checkpointVersion(aggregateOf(row))));
  const rows = replacements.flatMap(({ payloadJson }) => readAccessPayload(readJson(payloadJson))?.rows ?? []);
  const identities = new Set(rows.map(identityOf));
  if (!replacements.every(isSound) || identities.size !== rows.length) return null;
  return new Set([...identities, ...usersOf(rows).map(usernameOf)]);
}

const usernameOf = ({ username }: UserRow): string => `username:${username}`;

const isOnItsWay = ({ status, failureClass }: OutboxRow): boolean =>
  status === "PENDING" || (status === "QUARANTINED" && failureClass === "REVIEW");

/** The merge may have given the row a cloud id, or found that the cloud has another account with its username. */
function isCovered(row: AccessRow, covered: ReadonlySet<string>, cloudStoreId: string): boolean {
  if (covered.has(identityOf(row)) || (row.entity === "USER" && covered.has(usernameOf(row)))) return true;
  const entityType = entityTypeOf(row);
  const mappings = getDatabaseClient().many("CloudEntityMap", { entityType, localId: row.id });
  const namesakes = mergeStatesOf(cloudStoreId)
    .filter((state) => state.entityType === entityType && state.localId === row.id)
    .filter(isCollision);
  return [...mappings, ...namesakes].some(({ cloudId }) => covered.has(identityOf({ ...row, id: cloudId })));
}

const phase = "USERS_RBAC_RECONCILED";

function closeOriginals(plan: CapturePlan, replacements: readonly OutboxRow[], row: AccessVersion): void {
  const evidence = evidenceOf(plan, replacements, row);
  for (const { outbox, conflict } of plan.originals) {
    supersede(
      outbox.id,
      "Intention locale conservée dans une nouvelle projection après fusion vérifiée des accès Cloud.",
      // A row that was under review is never pruned.
      outbox.failureClass,
    );
    if (conflict) closeAsConverged(conflict, phase, evidence);
  }
  createSyncLogOnce(
    `rbac-reconciled:${plainDigest(evidence)}`,
    "INFO",
    "Anciens conflits de transport des accès réconciliés. Les intentions locales et les divergences nécessitant vérification sont conservées.",
    {
      phase,
      sourceStoreId: row.sourceStoreId,
      aggregateType: accessAggregateType,
      aggregateId: row.aggregateId,
      aggregateVersion: row.aggregateVersion,
      storeRevision: row.storeRevision,
      inboxId: row.id,
      remoteEventId: row.remoteId,
      supersededOutboxIds: plan.originals.map(({ outbox }) => outbox.id),
      replacementOutboxIds: replacements.map(({ id }) => id),
      conflictCount: plan.originals.filter(({ conflict }) => conflict).length,
    },
  );
}

function evidenceOf(plan: CapturePlan, replacements: readonly OutboxRow[], row: AccessVersion) {
  const witness = ({ id, payloadJson }: OutboxRow) => ({ newestOutboxId: id, newestPayloadHash: sha256(payloadJson) });
  return {
    phase,
    cloudStoreId: row.sourceStoreId,
    aggregateId: row.aggregateId,
    incomingId: row.id,
    remoteEventId: row.remoteId,
    aggregateVersion: row.aggregateVersion,
    storeRevision: row.storeRevision,
    ...witness(plan.newest),
    otherChunkWitnesses: plan.otherChunks.map(({ aggregateId, newest }) => ({ aggregateId, ...witness(newest) })),
    replacements: replacements.map(({ id, aggregateId, payloadHash }) => ({ id, aggregateId, payloadHash })),
    originals: plan.originals.map(({ outbox: { id, payloadJson, idempotencyKey } }) => ({
      id,
      payloadHash: sha256(payloadJson),
      idempotencyKey,
    })),
  };
}
