import { searchable } from "../../../shared/searchable.ts";
import { plain, type Stored } from "./values.ts";

/** The placeholder for a value. With a bare `?`, SQLite plans many statements again each time a value is bound. */
export const parameter = "+?";

/** A statement or a fragment of one, with its parameter values. */
export class Sql {
  readonly text: string;
  readonly values: readonly Stored[];
  constructor(text: string, values: readonly Stored[]) {
    this.text = text;
    this.values = values;
  }
}

/** Values become parameters; pieces made by `sql` become part of the text. */
export function sql(texts: TemplateStringsArray, ...inserted: unknown[]): Sql {
  let text = texts[0] ?? "";
  const values: Stored[] = [];
  inserted.forEach((value, index) => {
    if (value instanceof Sql) {
      text += value.text;
      values.push(...value.values);
    } else {
      text += parameter;
      values.push(exact(plain(value)));
    }
    text += texts[index + 1];
  });
  return new Sql(text, values);
}

/** The driver binds every number as a float, so 7 / 2 would be 3.5. A bigint is bound as an integer. */
const exact = (value: Stored): Stored => (Number.isSafeInteger(value) ? BigInt(value as number) : value);

/** sql`name ${containing(search)}`, for searches: "oeufs" and "epices" find "Œufs" and "Épices". */
export const containing = (part: string): Sql =>
  // Digits have neither case nor accents, and LIKE finds them several times faster.
  /^\d+$/.test(part) ? new Sql(`LIKE ${parameter}`, [`%${part}%`]) : new Sql(`MATCH ${parameter}`, [searchable(part)]);
/** What SQLite calls for MATCH. */
export const match = (part: string, text: string | null): Stored =>
  text === null ? null : Number(searchable(text).includes(part));

/** For codes; letters a to z match in either case. */
export const startingWith = (start: string): Sql =>
  new Sql(`LIKE ${parameter} ESCAPE '\\'`, [`${start.replace(/[\\%_]/g, "\\$&")}%`]);

/** sql`id ${among(ids)}`, for any number of values. */
export function among(values: readonly unknown[]): Sql {
  const items = values.map(plain).map((value) => (typeof value === "bigint" ? value : JSON.stringify(value)));
  return new Sql(`IN (SELECT value FROM json_each(${parameter}))`, [`[${items}]`]);
}

/** Joins conditions with AND and leaves out those of unset filters. A condition with OR needs its own parentheses. */
export const allOf = (first: Sql, ...others: (Sql | false | "" | null | undefined)[]): Sql =>
  others.reduce<Sql>((all, condition) => (condition ? sql`${all} AND ${condition}` : all), first);
