DROP INDEX "SyncInbox_changeType_idx";
CREATE INDEX "SyncInbox_changeType_status_appliedAt_idx" ON "SyncInbox" ("changeType", "status", "appliedAt");
