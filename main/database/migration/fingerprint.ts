import { type Connection, tableNames } from "../connection.ts";
import { journalTable } from "./journal.ts";
import { sha256 } from "./packaged.ts";

/** Two databases have the same fingerprint when their tables, references and indexes are the same. */
export function schemaFingerprint(connection: Connection): string {
  const columns = describe(connection, "table", "table_info");
  const references = describe(connection, "table", "foreign_key_list");
  const indexes = describe<IndexRow>(connection, "table", "index_list");
  const indexed = describe(connection, "index", "index_info");
  const snapshot = tableNames(connection)
    .filter((name) => name !== journalTable)
    .map((name) => ({
      name,
      columns: columns(name),
      fks: inOrder(references(name), JSON.stringify),
      indexes: inOrder(indexes(name), (index) => index.name).map(({ name, unique, origin, partial }) => ({
        ...{ name, unique, origin, partial },
        columns: indexed(name),
      })),
    }));
  return sha256(JSON.stringify(snapshot));
}

/** For what else a file can hold: a trigger acts by itself, and a view can stand in for a table. */
export function triggerFingerprint(connection: Connection): string {
  const found = connection.prepare(
    "SELECT name, sql FROM sqlite_schema WHERE type NOT IN ('table', 'index') ORDER BY name",
  );
  return sha256(JSON.stringify(found.all()));
}

interface IndexRow {
  name: string;
  unique: number;
  origin: string;
  partial: number;
}

/** Reads a pragma for all tables or indexes in one query, which is five times faster than one query each. */
function describe<Row = object>(connection: Connection, type: "table" | "index", pragma: string) {
  const rows = connection
    .prepare<[], Row & { owner: string }>(
      `SELECT owner.name AS owner, told.* FROM sqlite_schema owner, pragma_${pragma}(owner.name) told
       WHERE owner.type = '${type}'`,
    )
    .all();
  const byOwner = Map.groupBy(rows, (row) => row.owner);
  return (name: string) => (byOwner.get(name) ?? []).map(({ owner, ...row }) => row);
}

// Sorts by character code, because locale order would differ between tills.
function inOrder<Item>(items: Item[], key: (item: Item) => string): Item[] {
  return items.sort((a, b) => (key(a) < key(b) ? -1 : 1));
}
