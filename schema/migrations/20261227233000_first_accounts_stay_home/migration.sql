-- Each till that joined a shop has added its unusable first account to the users of all others.
UPDATE "User" SET "active" = 0, "deletedAt" = "createdAt"
WHERE "username" = 'admin-' || substr("id", -8) AND "isRootSuperAdmin" = 0 AND "deletedAt" IS NULL
  AND "passwordHash" IS NULL AND "pinHash" IS NULL;
