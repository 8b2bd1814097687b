// Cloud synchronisation. Its ids may refer to rows of other stores and tills, so none is a foreign key. Revisions are
// decimal texts, so that no reader loses precision.
import { bigint, boolean, id, insertedAt, int, table, text, time, writtenAt } from "../columns.ts";

/**
 * With every module off, a new connection exchanges nothing until modules are chosen. Rows keep
 * the text they were saved with, so a key added here later is absent from older rows, and their
 * reader must cope with that.
 */
const noModules = JSON.stringify({
  syncStoreSettings: false,
  syncRegistersDevices: false,
  sendSalesPayments: false,
  syncReturnsRefunds: false,
  sendCashSessions: false,
  sendStockMovements: false,
  sendAuditLogs: false,
  receiveProductsCatalog: false,
  syncCustomers: false,
  syncCustomerCreditLoyalty: false,
  syncSuppliers: false,
  syncPurchasesReceipts: false,
  syncTaxes: false,
  syncPromotionsCodes: false,
  receiveCustomersSuppliers: false,
  receivePromotionsTaxes: false,
  receiveUsersRolesPermissions: false,
  syncProductImages: false,
  syncStoreLogo: false,
  cloudBackup: false,
});

/**
 * enabled and autoSyncEnabled both start as false, so a new row starts no traffic by itself.
 * Convert revisions with BigInt before comparing them, because as texts "9" comes after "10". An
 * appliedRevision of "40" with a remoteHeadRevision of "45" means that this side is behind. Unlike
 * most tables, the id is a plain text without a default here, so the writer supplies it.
 */
export const CloudConnectionSettings = table({
  id: text(),
  enabled: boolean().default(false),
  apiUrl: text().optional(),
  organizationId: text().optional(),
  /** Ids of the cloud, not of this shop's rows. */
  storeId: text().optional(),
  deviceId: text().optional(),
  encryptedDeviceToken: text().optional(),
  autoSyncEnabled: boolean().default(false),
  autoSyncIntervalMinutes: int().default(5),
  modulesJson: text().default(noModules),
  pullCursor: text().optional(),
  appliedRevision: text().optional(),
  remoteHeadRevision: text().optional(),
  checkpointBaselineRevision: text().optional(),
  syncProtocolVersion: int().default(2),
  serverMinProtocolVersion: int().optional(),
  serverMaxProtocolVersion: int().optional(),
  lastConnectedAt: time().optional(),
  offlineSince: time().optional(),
  bootstrapState: text<"IDLE" | "ACTIVATING" | "APPLYING" | "COMPLETE" | "FAILED">().default("IDLE"),
  bootstrapSnapshotId: text().optional(),
  bootstrapStartedAt: time().optional(),
  bootstrapCompletedAt: time().optional(),
  lastSyncAt: time().optional(),
  lastSuccessfulSyncAt: time().optional(),
  lastError: text().optional(),
  createdAt: insertedAt(),
  updatedAt: writtenAt(),
});

/**
 * The gap between the two versions shows whether work is waiting: 12 against 9 means changes not
 * yet in the outbox, and equal numbers mean none. Set materializedVersion to the version read
 * before collecting the changes, not to the one current afterwards, or a change made in between
 * would be taken for done. Both are bigint values, which JSON.stringify refuses.
 */
export const SyncChangeState = table({
  id: text(),
  /** Incremented by triggers at every change to a synchronised table. */
  version: bigint().default(0n),
  /** The changes up to here are in the outbox. */
  materializedVersion: bigint().default(0n),
  lastMaterializedAt: time().optional(),
  lastReconciledAt: time().optional(),
  createdAt: insertedAt(),
  updatedAt: writtenAt(),
});

/**
 * Events waiting to be sent. The unique idempotencyKey refuses the same event a second time. A
 * sender claims a row with claimToken and leaseExpiresAt, so that a row left in "SYNCING" by a
 * crash can be found by its expired lease; compare the token before writing a result, or a late
 * sender could overwrite the work of the next one. The index on status, createdAt and id gives the
 * oldest first, with id deciding between equal times.
 */
