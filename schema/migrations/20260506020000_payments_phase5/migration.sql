CREATE TABLE "Payment" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "saleId" TEXT NOT NULL REFERENCES "Sale" ("id") ON DELETE CASCADE,
  "customerId" TEXT REFERENCES "Customer" ("id") ON DELETE SET NULL,
  "method" TEXT NOT NULL,
  "amountCents" INTEGER NOT NULL,
  "receivedAmountCents" INTEGER,
  "changeAmountCents" INTEGER,
  "status" TEXT NOT NULL DEFAULT 'VALIDATED',
  "reference" TEXT,
  "mobileMoneyProviderId" TEXT,
  "customerPhone" TEXT,
  "note" TEXT,
  "createdBy" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "Payment_saleId_idx" ON "Payment" ("saleId");
CREATE INDEX "Payment_customerId_idx" ON "Payment" ("customerId");
CREATE INDEX "Payment_method_idx" ON "Payment" ("method");
CREATE INDEX "Payment_createdAt_idx" ON "Payment" ("createdAt");
