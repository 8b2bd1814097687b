CREATE TABLE "StoreDevice" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "roleId" TEXT REFERENCES "Role" ("id") ON DELETE SET NULL,
  "userId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "name" TEXT NOT NULL,
  "code" TEXT NOT NULL,
  "type" TEXT NOT NULL DEFAULT 'POS',
  "status" TEXT NOT NULL DEFAULT 'PENDING',
  "cloudExternalId" TEXT,
  "lastSeenAt" DATETIME,
  "lastSyncAt" DATETIME,
  "notes" TEXT,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE UNIQUE INDEX "StoreDevice_storeId_code_key" ON "StoreDevice" ("storeId", "code");
CREATE INDEX "StoreDevice_storeId_status_idx" ON "StoreDevice" ("storeId", "status");
CREATE INDEX "StoreDevice_roleId_idx" ON "StoreDevice" ("roleId");
CREATE INDEX "StoreDevice_userId_idx" ON "StoreDevice" ("userId");
CREATE INDEX "StoreDevice_cloudExternalId_idx" ON "StoreDevice" ("cloudExternalId");

CREATE TABLE "ActivationCode" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "deviceId" TEXT NOT NULL REFERENCES "StoreDevice" ("id") ON DELETE RESTRICT,
  "roleId" TEXT REFERENCES "Role" ("id") ON DELETE SET NULL,
  "userId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "codeHash" TEXT NOT NULL,
  "codePreview" TEXT NOT NULL,
  "status" TEXT NOT NULL DEFAULT 'ACTIVE',
  "expiresAt" DATETIME,
  "usedAt" DATETIME,
  "revokedAt" DATETIME,
  "createdByUserId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "ActivationCode_codeHash_key" ON "ActivationCode" ("codeHash");
CREATE INDEX "ActivationCode_storeId_status_idx" ON "ActivationCode" ("storeId", "status");
CREATE INDEX "ActivationCode_deviceId_idx" ON "ActivationCode" ("deviceId");
CREATE INDEX "ActivationCode_roleId_idx" ON "ActivationCode" ("roleId");
CREATE INDEX "ActivationCode_userId_idx" ON "ActivationCode" ("userId");
CREATE INDEX "ActivationCode_createdByUserId_idx" ON "ActivationCode" ("createdByUserId");
CREATE INDEX "ActivationCode_expiresAt_idx" ON "ActivationCode" ("expiresAt");
