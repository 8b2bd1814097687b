/*
 * Reads and writes rows of the schema's tables, which are named by strings, through statements it
 * generates. A table's layout supplies the column texts, a `ConditionWriter` turns the filter into
 * text and collects its values, and the shared statement cache runs the result. Values must be
 * bound in the order their placeholders stand in the text, so the methods append them in that
 * order. Related rows are loaded by further reads that can nest, and generated writes have foreign
 * key errors explained. Transactions can nest too, tracked by one depth counter.
 */
import type Sqlite from "better-sqlite3";
import type { Schema } from "../../../schema/columns.ts";
import { now } from "../../runtime/clock.ts";
import { is } from "./comparison.ts";
import { ConditionWriter } from "./conditions.ts";
import { DatabaseError } from "./errors.ts";
import { type Field, type Layout, Layouts } from "./layout.ts";
import { newId } from "./new-id.ts";
import { explainReference } from "./references.ts";
import { match, parameter, Sql } from "./sql.ts";
import { type LooseRow, Statements } from "./statements.ts";
import { Increment, type Stored, store } from "./values.ts";

type Ordering = Readonly<Record<string, "asc" | "desc">> | Sql;

interface LooseReading {
  where?: LooseRow;
  orderBy?: Ordering;
  with?: Readonly<Record<string, true | LooseReading | undefined>>;
  take?: number;
  skip?: number;
}

/** The untyped implementation of the data layer. `Database` adds the types of tables and fields. */
export class TableStore {
  readonly connection: Sqlite.Database;
  readonly #layouts: Layouts;
  readonly #statements: Statements;
  /**
   * The number of open transaction levels; 0 means that the next `transaction` begins a real one.
   */
  #depth = 0;

  constructor(connection: Sqlite.Database, schema: Schema) {
    this.connection = connection;
    // SQLite evaluates `text MATCH pattern` as `match(pattern, text)`, so the pattern comes first.
    // The function has to be registered before a statement that uses MATCH is prepared.
    connection.function("match", { deterministic: true }, match);
    this.#layouts = new Layouts(schema);
    this.#statements = new Statements(connection);
  }

  /**
   * Returns the store itself, so calls made through it share the statement cache and the
   * transaction depth.
   */
  get byName(): this {
    return this;
  }
  get inTransaction(): boolean {
    return this.#depth > 0;
  }
  close(): void {
    this.connection.close();
  }

