import { getDatabaseClient } from "../../database/client.ts";
import { sql } from "../../database/layer/index.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { now } from "../../runtime/clock.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import type * as expiredHistory from "./expired-history.ts";
import { expiredRows } from "./expired-history.ts";

const search = readInWorker<typeof expiredHistory>(new URL("./expired-history.ts", import.meta.url));
const intervalMs = 60 * 60_000;
let lastPrunedMs = Number.NEGATIVE_INFINITY;

/** Deletes a batch of old sync history. Call it after every run: it acts at most once an hour. */
export async function pruneLocalSyncHistory(): Promise<void> {
  const startedMs = now().getTime();
  if (Math.abs(startedMs - lastPrunedMs) < intervalMs) return;
  lastPrunedMs = startedMs;
  await inSlices(removeRows(await search.findExpiredIds()));
}

function* removeRows(found: readonly string[][]): Steps {
  for (const [index, { table, emptied, where }] of expiredRows().entries()) {
    const change = emptied ? sql`UPDATE ${table} AS old SET ${emptied}` : sql`DELETE FROM ${table} AS old`;
    for (const id of found[index] ?? []) {
      // The conditions are tested again: a row may have been queued anew during the search.
      getDatabaseClient().run(sql`${change} WHERE id = ${id} AND ${where}`);
      yield;
    }
  }
}
