// A phone number is found however it is written: "9700-12" finds "97 00 12".
import { containing, type Sql, sql } from "./layer/index.ts";

export const withoutPhoneSeparators = (phone: string): string => phone.replaceAll(/[\s().-]/g, "");

const barePhone = [" ", "\u00a0", "\u202f", "\t", "(", ")", ".", "-"].reduce(
  (phone, separator) => sql`replace(${phone}, ${separator}, '')`,
  sql`phone`,
);

/** "97 00 12" is one phone number, and not three words. Longer groups of digits are those of a reference. */
export function withWholePhone(search: string): string {
  const groups = search.split(/[\s().+-]+/).filter(Boolean);
  return groups.every((group) => /^\d{1,4}$/.test(group)) ? withoutPhoneSeparators(search) || search : search;
}

/** The condition on a row that has these columns and a `phone`. */
export function contactContaining(search: string, columns: Sql): Sql {
  const texts = /\d/.test(search) ? sql`${columns}, ${barePhone}` : columns;
  return sql`concat_ws(char(10), ${texts}) ${containing(withWholePhone(search))}`;
}
