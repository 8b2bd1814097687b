CREATE INDEX "SyncAggregateCheckpoint_lastStoreRevision_idx" ON "SyncAggregateCheckpoint" ("lastStoreRevision");
