CREATE INDEX "AuditLog_storeId_userId_createdAt_idx" ON "AuditLog" ("storeId", "userId", "createdAt");
CREATE INDEX "AuditLog_storeId_action_createdAt_idx" ON "AuditLog" ("storeId", "action", "createdAt");
CREATE INDEX "AuditLog_storeId_entityType_createdAt_idx" ON "AuditLog" ("storeId", "entityType", "createdAt");
CREATE INDEX "AuditLog_storeId_entityType_entityId_idx" ON "AuditLog" ("storeId", "entityType", "entityId");
CREATE INDEX "AuditLog_storeId_createdAt_id_idx" ON "AuditLog" ("storeId", "createdAt", "id");
