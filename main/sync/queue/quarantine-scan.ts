// Both queues look for quarantined rows whose cause is gone, a few at a time.

/**
 * Each call of the scan gives the page after the one before. At the end it starts over in the same call, and so it does
 * for another store. Rows that stay in quarantine therefore don't hide those behind them.
 */
export function createQuarantineScan<Row extends { id: string }, Extra extends unknown[]>(
  pageSize: number,
  readPage: (afterId: string | undefined, cloudStoreId: string, ...extra: Extra) => Row[],
): (cloudStoreId: string, ...extra: Extra) => Row[] {
  let cursor: { cloudStoreId: string; id: string | undefined } | null = null;
  return (cloudStoreId, ...extra) => {
    const afterId = cursor?.cloudStoreId === cloudStoreId ? cursor.id : undefined;
    const rows = readPage(afterId, cloudStoreId, ...extra);
    if (afterId !== undefined && rows.length < pageSize) {
      rows.push(...readPage(undefined, cloudStoreId, ...extra).filter(({ id }) => id <= afterId));
    }
    cursor = { cloudStoreId, id: rows.at(-1)?.id };
    return rows;
  };
}
