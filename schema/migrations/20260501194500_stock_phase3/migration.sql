CREATE TABLE "StockMovement" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL,
  "productId" TEXT NOT NULL REFERENCES "Product" ("id") ON DELETE RESTRICT,
  "variantId" TEXT REFERENCES "ProductVariant" ("id") ON DELETE SET NULL,
  "type" TEXT NOT NULL,
  "source" TEXT NOT NULL,
  "sourceId" TEXT,
  "quantity" INTEGER NOT NULL,
  "previousStock" INTEGER,
  "newStock" INTEGER,
  "reason" TEXT NOT NULL,
  "reference" TEXT,
  "userId" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "saleId" TEXT REFERENCES "Sale" ("id") ON DELETE SET NULL,
  "saleItemId" TEXT REFERENCES "SaleItem" ("id") ON DELETE SET NULL,
  "purchaseId" TEXT REFERENCES "PurchaseOrder" ("id") ON DELETE SET NULL,
  "returnId" TEXT REFERENCES "SaleReturn" ("id") ON DELETE SET NULL,
  "returnItemId" TEXT REFERENCES "ReturnItem" ("id") ON DELETE SET NULL,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "StockMovement_storeId_createdAt_idx" ON "StockMovement" ("storeId", "createdAt");
CREATE INDEX "StockMovement_productId_variantId_idx" ON "StockMovement" ("productId", "variantId");
CREATE INDEX "StockMovement_variantId_idx" ON "StockMovement" ("variantId");
CREATE INDEX "StockMovement_type_idx" ON "StockMovement" ("type");
CREATE INDEX "StockMovement_createdAt_idx" ON "StockMovement" ("createdAt");
CREATE INDEX "StockMovement_userId_idx" ON "StockMovement" ("userId");
CREATE INDEX "StockMovement_saleId_idx" ON "StockMovement" ("saleId");
CREATE INDEX "StockMovement_returnId_idx" ON "StockMovement" ("returnId");
CREATE INDEX "StockMovement_returnItemId_idx" ON "StockMovement" ("returnItemId");
