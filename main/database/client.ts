// The one database client of the process. Callers get it here instead of passing it around.
import { isMainThread } from "node:worker_threads";
import Sqlite from "better-sqlite3";
import { schema } from "../../schema/tables.ts";
import { ensureRuntimeDirectories, getDatabasePath } from "../runtime/profile.ts";
import { type Database, openTables } from "./layer/index.ts";
import type { Name, Where } from "./layer/types.ts";

export type DatabaseClient = Database<typeof schema>;
/** The type of conditions on a table that are built apart from their read. */
export type Filter<Table extends Name<typeof schema>> = Where<typeof schema, Table>;

let client: DatabaseClient | null = null;
let isBeingReplaced = false;

/** Opens the shop's database on first use. Only the bootstrap creates one. */
export function getDatabaseClient(): DatabaseClient {
  if (!client) {
    if (!isMainThread) throw new Error("A worker thread reaches the database only through readInWorker");
    if (isBeingReplaced) throw new Error("The database is being replaced");
    ensureRuntimeDirectories();
    client = openClient(getDatabasePath());
  }
  return client;
}

export const transaction: DatabaseClient["transaction"] = (work) => getDatabaseClient().transaction(work);
export const inTransaction = (): boolean => client?.inTransaction ?? false;

export async function disconnectDatabaseClient(): Promise<void> {
  const open = client;
  client = null;
  open?.close();
}

/** Keeps the database closed meanwhile, as a restore does while it moves files. Only `withDatabaseClient` can open it. */
export async function withDatabaseClosed<T>(task: () => Promise<T>): Promise<T> {
  await disconnectDatabaseClient();
  isBeingReplaced = true;
  try {
    return await task();
  } finally {
    isBeingReplaced = false;
  }
}

/** Points the client at the given file while the task runs, so that the seeds can fill a copy. */
export async function withDatabaseClient<T>(
  databasePath: string,
  task: (client: DatabaseClient) => T | Promise<T>,
): Promise<T> {
  if (client) throw new Error("Une connexion globale à la base est déjà active avant la fin du bootstrap.");
  client = openClient(databasePath);
  try {
    return await task(client);
  } finally {
    await disconnectDatabaseClient();
  }
}

/** Binds every use of the database to one unchanging, read-only view of a file while the task runs. */
export function withReadOnlyClient(databasePath: string, task: () => unknown): unknown {
  const reader = openTables(openConnection(databasePath, { readonly: true }), schema);
  client = reader;
  try {
    return reader.transaction(task);
  } finally {
    client = null;
    reader.close();
  }
}

const openClient = (databasePath: string) => openTables(openConnection(databasePath), schema);

/** Opens a separate connection to an existing file, for checks, copies and worker threads. */
export function openConnection(databasePath: string, options: Sqlite.Options = {}): Sqlite.Database {
  const connection = new Sqlite(databasePath, { fileMustExist: true, timeout: 10_000, ...options });
  connection.pragma("foreign_keys = ON");
  if (!options.readonly) connection.pragma("journal_mode = WAL");
  // A reopened WAL file runs at NORMAL otherwise, and a power cut may take the last sales.
  connection.pragma("synchronous = FULL");
  return connection;
}
