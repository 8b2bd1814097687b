-- Rows of several tills can stand for one local row.
CREATE INDEX "CloudEntityMap_entityType_localId_idx" ON "CloudEntityMap" ("entityType", "localId");
