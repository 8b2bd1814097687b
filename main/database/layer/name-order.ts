import { alphabets } from "../../../shared/name-order.ts";
import { Sql } from "./sql.ts";

/**
 * sql`ORDER BY ${nameOrder("p.name")}` sorts as `compareNames` does. SQLite finds an index by this expression. It has
 * only what SQLite brings along, so that every connection can use the index.
 */
export function nameOrder(column: string): Sql {
  const cases = alphabets.map(({ marks, forms }) => {
    let plain = column;
    for (const [letter, form] of forms) plain = `replace(${plain}, '${letter}', '${form.replace("'", "''")}')`;
    return marks ? `WHEN ${column} GLOB '*[${marks}]*' THEN ${plain}` : `ELSE ${plain}`;
  });
  return new Sql(`CASE ${cases.join(" ")} END COLLATE NOCASE`, []);
}
