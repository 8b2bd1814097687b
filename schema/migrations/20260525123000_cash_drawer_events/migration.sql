CREATE TABLE "CashDrawerEvent" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "cashSessionId" TEXT NOT NULL REFERENCES "CashSession" ("id") ON DELETE RESTRICT,
  "reason" TEXT NOT NULL,
  "note" TEXT,
  "openedByUserId" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "approvedByUserId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "hardwareStatus" TEXT NOT NULL,
  "hardwareMessage" TEXT,
  "triggerKey" TEXT,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE UNIQUE INDEX "CashDrawerEvent_triggerKey_key" ON "CashDrawerEvent" ("triggerKey");
CREATE INDEX "CashDrawerEvent_cashSessionId_idx" ON "CashDrawerEvent" ("cashSessionId");
CREATE INDEX "CashDrawerEvent_openedByUserId_idx" ON "CashDrawerEvent" ("openedByUserId");
CREATE INDEX "CashDrawerEvent_createdAt_idx" ON "CashDrawerEvent" ("createdAt");
CREATE INDEX "CashDrawerEvent_reason_idx" ON "CashDrawerEvent" ("reason");
