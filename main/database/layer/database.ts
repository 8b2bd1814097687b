import type Sqlite from "better-sqlite3";
import type { Schema } from "../../../schema/columns.ts";
import type { Sql } from "./sql.ts";
import { TableStore } from "./table-store.ts";
import type { Changes, Checked, Found, Name, NewRow, PageReading, Reading, Row, Where } from "./types.ts";

type Conditions<S extends Schema, N extends Name<S>, C> = C & NoInfer<Checked<S, N, C>>;

/**
 * The tables of one open file. Everything is synchronous.
 * A field in a condition holds a value, null or `is({ … })`. Undefined is refused, since it would match every row:
 * `ifGiven` and `anything` leave a filter out.
 */
export interface Database<S extends Schema> {
  many<N extends Name<S>, const C extends Where<S, N>, const W = unknown>(
    table: N,
    where?: Conditions<S, N, C>,
    reading?: PageReading<S, N, W>,
  ): Found<S, N, W>[];
  /** The first row found, or null. */
  one<N extends Name<S>, const C extends Where<S, N>, const W = unknown>(
    table: N,
    where: Conditions<S, N, C>,
    reading?: Reading<S, N, W>,
  ): Found<S, N, W> | null;
  /** The first row found; there must be one. */
  get<N extends Name<S>, const C extends Where<S, N>, const W = unknown>(
    table: N,
    where: Conditions<S, N, C>,
    reading?: Reading<S, N, W>,
  ): Found<S, N, W>;
  count<N extends Name<S>, const C extends Where<S, N>>(table: N, where?: Conditions<S, N, C>): number;

  insert<N extends Name<S>>(table: N, row: NewRow<S, N>): Row<S, N>;
  /** Inserts the row. Returns false and changes nothing if one of its unique values is taken. */
  insertOrKeep<N extends Name<S>>(table: N, row: NewRow<S, N>): boolean;
  /** Updates every matching row and returns their number. */
  update<N extends Name<S>, const C extends Where<S, N>>(
    table: N,
    where: Conditions<S, N, C>,
    changes: Changes<S, N>,
  ): number;
  /** Changes the row that fits and returns it. With none or several, it throws and changes nothing. */
  updateOne<N extends Name<S>, const C extends Where<S, N>>(
    table: N,
    where: Conditions<S, N, C>,
    changes: Changes<S, N>,
  ): Row<S, N>;
  /** Inserts the row, or changes the one that already has the same values in the unique fields `by`. */
  upsert<N extends Name<S>>(
    table: N,
    by: readonly (keyof S["tables"][N]["columns"])[],
    row: NewRow<S, N>,
    changes: Changes<S, N>,
  ): Row<S, N>;
  /** Deletes every matching row and returns their number. */
  delete<N extends Name<S>, const C extends Where<S, N>>(table: N, where: Conditions<S, N, C>): number;

  /**
   * Runs a raw query. Columns of a table come as they were declared, times as dates and booleans as
   * booleans. A computed column has no declaration: name it in `times` to get a date.
   */
  query<R>(statement: Sql, computed?: { times: readonly (keyof R & string)[] }): R[];
  /** Counts the rows of a raw SQL source: the text after FROM, including its conditions. */
  countFrom(source: Sql): number;
  /** Runs a raw statement and returns the number of changed rows. */
  run(statement: Sql): number;

  /** Runs `work`, which must be synchronous, atomically. A nested call uses a savepoint. */
  transaction<T>(work: () => T extends PromiseLike<unknown> ? never : T): T;
  readonly inTransaction: boolean;

  /** The same operations for table names known only at run time. Names and values are then checked at run time. */
  readonly byName: TableStore;
  readonly connection: Sqlite.Database;
  close(): void;
}

export function openTables<S extends Schema>(connection: Sqlite.Database, schema: S): Database<S> {
  return new TableStore(connection, schema) as unknown as Database<S>;
}
