CREATE INDEX "Customer_storeId_active_updatedAt_idx" ON "Customer" ("storeId", "active", "updatedAt");
CREATE INDEX "Sale_customerId_storeId_createdAt_idx" ON "Sale" ("customerId", "storeId", "createdAt");
CREATE INDEX "Payment_reference_idx" ON "Payment" ("reference");
CREATE INDEX "SyncOutbox_status_createdAt_id_idx" ON "SyncOutbox" ("status", "createdAt", "id");
