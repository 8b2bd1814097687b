CREATE TABLE "Customer" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "customerCode" TEXT NOT NULL,
  "name" TEXT NOT NULL,
  "salutation" TEXT NOT NULL DEFAULT 'NONE',
  "customerType" TEXT NOT NULL DEFAULT 'INDIVIDUAL',
  "companyName" TEXT,
  "phone" TEXT NOT NULL,
  "email" TEXT,
  "address" TEXT,
  "city" TEXT,
  "district" TEXT,
  "country" TEXT,
  "landmark" TEXT,
  "loyaltyPoints" INTEGER NOT NULL DEFAULT 0,
  "creditLimitCents" INTEGER,
  "balanceDueCents" INTEGER NOT NULL DEFAULT 0,
  "notes" TEXT,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE UNIQUE INDEX "Customer_customerCode_key" ON "Customer" ("customerCode");
CREATE INDEX "Customer_storeId_active_idx" ON "Customer" ("storeId", "active");
CREATE INDEX "Customer_name_idx" ON "Customer" ("name");
CREATE INDEX "Customer_phone_idx" ON "Customer" ("phone");
CREATE INDEX "Customer_email_idx" ON "Customer" ("email");

CREATE TABLE "CustomerCreditMovement" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "customerId" TEXT NOT NULL REFERENCES "Customer" ("id") ON DELETE RESTRICT,
  "saleId" TEXT REFERENCES "Sale" ("id") ON DELETE SET NULL,
  "amountCents" INTEGER NOT NULL,
  "type" TEXT NOT NULL,
  "reason" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "createdById" TEXT REFERENCES "User" ("id") ON DELETE SET NULL
);
CREATE INDEX "CustomerCreditMovement_customerId_idx" ON "CustomerCreditMovement" ("customerId");
CREATE INDEX "CustomerCreditMovement_saleId_idx" ON "CustomerCreditMovement" ("saleId");
CREATE INDEX "CustomerCreditMovement_type_idx" ON "CustomerCreditMovement" ("type");
CREATE INDEX "CustomerCreditMovement_createdAt_idx" ON "CustomerCreditMovement" ("createdAt");

CREATE TABLE "CustomerLoyaltyMovement" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "customerId" TEXT NOT NULL REFERENCES "Customer" ("id") ON DELETE RESTRICT,
  "saleId" TEXT REFERENCES "Sale" ("id") ON DELETE SET NULL,
  "amountCents" INTEGER NOT NULL,
  "pointsDelta" INTEGER NOT NULL,
  "type" TEXT NOT NULL,
  "reason" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "createdById" TEXT REFERENCES "User" ("id") ON DELETE SET NULL
);
CREATE INDEX "CustomerLoyaltyMovement_customerId_idx" ON "CustomerLoyaltyMovement" ("customerId");
CREATE INDEX "CustomerLoyaltyMovement_saleId_idx" ON "CustomerLoyaltyMovement" ("saleId");
CREATE INDEX "CustomerLoyaltyMovement_type_idx" ON "CustomerLoyaltyMovement" ("type");
CREATE INDEX "CustomerLoyaltyMovement_createdAt_idx" ON "CustomerLoyaltyMovement" ("createdAt");
