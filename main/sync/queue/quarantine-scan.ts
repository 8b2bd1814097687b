// Both queues look for quarantined rows whose cause is gone, a few at a time.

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
