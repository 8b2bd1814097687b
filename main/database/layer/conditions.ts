/*
 * Turns a condition object into SQL text with placeholders, and keeps the values apart. `write`
 * joins the parts of one object with AND and calls itself for "or", "not" and related tables. The
 * whole clause shares one list of values and one alias counter, so a writer serves a single
 * statement, and its values must be bound in the order they were collected.
 */
import { anything, Comparison } from "./comparison.ts";
import { DatabaseError } from "./errors.ts";
import type { Field, Layout, Layouts } from "./layout.ts";
import { among, parameter, type Sql, startingWith } from "./sql.ts";
import { type Stored, store } from "./values.ts";

type Conditions = Readonly<Record<string, unknown>>;
const signs = { lt: "<", lte: "<=", gt: ">", gte: ">=" } as const;

/** Builds the text of a WHERE clause and collects its parameter values in order. */
export class ConditionWriter {
  /**
   * Each value is pushed as its placeholder is written; another order would bind values to the
   * wrong columns.
   */
  readonly values: Stored[] = [];
  readonly #layouts: Layouts;
  /**
   * Only grows, so relations side by side get different aliases too.
   */
  #depth = 0;

  constructor(layouts: Layouts) {
    this.#layouts = layouts;
  }

  /**
   * `name` is the table or alias that prefixes each column, and may carry a leading `+`.
   */
  write(layout: Layout, conditions: Conditions, name = layout.sql): string {
    if (typeof conditions !== "object" || conditions === null) throw lacking(layout.table);
    const texts: string[] = [];
    for (const [key, condition] of Object.entries(conditions)) {
      // Comes before the look at the key, so that `or: anything` is left out as well.
      if (condition === anything) continue;
      if (condition === undefined) throw lacking(layout.table, key);
      if (key === "or") {
        const choices = (condition as Conditions[]).map((choice) => this.write(layout, choice, name));
        // An empty list of choices matches no row, whereas an empty choice `{}` matches every row.
        texts.push(`(${choices.join(" OR ") || "FALSE"})`);
      } else if (key === "not") texts.push(`(${this.write(layout, condition as Conditions, name)}) IS NOT TRUE`);
      else if (layout.has(key)) texts.push(this.#field(layout, layout.field(key), condition, name));
      else texts.push(this.#related(layout, key, condition as Conditions, name));
    }
    // Without any condition left, every row matches.
    return texts.join(" AND ") || "TRUE";
  }

  #field(layout: Layout, field: Field, condition: unknown, name: string): string {
    const column = `${name}.${field.sql}`;
    if (condition === null) return `${column} IS NULL`;
    const stored = (value: unknown) => store(value, field.column, layout.table, field.name);
    // An object that merely looks like a comparison is treated as a plain value, so `store` gets
    // to judge it.
    if (!(condition instanceof Comparison)) {
      this.values.push(stored(condition));
      return `${column} = ${parameter}`;
    }
    const texts: string[] = [];
    for (const [comparison, value] of Object.entries(condition.tests)) {
      if (value === anything) continue;
      if (value === undefined) throw lacking(layout.table, field.name);
      texts.push(`${column} ${this.#comparison(comparison, value, stored)}`);
    }
    return texts.join(" AND ") || "TRUE";
  }

  // Unlike in plain SQL, "not" and "notIn" also match rows where the column is null.
  #comparison(comparison: string, value: unknown, stored: (value: unknown) => Stored): string {
    switch (comparison) {
      case "not":
        if (value === null) return "IS NOT NULL";
        this.values.push(stored(value));
        return `IS NOT ${parameter}`;
      case "in":
        return this.#piece(among((value as unknown[]).map(stored)));
      case "notIn":
        // For a null column the membership test gives null, which IS NOT TRUE turns into a match.
        return `${this.#piece(among((value as unknown[]).map(stored)))} IS NOT TRUE`;
      case "startsWith":
        return this.#piece(startingWith(String(stored(value))));
      case "lt":
      case "lte":
      case "gt":
      case "gte":
        this.values.push(stored(value));
        return `${signs[comparison]} ${parameter}`;
      default:
        throw new TypeError(`No comparison "${comparison}"`);
    }
  }

  #piece(piece: Sql): string {
    this.values.push(...piece.values);
    return piece.text;
  }

  #related(layout: Layout, key: string, conditions: Conditions, name: string): string {
    const relation = this.#layouts.relation(layout.table, key);
    if (!relation) throw new DatabaseError("value", layout.table, [key], "no such field or relation");
    const other = this.#layouts.of(relation.to);
    // A table related to itself needs the alias to tell the inner row from the outer one.
    const otherName = `r${++this.#depth}`;
    const link = relation.many
      ? `${otherName}.${other.field(relation.field).sql} = ${name}."id"`
      : `${otherName}."id" = ${name}.${layout.field(relation.field).sql}`;
    // Unary + leaves SQLite only the link's index. By another, such as a payment's method, it would search most of the
    // related table once for every row.
    const inner = this.write(other, conditions, relation.many ? `+${otherName}` : otherName);
    return `EXISTS (SELECT 1 FROM ${other.sql} AS ${otherName} WHERE ${link} AND ${inner})`;
  }
}

const lacking = (table: string, ...fields: string[]) =>
  new DatabaseError("value", table, fields, "condition without a value");
