CREATE UNIQUE INDEX "Product_storeId_sku_key" ON "Product" ("storeId", "sku");
CREATE UNIQUE INDEX "Product_storeId_barcode_key" ON "Product" ("storeId", "barcode");
CREATE UNIQUE INDEX "ProductVariant_storeId_sku_key" ON "ProductVariant" ("storeId", "sku");
CREATE UNIQUE INDEX "ProductVariant_storeId_barcode_key" ON "ProductVariant" ("storeId", "barcode");
