CREATE TABLE "ReturnTaxLine" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "returnId" TEXT NOT NULL REFERENCES "SaleReturn" ("id") ON DELETE CASCADE,
  "taxNameSnapshot" TEXT NOT NULL,
  "taxCodeSnapshot" TEXT NOT NULL,
  "rateBpsSnapshot" INTEGER NOT NULL,
  "taxableAmountCents" INTEGER NOT NULL,
  "taxAmountCents" INTEGER NOT NULL,
  "taxModeSnapshot" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "ReturnTaxLine_returnId_idx" ON "ReturnTaxLine" ("returnId");
