CREATE TABLE "SaleItemTaxLine" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "saleItemId" TEXT NOT NULL REFERENCES "SaleItem" ("id") ON DELETE CASCADE,
  "taxNameSnapshot" TEXT NOT NULL,
  "taxCodeSnapshot" TEXT NOT NULL,
  "rateBpsSnapshot" INTEGER NOT NULL,
  "taxableAmountCents" INTEGER NOT NULL,
  "taxAmountCents" INTEGER NOT NULL,
  "taxModeSnapshot" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "SaleItemTaxLine_saleItemId_idx" ON "SaleItemTaxLine" ("saleItemId");
