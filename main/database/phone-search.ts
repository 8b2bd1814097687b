// People and companies are found as `searchForContact` says.
import { phoneIn } from "../../shared/searchable.ts";
import { containing, containingCode, type Sql, sql } from "./layer/index.ts";

const barePhone = [" ", "\u00a0", "\u202f", "\t", "(", ")", ".", "-"].reduce(
  (phone, separator) => sql`replace(${phone}, ${separator}, '')`,
  sql`phone`,
);

/** The condition on a row that has these columns and a `phone`. */
export function contactContaining(search: string, columns: Sql): Sql {
  const texts = sql`concat_ws(char(10), ${columns})`;
  const { digits, others } = phoneIn(search);
  // Nearly every address has an accent, and then LIKE is of use for digits only.
  const isFound = others ? sql`${texts} MATCH ${search}` : containing(search, texts);
  if (!digits) return isFound;
  const hasOthers = others ? sql`${texts} MATCH ${others}` : sql`TRUE`;
  return sql`(${barePhone} ${containingCode(digits)} AND ${hasOthers} OR ${isFound})`;
}
