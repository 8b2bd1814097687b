// The migration journal: a table in the database with one row per attempted migration.
import { randomUUID } from "node:crypto";
import { readFileSync } from "node:fs";
import { type Connection, tableNames, withDatabase } from "../connection.ts";
import { type Migration, sha256 } from "./packaged.ts";

export const journalTable = "MigrationJournal";

interface Attempt {
  migration_name: string;
  checksum: string;
  finished_at: number | null;
  rolled_back_at: number | null;
}

/** Returns how many migrations have been applied, in order, or -1 if the database has no journal. */
export function readJournal(connection: Connection, items: readonly Migration[]): number {
  if (!tableNames(connection).includes(journalTable)) return -1;
  const attempts = connection
    .prepare<[], Attempt>(
      `SELECT migration_name, checksum, finished_at, rolled_back_at FROM ${journalTable} ORDER BY started_at, id`,
    )
    .all();
  if (attempts.some((attempt) => attempt.finished_at === null && attempt.rolled_back_at === null)) {
    throw invalid("Le journal contient une migration inachevée.");
  }
  const applied = attempts.filter((attempt) => attempt.rolled_back_at === null);
  if (new Set(applied.map((attempt) => attempt.migration_name)).size < applied.length) {
    throw invalid("Le journal contient deux fois la même migration.");
  }
  const known = applied.slice(0, items.length);
  if (known.some((attempt, index) => attempt.migration_name !== items[index]?.name)) {
    throw invalid("Le journal est inconnu ou ne suit pas l’ordre des migrations.");
  }
  for (const [index, attempt] of known.entries()) {
    if (attempt.checksum !== items[index]?.checksum) {
      throw invalid(`Checksum du journal divergent: ${attempt.migration_name}`);
    }
  }
  if (applied.length > items.length) {
    throw Object.assign(new Error("La base vient d’une version plus récente."), { code: "DATABASE_NEWER" });
  }
  return applied.length;
}

export const invalid = (message: string): Error =>
  Object.assign(new Error(message), { code: "DATABASE_JOURNAL_INVALID" });

/** Records the migrations as applied, for a database that has their schema but no journal. */
export function markAsApplied(databasePath: string, migrations: readonly Migration[], at: Date): void {
  withDatabase(databasePath, (connection) => {
    const record = openJournal(connection, at);
    connection.transaction(() => {
      for (const { name, checksum } of migrations) record(name, checksum);
    })();
  });
}

/** Runs the migrations in their order: all of them, or none. */
export function applyMigrations(databasePath: string, migrations: readonly Migration[], at: Date): void {
  withDatabase(databasePath, (connection) => {
    const record = openJournal(connection, at);
    // Rebuilding a table drops it briefly, which must not delete the rows that refer to it.
    connection.pragma("foreign_keys = OFF");
    connection.transaction(() => {
      for (const { name, sqlPath } of migrations) {
        const sql = readFileSync(sqlPath);
        try {
          connection.exec(sql.toString());
        } catch (error) {
          throw failed(name, error);
        }
        record(name, sha256(sql));
      }
    })();
  });
}

function failed(name: string, cause: unknown): Error {
  const { message, code } = cause as Error & { code?: string };
  return Object.assign(new Error(`La migration ${name} a échoué : ${message}`, { cause }), { code });
}

/** Each row gets a later time than the one before, because the journal is read in time order. */
function openJournal(connection: Connection, at: Date): (name: string, checksum: string) => void {
  connection.exec(`CREATE TABLE IF NOT EXISTS ${journalTable} (
    id TEXT NOT NULL PRIMARY KEY,
    migration_name TEXT NOT NULL,
    checksum TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    finished_at INTEGER,
    rolled_back_at INTEGER
  )`);
  const newest = connection.prepare(`SELECT max(started_at) FROM ${journalTable}`).pluck().get() as number | null;
  let time = Math.max(at.getTime(), (newest ?? 0) + 1);
  const insert = connection.prepare(`INSERT INTO ${journalTable} VALUES (?, ?, ?, ?, ?, NULL)`);
  return (name, checksum) => {
    insert.run(randomUUID(), name, checksum, time, time);
    time++;
  };
}
