/*
 * Gives short-lived access to an existing database file, with helpers to list its tables and quote
 * names for SQL.
 */
import Sqlite from "better-sqlite3";

export type Connection = Sqlite.Database;

/** Runs the task on a separate connection to the file and closes it afterwards. */
export function withDatabase<Result>(databasePath: string, task: (connection: Connection) => Result): Result {
  // Waits up to two seconds for a lock, and never creates a file.
  const connection = new Sqlite(databasePath, { fileMustExist: true, timeout: 2000 });
  try {
    connection.pragma("foreign_keys = ON");
    connection.pragma("synchronous = FULL");
    return task(connection);
  } finally {
    connection.close();
  }
}

export function tableNames(connection: Connection): string[] {
  const names = connection.prepare<[], string>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
  );
  return names.pluck().all();
}

/**
 * Doubles inner quotes: `a"b` becomes `"a""b"`.
 */
export const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`;
