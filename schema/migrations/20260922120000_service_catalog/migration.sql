CREATE INDEX "Product_storeId_kind_active_idx" ON "Product" ("storeId", "kind", "active");
