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
  const isFound = containing(texts, search);
  const { digits, others } = phoneIn(search);
  if (!digits) return isFound;
  return sql`(${isFound} OR ${containing(texts, others)} AND ${barePhone} ${containingCode(digits)})`;
}
