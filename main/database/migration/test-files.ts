// Database files for the tests of this folder.
import { randomUUID } from "node:crypto";
import { mkdirSync } from "node:fs";
import path from "node:path";
import { writeNewFile } from "../../runtime/files.ts";
import { type Connection, quoted, withDatabase } from "../connection.ts";
import { inventoryMigrations } from "./inventory.ts";
import { applyMigrations, journalTable } from "./journal.ts";

export const { items } = inventoryMigrations();

/** A file that had the first so many migrations; a legacy one has no journal. */
export function databaseAfter(count: number, file: string, { legacy = false } = {}): string {
  mkdirSync(path.dirname(file), { recursive: true });
  writeNewFile(file, "");
  applyMigrations(file, items.slice(0, count), new Date());
  if (legacy) withDatabase(file, (connection) => connection.exec(`DROP TABLE ${journalTable}`));
  return file;
}

interface ColumnInfo {
  name: string;
  type: string;
  notnull: number;
  dflt_value: string | null;
}

/** A row with just what its table insists on, and the rows that it must refer to. */
export function insertRow(connection: Connection, table: string, values: Record<string, unknown>): void {
  const references = connection.pragma(`foreign_key_list(${quoted(table)})`) as { from: string; table: string }[];
  const row = { ...values };
  for (const { name, type, notnull, dflt_value } of connection.pragma(`table_info(${quoted(table)})`) as ColumnInfo[]) {
    if (name in row || notnull === 0 || dflt_value !== null) continue;
    const parent = references.find((reference) => reference.from === name)?.table;
    row[name] = parent ? anyId(connection, parent) : type === "TEXT" ? randomUUID() : 0;
  }
  const names = Object.keys(row);
  connection
    .prepare(`INSERT INTO ${quoted(table)} (${names.map(quoted)}) VALUES (${names.map(() => "?")})`)
    .run(Object.values(row));
}

function anyId(connection: Connection, table: string): unknown {
  const find = connection.prepare(`SELECT id FROM ${quoted(table)}`).pluck();
  if (!find.get()) insertRow(connection, table, {});
  return find.get();
}
