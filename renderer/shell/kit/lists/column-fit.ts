/** How soon a column makes room for the names: first "early", then true, then "late"; among equals the rightmost. */
export type Dispensable = "early" | boolean | "late";

export interface FittedColumn {
  key: string;
  kind?: string;
  dispensable?: Dispensable;
}

export type ColumnWidths = Readonly<Record<string, number>>;

/** A longer name is shortened: it alone shall not cost every other row its columns. */
const longestNamePx = 360;

/** The keys of the columns that must go, so that all others have the width that their content asks for. */
export function columnsToDrop(columns: readonly FittedColumn[], widthsPx: ColumnWidths, roomPx: number): string[] {
  const widthOf = ({ key, kind }: FittedColumn) =>
    Math.min(widthsPx[key] ?? 0, kind === "name" ? longestNamePx : Number.POSITIVE_INFINITY);
  const inOrder = ["early", true, "late"].flatMap((when) =>
    columns.filter(({ dispensable }) => dispensable === when).reverse(),
  );
  let missingPx = columns.reduce((sum, column) => sum + widthOf(column), 0) - roomPx;
  const dropped: string[] = [];
  for (const column of inOrder) {
    if (missingPx <= 0) break;
    dropped.push(column.key);
    missingPx -= widthOf(column);
  }
  return dropped;
}
