CREATE INDEX "Customer_customerType_idx" ON "Customer" ("customerType");
CREATE INDEX "Customer_companyName_idx" ON "Customer" ("companyName");
