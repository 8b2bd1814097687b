CREATE TABLE "Promotion" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "name" TEXT NOT NULL,
  "description" TEXT,
  "type" TEXT NOT NULL,
  "triggerType" TEXT NOT NULL DEFAULT 'AUTOMATIC',
  "status" TEXT NOT NULL DEFAULT 'DRAFT',
  "scope" TEXT NOT NULL DEFAULT 'CART',
  "discountType" TEXT NOT NULL DEFAULT 'PERCENTAGE',
  "discountValue" INTEGER NOT NULL DEFAULT 0,
  "minCartSubtotalCents" INTEGER,
  "startsAt" DATETIME,
  "endsAt" DATETIME,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "priority" INTEGER NOT NULL DEFAULT 100,
  "stackPolicy" TEXT NOT NULL DEFAULT 'BEST_PRICE',
  "requiresManager" BOOLEAN NOT NULL DEFAULT false,
  "percentageBps" INTEGER,
  "amountCents" INTEGER,
  "specialPriceCents" INTEGER,
  "buyQuantity" INTEGER,
  "getQuantity" INTEGER,
  "minQuantity" INTEGER,
  "createdByUserId" TEXT,
  "updatedByUserId" TEXT,
  "archivedAt" DATETIME,
  "productId" TEXT REFERENCES "Product" ("id") ON DELETE SET NULL,
  "categoryId" TEXT REFERENCES "Category" ("id") ON DELETE SET NULL,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE INDEX "Promotion_storeId_active_idx" ON "Promotion" ("storeId", "active");
CREATE INDEX "Promotion_startsAt_endsAt_idx" ON "Promotion" ("startsAt", "endsAt");
CREATE INDEX "Promotion_status_idx" ON "Promotion" ("status");
CREATE INDEX "Promotion_triggerType_idx" ON "Promotion" ("triggerType");
CREATE INDEX "Promotion_priority_idx" ON "Promotion" ("priority");

CREATE TABLE "PromotionTarget" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "promotionId" TEXT NOT NULL REFERENCES "Promotion" ("id") ON DELETE CASCADE,
  "productId" TEXT REFERENCES "Product" ("id") ON DELETE SET NULL,
  "variantId" TEXT REFERENCES "ProductVariant" ("id") ON DELETE SET NULL,
  "categoryId" TEXT REFERENCES "Category" ("id") ON DELETE SET NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "PromotionTarget_promotionId_idx" ON "PromotionTarget" ("promotionId");
CREATE INDEX "PromotionTarget_productId_idx" ON "PromotionTarget" ("productId");
CREATE INDEX "PromotionTarget_variantId_idx" ON "PromotionTarget" ("variantId");
CREATE INDEX "PromotionTarget_categoryId_idx" ON "PromotionTarget" ("categoryId");

CREATE TABLE "PromotionCodeBatch" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "promotionId" TEXT NOT NULL REFERENCES "Promotion" ("id") ON DELETE CASCADE,
  "name" TEXT NOT NULL,
  "description" TEXT,
  "status" TEXT NOT NULL DEFAULT 'DRAFT',
  "generationMode" TEXT NOT NULL DEFAULT 'RANDOM',
  "prefix" TEXT,
  "quantityGenerated" INTEGER NOT NULL DEFAULT 0,
  "usagePolicy" TEXT NOT NULL DEFAULT 'SINGLE_USE',
  "maxRedemptionsPerCode" INTEGER NOT NULL DEFAULT 1,
  "startsAt" DATETIME,
  "expiresAt" DATETIME NOT NULL,
  "createdByUserId" TEXT,
  "updatedByUserId" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "archivedAt" DATETIME
);
CREATE INDEX "PromotionCodeBatch_promotionId_idx" ON "PromotionCodeBatch" ("promotionId");
CREATE INDEX "PromotionCodeBatch_status_idx" ON "PromotionCodeBatch" ("status");
CREATE INDEX "PromotionCodeBatch_startsAt_idx" ON "PromotionCodeBatch" ("startsAt");
CREATE INDEX "PromotionCodeBatch_expiresAt_idx" ON "PromotionCodeBatch" ("expiresAt");

