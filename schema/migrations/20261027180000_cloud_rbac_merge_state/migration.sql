CREATE TABLE "CloudRbacMergeState" (
  "cloudStoreId" TEXT NOT NULL,
  "entityType" TEXT NOT NULL,
  "cloudId" TEXT NOT NULL,
  "localId" TEXT NOT NULL,
  "lastStoreRevision" TEXT NOT NULL,
  "stateJson" TEXT NOT NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  PRIMARY KEY ("cloudStoreId", "entityType", "cloudId")
);
CREATE INDEX "CloudRbacMergeState_entityType_localId_idx" ON "CloudRbacMergeState" ("entityType", "localId");
