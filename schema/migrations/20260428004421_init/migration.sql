-- Sales and the cash days that they belong to. Sales recorded before requests had a key may lack one.
CREATE TABLE "CashSession" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "reference" TEXT NOT NULL,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "registerId" TEXT NOT NULL REFERENCES "Register" ("id") ON DELETE RESTRICT,
  "openedById" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "closedById" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "status" TEXT NOT NULL DEFAULT 'OPEN',
  "openingAmountCents" INTEGER NOT NULL DEFAULT 0,
  "openingExpectedCashCents" INTEGER NOT NULL DEFAULT 0,
  "openingCountedCashCents" INTEGER NOT NULL DEFAULT 0,
  "openingDifferenceCents" INTEGER NOT NULL DEFAULT 0,
  "expectedCashCents" INTEGER NOT NULL DEFAULT 0,
  "countedCashCents" INTEGER,
  "differenceCents" INTEGER,
  "closingExpectedCashCents" INTEGER,
  "closingCountedCashCents" INTEGER,
  "closingDifferenceCents" INTEGER,
  "openingNote" TEXT,
  "closingNote" TEXT,
  "openedAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "closedAt" DATETIME,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "CashSession_reference_key" ON "CashSession" ("reference");
CREATE INDEX "CashSession_storeId_status_idx" ON "CashSession" ("storeId", "status");
CREATE INDEX "CashSession_registerId_status_idx" ON "CashSession" ("registerId", "status");
CREATE INDEX "CashSession_openedAt_idx" ON "CashSession" ("openedAt");

CREATE TABLE "Sale" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "reference" TEXT NOT NULL,
  "clientRequestId" TEXT,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "registerId" TEXT NOT NULL REFERENCES "Register" ("id") ON DELETE RESTRICT,
  "cashSessionId" TEXT REFERENCES "CashSession" ("id") ON DELETE SET NULL,
  "userId" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "customerId" TEXT REFERENCES "Customer" ("id") ON DELETE SET NULL,
  "subtotalCents" INTEGER NOT NULL,
  "discountTotalCents" INTEGER NOT NULL DEFAULT 0,
  "promotionTotalCents" INTEGER NOT NULL DEFAULT 0,
  "taxTotalCents" INTEGER NOT NULL DEFAULT 0,
  "totalCents" INTEGER NOT NULL,
  "amountPaidCents" INTEGER NOT NULL DEFAULT 0,
  "amountRemainingCents" INTEGER NOT NULL DEFAULT 0,
  "status" TEXT NOT NULL,
  "taxModeSnapshot" TEXT,
  "promotionSnapshot" TEXT,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "Sale_reference_key" ON "Sale" ("reference");
CREATE INDEX "Sale_storeId_createdAt_idx" ON "Sale" ("storeId", "createdAt");
CREATE INDEX "Sale_cashSessionId_idx" ON "Sale" ("cashSessionId");
CREATE INDEX "Sale_status_idx" ON "Sale" ("status");

CREATE TABLE "SaleItem" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "saleId" TEXT NOT NULL REFERENCES "Sale" ("id") ON DELETE CASCADE,
  "productId" TEXT NOT NULL REFERENCES "Product" ("id") ON DELETE RESTRICT,
  "variantId" TEXT REFERENCES "ProductVariant" ("id") ON DELETE SET NULL,
  "productNameSnapshot" TEXT NOT NULL,
  "skuSnapshot" TEXT,
  "barcodeSnapshot" TEXT,
  "quantity" INTEGER NOT NULL,
  "unitPriceCents" INTEGER NOT NULL,
  "discountCents" INTEGER NOT NULL DEFAULT 0,
  "promotionTotalCents" INTEGER NOT NULL DEFAULT 0,
  "taxAmountCents" INTEGER NOT NULL DEFAULT 0,
  "totalCents" INTEGER NOT NULL,
  "unitCostSnapshotCents" INTEGER,
  "costTotalSnapshotCents" INTEGER,
  "costSnapshotSource" TEXT,
  "costSnapshotCreatedAt" DATETIME,
  "promotionSnapshot" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "SaleItem_saleId_idx" ON "SaleItem" ("saleId");
