CREATE INDEX "Product_categoryId_storeId_kind_deletedAt_active_hasVariants_stockQuantity_lowStockThreshold_purchasePriceCents_idx"
  ON "Product" ("categoryId", "storeId", "kind", "deletedAt", "active", "hasVariants", "stockQuantity", "lowStockThreshold", "purchasePriceCents");
CREATE INDEX "Product_imagePath_idx" ON "Product" ("imagePath");
