CREATE TABLE "CloudRbacRoleReview" (
  "cloudStoreId" TEXT NOT NULL,
  "cloudRoleId" TEXT NOT NULL,
  "localRoleId" TEXT NOT NULL,
  "reason" TEXT NOT NULL,
  "createdAt" DATETIME NOT NULL DEFAULT (CAST(round(unixepoch('subsec') * 1000) AS INTEGER)),
  PRIMARY KEY ("cloudStoreId", "cloudRoleId")
);
CREATE INDEX "CloudRbacRoleReview_localRoleId_idx" ON "CloudRbacRoleReview" ("localRoleId");
