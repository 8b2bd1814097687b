-- What the shop sells.
CREATE TABLE "Category" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "kind" TEXT NOT NULL DEFAULT 'PRODUCT',
  "parentId" TEXT REFERENCES "Category" ("id") ON DELETE SET NULL,
  "name" TEXT NOT NULL,
  "description" TEXT,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE INDEX "Category_storeId_active_idx" ON "Category" ("storeId", "active");

CREATE TABLE "Product" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "kind" TEXT NOT NULL DEFAULT 'PRODUCT',
  "categoryId" TEXT REFERENCES "Category" ("id") ON DELETE SET NULL,
  "taxCategoryId" TEXT REFERENCES "TaxCategory" ("id") ON DELETE SET NULL,
  "supplierId" TEXT REFERENCES "Supplier" ("id") ON DELETE SET NULL,
  "name" TEXT NOT NULL,
  "description" TEXT,
  "imagePath" TEXT,
  "sku" TEXT,
  "barcode" TEXT,
  "purchasePriceCents" INTEGER NOT NULL DEFAULT 0,
  "salePriceCents" INTEGER NOT NULL,
  "stockQuantity" INTEGER NOT NULL DEFAULT 0,
  "lowStockThreshold" INTEGER NOT NULL DEFAULT 0,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "taxable" BOOLEAN NOT NULL DEFAULT true,
  "hasVariants" BOOLEAN NOT NULL DEFAULT false,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE UNIQUE INDEX "Product_id_storeId_key" ON "Product" ("id", "storeId");
CREATE INDEX "Product_storeId_active_idx" ON "Product" ("storeId", "active");
CREATE INDEX "Product_taxCategoryId_idx" ON "Product" ("taxCategoryId");
CREATE INDEX "Product_name_idx" ON "Product" ("name");

CREATE TABLE "ProductVariant" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "productId" TEXT NOT NULL,
  "storeId" TEXT NOT NULL,
  "name" TEXT NOT NULL,
  "sku" TEXT,
  "barcode" TEXT,
  "size" TEXT,
  "color" TEXT,
  "format" TEXT,
  "shoeSize" TEXT,
  "model" TEXT,
  "attributes" TEXT,
  "imagePath" TEXT,
  "priceCents" INTEGER,
  "stockQuantity" INTEGER NOT NULL DEFAULT 0,
  "lowStockThreshold" INTEGER NOT NULL DEFAULT 0,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME,
  FOREIGN KEY ("productId", "storeId") REFERENCES "Product" ("id", "storeId") ON DELETE CASCADE
);
CREATE INDEX "ProductVariant_productId_active_idx" ON "ProductVariant" ("productId", "active");