  many(table: string, where: LooseRow = {}, reading: LooseReading = {}): LooseRow[] {
    return this.#read(table, where, reading);
  }
  /**
   * Without `orderBy`, which of several matching rows is returned is up to SQLite.
   */
  one(table: string, where: LooseRow, reading: LooseReading = {}): LooseRow | null {
    return this.#read(table, where, reading, " LIMIT 1")[0] ?? null;
  }
  get(table: string, where: LooseRow, reading: LooseReading = {}): LooseRow {
    return this.one(table, where, reading) ?? missing(table, where);
  }
  count(table: string, where: LooseRow = {}): number {
    const layout = this.#layouts.of(table);
    const conditions = new ConditionWriter(this.#layouts);
    const text = `SELECT count(*) AS count FROM ${layout.sql} WHERE ${conditions.write(layout, where)}`;
    return this.#statements.read(text, conditions.values)[0]?.count as number;
  }

  insert(table: string, row: LooseRow): LooseRow {
    const layout = this.#layouts.of(table);
    // Ids, times and defaults are filled in before the statement runs, so the row can be returned
    // without reading it back.
    const full = complete(layout, row);
    this.#explaining(layout, full, () => this.#statements.run(layout.insertion, storedRow(layout, full)));
    return full;
  }
  /**
   * Returns false if a uniqueness conflict kept the existing row. DO NOTHING doesn't cover foreign
   * keys, so those still throw.
   */
  insertOrKeep(table: string, row: LooseRow): boolean {
    const layout = this.#layouts.of(table);
    const full = complete(layout, row);
    const text = `${layout.insertion} ON CONFLICT DO NOTHING`;
    return this.#explaining(layout, full, () => this.#statements.run(text, storedRow(layout, full)) > 0);
  }
  update(table: string, where: LooseRow, changes: LooseRow): number {
    const { layout, text, values } = this.#updating(table, where, changes);
    return this.#explaining(layout, changes, () => this.#statements.run(text, values));
  }
  updateOne(table: string, where: LooseRow, changes: LooseRow): LooseRow {
    const { layout, text, values } = this.#updating(table, where, changes);
    const returning = `${text} RETURNING ${layout.selection}`;
    // The rows are already changed when their number is known. The transaction lets the error for
    // several rows undo the update.
    return this.transaction(() => {
      const rows = this.#explaining(layout, changes, () => this.#statements.read(returning, values));
      if (rows.length > 1) throw new DatabaseError("several", table, Object.keys(where));
      return rows[0] ?? missing(table, where);
    });
  }
  upsert(table: string, by: readonly string[], row: LooseRow, changes: LooseRow): LooseRow {
    const layout = this.#layouts.of(table);
    const full = complete(layout, row);
    const values = storedRow(layout, full);
    const target = by.map((name) => layout.field(name).sql).join(", ");
    // Appends to the same array, because the placeholders of SET follow those of VALUES. With
    // three fields, one plain change and no touched columns, `values` holds the three of the row
    // and then the changed one.
    const settings = this.#settings(layout, changes, values);
    const text = `${layout.insertion} ON CONFLICT (${target}) DO UPDATE SET ${settings} RETURNING ${layout.selection}`;
    // Either the new row or the changes may hold the broken reference, so both are passed on. DO
    // UPDATE has no condition here, so one row comes back in either case.
    const [written] = this.#explaining(layout, { ...full, ...changes }, () => this.#statements.read(text, values));
    return written as LooseRow;
  }
  delete(table: string, where: LooseRow): number {
    const layout = this.#layouts.of(table);
    const conditions = new ConditionWriter(this.#layouts);
    const text = `DELETE FROM ${layout.sql} WHERE ${conditions.write(layout, where)}`;
    // Null tells `explainReference` to look for tables that refer to this one.
    return this.#explaining(layout, null, () => this.#statements.run(text, conditions.values));
  }

  query<R>(statement: Sql, { times = [] }: { times?: readonly string[] } = {}): R[] {
    const rows = this.#statements.read(statement.text, statement.values);
    for (const column of times) {
      // `Number` also accepts the bigints that a statement with a BIGINT column returns. Null
      // stays null instead of becoming the date 1970.
      for (const row of rows) if (row[column] !== null) row[column] = new Date(Number(row[column]));
    }
    return rows as R[];
  }
  /**
   * The fragment starts with what follows FROM, and may go on with joins and conditions.
   */
  countFrom({ text, values }: Sql): number {
    return this.#statements.read(`SELECT count(*) AS count FROM ${text}`, values)[0]?.count as number;
  }
  run(statement: Sql): number {
    return this.#statements.run(statement.text, statement.values);
  }

  transaction<T>(work: () => T extends PromiseLike<unknown> ? never : T): T {
    const depth = this.#depth;
    const savepoint = `level${depth}`;
    // IMMEDIATE takes the write lock at once, so work that reads first can't fail later when it
    // turns to writing. A read-only connection can't take that lock.
    const begin = this.connection.readonly ? "BEGIN" : "BEGIN IMMEDIATE";
    this.#statements.run(depth === 0 ? begin : `SAVEPOINT ${savepoint}`);
    this.#depth++;
    try {
      const result: unknown = work();
      // The type already rejects promises; this catches those that get past it. Throwing inside
      // the `try` rolls back what was done before the promise was returned.
      if (result instanceof Promise) throw new TypeError("A transaction can't wait for a promise.");
      this.#statements.run(depth === 0 ? "COMMIT" : `RELEASE ${savepoint}`);
      return result as T;
    } catch (error) {
      // SQLite ends the transaction itself after some errors, such as a full disk.
      if (this.connection.inTransaction) {
        this.#statements.run(depth === 0 ? "ROLLBACK" : `ROLLBACK TO ${savepoint}`);
        // ROLLBACK TO undoes the changes but leaves the savepoint open, so it has to be released
        // as well.
        if (depth > 0) this.#statements.run(`RELEASE ${savepoint}`);
      }
      throw error;
    } finally {
      this.#depth = depth;
    }
  }

  #read(table: string, where: LooseRow, reading: LooseReading, limit = ""): LooseRow[] {
    const layout = this.#layouts.of(table);
    const conditions = new ConditionWriter(this.#layouts);
    const source = `FROM ${layout.sql} WHERE ${conditions.write(layout, where)}`;
    const { orderBy, take, skip } = reading;
    let end = limit;
    if (take !== undefined || skip !== undefined) {
      end += ` LIMIT ${parameter} OFFSET ${parameter}`;
      // SQLite takes a limit of -1 as none: `skip: 10` alone becomes LIMIT -1 OFFSET 10. These
      // placeholders stand last, so their values follow those of the conditions.
      conditions.values.push(take ?? -1, skip ?? 0);
    }
    // The order of names is a long text, so the key names their columns alone.
    const key = `${source}${ordering(layout, orderBy, "sql")}${end}`;
    // Called only if the key is new. The key can omit the selection because the table determines
    // it, and starting with FROM keeps it apart from full statements in the same cache.
    const text = () => `SELECT ${layout.selection} ${source}${ordering(layout, orderBy, "order")}${end}`;
    const statement = this.#statements.prepared(key, text);
    const rows = statement.read(conditions.values);
    for (const name in reading.with) {
      const asked = reading.with[name];
      if (asked && rows.length > 0) this.#readAlong(layout, rows, name, asked === true ? {} : asked);
    }
    return rows;
  }

  /** Loads a relation for all rows with a single statement. */
  #readAlong(layout: Layout, rows: LooseRow[], name: string, reading: LooseReading): void {
    const relation = this.#layouts.relation(layout.table, name);
    if (!relation) throw new DatabaseError("value", layout.table, [name], "no such relation");
    // To many, the row's id is matched with the field of the related rows; to one, the row's own
    // field is matched with the related id.
    const [own, other] = relation.many ? ["id", relation.field] : [relation.field, "id"];
    // `reading` is passed on whole, so a nested `with` loads the next level. For several rows,
    // `take` and `skip` would count across all their related rows together; the type `Nested`
    // doesn't offer them.
    const read = (keys: unknown) => this.#read(relation.to, { ...reading.where, [other]: keys }, reading);
    const [only] = rows;
    if (only && rows.length === 1) {
      const found = only[own] === null ? [] : read(only[own]);
      only[name] = relation.many ? found : (found[0] ?? null);
      return;
    }
    // Rows with the same reference need its key only once. For a relation to one, they then share
    // the same related object.
    const keys = new Set(rows.map((row) => row[own]).filter((key) => key !== null));
    // Grouping keeps the order of the read, so `orderBy` holds within each group.
    const groups = Map.groupBy(keys.size === 0 ? [] : read(is({ in: [...keys] as string[] })), (row) => row[other]);
    for (const row of rows) {
      const group = groups.get(row[own]) ?? [];
      row[name] = relation.many ? group : (group[0] ?? null);
    }
  }

  #updating(table: string, where: LooseRow, changes: LooseRow) {
    const layout = this.#layouts.of(table);
    const values: Stored[] = [];
    const settings = this.#settings(layout, changes, values);
    const conditions = new ConditionWriter(this.#layouts);
    const text = `UPDATE ${layout.sql} SET ${settings} WHERE ${conditions.write(layout, where)}`;
    // SET stands before WHERE in the text, so its values come first.
    return { layout, text, values: [...values, ...conditions.values] };
  }

  #settings(layout: Layout, changes: LooseRow, values: Stored[]): string {
    const texts: string[] = [];
    const set = (field: Field, value: unknown) => {
      // The sum is made in SQL, so it builds on the stored value and needs no read beforehand. A
      // column that is NULL stays NULL.
      if (value instanceof Increment) {
        if (
          !/int/.test(field.column.traits.kind) ||
          !(typeof value.by === "bigint" || Number.isSafeInteger(value.by))
        ) {
          throw new DatabaseError("value", layout.table, [field.name]);
        }
        texts.push(`${field.sql} = ${field.sql} + ?`);
        // A number would be bound as a float, which makes a 64-bit sum inexact.
        values.push(BigInt(value.by));
      } else {
        texts.push(`${field.sql} = ?`);
        values.push(store(value, field.column, layout.table, field.name));
      }
    };
    // Undefined leaves a field alone, while null is written.
    for (const [name, value] of Object.entries(changes)) if (value !== undefined) set(layout.field(name), value);
    // A value the caller gives for such a column takes precedence over the current time.
    for (const field of layout.touched) if (changes[field.name] === undefined) set(field, now());
    // UPDATE needs at least one assignment, even when nothing changes.
    return texts.join(", ") || `${layout.fields[0]?.sql} = ${layout.fields[0]?.sql}`;
  }

