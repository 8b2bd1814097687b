CREATE TABLE "CloudConnectionSettings" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "enabled" BOOLEAN NOT NULL DEFAULT false,
  "apiUrl" TEXT,
  "organizationId" TEXT,
  "storeId" TEXT,
  "deviceId" TEXT,
  "encryptedDeviceToken" TEXT,
  "autoSyncEnabled" BOOLEAN NOT NULL DEFAULT false,
  "autoSyncIntervalMinutes" INTEGER NOT NULL DEFAULT 5,
  "modulesJson" TEXT NOT NULL DEFAULT '{"syncStoreSettings":false,"syncRegistersDevices":false,"sendSalesPayments":false,"syncReturnsRefunds":false,"sendCashSessions":false,"sendStockMovements":false,"sendAuditLogs":false,"receiveProductsCatalog":false,"syncCustomers":false,"syncCustomerCreditLoyalty":false,"syncSuppliers":false,"syncPurchasesReceipts":false,"syncTaxes":false,"syncPromotionsCodes":false,"receiveCustomersSuppliers":false,"receivePromotionsTaxes":false,"receiveUsersRolesPermissions":false,"syncProductImages":false,"syncStoreLogo":false,"cloudBackup":false}',
  "pullCursor" TEXT,
  "appliedRevision" TEXT,
  "remoteHeadRevision" TEXT,
  "checkpointBaselineRevision" TEXT,
  "syncProtocolVersion" INTEGER NOT NULL DEFAULT 2,
  "serverMinProtocolVersion" INTEGER,
  "serverMaxProtocolVersion" INTEGER,
  "lastConnectedAt" DATETIME,
  "offlineSince" DATETIME,
  "bootstrapState" TEXT NOT NULL DEFAULT 'IDLE',
  "bootstrapSnapshotId" TEXT,
  "bootstrapStartedAt" DATETIME,
  "bootstrapCompletedAt" DATETIME,
  "lastSyncAt" DATETIME,
  "lastSuccessfulSyncAt" DATETIME,
  "lastError" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);

CREATE TABLE "SyncOutbox" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "eventType" TEXT NOT NULL,
  "aggregateType" TEXT,
  "aggregateId" TEXT,
  "schemaVersion" INTEGER NOT NULL DEFAULT 1,
  "operationId" TEXT,
  "actorUserId" TEXT,
  "baseAggregateVersion" TEXT,
  "payloadHash" TEXT,
  "payloadJson" TEXT NOT NULL,
  "idempotencyKey" TEXT NOT NULL,
  "status" TEXT NOT NULL DEFAULT 'PENDING',
  "retryCount" INTEGER NOT NULL DEFAULT 0,
  "nextRetryAt" DATETIME,
  "firstFailedAt" DATETIME,
  "failureClass" TEXT,
  "claimedAt" DATETIME,
  "claimToken" TEXT,
  "leaseExpiresAt" DATETIME,
  "lastError" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "syncedAt" DATETIME
);
CREATE UNIQUE INDEX "SyncOutbox_idempotencyKey_key" ON "SyncOutbox" ("idempotencyKey");
CREATE INDEX "SyncOutbox_status_nextRetryAt_idx" ON "SyncOutbox" ("status", "nextRetryAt");
CREATE INDEX "SyncOutbox_eventType_idx" ON "SyncOutbox" ("eventType");
CREATE INDEX "SyncOutbox_createdAt_idx" ON "SyncOutbox" ("createdAt");

CREATE TABLE "SyncInbox" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "changeType" TEXT NOT NULL,
  "aggregateType" TEXT,
  "aggregateId" TEXT,
  "schemaVersion" INTEGER NOT NULL DEFAULT 1,
  "operationId" TEXT,
  "actorUserId" TEXT,
  "sourceStoreId" TEXT,
  "sourceDeviceId" TEXT,
  "storeRevision" TEXT,
  "storeRevisionNumber" BIGINT,
  "aggregateVersion" TEXT,
  "payloadJson" TEXT NOT NULL,
  "status" TEXT NOT NULL DEFAULT 'PENDING',
  "remoteId" TEXT,
  "idempotencyKey" TEXT,
  "retryCount" INTEGER NOT NULL DEFAULT 0,
  "nextRetryAt" DATETIME,
  "firstFailedAt" DATETIME,
  "failureClass" TEXT,
  "blockedAt" DATETIME,
  "lastError" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "appliedAt" DATETIME
);
CREATE UNIQUE INDEX "SyncInbox_idempotencyKey_key" ON "SyncInbox" ("idempotencyKey");
CREATE INDEX "SyncInbox_status_nextRetryAt_idx" ON "SyncInbox" ("status", "nextRetryAt");
CREATE INDEX "SyncInbox_changeType_idx" ON "SyncInbox" ("changeType");
CREATE INDEX "SyncInbox_createdAt_idx" ON "SyncInbox" ("createdAt");

CREATE TABLE "SyncLog" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "level" TEXT NOT NULL,
  "message" TEXT NOT NULL,
  "metadataJson" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "SyncLog_createdAt_idx" ON "SyncLog" ("createdAt");
CREATE INDEX "SyncLog_level_idx" ON "SyncLog" ("level");

CREATE TABLE "CloudEntityMap" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "entityType" TEXT NOT NULL,
  "localId" TEXT NOT NULL,
  "cloudId" TEXT NOT NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "CloudEntityMap_entityType_cloudId_key" ON "CloudEntityMap" ("entityType", "cloudId");
