import { useLayoutEffect, useRef, useState } from "react";
import { type ColumnWidths, columnsToDrop, type FittedColumn } from "./column-fit.ts";

interface Measured {
  rows: ReadonlySet<unknown>;
  widthsPx: ColumnWidths;
}

/**
 * The columns that a table has room for. New rows are first laid out with every column at its natural width, and
 * measured before anything is painted. The widest content seen counts, so that columns don't come and go with each page.
 */
export function useFittedColumns<Column extends FittedColumn>(columns: readonly Column[], rows: readonly unknown[]) {
  const table = useRef<HTMLTableElement>(null);
  const [roomPx, setRoomPx] = useState(Number.POSITIVE_INFINITY);
  const [measured, setMeasured] = useState<Measured | null>(null);
  // A list that is only narrowed down has nothing new to measure.
  const hasNewRows = !measured || rows.some((row) => !measured.rows.has(row));
  const isMeasuring = columns.some(({ dispensable }) => dispensable) && hasNewRows;

  useLayoutEffect(() => {
    if (!isMeasuring || !table.current) return;
    setMeasured({ rows: new Set(rows), widthsPx: widestOf(table.current, measured?.widthsPx ?? {}) });
  });

  useLayoutEffect(() => {
    const area = table.current?.parentElement;
    if (!area) return;
    const follow = () => setRoomPx(area.clientWidth);
    const observer = new ResizeObserver(follow);
    observer.observe(area);
    follow();
    return () => observer.disconnect();
  }, []);

  const droppedKeys = isMeasuring ? [] : columnsToDrop(columns, measured?.widthsPx ?? {}, roomPx);
  return { table, isMeasuring, droppedKeys, columns: columns.filter(({ key }) => !droppedKeys.includes(key)) };
}

function widestOf(table: HTMLTableElement, known: ColumnWidths): ColumnWidths {
  const heads = [...(table.tHead?.rows[0]?.cells ?? [])];
  return Object.fromEntries(
    heads.map(({ dataset: { column = "" }, offsetWidth }) => [column, Math.max(offsetWidth + 1, known[column] ?? 0)]),
  );
}
