CREATE TABLE "SyncAggregateCheckpoint" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "aggregateType" TEXT NOT NULL,
  "aggregateId" TEXT NOT NULL,
  "cloudVersion" TEXT NOT NULL DEFAULT '0',
  "payloadHash" TEXT,
  "lastStoreRevision" TEXT,
  "lastEventId" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "SyncAggregateCheckpoint_aggregateType_aggregateId_key" ON "SyncAggregateCheckpoint" ("aggregateType", "aggregateId");

CREATE TABLE "SyncConflict" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "outboxId" TEXT,
  "aggregateType" TEXT NOT NULL,
  "aggregateId" TEXT NOT NULL,
  "eventType" TEXT NOT NULL,
  "baseAggregateVersion" TEXT,
  "currentAggregateVersion" TEXT,
  "localPayloadJson" TEXT NOT NULL,
  "remotePayloadJson" TEXT,
  "remoteEventId" TEXT,
  "status" TEXT NOT NULL DEFAULT 'OPEN',
  "resolution" TEXT,
  "resolutionPayloadJson" TEXT,
  "detectedAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "resolvedAt" DATETIME,
  "resolvedByUserId" TEXT
);
CREATE UNIQUE INDEX "SyncConflict_outboxId_key" ON "SyncConflict" ("outboxId");
CREATE INDEX "SyncConflict_status_detectedAt_idx" ON "SyncConflict" ("status", "detectedAt");
CREATE INDEX "SyncConflict_aggregateType_aggregateId_idx" ON "SyncConflict" ("aggregateType", "aggregateId");

CREATE INDEX "SyncOutbox_status_leaseExpiresAt_idx" ON "SyncOutbox" ("status", "leaseExpiresAt");