CREATE TABLE "PromotionCode" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "promotionId" TEXT NOT NULL REFERENCES "Promotion" ("id") ON DELETE CASCADE,
  "batchId" TEXT NOT NULL REFERENCES "PromotionCodeBatch" ("id") ON DELETE CASCADE,
  "codeHash" TEXT NOT NULL,
  "codeEncrypted" TEXT,
  "codeMasked" TEXT NOT NULL,
  "status" TEXT NOT NULL DEFAULT 'ACTIVE',
  "startsAt" DATETIME,
  "expiresAt" DATETIME NOT NULL,
  "maxRedemptions" INTEGER NOT NULL DEFAULT 1,
  "redeemedCount" INTEGER NOT NULL DEFAULT 0,
  "assignedCustomerId" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "PromotionCode_codeHash_key" ON "PromotionCode" ("codeHash");
CREATE INDEX "PromotionCode_promotionId_idx" ON "PromotionCode" ("promotionId");
CREATE INDEX "PromotionCode_batchId_idx" ON "PromotionCode" ("batchId");
CREATE INDEX "PromotionCode_status_idx" ON "PromotionCode" ("status");
CREATE INDEX "PromotionCode_expiresAt_idx" ON "PromotionCode" ("expiresAt");
CREATE INDEX "PromotionCode_assignedCustomerId_idx" ON "PromotionCode" ("assignedCustomerId");

CREATE TABLE "SalePromotionSnapshot" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "saleId" TEXT NOT NULL REFERENCES "Sale" ("id") ON DELETE CASCADE,
  "saleItemId" TEXT REFERENCES "SaleItem" ("id") ON DELETE CASCADE,
  "promotionId" TEXT,
  "promotionCodeId" TEXT,
  "promotionCodeBatchId" TEXT,
  "promotionCodeMasked" TEXT,
  "promotionName" TEXT NOT NULL,
  "promotionCodeLabel" TEXT,
  "scope" TEXT NOT NULL,
  "discountType" TEXT NOT NULL,
  "discountValue" INTEGER NOT NULL,
  "discountAmountCents" INTEGER NOT NULL,
  "metadata" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "SalePromotionSnapshot_saleId_idx" ON "SalePromotionSnapshot" ("saleId");
CREATE INDEX "SalePromotionSnapshot_saleItemId_idx" ON "SalePromotionSnapshot" ("saleItemId");
CREATE INDEX "SalePromotionSnapshot_promotionId_idx" ON "SalePromotionSnapshot" ("promotionId");
CREATE INDEX "SalePromotionSnapshot_promotionCodeId_idx" ON "SalePromotionSnapshot" ("promotionCodeId");
CREATE INDEX "SalePromotionSnapshot_promotionCodeBatchId_idx" ON "SalePromotionSnapshot" ("promotionCodeBatchId");

CREATE TABLE "PromotionCodeRedemption" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "promotionCodeId" TEXT NOT NULL REFERENCES "PromotionCode" ("id") ON DELETE CASCADE,
  "promotionId" TEXT NOT NULL,
  "batchId" TEXT NOT NULL,
  "saleId" TEXT NOT NULL REFERENCES "Sale" ("id") ON DELETE CASCADE,
  "customerId" TEXT,
  "cashierUserId" TEXT NOT NULL,
  "discountAmountCents" INTEGER NOT NULL,
  "redeemedAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "PromotionCodeRedemption_promotionCodeId_idx" ON "PromotionCodeRedemption" ("promotionCodeId");
CREATE INDEX "PromotionCodeRedemption_promotionId_idx" ON "PromotionCodeRedemption" ("promotionId");
CREATE INDEX "PromotionCodeRedemption_batchId_idx" ON "PromotionCodeRedemption" ("batchId");
CREATE INDEX "PromotionCodeRedemption_saleId_idx" ON "PromotionCodeRedemption" ("saleId");
CREATE INDEX "PromotionCodeRedemption_customerId_idx" ON "PromotionCodeRedemption" ("customerId");
CREATE INDEX "PromotionCodeRedemption_cashierUserId_idx" ON "PromotionCodeRedemption" ("cashierUserId");
