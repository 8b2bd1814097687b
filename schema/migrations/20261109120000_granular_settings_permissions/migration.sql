-- Whoever could change all settings keeps that right in each of its parts.
INSERT OR IGNORE INTO "RolePermission" ("roleId", "permissionId")
SELECT "held"."roleId", "part"."id"
FROM "RolePermission" AS "held"
JOIN "Permission" AS "whole" ON "whole"."id" = "held"."permissionId" AND "whole"."key" = 'settings.update'
JOIN "Permission" AS "part" ON "part"."module" LIKE 'settings\_%' ESCAPE '\';
