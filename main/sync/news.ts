// Open pages ask every few seconds whether there is anything new, and then read their data again.
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";

let receivedCount = 0;
let announcedCount = 0;

export function countReceivedEvent(): void {
  receivedCount += 1;
}

/** Call it once the journal is applied as far as possible, so that pages don't read again for each of its events. */
export function announceReceivedEvents(): void {
  announcedCount = receivedCount;
}

/** Both counts begin anew with each start of the service. */
export function getNewsRevision() {
  const [own] = getDatabaseClient().query<{ writeCount: number }>(sql`SELECT total_changes() AS writeCount`);
  return {
    /** Grows when something has arrived from other workstations. */
    received: announcedCount,
    /** Grows with every row that this workstation writes, also in the background. */
    written: own?.writeCount ?? 0,
  };
}
