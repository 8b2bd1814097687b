/*
 * Runs SQL texts on one connection and returns rows whose values are converted by the declared
 * types of their columns. `Statements` keeps the prepared statements, and each `Statement` chooses
 * its readers once, when it is prepared. Errors while running go through `translate`, so callers
 * meet its errors instead of the driver's.
 */
import type Sqlite from "better-sqlite3";
import { translate } from "./errors.ts";
import { type Reader, readerFor, type Stored } from "./values.ts";

export type LooseRow = Record<string, unknown>;

/** A prepared statement that turns what it reads into dates, booleans and numbers. */
class Statement {
  readonly #statement: Sqlite.Statement<unknown[]>;
  readonly #readers: readonly (readonly [column: string, read: Reader])[];

  constructor(connection: Sqlite.Database, text: string) {
    this.#statement = connection.prepare<unknown[]>(text);
    // The driver refuses `columns()` for a statement that returns no rows.
    const columns = this.#statement.reader ? this.#statement.columns() : [];
    const exact = columns.some((column) => column.type === "BIGINT");
    // This applies to the whole statement: one BIGINT column makes the integers of the other
    // columns arrive as bigints too. That's why `readerFor` is told about `exact`.
    if (exact) this.#statement.safeIntegers(true);
    this.#readers = columns.flatMap(({ name, type }) => {
      const read = readerFor(type, exact);
      return read ? [[name, read] as const] : [];
    });
  }

  read(values: readonly Stored[]): LooseRow[] {
    const rows = attempt(() => this.#statement.all(values)) as LooseRow[];
    for (const row of rows) {
      for (const [column, read] of this.#readers) if (row[column] !== null) row[column] = read(row[column] as never);
    }
    return rows;
  }
  run(values: readonly Stored[]): number {
    return attempt(() => this.#statement.run(values)).changes;
  }
}

/** Prepares each text once. */
export class Statements {
  readonly #connection: Sqlite.Database;
  readonly #prepared = new Map<string, Statement>();

  constructor(connection: Sqlite.Database) {
    this.#connection = connection;
  }
  read(text: string, values: readonly Stored[]): LooseRow[] {
    return this.prepared(text, () => text).read(values);
  }
  run(text: string, values: readonly Stored[] = []): number {
    return this.prepared(text, () => text).run(values);
  }
  /** Caches a statement under a key that is cheaper to build and look up than its text. */
  prepared(key: string, text: () => string): Statement {
    // The key has to determine the text. If two texts shared a key, the second caller would get
    // the first one's statement.
    let statement = this.#prepared.get(key);
    if (!statement) {
      statement = new Statement(this.#connection, text());
      this.#prepared.set(key, statement);
    }
    return statement;
  }
}

function attempt<T>(action: () => T): T {
  try {
    return action();
  } catch (error) {
    throw translate(error);
  }
}
