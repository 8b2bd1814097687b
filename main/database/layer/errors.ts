import Sqlite from "better-sqlite3";

/**
 * unique: another row has this value. reference: the referenced row is missing, or the row to delete is referenced.
 * required: a value is missing. missing: no such row. several: more rows than the one that was meant.
 * value: the column can't hold it.
 */
export type DatabaseErrorKind = "unique" | "reference" | "required" | "missing" | "several" | "value";

const sentences: Record<DatabaseErrorKind, string> = {
  unique: "already taken",
  reference: "refers to a row that doesn't exist, or is still referred to",
  required: "is required",
  missing: "no such row",
  several: "more than one row fits",
  value: "has a value that the column can't hold",
};

/** A change violated a constraint. The error names the table and fields, never their values. */
export class DatabaseError extends Error {
  readonly kind: DatabaseErrorKind;
  readonly table: string;
  readonly fields: readonly string[];

  constructor(kind: DatabaseErrorKind, table: string, fields: readonly string[], detail = sentences[kind]) {
    super(`${[table, fields.join(", ")].filter(Boolean).join(".") || "Database"}: ${detail}`);
    this.name = "DatabaseError";
    this.kind = kind;
    this.table = table;
    this.fields = fields;
  }
}

/** Whether the error is a unique violation, optionally of the given table and fields. */
export function isTaken(error: unknown, table?: string, ...fields: string[]): error is DatabaseError {
  return (
    error instanceof DatabaseError &&
    error.kind === "unique" &&
    (table === undefined || error.table === table) &&
    fields.every((field) => error.fields.includes(field))
  );
}

/** Whether another connection held the database for longer than the busy time-out. */
export const isBusy = (error: unknown): boolean =>
  error instanceof Sqlite.SqliteError && /^SQLITE_(BUSY|LOCKED)/.test(error.code);

const constraints: readonly (readonly [start: string, kind: DatabaseErrorKind])[] = [
  ["UNIQUE", "unique"],
  ["NOT NULL", "required"],
  ["FOREIGN KEY", "reference"],
];

/** Turns a SQLite constraint error into a `DatabaseError`. Other errors are returned unchanged. */
export function translate(error: unknown): unknown {
  if (!(error instanceof Sqlite.SqliteError)) return error;
  const constraint = constraints.find(([start]) => error.message.startsWith(`${start} constraint failed`));
  if (!constraint) return error;
  const named = [...error.message.matchAll(/(\w+)\.(\w+)/g)];
  return new DatabaseError(
    constraint[1],
    named[0]?.[1] ?? "",
    named.map((name) => name[2] ?? ""),
  );
}
