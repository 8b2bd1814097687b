// An item never changes its kind, with one exception: a version may turn products back into services if it only undoes
// the version before it, and the products were never used as goods here.
import { getDatabaseClient } from "../../database/client.ts";
import { is, sql } from "../../database/layer/index.ts";
import { withoutGoods } from "../appliers/items.ts";
import type { ReceivedEvent } from "../appliers/received-event.ts";
import { plainDigest } from "../contract/digests.ts";
import { isChunkOf, payloadSchemaVersion } from "../contract/envelope.ts";
import { catalogBusinessEquivalent } from "../contract/projections.ts";
import { strictRevision } from "../contract/revisions.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { createSyncLogOnce } from "../log/sync-log.ts";
import { findCheckpoint } from "../queue/checkpoints.ts";
import type { EventSubject } from "../queue/stored-events.ts";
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
  receivedProof,
  sentProofs,
  withServicesOf,
} from "./catalog-versions.ts";
import { equalsLocalRows } from "./local-catalog.ts";

/**
 * Decides whether a received catalog version may turn local products back into services, and logs
 * the proof when it does. The check lines up three versions of a chunk: the received one, the
 * damaged one the checkpoint confirms, and the one before that. The outer two must be equal and
 * the middle one may differ from them just in kinds. The check reads without writing, and the log
 * function stores which events served as proof, so changing the products is left to the caller.
 * `hasConfirmedLegacyCategory` answers a separate question about sections from the same inbox
 * history.
 */
interface ServiceRestoration {
  productIds: string[];
  /** The version that did the damage. */
  previous: CatalogVersionProof;
  /** The version before that one, to which the received one returns. */
  original: CatalogVersionProof;
}

/** Call it before the event writes anything. Null if no product may become a service. */
export function verifiedHistoricalServiceRestorations(
  event: ReceivedEvent,
  serviceIds: readonly string[],
  storeId: string,
): ServiceRestoration | null {
  // Ids that are already services here, or unknown, are not among these. If nothing is left, there
  // is nothing to restore and the costlier checks are skipped.
  const goods = getDatabaseClient().many("Product", { id: is({ in: serviceIds }), kind: "PRODUCT" });
  const { sourceStoreId: cloudStoreId, aggregateId } = event;
  // An unreadable version becomes 0 and fails the test below. Version 3 is the lowest that can
  // pass, since it has a damaged version 2 and an original version 1 before it.
  const version = strictRevision(event.aggregateVersion) ?? 0n;
  if (goods.length === 0 || version < 3n || !event.remoteId || event.aggregateType !== catalogAggregateType) {
    return null;
  }
  if (!cloudStoreId || !isChunkOf(cloudStoreId, aggregateId) || !isCatalogAtRest()) return null;

  const subject = chunkSubject(cloudStoreId, aggregateId);
  const incoming = readCatalogPayload(event.payloadJson, cloudStoreId);
  const previous = predecessor(subject, version - 1n);
  if (!incoming || !previous) return null;
  // The received version plays the sound part here and its predecessor the damaged one. Once the
  // kinds are put back, the predecessor must equal the received version, so any other change in
  // it, such as a new name, ends the restoration.
  const { turned, corrected } = withServicesOf(incoming, previous.payload);
  const original = originalServiceDefinition(subject, incoming, version - 2n);
  if (!original || !catalogBusinessEquivalent(corrected, incoming)) return null;

  const isService = ({ id }: CatalogRow) => getDatabaseClient().count("Product", { id, storeId, kind: "SERVICE" }) > 0;
  // A product that is a service here already needs no restoring. It would also fail the comparison
  // with the damaged version, which calls it a product, and so block the others.
  const rows = turned.filter((row) => !isService(row));
  // The rows stand or fall together: if one of them was used as goods or differs locally, none is
  // restored.
  const areUntouched = equalsLocalRows({ ...previous.payload, rows }, storeId) && rows.every(wasNeverUsedAsGoods);
  // The ids are sorted because they go into the digest of the log id, which should not depend on
  // the order of rows in the payload.
  return rows.length > 0 && areUntouched ? { productIds: rows.map(({ id }) => id).sort(), previous, original } : null;
}

/**
 * The checkpoint must stand exactly one version before the received one. For version 6 it has to
 * be at 5; at 4 a version is missing in between, and the result is null.
 */
function predecessor(subject: EventSubject, version: bigint): CatalogVersionProof | null {
  const checkpoint = findCheckpoint({ aggregateType: catalogAggregateType, aggregateId: subject.aggregateId });
  return checkpoint && strictRevision(checkpoint.cloudVersion) === version
    ? confirmedVersion(subject, checkpoint)
    : null;
}

