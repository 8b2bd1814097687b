import { useCallback, useState } from "react";

/** The next batch is drawn when this many rows are left below the last visible one. */
const rowsAhead = 10;

/** Draws a long list in batches as it is scrolled: hundreds of rows at once would freeze the window for a second. */
export function useDrawnRows<Row>(allRows: readonly Row[], batchSize = Number.POSITIVE_INFINITY) {
  const [batches, setBatches] = useState(1);
  const count = batches * batchSize;
  const hasMore = allRows.length > count;

  const watch = useCallback(
    (row: Element | null) => {
      if (!row) return;
      const observer = new IntersectionObserver((entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setBatches(batches + 1);
      });
      observer.observe(row);
      return () => observer.disconnect();
    },
    [batches],
  );

  return {
    rows: hasMore ? allRows.slice(0, count) : allRows,
    refOfRow: (index: number) => (hasMore && index >= count - rowsAhead ? watch : undefined),
  };
}
