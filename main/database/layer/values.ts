// Converts values between JavaScript and SQLite.
import type { Column, Kind } from "../../../schema/columns.ts";
import { DatabaseError } from "./errors.ts";

/** What SQLite takes. */
export type Stored = string | number | bigint | null;

/** Raises a whole number by an amount, inside the database; a negative amount lowers it. */
export class Increment {
  readonly by: number | bigint;
  constructor(by: number | bigint) {
    this.by = by;
  }
}
export const increment = (by: number | bigint = 1) => new Increment(by);

const holds: Record<Kind, (value: unknown) => boolean> = {
  text: (value) => typeof value === "string",
  int: (value) => Number.isSafeInteger(value),
  bigint: (value) => typeof value === "bigint" && BigInt.asIntN(64, value) === value,
  boolean: (value) => typeof value === "boolean",
  time: (value) => value instanceof Date && !Number.isNaN(value.getTime()),
};

/** Converts a value for storage. Throws if the column cannot hold it. */
export function store(value: unknown, column: Column, table: string, field: string): Stored {
  const { kind, nullable } = column.traits;
  if (value === null || value === undefined) {
    if (nullable) return null;
    throw new DatabaseError("required", table, [field]);
  }
  if (!holds[kind](value)) throw new DatabaseError("value", table, [field], `is no ${kind}`);
  return plain(value);
}

/** Converts a value whose column is unknown, as in raw SQL. */
export function plain(value: unknown): Stored {
  if (value instanceof Date) return value.getTime();
  if (typeof value === "boolean") return value ? 1 : 0;
  return (value ?? null) as Stored;
}

export type Reader = (value: never) => unknown;

/** Returns the function that converts stored values of the declared column type. */
export function readerFor(declared: string | null, exact: boolean): Reader | undefined {
  switch (declared) {
    case "DATETIME":
      return (value: number | bigint) => new Date(Number(value));
    case "BOOLEAN":
      return (value: number | bigint) => Number(value) === 1;
    case "BIGINT":
      return undefined;
    default:
      // A statement that reads one 64-bit column gets every whole number as a bigint.
      return exact ? (value: unknown) => (typeof value === "bigint" ? Number(value) : value) : undefined;
  }
}
