import { createHash } from "node:crypto";
import { type Connection, quoted, tableNames } from "./connection.ts";
import { journalTable } from "./journal.ts";

/** Two databases have the same fingerprint when their tables, references and indexes are the same. */
export function schemaFingerprint(connection: Connection): string {
  const rows = (pragma: string, name: string) => connection.pragma(`${pragma}(${quoted(name)})`) as object[];
  const snapshot = tableNames(connection)
    .filter((name) => name !== journalTable)
    .map((name) => ({
      name,
      columns: rows("table_info", name),
      fks: inOrder(rows("foreign_key_list", name), JSON.stringify),
      indexes: inOrder(
        (rows("index_list", name) as IndexRow[]).map((index) => ({
          name: index.name,
          unique: index.unique,
          origin: index.origin,
          partial: index.partial,
          columns: rows("index_info", index.name),
        })),
        (index) => index.name,
      ),
    }));
  return createHash("sha256").update(JSON.stringify(snapshot)).digest("hex");
}

interface IndexRow {
  name: string;
  unique: number;
  origin: string;
  partial: number;
}

// By character code: an order of letters that follows the machine's language would differ from till to till.
function inOrder<Item>(items: Item[], key: (item: Item) => string): Item[] {
  return items.sort((a, b) => (key(a) < key(b) ? -1 : 1));
}
