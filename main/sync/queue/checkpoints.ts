// A checkpoint is the newest version of an aggregate that the cloud confirmed or that was applied from it.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { canonicalRevision, parseRevision } from "../contract/revisions.ts";

export type Checkpoint = Row<"SyncAggregateCheckpoint">;

export interface AggregateKey {
  aggregateType: string;
  aggregateId: string;
}

export interface CheckpointReceipt extends AggregateKey {
  aggregateVersion: string;
  payloadHash: string | null;
  cloudEventId: string | null;
  storeRevision?: string | null | undefined;
}

export const findCheckpoint = ({ aggregateType, aggregateId }: AggregateKey): Checkpoint | null =>
  getDatabaseClient().one("SyncAggregateCheckpoint", { aggregateType, aggregateId });

/** The base version of a new event: "0" until the cloud has confirmed one. */
export const checkpointVersion = (aggregate: AggregateKey): string => findCheckpoint(aggregate)?.cloudVersion ?? "0";

/** Moves a checkpoint forward, never back. A version that is not a number changes nothing. */
export function confirmCloudAggregateCheckpoint(receipt: CheckpointReceipt): "UNCHANGED" | "STALE" | "ADVANCED" {
  const version = parseRevision(receipt.aggregateVersion);
  if (version === null) return "UNCHANGED";
  const checkpoint = findCheckpoint(receipt);
  if (checkpoint) {
    const known = parseRevision(checkpoint.cloudVersion);
    if (known === null || known === version) return "UNCHANGED";
    if (known > version) return "STALE";
  }
  storeCheckpoint({ ...receipt, aggregateVersion: version.toString() });
  return "ADVANCED";
}

/** Writes a checkpoint without comparing. A revision belongs to one version, so a receipt without one clears it. */
export function storeCheckpoint({ aggregateType, aggregateId, ...receipt }: CheckpointReceipt): void {
  const values = {
    cloudVersion: receipt.aggregateVersion,
    payloadHash: receipt.payloadHash,
    lastEventId: receipt.cloudEventId,
    lastStoreRevision: canonicalRevision(receipt.storeRevision),
  };
  getDatabaseClient().upsert(
    "SyncAggregateCheckpoint",
    ["aggregateType", "aggregateId"],
    { aggregateType, aggregateId, ...values },
    values,
  );
}
