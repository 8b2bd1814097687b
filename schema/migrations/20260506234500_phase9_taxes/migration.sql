CREATE TABLE "TaxRate" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "name" TEXT NOT NULL,
  "code" TEXT,
  "rateBps" INTEGER NOT NULL,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "productId" TEXT REFERENCES "Product" ("id") ON DELETE SET NULL,
  "categoryId" TEXT REFERENCES "Category" ("id") ON DELETE SET NULL,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "TaxRate_storeId_code_key" ON "TaxRate" ("storeId", "code");
CREATE INDEX "TaxRate_storeId_active_idx" ON "TaxRate" ("storeId", "active");

CREATE TABLE "TaxCategory" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "name" TEXT NOT NULL,
  "code" TEXT NOT NULL,
  "description" TEXT,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "TaxCategory_storeId_code_key" ON "TaxCategory" ("storeId", "code");
CREATE INDEX "TaxCategory_storeId_active_idx" ON "TaxCategory" ("storeId", "active");

CREATE TABLE "TaxCategoryRate" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "taxCategoryId" TEXT NOT NULL REFERENCES "TaxCategory" ("id") ON DELETE CASCADE,
  "taxRateId" TEXT NOT NULL REFERENCES "TaxRate" ("id") ON DELETE CASCADE,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE UNIQUE INDEX "TaxCategoryRate_taxCategoryId_taxRateId_key" ON "TaxCategoryRate" ("taxCategoryId", "taxRateId");
CREATE INDEX "TaxCategoryRate_taxCategoryId_idx" ON "TaxCategoryRate" ("taxCategoryId");
CREATE INDEX "TaxCategoryRate_taxRateId_idx" ON "TaxCategoryRate" ("taxRateId");

CREATE TABLE "SaleTaxLine" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "saleId" TEXT NOT NULL REFERENCES "Sale" ("id") ON DELETE CASCADE,
  "taxNameSnapshot" TEXT NOT NULL,
  "taxCodeSnapshot" TEXT NOT NULL,
  "rateBpsSnapshot" INTEGER NOT NULL,
  "baseAmountCents" INTEGER NOT NULL,
  "taxAmountCents" INTEGER NOT NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "SaleTaxLine_saleId_idx" ON "SaleTaxLine" ("saleId");
