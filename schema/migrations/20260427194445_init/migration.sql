-- The shop and its people.
CREATE TABLE "Store" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "code" TEXT NOT NULL,
  "name" TEXT NOT NULL,
  "address" TEXT,
  "city" TEXT,
  "country" TEXT,
  "phone" TEXT,
  "email" TEXT,
  "currency" TEXT NOT NULL DEFAULT 'USD',
  "isPrimary" BOOLEAN NOT NULL DEFAULT false,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "notes" TEXT,
  "cloudExternalId" TEXT,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE UNIQUE INDEX "Store_code_key" ON "Store" ("code");
CREATE INDEX "Store_active_idx" ON "Store" ("active");
CREATE INDEX "Store_cloudExternalId_idx" ON "Store" ("cloudExternalId");

CREATE TABLE "Register" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "code" TEXT NOT NULL,
  "name" TEXT NOT NULL,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE UNIQUE INDEX "Register_storeId_code_key" ON "Register" ("storeId", "code");
CREATE INDEX "Register_storeId_idx" ON "Register" ("storeId");

CREATE TABLE "CompanySettings" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "companyName" TEXT NOT NULL,
  "logoPath" TEXT,
  "address" TEXT,
  "phone" TEXT,
  "currency" TEXT NOT NULL DEFAULT 'USD',
  "taxMode" TEXT NOT NULL DEFAULT 'DISABLED',
  "globalTaxRateBps" INTEGER NOT NULL DEFAULT 0,
  "receiptFooterMessage" TEXT,
  "receiptConfig" TEXT NOT NULL DEFAULT '{"identity":{"email":null,"website":null,"taxIdentifier":null,"headerMessage":null,"thankYouMessage":"Merci de votre achat."},"appearance":{"width":"80MM","fontSize":"NORMAL","density":"COMFORTABLE","storeNameAlignment":"CENTER","showPoweredBy":true,"showSeparators":true},"content":{"showSku":true,"showCashier":true,"showRegister":true,"showCashSession":true,"showCustomer":true,"showCustomerContact":true,"showTaxDetails":true,"showPaymentDetails":true,"showThankYou":true},"scannableCode":{"type":"BARCODE","position":"BOTTOM","size":"NORMAL","showText":true}}',
  "showCashierOnReceipt" BOOLEAN NOT NULL DEFAULT true,
  "showTaxOnReceipt" BOOLEAN NOT NULL DEFAULT true,
  "defaultPrinter" TEXT,
  "peripheralConfig" TEXT NOT NULL DEFAULT '{"printer":{"mode":"SYSTEM_DIALOG","autoPrintReceipt":false},"scanner":{"enabled":true,"submitKey":"ENTER_OR_TAB","globalCaptureEnabled":false,"minCodeLength":3,"maxInterKeyDelayMs":80},"keyboard":{"shortcutsEnabled":true},"cashDrawer":{"driver":"DISABLED","autoOpenAfterCashSale":false,"networkHost":null,"networkPort":9100,"pin":2,"pulseOnMs":120,"pulseOffMs":240}}',
  "backupEnabled" BOOLEAN NOT NULL DEFAULT true,
  "posProductTilesEnabled" BOOLEAN NOT NULL DEFAULT false,
  "paymentQuickAmountsCents" TEXT NOT NULL DEFAULT '[500,1000,2000,5000]',
  "enabledPaymentMethods" TEXT NOT NULL DEFAULT '["CASH","CARD","MOBILE_MONEY","BANK_TRANSFER","LOYALTY_POINTS","CUSTOMER_CREDIT"]',
  "mobileMoneyConfig" TEXT NOT NULL DEFAULT '{}',
  "touchKeyboardEnabled" BOOLEAN NOT NULL DEFAULT true,
  "touchKeyboardLayout" TEXT NOT NULL DEFAULT 'QWERTY',
  "autoHideSidebarRoutes" TEXT NOT NULL DEFAULT '["/sales"]',
  "displayLanguage" TEXT NOT NULL DEFAULT 'fr',
  "sessionIdleTimeoutMinutes" INTEGER NOT NULL DEFAULT 15,
  "sessionAbsoluteTimeoutMinutes" INTEGER NOT NULL DEFAULT 720,
  "defaultTaxCategoryId" TEXT REFERENCES "TaxCategory" ("id") ON DELETE SET NULL,
  "lastAutomaticBackupAt" DATETIME,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "CompanySettings_storeId_key" ON "CompanySettings" ("storeId");
CREATE INDEX "CompanySettings_defaultTaxCategoryId_idx" ON "CompanySettings" ("defaultTaxCategoryId");

CREATE TABLE "User" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "roleId" TEXT REFERENCES "Role" ("id") ON DELETE SET NULL,
  "username" TEXT NOT NULL,
  "fullName" TEXT NOT NULL,
  "email" TEXT,
  "phone" TEXT,
  "passwordHash" TEXT,
  "pinHash" TEXT,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "isRootSuperAdmin" BOOLEAN NOT NULL DEFAULT false,
  "lastLoginAt" DATETIME,
  "failedLoginAttempts" INTEGER NOT NULL DEFAULT 0,
  "lockedUntil" DATETIME,
  "failedPinAttempts" INTEGER NOT NULL DEFAULT 0,
  "pinLockedUntil" DATETIME,
  "sessionIdleTimeoutMinutes" INTEGER,
  "createdByUserId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "syncStatus" TEXT NOT NULL DEFAULT 'LOCAL_PENDING',
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL,
  "deletedAt" DATETIME
);
CREATE UNIQUE INDEX "User_username_key" ON "User" ("username");
CREATE INDEX "User_storeId_idx" ON "User" ("storeId");
CREATE INDEX "User_roleId_idx" ON "User" ("roleId");
CREATE INDEX "User_createdByUserId_idx" ON "User" ("createdByUserId");

CREATE TABLE "Session" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "userId" TEXT NOT NULL REFERENCES "User" ("id") ON DELETE RESTRICT,
  "tokenHash" TEXT NOT NULL,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "startedAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "lastActivityAt" DATETIME DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "expiresAt" DATETIME,
  "lockedAt" DATETIME,
  "endedAt" DATETIME
);
CREATE UNIQUE INDEX "Session_tokenHash_key" ON "Session" ("tokenHash");
CREATE INDEX "Session_userId_active_idx" ON "Session" ("userId", "active");

CREATE TABLE "AuditLog" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "storeId" TEXT NOT NULL REFERENCES "Store" ("id") ON DELETE RESTRICT,
  "action" TEXT NOT NULL,
  "entityType" TEXT NOT NULL,
  "entityId" TEXT,
  "userId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "before" TEXT,
  "after" TEXT,
  "metadata" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "AuditLog_storeId_createdAt_idx" ON "AuditLog" ("storeId", "createdAt");
CREATE INDEX "AuditLog_entityType_entityId_idx" ON "AuditLog" ("entityType", "entityId");

CREATE TABLE "BackupRecord" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "fileName" TEXT NOT NULL,
  "path" TEXT NOT NULL,
  "sizeBytes" INTEGER NOT NULL DEFAULT 0,
  "status" TEXT NOT NULL,
  "createdById" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "message" TEXT,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER))
);
CREATE INDEX "BackupRecord_createdAt_idx" ON "BackupRecord" ("createdAt");
