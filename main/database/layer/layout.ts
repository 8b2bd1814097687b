// A table definition, prepared for building statements.
import type { Column, Schema, Table } from "../../../schema/columns.ts";
import { DatabaseError } from "./errors.ts";
import { nameOrder } from "./name-order.ts";

export interface Field {
  readonly name: string;
  readonly column: Column;
  /** The column's quoted name in the file. */
  readonly sql: string;
  /** What ORDER BY sorts by. */
  readonly order: string;
}

/**
 * The texts are built once per table, and `fields` sets the order they share. Values for
 * `insertion` have to be bound in that same order.
 */
export class Layout {
  readonly table: string;
  readonly sql: string;
  readonly fields: readonly Field[];
  /** The SELECT list: every column in declared order, aliased to its field name. */
  readonly selection: string;
  /**
   * One placeholder per field. Two fields `id` and `name` of a table `t` give `INSERT INTO "t"
   * ("id", "name") VALUES (?, ?)`.
   */
  readonly insertion: string;
  /** Columns that are written at every change. */
  readonly touched: readonly Field[];
  readonly #byName: ReadonlyMap<string, Field>;

  constructor(name: string, table: Table) {
    this.table = name;
    this.sql = quoted(name);
    this.fields = Object.entries(table.columns).map(([field, column]) => {
      const sql = quoted(column.traits.column ?? field);
      // A name column sorts by the long expression of `nameOrder`, any other by its plain quoted
      // name.
      return { name: field, column, sql, order: column.traits.isName ? nameOrder(sql).text : sql };
    });
    // A Map has no inherited keys, so a name such as "constructor" is found only if the table
    // declares it.
    this.#byName = new Map(this.fields.map((field) => [field.name, field]));
    this.selection = this.fields.map(({ name: field, sql }) => `${sql} AS ${quoted(field)}`).join(", ");
    this.insertion =
      `INSERT INTO ${this.sql} (${this.fields.map((field) => field.sql).join(", ")}) ` +
      `VALUES (${this.fields.map(() => "?").join(", ")})`;
    this.touched = this.fields.filter((field) => field.column.traits.made === "at every write");
  }

  has(name: string): boolean {
    return this.#byName.has(name);
  }
  /**
   * Throws for an unknown name, so callers can put the field's `sql` into a statement without a
   * check of their own.
   */
  field(name: string): Field {
    const field = this.#byName.get(name);
    if (!field) throw new DatabaseError("value", this.table, [name], "no such field");
    return field;
  }
}

export class Layouts {
  readonly schema: Schema;
  readonly #layouts: ReadonlyMap<string, Layout>;

  constructor(schema: Schema) {
    this.schema = schema;
    this.#layouts = new Map(Object.entries(schema.tables).map(([name, table]) => [name, new Layout(name, table)]));
  }
  of(table: string): Layout {
    const layout = this.#layouts.get(table);
    if (!layout) throw new DatabaseError("value", table, [], "no such table");
    return layout;
  }
  /**
   * Returns undefined for an unknown table or relation, where `of` throws; the caller decides
   * whether that is an error. `Object.hasOwn` keeps inherited names such as "toString" from
   * passing as relations.
   */
  relation(table: string, name: string) {
    const relations = this.schema.relations[table];
    return relations && Object.hasOwn(relations, name) ? relations[name] : undefined;
  }
}

const quoted = (name: string) => `"${name}"`;
