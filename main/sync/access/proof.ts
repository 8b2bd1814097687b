// Proves what the cloud holds for a user or role, from the stored event that a checkpoint names.
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { readJson } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { ifGiven } from "../../database/layer/index.ts";
import { stablePayloadHash } from "../contract/digests.ts";
import { isChunkOf } from "../contract/envelope.ts";
import { parseRevision, positiveRevision } from "../contract/revisions.ts";
import { type Checkpoint, checkpointVersion } from "../queue/checkpoints.ts";
import { inboxRowsOfEvent, isVersionOf, syncedOutboxRows } from "../queue/stored-events.ts";
import type { CloudRecord } from "./merge-state.ts";
import {
  type AccessRow,
  accessAggregateType,
  accessEventType,
  entityTypeOf,
  readAccessPayload,
  rolesOf,
  validIncoming,
} from "./payload.ts";

interface Proof {
  row: AccessRow;
  storeRevision: string | null;
}

/** Null when nothing proves the row, or when the stored events are damaged or disagree. */
export function proofFor(record: CloudRecord): Proof | null {
  const { cloudStoreId, entityType, cloudId } = record;
  const proofs: Proof[] = [];
  for (const checkpoint of checkpointsAt(record)) {
    const witnesses = witnessesOf(checkpoint, record);
    if (!witnesses) return null;
    for (const witness of witnesses) {
      const payload = readAccessPayload(witness, cloudStoreId);
      if (!payload) return null;
      const row = payload.rows.find((row) => entityTypeOf(row) === entityType && row.id === cloudId);
      if (row) proofs.push({ row, storeRevision: checkpoint.lastStoreRevision });
    }
  }
  return new Set(proofs.map(canonicalJson)).size === 1 ? (proofs[0] ?? null) : null;
}

/**
 * A workstation that deletes a role leaves it out of its next version, and the others keep the role. The last version
 * that held it then tells what the cloud knew of it.
 */
export function proofOfDroppedRole(record: CloudRecord): Proof | null {
  const { cloudStoreId, entityType, cloudId, storeRevision } = record;
  const storeRevisionNumber = positiveRevision(storeRevision);
  if (entityType !== "Role" || !storeRevisionNumber) return null;
  const version = getDatabaseClient().one("SyncInbox", { status: "APPLIED", storeRevisionNumber });
  if (!version || !validIncoming(version, cloudStoreId)) return null;
  const current = checkpointVersion({ aggregateType: accessAggregateType, aggregateId: version.aggregateId });
  if ((parseRevision(current) ?? 0n) <= BigInt(version.aggregateVersion)) return null;
  const rows = readAccessPayload(readJson(version.payloadJson))?.rows ?? [];
  const row = rolesOf(rows).find(({ id }) => id === cloudId);
  return row ? { row, storeRevision } : null;
}

/** A record without a revision is looked for at every revision. */
function checkpointsAt({ cloudStoreId, storeRevision }: CloudRecord): Checkpoint[] {
  const where = { aggregateType: accessAggregateType, lastStoreRevision: ifGiven(storeRevision ?? undefined) };
  return getDatabaseClient()
    .many("SyncAggregateCheckpoint", where)
    .filter(({ aggregateId, lastEventId }) => lastEventId && isChunkOf(cloudStoreId, aggregateId))
    .filter(
      (checkpoint) => positiveRevision(checkpoint.cloudVersion) && positiveRevision(checkpoint.lastStoreRevision),
    );
}

/** The payloads of the checkpoint's version, as received or as sent from here. Null if its event is ambiguous. */
function witnessesOf(checkpoint: Checkpoint, { cloudStoreId, storeRevision }: CloudRecord): unknown[] | null {
  const { aggregateId, payloadHash } = checkpoint;
  const received = inboxRowsOfEvent(checkpoint.lastEventId);
  if (received.length > 1) return null;
  const subject = { eventType: accessEventType, aggregateId, cloudStoreId } as const;
  const applied = received
    .filter((row) => row.status === "APPLIED" && isVersionOf(row, subject))
    .filter((row) => row.aggregateVersion === checkpoint.cloudVersion)
    .filter((row) => storeRevision === null || row.storeRevision === storeRevision);
  const sent = payloadHash ? syncedOutboxRows(subject, { payloadHash }).slice(0, 2) : [];
  return [...applied, ...sent]
    .map(({ payloadJson }) => readJson(payloadJson) ?? null)
    .filter((payload) => !payloadHash || stablePayloadHash(payload) === payloadHash);
}
