CREATE INDEX "SyncInbox_status_storeRevisionNumber_idx" ON "SyncInbox" ("status", "storeRevisionNumber");
