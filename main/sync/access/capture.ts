// Before a received version is merged over changes that are still unsent, this proves that none of them can be lost:
// every waiting outbox row must be out of a push's hands, and the newest of each chunk must equal the local tables.
import { readJson, safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, oldestFirst } from "../../database/layer/index.ts";
import { type Conflict, provenVersionConflict } from "../conflicts/version-conflict.ts";
import { sha256 } from "../contract/digests.ts";
import { payloadSchemaVersion } from "../contract/envelope.ts";
import { usersRbacBusinessEquivalent } from "../contract/projections.ts";
import { strictRevision } from "../contract/revisions.ts";
import { collectionEvents } from "../outgoing/collections.ts";
import { checkpointVersion } from "../queue/checkpoints.ts";
import type { OutboxRow } from "../queue/rows.ts";
import { waitingStatuses } from "../queue/rows.ts";
import { accessCollection } from "./collection.ts";
import { isPublicationReview, overlayUsersRbacPublication } from "./overlay.ts";
import {
  type AccessPayload,
  type AccessRow,
  type AccessVersion,
  accessAggregateType,
  accessEventType,
  identityOf,
  readAccessPayload,
  validIncoming,
} from "./payload.ts";

interface CapturedRow {
  outbox: OutboxRow;
  rows: AccessRow[];
  /** The conflict that the row is in. */
  conflict: Conflict | null;
}

interface CapturedChunk {
  aggregateId: string;
  /** Oldest first. */
  originals: CapturedRow[];
  newest: OutboxRow;
}

export interface CapturePlan extends CapturedChunk {
  otherChunks: CapturedChunk[];
}

/** The chunks as the local tables give them now, by aggregate id. */
type LiveChunks = Map<string, AccessPayload | null>;

/** The received row must be the next version of its chunk. Null if anything is unproven. */
export function captureRbacLocalIntent({ aggregateId, sourceStoreId }: AccessVersion): CapturePlan | null {
  const live: LiveChunks = new Map(
    collectionEvents(accessCollection, sourceStoreId).map((event) => [
      String(event.aggregateId),
      readAccessPayload(event.payload),
    ]),
  );
  if ([...live.values()].includes(null)) return null;
  const chunks = [...waitingRowsByChunk(sourceStoreId)].map(([chunkId, rows]) => captureChunk(chunkId, rows, live));
  if (!chunks.every((chunk) => chunk !== null)) return null;
  const received = chunks.find((chunk) => chunk.aggregateId === aggregateId);
  return received ? { ...received, otherChunks: chunks.filter((chunk) => chunk !== received) } : null;
}

function waitingRowsByChunk(cloudStoreId: string): Map<string, OutboxRow[]> {
  const rows = getDatabaseClient().many(
    "SyncOutbox",
    {
      aggregateType: accessAggregateType,
      aggregateId: is({ startsWith: `${cloudStoreId}:` }),
      status: is({ in: waitingStatuses }),
    },
    { orderBy: oldestFirst },
  );
  return Map.groupBy(rows, ({ aggregateId }) => String(aggregateId));
}

/** Whether a queued chunk still tells what this workstation holds. A received version can change its users first. */
export function isStillTrue({ payloadJson }: Pick<OutboxRow, "payloadJson">): boolean {
  const intent = readAccessPayload(readJson(payloadJson));
  if (!intent) return true;
  const live = collectionEvents(accessCollection, intent.cloudStoreId).map(({ payload }) => readAccessPayload(payload));
  return hasSameRows(intent, live) || hasSameRows(intent, live.map(overlaid));
}

function captureChunk(aggregateId: string, waiting: OutboxRow[], live: LiveChunks): CapturedChunk | null {
  const current = live.get(aggregateId);
  const newest = waiting.at(-1);
  if (!current || !newest) return null;
  const intent = readAccessPayload(readJson(newest.payloadJson));
  const chunks = [...live.values()];
  if (!intent || !(hasSameRows(intent, chunks) || hasSameRows(intent, chunks.map(overlaid)))) return null;
  const originals = waiting.map((row) => captureRow(row, aggregateId, current.cloudStoreId));
  if (!originals.every((row) => row !== null)) return null;
  const carried = originals.flatMap(({ rows }) => rows);
  return areAllLive(carried, live) ? { aggregateId, originals, newest } : null;
}

