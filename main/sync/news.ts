// Open pages ask every few seconds whether there is anything new, and then read their data again.
import { setTimeout as wait } from "node:timers/promises";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";

const longestWaitMs = 5000;

let receivedCount = 0;
let announcedCount = 0;
let fetchNews = async () => {};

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

/** The scheduler tells how to ask the cloud at once. */
export function fetchNewsWith(fetch: () => Promise<void>): void {
  fetchNews = fetch;
}

/**
 * For what must not miss the last minutes of the other workstations. It resolves once their news are applied here, and
 * after a few seconds in any case, so that a broken line holds nobody up.
 */
export async function askForNews(): Promise<void> {
  await Promise.race([fetchNews(), wait(longestWaitMs, undefined, { ref: false })]);
}