  /** SQLite does not report which foreign key was violated, so it is looked up. */
  #explaining<T>(layout: Layout, written: LooseRow | null, change: () => T): T {
    try {
      return change();
    } catch (error) {
      // Other kinds of errors pass through unchanged. The lookup runs before an enclosing
      // transaction is rolled back, so it still sees rows written earlier in it.
      if (error instanceof DatabaseError && error.kind === "reference") {
        throw explainReference(this.#statements, this.#layouts, layout, written);
      }
      throw error;
    }
  }
}

/**
 * `by` chooses between the short text for the cache key and the real sort expression. Both follow
 * the order of the entries in `orderBy`, the first being the main criterion.
 */
function ordering(layout: Layout, orderBy: Ordering | undefined, by: "sql" | "order"): string {
  if (orderBy instanceof Sql) return ` ORDER BY ${orderBy.text}`;
  const terms = Object.entries(orderBy ?? {}).map(
    ([name, direction]) => `${layout.field(name)[by]} ${direction === "desc" ? "DESC" : "ASC"}`,
  );
  return terms.length > 0 ? ` ORDER BY ${terms.join(", ")}` : "";
}

function complete(layout: Layout, given: LooseRow): LooseRow {
  // The loop below goes by the table's fields and would silently drop an unknown name, so `field`
  // throws for it here.
  for (const name in given) layout.field(name);
  const row: LooseRow = {};
  // Only undefined is replaced; an explicit null stays null, even where the column has a default.
  for (const { name, column } of layout.fields) row[name] = given[name] === undefined ? initial(column) : given[name];
  return row;
}

function initial({ traits }: Field["column"]): unknown {
  switch (traits.made) {
    case "id":
      return newId();
    case "at insert":
    case "at every write":
      return now();
    case undefined:
      // `??` keeps defaults such as 0 and false. A column without a default gets null.
      return traits.default ?? null;
  }
}

/**
 * Follows the order of `layout.fields`, as the placeholders of `insertion` do.
 */
const storedRow = (layout: Layout, row: LooseRow): Stored[] =>
  layout.fields.map(({ name, column }) => store(row[name], column, layout.table, name));

/**
 * The return type `never` lets callers write `?? missing(...)` and keep a result that isn't null.
 * The error gets the names of the filtered fields, not their values.
 */
function missing(table: string, where: LooseRow): never {
  throw new DatabaseError("missing", table, Object.keys(where));
}
