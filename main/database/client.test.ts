/*
 * Checks when the process-wide client opens, which file it is bound to and when it is replaced.
 * The tests share that client through the module, so it is closed after each one.
 */
import { existsSync } from "node:fs";
import Sqlite from "better-sqlite3";
import { afterEach, expect, test } from "vitest";
import { ensureRuntimeDirectories, getDatabasePath } from "../runtime/profile.ts";
import { disconnectDatabaseClient, getDatabaseClient, withDatabaseClient } from "./client.ts";

const databaseFile = (name: string) => {
  ensureRuntimeDirectories();
  const file = `${getDatabasePath()}${name}`;
  // Fails if the file already has this table, so a name serves once per directory.
  new Sqlite(file).exec("CREATE TABLE Started (at)").close();
  return file;
};
afterEach(disconnectDatabaseClient);

test("a stray call creates no database", () => {
  expect(() => getDatabaseClient()).toThrow();
  expect(existsSync(getDatabasePath())).toBe(false);
});

test("one client for the process, safe against a power cut", async () => {
  databaseFile("");
  const client = getDatabaseClient();
  expect(getDatabaseClient()).toBe(client);
  const settings = ["foreign_keys", "journal_mode", "synchronous"];
  // Synchronous 2 is FULL.
  expect(settings.map((name) => client.connection.pragma(name, { simple: true }))).toEqual([1, "wal", 2]);
  await disconnectDatabaseClient();
  expect(getDatabaseClient()).not.toBe(client);
});

test("a task is bound to its file until it ends, also when it fails", async () => {
  const copy = databaseFile(".copy");
  const opened = await withDatabaseClient(copy, () => getDatabaseClient().connection.name);
  expect(opened).toBe(copy);
  // The failure must still close the copy, or the next call would return a client bound to it.
  const failing = withDatabaseClient(copy, async () => {
    throw new Error("seed failed");
  });
  await expect(failing).rejects.toThrow("seed failed");
  // Needs the main file to exist already, since this test creates only the copy.
  const client = getDatabaseClient();
  expect(client.connection.name).toBe(getDatabasePath());
  await expect(withDatabaseClient(copy, () => "ran")).rejects.toThrow("déjà active");
  expect(client.connection.open).toBe(true);
});
