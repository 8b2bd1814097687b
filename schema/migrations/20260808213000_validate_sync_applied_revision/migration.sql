-- A revision is a decimal text; anything else would stop the exchange for good.
UPDATE "CloudConnectionSettings" SET "appliedRevision" = NULL
WHERE "appliedRevision" = '' OR "appliedRevision" GLOB '*[^0-9]*';
