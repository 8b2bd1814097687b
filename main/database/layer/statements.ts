import type Sqlite from "better-sqlite3";
import { translate } from "./errors.ts";
import { type Reader, readerFor, type Stored } from "./values.ts";

export type LooseRow = Record<string, unknown>;
interface Prepared {
  readonly statement: Sqlite.Statement<unknown[]>;
  readonly readers: readonly (readonly [column: string, read: Reader])[];
}

/** Prepares each text once and turns what it reads into dates, booleans and numbers. */
export class Statements {
  readonly #connection: Sqlite.Database;
  readonly #prepared = new Map<string, Prepared>();

  constructor(connection: Sqlite.Database) {
    this.#connection = connection;
  }

  read(text: string, values: readonly Stored[]): LooseRow[] {
    const { statement, readers } = this.#prepare(text);
    const rows = attempt(() => statement.all(values)) as LooseRow[];
    if (readers.length > 0)
      for (const row of rows)
        for (const [column, read] of readers) if (row[column] !== null) row[column] = read(row[column] as never);
    return rows;
  }

  run(text: string, values: readonly Stored[] = []): number {
    const { statement } = this.#prepare(text);
    return attempt(() => statement.run(values)).changes;
  }

  #prepare(text: string): Prepared {
    let prepared = this.#prepared.get(text);
    if (!prepared) {
      const statement = this.#connection.prepare<unknown[]>(text);
      const columns = statement.reader ? statement.columns() : [];
      const exact = columns.some((column) => column.type === "BIGINT");
      if (exact) statement.safeIntegers(true);
      const readers = columns.flatMap(({ name, type }) => {
        const computedTime = type === null && name.endsWith("At");
        const read = readerFor(computedTime ? "DATETIME" : type, exact);
        return read ? [[name, read] as const] : [];
      });
      prepared = { statement, readers };
      this.#prepared.set(text, prepared);
    }
    return prepared;
  }
}

function attempt<T>(action: () => T): T {
  try {
    return action();
  } catch (error) {
    throw translate(error);
  }
}
