-- A repeated request must never record a second sale or return: every row gets a key, old ones from their id.
UPDATE "Sale" SET "clientRequestId" = 'legacy-sale:' || "id" WHERE "clientRequestId" IS NULL OR trim("clientRequestId") = '';
ALTER TABLE "Sale" ALTER COLUMN "clientRequestId" SET NOT NULL;
CREATE UNIQUE INDEX "Sale_clientRequestId_key" ON "Sale" ("clientRequestId");

UPDATE "SaleReturn" SET "idempotencyKey" = 'legacy-return:' || "id" WHERE "idempotencyKey" IS NULL OR trim("idempotencyKey") = '';
ALTER TABLE "SaleReturn" ALTER COLUMN "idempotencyKey" SET NOT NULL;
CREATE UNIQUE INDEX "SaleReturn_idempotencyKey_key" ON "SaleReturn" ("idempotencyKey");
