import type { KeyboardEvent, MouseEvent, ReactNode } from "react";
import { useI18n } from "../contexts/i18n.tsx";
import { classNames } from "./class-names.ts";
import { ScrollArea } from "./scroll-area.tsx";

export interface Column<Row> {
  key: string;
  header: ReactNode;
  render: (row: Row) => ReactNode;
  /** "name" takes the free width and shortens its text; "number" stands right in equal digits. */
  kind?: "text" | "name" | "number";
  /** Disappears first when the table gets narrow, such as codes and dates. */
  dispensable?: boolean;
  /** Presses in this column don't open the row. */
  keepsPresses?: boolean;
}

type RowKey = string | number;

interface DataTableProps<Row> {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  /** Stands in the place of the rows when there are none. */
  empty?: ReactNode;
  /** Names the table for screen readers where no heading does. */
  label?: string;
  getRowKey?: (row: Row, index: number) => RowKey;
  onRowClick?: (row: Row) => void;
  selectedRowKey?: RowKey | null;
  /** What the rows were asked for, such as the search: another value brings the table back to its top. */
  shown?: string | number;
  className?: string;
}

const kindClasses = { text: undefined, name: "wide", number: "num" } as const;

export function DataTable<Row>({
  columns,
  rows,
  empty,
  label,
  getRowKey,
  onRowClick,
  selectedRowKey,
  shown,
  className,
}: DataTableProps<Row>) {
  const { t } = useI18n();
  const isSelected = (row: Row, index: number) =>
    Boolean(selectedRowKey) && getRowKey !== undefined && getRowKey(row, index) === selectedRowKey;
  const cell = (column: Column<Row>) => ({
    "data-column": column.key,
    className: classNames(kindClasses[column.kind ?? "text"], column.dispensable && "dispensable") || undefined,
  });

  return (
    <ScrollArea shown={shown} className={className}>
      <table className="table" aria-label={label}>
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column.key} scope="col" {...cell(column)}>
                {column.header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.length === 0 && (
            <tr>
              <td colSpan={columns.length} className="no-rows">
                {empty ?? t("tables.empty.default")}
              </td>
            </tr>
          )}
          {rows.map((row, index) => (
            <tr
              key={getRowKey?.(row, index) ?? index}
              aria-selected={isSelected(row, index) || undefined}
              {...(onRowClick && pressable(() => onRowClick(row)))}
            >
              {columns.map((column) => (
                <td key={column.key} {...cell(column)} data-keeps-presses={column.keepsPresses || undefined}>
                  {column.render(row)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </ScrollArea>
  );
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
      if (!isPress || event.target !== event.currentTarget) return;
      event.preventDefault();
      press();
    },
  };
}
