CREATE TABLE "CashOperation" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "cashSessionId" TEXT NOT NULL REFERENCES "CashSession" ("id") ON DELETE RESTRICT,
  "type" TEXT NOT NULL,
  "direction" TEXT,
  "amountCents" INTEGER NOT NULL,
  "reason" TEXT NOT NULL,
  "note" TEXT,
  "status" TEXT NOT NULL DEFAULT 'ACTIVE',
  "createdByUserId" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "approvedByUserId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "cancelledAt" DATETIME,
  "cancelledByUserId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "cancellationReason" TEXT,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE INDEX "CashOperation_cashSessionId_idx" ON "CashOperation" ("cashSessionId");
CREATE INDEX "CashOperation_type_idx" ON "CashOperation" ("type");
CREATE INDEX "CashOperation_status_idx" ON "CashOperation" ("status");
CREATE INDEX "CashOperation_createdAt_idx" ON "CashOperation" ("createdAt");
CREATE INDEX "CashOperation_createdByUserId_idx" ON "CashOperation" ("createdByUserId");
