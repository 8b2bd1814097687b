CREATE INDEX "Product_storeId_stockQuantity_lowStockThreshold_name_id_sku_barcode_imagePath_idx"
  ON "Product" ("storeId", "stockQuantity", "lowStockThreshold", "name", "id", "sku", "barcode", "imagePath")
  WHERE "stockQuantity" <= "lowStockThreshold" AND NOT "hasVariants" AND "kind" = 'PRODUCT' AND "active" AND "deletedAt" IS NULL;
