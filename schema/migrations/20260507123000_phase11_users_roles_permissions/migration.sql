CREATE TABLE "Permission" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "key" TEXT NOT NULL,
  "module" TEXT NOT NULL,
  "label" TEXT NOT NULL,
  "description" TEXT,
  "isSensitive" BOOLEAN NOT NULL DEFAULT false,
  "sortOrder" INTEGER NOT NULL DEFAULT 0,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "Permission_key_key" ON "Permission" ("key");
CREATE INDEX "Permission_module_sortOrder_idx" ON "Permission" ("module", "sortOrder");

CREATE TABLE "Role" (
  "id" TEXT NOT NULL PRIMARY KEY,
  "name" TEXT NOT NULL,
  "description" TEXT,
  "active" BOOLEAN NOT NULL DEFAULT true,
  "isProtected" BOOLEAN NOT NULL DEFAULT false,
  "isSuperAdminRole" BOOLEAN NOT NULL DEFAULT false,
  "createdByUserId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "updatedAt" DATETIME NOT NULL
);
CREATE UNIQUE INDEX "Role_name_key" ON "Role" ("name");
CREATE INDEX "Role_active_idx" ON "Role" ("active");
CREATE INDEX "Role_createdByUserId_idx" ON "Role" ("createdByUserId");

CREATE TABLE "RolePermission" (
  "roleId" TEXT NOT NULL REFERENCES "Role" ("id") ON DELETE CASCADE,
  "permissionId" TEXT NOT NULL REFERENCES "Permission" ("id") ON DELETE CASCADE,
  "assignedAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  "assignedByUserId" TEXT REFERENCES "User" ("id") ON DELETE SET NULL,
  PRIMARY KEY ("roleId", "permissionId")
);
CREATE INDEX "RolePermission_assignedByUserId_idx" ON "RolePermission" ("assignedByUserId");
