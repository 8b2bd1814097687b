-- Every change of a row that the cloud may want moves the clock, in the same transaction.
-- A table that is rebuilt loses its triggers: create them again.
CREATE TABLE "SyncChangeState" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "version" BIGINT NOT NULL DEFAULT 0,
  "materializedVersion" BIGINT NOT NULL DEFAULT 0,
  "lastMaterializedAt" DATETIME,
  "lastReconciledAt" DATETIME,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);

CREATE TABLE "SyncProjectionState" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "aggregateType" TEXT NOT NULL,
  "aggregateId" TEXT NOT NULL,
  "fingerprint" TEXT NOT NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "SyncProjectionState_aggregateType_aggregateId_key" ON "SyncProjectionState" ("aggregateType", "aggregateId");
CREATE INDEX "SyncProjectionState_updatedAt_idx" ON "SyncProjectionState" ("updatedAt");

CREATE INDEX "SyncInbox_remoteId_idx" ON "SyncInbox" ("remoteId");

CREATE TRIGGER "Store_moves_clock_on_insert" AFTER INSERT ON "Store"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Store_moves_clock_on_update" AFTER UPDATE ON "Store"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Store_moves_clock_on_delete" AFTER DELETE ON "Store"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CompanySettings_moves_clock_on_insert" AFTER INSERT ON "CompanySettings"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CompanySettings_moves_clock_on_update" AFTER UPDATE ON "CompanySettings"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CompanySettings_moves_clock_on_delete" AFTER DELETE ON "CompanySettings"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Supplier_moves_clock_on_insert" AFTER INSERT ON "Supplier"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Supplier_moves_clock_on_update" AFTER UPDATE ON "Supplier"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Supplier_moves_clock_on_delete" AFTER DELETE ON "Supplier"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Customer_moves_clock_on_insert" AFTER INSERT ON "Customer"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Customer_moves_clock_on_update" AFTER UPDATE ON "Customer"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Customer_moves_clock_on_delete" AFTER DELETE ON "Customer"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "AuditLog_moves_clock_on_insert" AFTER INSERT ON "AuditLog"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "AuditLog_moves_clock_on_update" AFTER UPDATE ON "AuditLog"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "AuditLog_moves_clock_on_delete" AFTER DELETE ON "AuditLog"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Register_moves_clock_on_insert" AFTER INSERT ON "Register"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Register_moves_clock_on_update" AFTER UPDATE ON "Register"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Register_moves_clock_on_delete" AFTER DELETE ON "Register"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "StoreDevice_moves_clock_on_insert" AFTER INSERT ON "StoreDevice"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "StoreDevice_moves_clock_on_update" AFTER UPDATE ON "StoreDevice"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "StoreDevice_moves_clock_on_delete" AFTER DELETE ON "StoreDevice"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Role_moves_clock_on_insert" AFTER INSERT ON "Role"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Role_moves_clock_on_update" AFTER UPDATE ON "Role"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Role_moves_clock_on_delete" AFTER DELETE ON "Role"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "RolePermission_moves_clock_on_insert" AFTER INSERT ON "RolePermission"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "RolePermission_moves_clock_on_update" AFTER UPDATE ON "RolePermission"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "RolePermission_moves_clock_on_delete" AFTER DELETE ON "RolePermission"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "User_moves_clock_on_insert" AFTER INSERT ON "User"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "User_moves_clock_on_update" AFTER UPDATE ON "User"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "User_moves_clock_on_delete" AFTER DELETE ON "User"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Category_moves_clock_on_insert" AFTER INSERT ON "Category"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Category_moves_clock_on_update" AFTER UPDATE ON "Category"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Category_moves_clock_on_delete" AFTER DELETE ON "Category"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Product_moves_clock_on_insert" AFTER INSERT ON "Product"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Product_moves_clock_on_update" AFTER UPDATE ON "Product"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Product_moves_clock_on_delete" AFTER DELETE ON "Product"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ProductVariant_moves_clock_on_insert" AFTER INSERT ON "ProductVariant"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ProductVariant_moves_clock_on_update" AFTER UPDATE ON "ProductVariant"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ProductVariant_moves_clock_on_delete" AFTER DELETE ON "ProductVariant"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxCategory_moves_clock_on_insert" AFTER INSERT ON "TaxCategory"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxCategory_moves_clock_on_update" AFTER UPDATE ON "TaxCategory"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxCategory_moves_clock_on_delete" AFTER DELETE ON "TaxCategory"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxRate_moves_clock_on_insert" AFTER INSERT ON "TaxRate"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxRate_moves_clock_on_update" AFTER UPDATE ON "TaxRate"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxRate_moves_clock_on_delete" AFTER DELETE ON "TaxRate"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxCategoryRate_moves_clock_on_insert" AFTER INSERT ON "TaxCategoryRate"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxCategoryRate_moves_clock_on_update" AFTER UPDATE ON "TaxCategoryRate"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "TaxCategoryRate_moves_clock_on_delete" AFTER DELETE ON "TaxCategoryRate"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Promotion_moves_clock_on_insert" AFTER INSERT ON "Promotion"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Promotion_moves_clock_on_update" AFTER UPDATE ON "Promotion"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Promotion_moves_clock_on_delete" AFTER DELETE ON "Promotion"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionTarget_moves_clock_on_insert" AFTER INSERT ON "PromotionTarget"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionTarget_moves_clock_on_update" AFTER UPDATE ON "PromotionTarget"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionTarget_moves_clock_on_delete" AFTER DELETE ON "PromotionTarget"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCodeBatch_moves_clock_on_insert" AFTER INSERT ON "PromotionCodeBatch"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCodeBatch_moves_clock_on_update" AFTER UPDATE ON "PromotionCodeBatch"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCodeBatch_moves_clock_on_delete" AFTER DELETE ON "PromotionCodeBatch"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCode_moves_clock_on_insert" AFTER INSERT ON "PromotionCode"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCode_moves_clock_on_update" AFTER UPDATE ON "PromotionCode"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCode_moves_clock_on_delete" AFTER DELETE ON "PromotionCode"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashSession_moves_clock_on_insert" AFTER INSERT ON "CashSession"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashSession_moves_clock_on_update" AFTER UPDATE ON "CashSession"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashSession_moves_clock_on_delete" AFTER DELETE ON "CashSession"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashOperation_moves_clock_on_insert" AFTER INSERT ON "CashOperation"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashOperation_moves_clock_on_update" AFTER UPDATE ON "CashOperation"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashOperation_moves_clock_on_delete" AFTER DELETE ON "CashOperation"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashDrawerEvent_moves_clock_on_insert" AFTER INSERT ON "CashDrawerEvent"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashDrawerEvent_moves_clock_on_update" AFTER UPDATE ON "CashDrawerEvent"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CashDrawerEvent_moves_clock_on_delete" AFTER DELETE ON "CashDrawerEvent"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Sale_moves_clock_on_insert" AFTER INSERT ON "Sale"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Sale_moves_clock_on_update" AFTER UPDATE ON "Sale"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Sale_moves_clock_on_delete" AFTER DELETE ON "Sale"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleItem_moves_clock_on_insert" AFTER INSERT ON "SaleItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleItem_moves_clock_on_update" AFTER UPDATE ON "SaleItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleItem_moves_clock_on_delete" AFTER DELETE ON "SaleItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleItemTaxLine_moves_clock_on_insert" AFTER INSERT ON "SaleItemTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleItemTaxLine_moves_clock_on_update" AFTER UPDATE ON "SaleItemTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleItemTaxLine_moves_clock_on_delete" AFTER DELETE ON "SaleItemTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Payment_moves_clock_on_insert" AFTER INSERT ON "Payment"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Payment_moves_clock_on_update" AFTER UPDATE ON "Payment"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "Payment_moves_clock_on_delete" AFTER DELETE ON "Payment"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleTaxLine_moves_clock_on_insert" AFTER INSERT ON "SaleTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleTaxLine_moves_clock_on_update" AFTER UPDATE ON "SaleTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleTaxLine_moves_clock_on_delete" AFTER DELETE ON "SaleTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SalePromotionSnapshot_moves_clock_on_insert" AFTER INSERT ON "SalePromotionSnapshot"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SalePromotionSnapshot_moves_clock_on_update" AFTER UPDATE ON "SalePromotionSnapshot"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SalePromotionSnapshot_moves_clock_on_delete" AFTER DELETE ON "SalePromotionSnapshot"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCodeRedemption_moves_clock_on_insert" AFTER INSERT ON "PromotionCodeRedemption"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCodeRedemption_moves_clock_on_update" AFTER UPDATE ON "PromotionCodeRedemption"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PromotionCodeRedemption_moves_clock_on_delete" AFTER DELETE ON "PromotionCodeRedemption"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleReturn_moves_clock_on_insert" AFTER INSERT ON "SaleReturn"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleReturn_moves_clock_on_update" AFTER UPDATE ON "SaleReturn"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "SaleReturn_moves_clock_on_delete" AFTER DELETE ON "SaleReturn"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ReturnItem_moves_clock_on_insert" AFTER INSERT ON "ReturnItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ReturnItem_moves_clock_on_update" AFTER UPDATE ON "ReturnItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ReturnItem_moves_clock_on_delete" AFTER DELETE ON "ReturnItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "RefundPayment_moves_clock_on_insert" AFTER INSERT ON "RefundPayment"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "RefundPayment_moves_clock_on_update" AFTER UPDATE ON "RefundPayment"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "RefundPayment_moves_clock_on_delete" AFTER DELETE ON "RefundPayment"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ReturnTaxLine_moves_clock_on_insert" AFTER INSERT ON "ReturnTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ReturnTaxLine_moves_clock_on_update" AFTER UPDATE ON "ReturnTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "ReturnTaxLine_moves_clock_on_delete" AFTER DELETE ON "ReturnTaxLine"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PurchaseOrder_moves_clock_on_insert" AFTER INSERT ON "PurchaseOrder"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PurchaseOrder_moves_clock_on_update" AFTER UPDATE ON "PurchaseOrder"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PurchaseOrder_moves_clock_on_delete" AFTER DELETE ON "PurchaseOrder"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PurchaseItem_moves_clock_on_insert" AFTER INSERT ON "PurchaseItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PurchaseItem_moves_clock_on_update" AFTER UPDATE ON "PurchaseItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "PurchaseItem_moves_clock_on_delete" AFTER DELETE ON "PurchaseItem"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "StockMovement_moves_clock_on_insert" AFTER INSERT ON "StockMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "StockMovement_moves_clock_on_update" AFTER UPDATE ON "StockMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "StockMovement_moves_clock_on_delete" AFTER DELETE ON "StockMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CustomerCreditMovement_moves_clock_on_insert" AFTER INSERT ON "CustomerCreditMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CustomerCreditMovement_moves_clock_on_update" AFTER UPDATE ON "CustomerCreditMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CustomerCreditMovement_moves_clock_on_delete" AFTER DELETE ON "CustomerCreditMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CustomerLoyaltyMovement_moves_clock_on_insert" AFTER INSERT ON "CustomerLoyaltyMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CustomerLoyaltyMovement_moves_clock_on_update" AFTER UPDATE ON "CustomerLoyaltyMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "CustomerLoyaltyMovement_moves_clock_on_delete" AFTER DELETE ON "CustomerLoyaltyMovement"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "BackupRecord_moves_clock_on_insert" AFTER INSERT ON "BackupRecord"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "BackupRecord_moves_clock_on_update" AFTER UPDATE ON "BackupRecord"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
CREATE TRIGGER "BackupRecord_moves_clock_on_delete" AFTER DELETE ON "BackupRecord"
BEGIN UPDATE "SyncChangeState" SET "version" = "version" + 1 WHERE "id" = 'local'; END;
