CREATE INDEX "Session_active_expiresAt_idx" ON "Session" ("active", "expiresAt");
