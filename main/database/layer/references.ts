/*
 * Turns a failed foreign key into an error that tells which fields or tables are involved. For a
 * written row it looks up the target of each reference; for a deletion it goes by the schema alone
 * and reads no rows.
 */
import { deletionRule } from "../../../schema/columns.ts";
import { DatabaseError } from "./errors.ts";
import type { Layout, Layouts } from "./layout.ts";
import type { LooseRow, Statements } from "./statements.ts";
import { plain } from "./values.ts";

/** Finds the violated foreign key: in the row just written or, for a deletion, in the rows that refer to it. */
export function explainReference(
  statements: Statements,
  layouts: Layouts,
  layout: Layout,
  written: LooseRow | null,
): DatabaseError {
  if (written) {
    const broken = layout.fields.filter(({ name, column }) => {
      const { reference } = column.traits;
      const value = written[name];
      // Null refers to nothing, and an update passes only its changes, so fields it leaves alone
      // are undefined here.
      if (!reference || value === null || value === undefined) return false;
      return statements.read(`SELECT 1 FROM "${reference.table}" WHERE "id" = ?`, [plain(value)]).length === 0;
    });
    const fields = broken.map((field) => field.name);
    return new DatabaseError("reference", layout.table, fields, "refers to a row that doesn't exist");
  }
  // These are the tables whose rule could block the deletion, not necessarily those that did.
  const keepers = Object.entries(layouts.schema.tables)
    .filter(([, table]) =>
      Object.values(table.columns).some(
        ({ traits }) => traits.reference?.table === layout.table && deletionRule(traits) === "RESTRICT",
      ),
    )
    .map(([name]) => name);
  return new DatabaseError("reference", layout.table, [], `still referred to; ${keepers.join(", ")} can keep its rows`);
}
