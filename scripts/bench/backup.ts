// Measures the longest time that the service is unresponsive while a large database is backed up.
import { statSync } from "node:fs";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { writeAuditLog } from "../../main/access/audit/audit.ts";
import { createBackupRecordUnlocked } from "../../main/backup/create.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { fsyncFile } from "../../main/database/database-file.ts";
import { getDatabasePath } from "../../main/runtime/profile.ts";
import type { Report } from "../measure.ts";

export async function measure(report: Report): Promise<void> {
  const { id: userId, storeId } = getDatabaseClient().get("User", { isRootSuperAdmin: true });
  if (statSync(getDatabasePath()).size < 2 ** 30) growDatabase(storeId);
  // Flush first, so that earlier writes are not measured as part of the backup.
  await fsyncFile(getDatabasePath());
  const gigabytes = (statSync(getDatabasePath()).size / 2 ** 30).toFixed(1);

  const entry = { storeId, userId, action: "BENCH", entityType: "Bench" };
  const writing = setInterval(() => writeAuditLog(entry), 50);
  const delay = monitorEventLoopDelay({ resolution: 1 });
  const startedMs = performance.now();
  delay.enable();
  await createBackupRecordUnlocked(userId, storeId);
  delay.disable();
  clearInterval(writing);
  const seconds = (performance.now() - startedMs) / 1000;
  report(
    `Longest pause of a busy till while ${gigabytes} GB are backed up`,
    `${(delay.max / 1e6).toFixed(0)} ms; the backup took ${seconds.toFixed(1)} s`,
  );
}

/** Fills the audit log until the file reaches 1 GB. */
function growDatabase(storeId: string): void {
  const { connection } = getDatabaseClient();
  connection.pragma("synchronous = OFF");
  const insert = connection.prepare(`
    WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 120000)
    INSERT INTO AuditLog (id, storeId, action, entityType, metadata, createdAt)
    SELECT 'bench-' || n, ?, 'BENCH', 'Bench', hex(randomblob(3900)), n FROM number`);
  insert.run(storeId);
  connection.pragma("synchronous = FULL");
  connection.pragma("wal_checkpoint(TRUNCATE)");
}