export const SyncOutbox = table(
  {
    id: id(),
    eventType: text(),
    aggregateType: text().optional(),
    aggregateId: text().optional(),
    schemaVersion: int().default(1),
    operationId: text().optional(),
    actorUserId: text().optional(),
    baseAggregateVersion: text().optional(),
    payloadHash: text().optional(),
    payloadJson: text(),
    idempotencyKey: text(),
    status: text<"PENDING" | "SYNCING" | "SYNCED" | "SUPERSEDED" | "FAILED" | "CONFLICT" | "QUARANTINED">().default(
      "PENDING",
    ),
    retryCount: int().default(0),
    nextRetryAt: time().optional(),
    firstFailedAt: time().optional(),
    failureClass: text().optional(),
    claimedAt: time().optional(),
    claimToken: text().optional(),
    leaseExpiresAt: time().optional(),
    lastError: text().optional(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    syncedAt: time().optional(),
  },
  {
    unique: [["idempotencyKey"]],
    indexes: [
      ["status", "nextRetryAt"],
      ["status", "createdAt", "id"],
      ["status", "leaseExpiresAt"],
      ["eventType"],
      // Only of the unsent rows.
      ["eventType", "createdAt", "id"],
      ["aggregateType", "aggregateId"],
      ["createdAt"],
    ],
  },
);

/**
 * The receiving counterpart of SyncOutbox. Write storeRevision and storeRevisionNumber together:
 * sorted as text, "10" would come before "9", and changes would be taken in the wrong order. The
 * index on status and number finds waiting changes in order of revision. idempotencyKey may be
 * null here, though the outbox requires it, so not every row can be recognised by it.
 */
export const SyncInbox = table(
  {
    id: id(),
    changeType: text(),
    aggregateType: text().optional(),
    aggregateId: text().optional(),
    schemaVersion: int().default(1),
    operationId: text().optional(),
    actorUserId: text().optional(),
    sourceStoreId: text().optional(),
    sourceDeviceId: text().optional(),
    storeRevision: text().optional(),
    /** The revision again as a number, to sort by. */
    storeRevisionNumber: bigint().optional(),
    aggregateVersion: text().optional(),
    payloadJson: text(),
    status: text<"PENDING" | "APPLIED" | "SKIPPED" | "FAILED" | "BLOCKED_PROTOCOL" | "QUARANTINED">().default(
      "PENDING",
    ),
    remoteId: text().optional(),
    idempotencyKey: text().optional(),
    retryCount: int().default(0),
    nextRetryAt: time().optional(),
    firstFailedAt: time().optional(),
    failureClass: text().optional(),
    blockedAt: time().optional(),
    lastError: text().optional(),
    createdAt: insertedAt(),
    appliedAt: time().optional(),
  },
  {
    unique: [["idempotencyKey"]],
    indexes: [
      ["status", "nextRetryAt"],
      ["status", "storeRevisionNumber"],
      ["changeType", "status", "appliedAt"],
      ["aggregateType", "aggregateId"],
      ["createdAt"],
      ["remoteId"],
    ],
  },
);

/**
 * No column ties an entry to an outbox or inbox row, so an id needed to trace it has to go into
 * the message or metadataJson.
 */
export const SyncLog = table(
  {
    id: id(),
    level: text<"INFO" | "WARNING" | "ERROR">(),
    message: text(),
    metadataJson: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["createdAt"], ["level"]] },
);

/**
 * Translates ids between cloud and till. The type is part of the key because ids of different
 * types might coincide. A cloud id leads to at most one local row, but the other direction is only
 * indexed, so a search by localId may find several rows.
 */
export const CloudEntityMap = table(
  {
    id: id(),
    entityType: text(),
    localId: text(),
    cloudId: text(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["entityType", "cloudId"]], indexes: [["entityType", "localId"]] },
);

/**
 * One row for each aggregate, to be updated rather than added to; it starts from cloud version
 * "0". Versions and revisions are texts, so the index on lastStoreRevision suits exact matches,
 * while a range would follow the order of text and put "10" before "9".
 */
export const SyncAggregateCheckpoint = table(
  {
    id: id(),
    aggregateType: text(),
    aggregateId: text(),
    cloudVersion: text().default("0"),
    payloadHash: text().optional(),
    lastStoreRevision: text().optional(),
    lastEventId: text().optional(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["aggregateType", "aggregateId"]], indexes: [["lastStoreRevision"]] },
);

/**
 * Keeps just the latest fingerprint of each aggregate. Compare a new one with it before
 * overwriting, since afterwards nothing shows whether the aggregate had changed.
 */
export const SyncProjectionState = table(
  {
    id: id(),
    aggregateType: text(),
    aggregateId: text(),
    fingerprint: text(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["aggregateType", "aggregateId"]], indexes: [["updatedAt"]] },
);

/**
 * Keeps both payloads in the row, so a conflict can be judged without the outbox row it came from.
 * A base version of "4" against a current "6" shows that the local change was made on an older
 * state. The unique outboxId allows one conflict for each outbox row, so a repeated detection must
 * update it. Set resolvedAt along with the status, as neither follows the other.
 */
export const SyncConflict = table(
  {
    id: id(),
    outboxId: text().optional(),
    aggregateType: text(),
    aggregateId: text(),
    eventType: text(),
    baseAggregateVersion: text().optional(),
    currentAggregateVersion: text().optional(),
    localPayloadJson: text(),
    remotePayloadJson: text().optional(),
    remoteEventId: text().optional(),
    status: text<"OPEN" | "RESOLVED">().default("OPEN"),
    resolution: text().optional(),
    resolutionPayloadJson: text().optional(),
    detectedAt: insertedAt(),
    resolvedAt: time().optional(),
    resolvedByUserId: text().optional(),
  },
  {
    unique: [["outboxId"]],
    indexes: [
      ["status", "detectedAt"],
      ["aggregateType", "aggregateId"],
    ],
  },
);

/**
 * The key is the pair of cloud ids, with no id column, so a role of a cloud store is listed once
 * and reporting it again must update or skip the row. localRoleId is indexed to find the entries
 * of a local role.
 */
export const CloudRbacRoleReview = table(
  {
    cloudStoreId: text(),
    cloudRoleId: text(),
    localRoleId: text(),
    reason: text(),
    createdAt: insertedAt(),
  },
  { primary: ["cloudStoreId", "cloudRoleId"], indexes: [["localRoleId"]] },
);

/**
 * Remembers, for each entity of a cloud store, the last revision and state merged into the local
 * row. Digests can show that a value differs but cannot restore it. Compare lastStoreRevision as a
 * BigInt, or "9" would pass for newer than "10" and an older state could win.
 */
export const CloudRbacMergeState = table(
  {
    cloudStoreId: text(),
    entityType: text(),
    cloudId: text(),
    localId: text(),
    lastStoreRevision: text(),
    /** Digests only, never a password or PIN. */
    stateJson: text(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { primary: ["cloudStoreId", "entityType", "cloudId"], indexes: [["entityType", "localId"]] },
);
