DROP INDEX "SyncOutbox_eventType_createdAt_id_idx";
CREATE INDEX "SyncOutbox_eventType_createdAt_id_idx" ON "SyncOutbox" ("eventType", "createdAt", "id")
WHERE "status" IN ('PENDING', 'FAILED');
