CREATE UNIQUE INDEX "Category_storeId_kind_name_parentId_key" ON "Category" ("storeId", "kind", "name", "parentId");