/** Received users and roles move the rows behind them to another chunk, so each row is looked for in all chunks. */
function hasSameRows(intent: AccessPayload, chunks: readonly (AccessPayload | null)[]): boolean {
  const found = new Map(chunks.flatMap((chunk) => chunk?.rows ?? []).map((row) => [identityOf(row), row]));
  const rows = intent.rows.flatMap((row) => found.get(identityOf(row)) ?? []);
  return usersRbacBusinessEquivalent({ ...intent, rows }, intent);
}

function overlaid(payload: AccessPayload | null): AccessPayload | null {
  try {
    return overlayUsersRbacPublication(payload);
  } catch (error) {
    if (isPublicationReview(error)) return null;
    throw error;
  }
}

/** A row that was queued under its cloud id is found only in the overlay of the local chunks. */
function areAllLive(rows: readonly AccessRow[], live: LiveChunks): boolean {
  const areAllIn = (chunks: (AccessPayload | null)[]) => {
    const identities = new Set(chunks.flatMap((chunk) => chunk?.rows.map(identityOf) ?? []));
    return !chunks.includes(null) && rows.every((row) => identities.has(identityOf(row)));
  };
  const chunks = [...live.values()];
  return areAllIn(chunks) || areAllIn([...chunks, ...chunks.map(overlaid)]);
}

/** A row with any other failure needs a person, and a row that is SYNCING belongs to its push. */
const capturableFailures: Partial<Record<OutboxRow["status"], readonly (string | null)[]>> = {
  // A refused row keeps its class when the device is given the right to send it.
  PENDING: [null, "AUTH"],
  FAILED: ["NETWORK", "TRANSIENT", "LOCAL_CHANGES", "DEPENDENCY", "AUTH", "UNKNOWN"],
  CONFLICT: ["CONFLICT"],
  // What the device may not send must not keep out what the others send.
  QUARANTINED: ["REVIEW", "AUTH"],
};

function captureRow(outbox: OutboxRow, aggregateId: string, cloudStoreId: string): CapturedRow | null {
  const payload = readAccessPayload(readJson(outbox.payloadJson), cloudStoreId);
  const base = strictRevision(outbox.baseAggregateVersion);
  const confirmed = strictRevision(checkpointVersion({ aggregateType: accessAggregateType, aggregateId }));
  if (!payload || base === null || confirmed === null || base > confirmed) return null;
  if (outbox.eventType !== accessEventType || outbox.schemaVersion !== payloadSchemaVersion) return null;
  if (!capturableFailures[outbox.status]?.includes(outbox.failureClass)) return null;
  if (outbox.payloadHash && outbox.payloadHash !== sha256(outbox.payloadJson)) return null;

  const conflict = getDatabaseClient().one("SyncConflict", { outboxId: outbox.id, status: "OPEN" });
  const isProven =
    outbox.status === "CONFLICT" ? conflict && isProvenConflict(conflict, base, cloudStoreId) : !conflict;
  return isProven ? { outbox, rows: payload.rows, conflict } : null;
}

/** The version that won must be in the inbox. */
function isProvenConflict(conflict: Conflict, base: bigint, cloudStoreId: string): boolean {
  const winner = provenVersionConflict(conflict, cloudStoreId)?.remote;
  if (!winner || !validIncoming(winner, cloudStoreId)) return false;
  const announcedHash = safeJsonObject(conflict.remotePayloadJson)?.payloadHash;
  return (
    winner.aggregateVersion === conflict.currentAggregateVersion &&
    BigInt(winner.aggregateVersion) > base &&
    (typeof announcedHash !== "string" || announcedHash === sha256(winner.payloadJson))
  );
}
