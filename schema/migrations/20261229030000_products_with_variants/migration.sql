-- A product that two tills had changed could say that it had no variants, and counted the stock of its own.
UPDATE "Product" SET "hasVariants" = NOT "hasVariants", "stockQuantity" = (
  SELECT coalesce(sum("stockQuantity"), 0) FROM "ProductVariant"
  WHERE "productId" = "Product"."id" AND "deletedAt" IS NULL)
WHERE "hasVariants" <> EXISTS (
  SELECT 1 FROM "ProductVariant" WHERE "productId" = "Product"."id" AND "deletedAt" IS NULL);
