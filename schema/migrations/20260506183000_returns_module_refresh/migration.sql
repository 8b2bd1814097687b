CREATE TABLE "SaleReturn" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "saleId" TEXT NOT NULL REFERENCES "Sale" ("id") ON DELETE RESTRICT,
  "customerId" TEXT REFERENCES "Customer" ("id") ON DELETE SET NULL,
  "cashSessionId" TEXT REFERENCES "CashSession" ("id") ON DELETE SET NULL,
  "reference" TEXT NOT NULL,
  "idempotencyKey" TEXT,
  "refundMethod" TEXT NOT NULL,
  "refundAmountCents" INTEGER NOT NULL,
  "subtotalCents" INTEGER NOT NULL DEFAULT 0,
  "discountAmountCents" INTEGER NOT NULL DEFAULT 0,
  "taxAmountCents" INTEGER NOT NULL DEFAULT 0,
  "totalAmountCents" INTEGER NOT NULL DEFAULT 0,
  "status" TEXT NOT NULL DEFAULT 'COMPLETED',
  "type" TEXT NOT NULL DEFAULT 'PARTIAL',
  "reason" TEXT NOT NULL,
  "note" TEXT,
  "userId" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE UNIQUE INDEX "SaleReturn_reference_key" ON "SaleReturn" ("reference");
CREATE INDEX "SaleReturn_saleId_idx" ON "SaleReturn" ("saleId");
CREATE INDEX "SaleReturn_customerId_idx" ON "SaleReturn" ("customerId");
CREATE INDEX "SaleReturn_cashSessionId_idx" ON "SaleReturn" ("cashSessionId");
CREATE INDEX "SaleReturn_status_idx" ON "SaleReturn" ("status");
CREATE INDEX "SaleReturn_createdAt_idx" ON "SaleReturn" ("createdAt");

CREATE TABLE "ReturnItem" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "returnId" TEXT NOT NULL REFERENCES "SaleReturn" ("id") ON DELETE CASCADE,
  "saleItemId" TEXT NOT NULL REFERENCES "SaleItem" ("id") ON DELETE RESTRICT,
  "productId" TEXT NOT NULL REFERENCES "Product" ("id") ON DELETE RESTRICT,
  "variantId" TEXT REFERENCES "ProductVariant" ("id") ON DELETE SET NULL,
  "quantity" INTEGER NOT NULL,
  "unitPriceCents" INTEGER NOT NULL DEFAULT 0,
  "subtotalCents" INTEGER NOT NULL DEFAULT 0,
  "discountCents" INTEGER NOT NULL DEFAULT 0,
  "taxAmountCents" INTEGER NOT NULL DEFAULT 0,
  "refundAmountCents" INTEGER NOT NULL,
  "restockable" BOOLEAN NOT NULL DEFAULT true,
  "reason" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "ReturnItem_returnId_idx" ON "ReturnItem" ("returnId");
CREATE INDEX "ReturnItem_saleItemId_idx" ON "ReturnItem" ("saleItemId");
CREATE INDEX "ReturnItem_productId_idx" ON "ReturnItem" ("productId");
CREATE INDEX "ReturnItem_variantId_idx" ON "ReturnItem" ("variantId");

CREATE TABLE "RefundPayment" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "returnId" TEXT NOT NULL REFERENCES "SaleReturn" ("id") ON DELETE CASCADE,
  "method" TEXT NOT NULL,
  "amountCents" INTEGER NOT NULL,
  "reference" TEXT,
  "note" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "RefundPayment_returnId_idx" ON "RefundPayment" ("returnId");
CREATE INDEX "RefundPayment_method_idx" ON "RefundPayment" ("method");
CREATE INDEX "RefundPayment_createdAt_idx" ON "RefundPayment" ("createdAt");
