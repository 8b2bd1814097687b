// Both queues look for quarantined rows whose cause is gone, a few at a time.
import type { InboxRow, OutboxRow } from "./rows.ts";

/**
 * Each call of the scan gives the page after the one before, and starts over at the end or for another store. Rows that
 * stay in quarantine therefore don't hide those behind them.
 */
export function createQuarantineScan<Row extends { id: string }, Extra extends unknown[]>(
  readPage: (afterId: string | undefined, cloudStoreId: string, ...extra: Extra) => Row[],
): (cloudStoreId: string, ...extra: Extra) => Row[] {
  let cursor: { cloudStoreId: string; id: string | undefined } | null = null;
  return (cloudStoreId, ...extra) => {
    const afterId = cursor?.cloudStoreId === cloudStoreId ? cursor.id : undefined;
    let rows = readPage(afterId, cloudStoreId, ...extra);
    if (rows.length === 0 && afterId !== undefined) rows = readPage(undefined, cloudStoreId, ...extra);
    cursor = { cloudStoreId, id: rows.at(-1)?.id };
    return rows;
  };
}

/** For the log entry that proves why a row left the quarantine. */
export const previousFailure = (row: OutboxRow | InboxRow) => ({
  previousStatus: row.status,
  previousError: row.lastError,
  previousFailureClass: row.failureClass,
  previousRetryCount: row.retryCount,
  firstFailedAt: row.firstFailedAt,
});
