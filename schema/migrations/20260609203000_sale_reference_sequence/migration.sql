CREATE TABLE "SaleReferenceSequence" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeCode" TEXT NOT NULL,
  "registerCode" TEXT NOT NULL,
  "businessDate" TEXT NOT NULL,
  "lastSequence" INTEGER NOT NULL DEFAULT 0,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "SaleReferenceSequence_storeCode_registerCode_businessDate_key" ON "SaleReferenceSequence" ("storeCode", "registerCode", "businessDate");
CREATE INDEX "SaleReferenceSequence_businessDate_idx" ON "SaleReferenceSequence" ("businessDate");
