-- A store and its settings name the same currency.
UPDATE "Store" SET "currency" = "CompanySettings"."currency"
FROM "CompanySettings" WHERE "CompanySettings"."storeId" = "Store"."id";
