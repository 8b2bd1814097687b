import { alphabets } from "../../../shared/name-order.ts";
import { Sql } from "./sql.ts";

/**
 * sql`ORDER BY ${nameOrder("p.name")}` sorts as `compareNames` does. SQLite finds an index by this expression. It has
 * only what SQLite brings along, so that every connection can use the index. Rows that meet the condition `when` are
 * sorted by another column. Its cases stand beside the others: one more level, and older versions could not open the file.
 */
export function nameOrder(column: string, other?: { when: string; column: string }): Sql {
  const cases = [...(other ? plainCases(other.column, other.when) : []), ...plainCases(column)];
  return new Sql(`CASE ${cases.join(" ")} END COLLATE NOCASE`, []);
}

function plainCases(column: string, when?: string): string[] {
  return alphabets.map(({ marks, forms }) => {
    let plain = column;
    for (const [letter, form] of forms) plain = `replace(${plain}, '${letter}', '${form.replace("'", "''")}')`;
    const conditions = [when, marks && `${column} GLOB '*[${marks}]*'`].filter(Boolean).join(" AND ");
    return conditions ? `WHEN ${conditions} THEN ${plain}` : `ELSE ${plain}`;
  });
}
