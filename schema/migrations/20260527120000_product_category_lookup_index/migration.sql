CREATE INDEX "Product_storeId_categoryId_idx" ON "Product" ("storeId", "categoryId");