/**
 * Versions that are pending, failed or in quarantine prove nothing, and neither do those of
 * another store or payload schema.
 */
const appliedVersions = (sourceStoreId: string) =>
  ({
    status: "APPLIED",
    appliedAt: is({ not: null }),
    changeType: catalogEventType,
    schemaVersion: payloadSchemaVersion,
    sourceStoreId,
  }) as const;

/**
 * The checkpoint has moved past this version, so there is no confirmed hash to compare with. The
 * proof is instead a stored event of that version, received or sent from here, whose content
 * equals the received one.
 */
function originalServiceDefinition(subject: EventSubject, incoming: CatalogPayload, version: bigint) {
  const received = getDatabaseClient().many("SyncInbox", {
    ...appliedVersions(subject.cloudStoreId),
    aggregateType: catalogAggregateType,
    aggregateId: subject.aggregateId,
    aggregateVersion: String(version),
  });
  // `receivedProof` gives null for a payload it can't read, hence the `?.` below. Received
  // versions come first, so they are preferred when a sent one matches too.
  const proofs = [...received.map((row) => receivedProof(row, subject)), ...sentProofs(subject, version)];
  return proofs.find((proof) => catalogBusinessEquivalent(proof?.payload, incoming));
}

/** It may have been sold: a service is sold too, but without a variant, a cost or a return to stock. */
function wasNeverUsedAsGoods({ id: productId }: CatalogRow): boolean {
  const db = getDatabaseClient();
  const variant = { variantId: is({ not: null }) };
  // Either cost above zero is enough to show use as goods, while a cost of 0 or none at all is
  // what a sold service leaves behind.
  const costs = [{ unitCostSnapshotCents: is({ gt: 0 }) }, { costTotalSnapshotCents: is({ gt: 0 }) }];
  return (
    db.count("Product", { id: productId, ...withoutGoods, supplierId: null }) > 0 &&
    (mappedLocalId("Product", productId) ?? productId) === productId &&
    !db.one("ProductVariant", { productId }) &&
    !db.one("StockMovement", { productId }) &&
    !db.one("PurchaseItem", { productId }) &&
    !db.one("ReturnItem", { productId, or: [{ restockable: true }, variant] }) &&
    !db.one("SaleItem", { productId, or: [variant, ...costs] })
  );
}

export function recordHistoricalServiceRestoration(event: ReceivedEvent, restoration: ServiceRestoration): void {
  const { productIds, previous, original } = restoration;
  // Takes just the two ids, which keeps the whole catalog payload out of the log entry.
  const source = ({ inboxId, outboxId }: CatalogVersionProof) => ({ inboxId, outboxId });
  createSyncLogOnce(
    `catalog-service-restoration:${plainDigest([event.sourceStoreId, event.remoteId, productIds])}`,
    "INFO",
    "Types de services historiques rétablis sur preuves Cloud, sans modifier les ventes, annulations ni mouvements de stock.",
    {
      phase: "CATALOG_HISTORICAL_SERVICE_RESTORED",
      aggregateType: catalogAggregateType,
      aggregateId: event.aggregateId,
      aggregateVersion: event.aggregateVersion,
      remoteEventId: event.remoteId,
      cloudStoreId: event.sourceStoreId,
      changedCount: productIds.length,
      context: { ...source(previous), dependency: source(original) },
    },
  );
}

/** Whether an applied version carried this section without a kind, as workstations from before services did. */
export function hasConfirmedLegacyCategory(cloudStoreId: string, categoryId: string): boolean {
  const db = getDatabaseClient();
  // The text search only spares the parsing of versions that can't hold the section.
  const candidates = db.query<{ id: string }>(sql`
    SELECT id FROM SyncInbox
    WHERE changeType = ${catalogEventType} AND instr(payloadJson, ${`"id":${JSON.stringify(categoryId)}`}) > 0`);
  // A text hit proves little, as a product could carry the same id or the version may never have
  // been applied. Each candidate is therefore read again with the full filter and parsed before
  // its section is looked at.
  return candidates.some(({ id }) => {
    const version = db.one("SyncInbox", { id, ...appliedVersions(cloudStoreId) });
    // A candidate that fails the filter or can't be read counts as having no rows, so it proves
    // nothing and the search goes on.
    const rows = (version && readCatalogPayload(version.payloadJson, cloudStoreId)?.rows) ?? [];
    return rows.some((row) => row.entity === "CATEGORY" && row.id === categoryId && !("kind" in row));
  });
}
