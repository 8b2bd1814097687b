import { distinctWords, searchedWords, searchFor } from "../../../shared/searchable.ts";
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

/**
 * The condition that `searchFor` sets on a row's texts: containing(search, sql`name`, sql`sku`). LIKE finds most words
 * faster, but not those that are written with accents.
 */
export function containing(search: string, ...texts: readonly [Sql, ...Sql[]]): Sql {
  const anyText = (condition: (text: Sql) => Sql) => texts.map(condition).reduce((any, next) => sql`${any} OR ${next}`);
  const written = everyWord(search, (word) => anyText((text) => sql`${text} ${containingCode(word)}`));
  const hasAccents = /[\p{L}'’]/u.test(search)
    ? anyText((text) => sql`octet_length(${text}) > length(${text})`)
    : sql`FALSE`;
  const isFound = sql`concat_ws(char(10), ${texts.reduce((all, next) => sql`${all}, ${next}`)}) MATCH ${search}`;
  return searchedWords(search).length > 1
    ? sql`((${written} OR ${hasAccents}) AND ${isFound})`
    : sql`(${written} OR (${hasAccents}) AND ${isFound})`;
}

const searches = new Map<string, ReturnType<typeof searchFor>>();
/** What SQLite calls for MATCH. */
export function match(search: string, text: string | null): Stored {
  if (text === null) return null;
  let isFound = searches.get(search);
  if (!isFound) {
    isFound = searchFor(search);
    if (searches.size === 100) searches.clear();
    searches.set(search, isFound);
  }
  return Number(isFound(text));
}

/** Each word of a search has to meet the condition, in any order. For a row whose own texts stand in several columns. */
export const everyWord = (search: string, condition: (word: string) => Sql): Sql =>
  distinctWords(search).reduce((all, word) => sql`${all} AND (${condition(word)})`, sql`TRUE`);

const like = (pattern: string): Sql => new Sql(`LIKE ${parameter} ESCAPE '\\'`, [pattern]);
const escaped = (part: string): string => part.replace(/[\\%_]/g, "\\$&");

/** For the codes and the JSON that the service itself writes. Letters a to z match in either case. */
export const containingCode = (part: string): Sql => like(`%${escaped(part)}%`);
export const startingWith = (start: string): Sql => like(`${escaped(start)}%`);

/** sql`id ${among(ids)}`, for any number of values. */
export function among(values: readonly unknown[]): Sql {
  const items = values.map(plain).map((value) => (typeof value === "bigint" ? value : JSON.stringify(value)));
  return new Sql(`IN (SELECT value FROM json_each(${parameter}))`, [`[${items}]`]);
}

/** Joins conditions with AND and leaves out those of unset filters. A condition with OR needs its own parentheses. */
export const allOf = (first: Sql, ...others: (Sql | false | "" | null | undefined)[]): Sql =>
  others.reduce<Sql>((all, condition) => (condition ? sql`${all} AND ${condition}` : all), first);
