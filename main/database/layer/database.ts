import type Sqlite from "better-sqlite3";
import type { Schema } from "../../../schema/columns.ts";
import type { Sql } from "./sql.ts";
import { TableStore } from "./table-store.ts";
import type { Changes, Found, Name, NewRow, PageReading, Reading, Row, Where } from "./types.ts";

/**
 * The tables of one open file. Everything is synchronous.
 * A condition that is undefined counts as not given in `many` and `count`; elsewhere it is refused, since it would
 * hit any row.
 */
export interface Database<S extends Schema> {
  many<N extends Name<S>, W = unknown>(table: N, where?: Where<S, N>, reading?: PageReading<S, N, W>): Found<S, N, W>[];
  /** The first row found, or null. */
  one<N extends Name<S>, W = unknown>(table: N, where: Where<S, N>, reading?: Reading<S, N, W>): Found<S, N, W> | null;
  /** The first row found; there must be one. */
  get<N extends Name<S>, W = unknown>(table: N, where: Where<S, N>, reading?: Reading<S, N, W>): Found<S, N, W>;
  count<N extends Name<S>>(table: N, where?: Where<S, N>): number;

  insert<N extends Name<S>>(table: N, row: NewRow<S, N>): Row<S, N>;
  /** Leaves everything as it is, and says false, when one of the row's unique values is taken. */
  insertOrKeep<N extends Name<S>>(table: N, row: NewRow<S, N>): boolean;
  /** Changes every row that fits and says how many these were. */
  update<N extends Name<S>>(table: N, where: Where<S, N>, changes: Changes<S, N>): number;
  /** Changes the row that fits and returns it; there must be one. */
  updateOne<N extends Name<S>>(table: N, where: Where<S, N>, changes: Changes<S, N>): Row<S, N>;
  /** Inserts the row, or changes the one that already has the same values in the unique fields `by`. */
  upsert<N extends Name<S>>(
    table: N,
    by: readonly (keyof S["tables"][N]["columns"])[],
    row: NewRow<S, N>,
    changes: Changes<S, N>,
  ): Row<S, N>;
  /** Deletes every row that fits and says how many these were. */
  delete<N extends Name<S>>(table: N, where: Where<S, N>): number;

  /**
   * Rows of a statement of your own. Columns of a table come as they were declared, times as dates and booleans as
   * booleans. A computed column has no declaration: it counts as a time when its name ends in "At".
   */
  query<R>(statement: Sql): R[];
  /** How many rows there are in a source of your own: what would follow FROM, conditions included. */
  countFrom(source: Sql): number;
  /** Runs a statement of your own and says how many rows it changed. */
  run(statement: Sql): number;

  /** All or nothing. Inside another transaction only its own part is undone. `work` can't be asynchronous. */
  transaction<T>(work: () => T extends PromiseLike<unknown> ? never : T): T;
  readonly inTransaction: boolean;

  /** The same for tables whose names are known only when the program runs. Names and values are checked then. */
  readonly byName: TableStore;
  readonly connection: Sqlite.Database;
  close(): void;
}

export function openTables<S extends Schema>(connection: Sqlite.Database, schema: S): Database<S> {
  return new TableStore(connection, schema) as unknown as Database<S>;
}
