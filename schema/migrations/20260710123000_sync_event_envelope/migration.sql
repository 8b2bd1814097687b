CREATE INDEX "SyncOutbox_aggregateType_aggregateId_idx" ON "SyncOutbox" ("aggregateType", "aggregateId");
CREATE INDEX "SyncInbox_aggregateType_aggregateId_idx" ON "SyncInbox" ("aggregateType", "aggregateId");
