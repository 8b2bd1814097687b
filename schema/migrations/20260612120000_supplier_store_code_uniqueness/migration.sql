CREATE UNIQUE INDEX "Supplier_storeId_supplierCode_key" ON "Supplier" ("storeId", "supplierCode");
