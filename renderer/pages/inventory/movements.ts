// How the journal is asked for, read and exported.
import { csvCell } from "../../../shared/csv.ts";
import { endOfDayIso, localDateTime, startOfDayIso } from "../../../shared/days.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { storedWords } from "../../shell/stored-words.ts";
import type { StockMovement } from "../catalog/records.ts";
import { parseTargetKey } from "./stock-targets.ts";

export const movementTypeOptions = ["ALL", "IN", "OUT", "ADJUSTMENT", "RETURN"] as const;

export interface MovementFilters {
  /** Empty for all products. */
  targetKey: string;
  type: (typeof movementTypeOptions)[number];
  dateFrom: string;
  dateTo: string;
}

export interface MovementSearch extends MovementFilters {
  query: string;
  page: number;
}

export const emptyFilters: MovementFilters = { targetKey: "", type: "ALL", dateFrom: "", dateTo: "" };
export const movementPageSize = 25;
export const exportPageSize = 200;
/** More than a busy shop moves in two years. */
export const maxExportedMovements = 100_000;

export function movementPayload({ targetKey, type, dateFrom, dateTo, query, page }: MovementSearch, pageSize: number) {
  const target = parseTargetKey(targetKey);
  return {
    productId: target?.productId,
    // Absent for a whole product: null would hide the movements of its variants.
    variantId: target?.variantId ?? undefined,
    query: query || undefined,
    type,
    dateFrom: startOfDayIso(dateFrom),
    dateTo: endOfDayIso(dateTo),
    page,
    pageSize,
  };
}

export const activeFilterCount = ({ query, targetKey, type, dateFrom, dateTo }: MovementSearch): number =>
  [query, targetKey, type !== "ALL", dateFrom, dateTo].filter(Boolean).length;

const kinds: Readonly<Record<string, "in" | "out" | "return">> = { IN: "in", OUT: "out", RETURN: "return" };

/** Movement types that only synchronisation writes are shown as adjustments. */
export const movementKind = (type: string) => kinds[type] ?? "adjustment";

export const movementTypeLabel = (type: string, t: Translate): string => t(`inventory.movement.${movementKind(type)}`);

/** An opening stock has a code in the place of a reference. Its reason says the same in words. */
export const movementReference = ({ reference }: Pick<StockMovement, "reference">): string | null =>
  reference === "INITIAL_STOCK" ? null : reference;

const exportedColumns = [
  "date",
  "product",
  "variant",
  "type",
  "quantity",
  "before",
  "after",
  "reference",
  "reason",
  "user",
] as const;

export function movementCsvRows(movements: readonly StockMovement[], t: Translate): string[][] {
  const cellsOf = (movement: StockMovement) => [
    // A spreadsheet takes "27 déc. 2026, 10:28" for a text.
    localDateTime(movement.createdAt).replace("T", " "),
    movement.productName,
    movement.variantName,
    movementTypeLabel(movement.type, t),
    movement.quantity,
    movement.previousStock,
    movement.newStock,
    movementReference(movement),
    storedWords(movement.reason),
    movement.userName,
  ];
  return [
    exportedColumns.map((column) => t(`inventory.columns.${column}`)),
    ...movements.map((movement) => cellsOf(movement).map(csvCell)),
  ];
}
