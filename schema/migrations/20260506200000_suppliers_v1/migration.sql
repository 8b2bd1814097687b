CREATE TABLE "Supplier" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "supplierCode" TEXT NOT NULL,
  "name" TEXT NOT NULL,
  "contactName" TEXT,
  "phone" TEXT,
  "email" TEXT,
  "address" TEXT,
  "note" TEXT,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE INDEX "Supplier_storeId_active_idx" ON "Supplier" ("storeId", "active");
CREATE INDEX "Supplier_name_idx" ON "Supplier" ("name");
CREATE INDEX "Supplier_phone_idx" ON "Supplier" ("phone");
CREATE INDEX "Supplier_email_idx" ON "Supplier" ("email");
CREATE INDEX "Supplier_supplierCode_idx" ON "Supplier" ("supplierCode");

CREATE TABLE "PurchaseOrder" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "reference" TEXT NOT NULL,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "supplierId" TEXT REFERENCES "Supplier" ("id") ON DELETE SET NULL,
  "status" TEXT NOT NULL DEFAULT 'DRAFT',
  "invoiceReference" TEXT,
  "note" TEXT,
  "subtotalCents" INTEGER NOT NULL DEFAULT 0,
  "receivedAt" DATETIME,
  "cancelledAt" DATETIME,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "PurchaseOrder_reference_key" ON "PurchaseOrder" ("reference");
CREATE INDEX "PurchaseOrder_storeId_createdAt_idx" ON "PurchaseOrder" ("storeId", "createdAt");
CREATE INDEX "PurchaseOrder_status_idx" ON "PurchaseOrder" ("status");

CREATE TABLE "PurchaseItem" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "purchaseId" TEXT NOT NULL REFERENCES "PurchaseOrder" ("id") ON DELETE CASCADE,
  "productId" TEXT NOT NULL REFERENCES "Product" ("id") ON DELETE RESTRICT,
  "variantId" TEXT REFERENCES "ProductVariant" ("id") ON DELETE SET NULL,
  "quantityOrdered" INTEGER NOT NULL,
  "quantityReceived" INTEGER NOT NULL DEFAULT 0,
  "unitCostCents" INTEGER NOT NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE INDEX "PurchaseItem_purchaseId_idx" ON "PurchaseItem" ("purchaseId");
