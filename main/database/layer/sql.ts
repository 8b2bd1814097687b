import { plainText, type SearchedWord, wordsOf } from "../../../shared/searchable.ts";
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

/** The whole search, or one word of it where the others may stand elsewhere. */
export type Searched = string | SearchedWord;

/** Each word of a search has to meet the condition. */
export const everyWord = (search: Searched, condition: (word: SearchedWord) => Sql): Sql =>
  allOf(
    sql`TRUE`,
    ...(typeof search === "string" ? wordsOf(search) : [search]).map((word) => sql`(${condition(word)})`),
  );

/**
 * The condition that `searchFor` sets on a row's texts: containing(search, sql`name`, sql`sku`). LIKE finds most words
 * faster, but not those that are written with accents.
 */
export const containing = (search: Searched, ...texts: readonly [Sql, ...Sql[]]): Sql =>
  everyWord(search, ({ text, pattern }) => {
    const anyText = (condition: (column: Sql) => Sql) =>
      texts.map(condition).reduce((any, next) => sql`${any} OR ${next}`);
    const written = anyText((column) => sql`${column} ${containingCode(text)}`);
    const hasAccents = /[\p{L}']/u.test(text)
      ? anyText((column) => sql`octet_length(${column}) > length(${column})`)
      : sql`FALSE`;
    const isFound = sql`concat_ws(char(10), ${texts.reduce((all, next) => sql`${all}, ${next}`)}) MATCH ${pattern}`;
    // A word that counts wherever it stands needs no second look.
    return pattern.split("|")[0] === text
      ? sql`${written} OR (${hasAccents}) AND ${isFound}`
      : sql`(${written} OR ${hasAccents}) AND ${isFound}`;
  });

const patterns = new Map<string, RegExp>();
/** What SQLite calls for MATCH, with the pattern of a searched word. */
export function match(pattern: string, text: string | null): Stored {
  if (text === null) return null;
  let compiled = patterns.get(pattern);
  if (!compiled) {
    compiled = new RegExp(pattern, "u");
    if (patterns.size === 100) patterns.clear();
    patterns.set(pattern, compiled);
  }
  return Number(compiled.test(plainText(text)));
}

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
