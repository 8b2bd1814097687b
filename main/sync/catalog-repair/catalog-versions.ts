// A workstation from before services could turn them into goods in the cloud's journal. The repair of that damage acts
// only on proof, which this file reads from the stored versions of a catalog chunk.
import { type JsonObject, safeJsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { sha256 } from "../contract/digests.ts";
import type { Envelope } from "../contract/envelope.ts";
import { eventTypes } from "../contract/event-types.ts";
import { catalogBusinessProjection } from "../contract/projections.ts";
import { parseRevision } from "../contract/revisions.ts";
import { hasPendingLocalChanges } from "../queue/change-clock.ts";
import type { Checkpoint } from "../queue/checkpoints.ts";
import type { InboxRow } from "../queue/rows.ts";
import { waitingStatuses } from "../queue/rows.ts";
import { type EventSubject, inboxRowsOfEvent, isVersionOf, syncedOutboxRows } from "../queue/stored-events.ts";

export const catalogEventType = "CATALOG_SNAPSHOT_V1";
export const catalogAggregateType = eventTypes[catalogEventType].aggregateType;

export type CatalogRow = JsonObject & { entity: "CATEGORY" | "PRODUCT" | "VARIANT"; id: string };
export type CatalogPayload = Envelope<CatalogRow>;

/** One of the two ids is set: the version was received, or sent from here. */
export interface CatalogVersionProof {
  payload: CatalogPayload;
  inboxId: string | null;
  outboxId: string | null;
}

export const chunkSubject = (cloudStoreId: string, aggregateId: string): EventSubject => ({
  eventType: catalogEventType,
  aggregateId,
  cloudStoreId,
});

export function readCatalogPayload(payloadJson: string, cloudStoreId: string): CatalogPayload | null {
  const payload = safeJsonObject(payloadJson);
  const isValid = payload?.cloudStoreId === cloudStoreId && catalogBusinessProjection(payload) !== null;
  return isValid ? (payload as JsonObject & CatalogPayload) : null;
}

export const sameRowIn = ({ rows }: CatalogPayload, { entity, id }: CatalogRow): CatalogRow | undefined =>
  rows.find((row) => row.entity === entity && row.id === id);

/** Gives the kind SERVICE back to the rows that `damaged` calls products and `sound` calls services. */
export function withServicesOf(sound: CatalogPayload, damaged: CatalogPayload) {
  const turned = damaged.rows.filter(
    (row) => row.entity === "PRODUCT" && row.kind === "PRODUCT" && sameRowIn(sound, row)?.kind === "SERVICE",
  );
  const rows = damaged.rows.map((row) => (turned.includes(row) ? { ...row, kind: "SERVICE" } : row));
  return { turned, corrected: { ...damaged, rows } };
}

/** Nothing is repaired while a local change may be on its way to the cloud. */
export const isCatalogAtRest = (): boolean =>
  !hasPendingLocalChanges() &&
  getDatabaseClient().count("SyncOutbox", {
    eventType: catalogEventType,
    aggregateType: catalogAggregateType,
    status: is({ in: waitingStatuses }),
  }) === 0;

/**
 * The version that a checkpoint confirms. If the journal's copy of it is stored, that copy must agree with the
 * checkpoint and pass `isPlausible`. Until the copy is applied, only this workstation's own event proves the version.
 */
export function confirmedVersion(
  subject: EventSubject,
  checkpoint: Checkpoint,
  isPlausible: (copy: InboxRow) => boolean = () => true,
): CatalogVersionProof | null {
  const { payloadHash, lastEventId, lastStoreRevision } = checkpoint;
  const version = parseRevision(checkpoint.cloudVersion);
  const [copy, second] = inboxRowsOfEvent(lastEventId);
  if (!version || !payloadHash || !lastEventId || second) return null;
  if (copy) {
    const isThatVersion =
      isVersionOf(copy, subject) &&
      (copy.status === "APPLIED" || copy.status === "PENDING") &&
      parseRevision(copy.aggregateVersion) === version &&
      sha256(copy.payloadJson) === payloadHash;
    if (!isThatVersion || !isPlausible(copy)) return null;
    if (copy.status === "APPLIED" && copy.appliedAt && copy.storeRevision === lastStoreRevision) {
      return receivedProof(copy, subject);
    }
  }
  return sentProofs(subject, version, payloadHash)[0] ?? null;
}

export function receivedProof(
  { id, payloadJson }: InboxRow,
  { cloudStoreId }: EventSubject,
): CatalogVersionProof | null {
  const payload = readCatalogPayload(payloadJson, cloudStoreId);
  return payload && { payload, inboxId: id, outboxId: null };
}

/** This workstation's confirmed events that became the given version. */
export function sentProofs(subject: EventSubject, version: bigint, payloadHash?: string): CatalogVersionProof[] {
  const baseAggregateVersion = String(version - 1n);
  return syncedOutboxRows(subject, { baseAggregateVersion, payloadHash }).flatMap((row) => {
    const isIntact = row.syncedAt && row.payloadHash === sha256(row.payloadJson);
    const payload = isIntact && readCatalogPayload(row.payloadJson, subject.cloudStoreId);
    return payload ? [{ payload, inboxId: null, outboxId: row.id }] : [];
  });
}
