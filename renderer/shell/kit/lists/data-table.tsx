import { Fragment, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { useI18n } from "../../contexts/i18n.tsx";
import { classNames } from "../class-names.ts";
import { ScrollArea } from "../page/scroll-area.tsx";
import { Below } from "./cells.tsx";
import type { Dispensable } from "./column-fit.ts";
import { useDrawnRows } from "./use-drawn-rows.ts";
import { useFittedColumns } from "./use-fitted-columns.ts";

export interface Column<Row> {
  key: string;
  header: ReactNode;
  render: (row: Row) => ReactNode;
  /** A second value that belongs to the first and stands under it, in the cell and in the head. */
  below?: {
    header?: ReactNode;
    /** Can take over what a column that had to go would have told. */
    render: (row: Row, droppedKeys: readonly string[]) => ReactNode;
  };
  /** What is wrong with the field in a cell, written under it. */
  error?: (row: Row) => ReactNode;
  /** "name" gets its room first and takes the free width; "number" stands right in equal digits. */
  kind?: "text" | "name" | "number";
  /** Goes when the names would be cut otherwise: codes and dates, never amounts or states. */
  dispensable?: Dispensable;
  /** Shortens free text, such as a reason, that could be of any length. */
  maxWidthPx?: number;
  /** The longest text that the cell can get. Its room is free from the start, so that no button beside it moves. */
  longest?: string;
  /** Presses in this column don't open the row. */
  keepsPresses?: boolean;
}

type RowKey = string | number;

interface DataTableProps<Row> {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  /** For a long list without pages: draws this many rows, and more as it is scrolled. */
  batchSize?: number;
  /** Stands in the place of the rows when there are none. */
  empty?: ReactNode;
  /** No rows then means that they are on their way, not that there are none. */
  isLoading?: boolean;
  /** Names the table for screen readers where no heading does. */
  label?: string;
  /** For more than seven columns: heads may take two lines. */
  dense?: boolean;
  getRowKey?: (row: Row, index: number) => RowKey;
  onRowClick?: (row: Row) => void;
  selectedRowKey?: RowKey | null;
  /** In the place of `selectedRowKey`, where several rows can be selected. */
  isRowSelected?: (row: Row) => boolean;
  /** Writes a row in the quiet colour, such as a record that is out of use. */
  isRowDimmed?: (row: Row) => boolean;
  /** What is asked only of a chosen row, in a row of its own under it; null for a row that is not chosen. */
  followUp?: (row: Row) => ReactNode;
  /** Longer texts of a row, under it and over its whole width; null for a row without any. */
  remark?: (row: Row) => ReactNode;
  /** What the rows were asked for, such as the search: another value brings the table back to its top. */
  shown?: string | number;
  className?: string;
}

export function DataTable<Row>({
  columns: allColumns,
  rows: allRows,
  batchSize,
  empty,
  isLoading,
  label,
  dense,
  getRowKey,
  onRowClick,
  selectedRowKey,
  isRowSelected,
  isRowDimmed,
  followUp,
  remark,
  shown,
  className,
}: DataTableProps<Row>) {
  const { t } = useI18n();
  const { rows, refOfRow } = useDrawnRows(allRows, batchSize);
  const { table, columns, droppedKeys, isMeasuring } = useFittedColumns(allColumns, allRows);
  const isSelected = (row: Row, index: number) =>
    isRowSelected?.(row) ?? (Boolean(selectedRowKey) && getRowKey?.(row, index) === selectedRowKey);

  return (
    <ScrollArea shown={shown} className={classNames("data-table", className)}>
      <table
        ref={table}
        className={classNames("table", dense && "dense", isMeasuring && "measuring")}
        aria-label={label}
      >
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column.key} scope="col" {...cellProps(column)}>
                {column.header}
                <Below>{column.below?.header}</Below>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.length === 0 && (
            <tr>
              <td colSpan={columns.length} className="no-rows">
                {isLoading ? t("common.status.loading") : (empty ?? t("tables.empty.default"))}
              </td>
            </tr>
          )}
          {rows.map((row, index) => {
            const asked = followUp?.(row);
            const follows = asked || remark?.(row);
            return (
              <Fragment key={getRowKey?.(row, index) ?? index}>
                <tr
                  ref={refOfRow(index)}
                  className={classNames(Boolean(asked) && "chosen", isRowDimmed?.(row) && "soft") || undefined}
                  aria-selected={isSelected(row, index) || undefined}
                  {...(onRowClick && pressable(() => onRowClick(row)))}
                >
                  {columns.map((column) => (
                    <td key={column.key} {...cellProps(column)} data-keeps-presses={column.keepsPresses || undefined}>
                      {column.render(row)}
                      <Below>{column.below?.render(row, droppedKeys)}</Below>
                      <CellError>{column.error?.(row)}</CellError>
                    </td>
                  ))}
                </tr>
                {follows && (
                  <tr className={classNames(Boolean(asked) && "chosen", "follows")}>
                    <td colSpan={columns.length}>{follows}</td>
                  </tr>
                )}
              </Fragment>
            );
          })}
        </tbody>
      </table>
    </ScrollArea>
  );
}

const CellError = ({ children }: { children: ReactNode }) => (children ? <small role="alert">{children}</small> : null);

const kindClasses = { text: undefined, name: "wide", number: "num" } as const;

function cellProps<Row>({ key, kind = "text", maxWidthPx, longest }: Column<Row>) {
  return {
    "data-column": key,
    "data-longest": longest,
    className: classNames(kindClasses[kind], maxWidthPx !== undefined && "capped") || undefined,
    style: maxWidthPx === undefined ? undefined : { maxWidth: maxWidthPx },
  };
}

function pressable(press: () => void) {
  return {
    tabIndex: 0,
    onClick(event: MouseEvent) {
      const pressed = event.target as Element;
      // A dialog that a cell has opened is no part of the row, though its events come by here.
      const isInRow = event.currentTarget.contains(pressed);
      if (isInRow && !pressed.closest("[data-keeps-presses]")) press();
    },
    onKeyDown(event: KeyboardEvent) {
      const isPress = event.key === "Enter" || event.key === " ";
      if (!isPress || event.defaultPrevented || event.target !== event.currentTarget) return;
      event.preventDefault();
      press();
    },
  };
}
