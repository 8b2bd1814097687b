/*
 * Runs the migration on real SQLite files, mostly through bootstrapDatabase, and checks both the
 * result and what is left in the data and backup folders. Each test starts from an empty data
 * folder and puts there the state that a start may find: an old database, a damaged one, a lock, a
 * manifest or files from an interrupted restore. Failures are compared by code, message or cause,
 * and several tests start again afterwards to show that the shop can still open.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import Sqlite from "better-sqlite3";
import { beforeEach, expect, test } from "vitest";
import { storageTroubles } from "../../../shared/runtime/storage-trouble.ts";
import { databaseAfter, insertRow, items } from "../../../test/fixtures/database-files.ts";
import { bootstrapDatabase } from "../../app/bootstrap.ts";
import { seedDatabase } from "../../app/seed.ts";
import { getBackupDirectory, getBaseRuntimeRoot, getDatabasePath, getDataDirectory } from "../../runtime/profile.ts";
import { storageTroubleOf } from "../../runtime/storage-trouble.ts";
import { withDatabase } from "../connection.ts";
import { migrateDatabase } from "./migrate.ts";

// The data folder is made again because tests write into it before any migration runs. The backup
// folder stays absent, which is why backups() checks for it.
beforeEach(() => {
  for (const folder of [getDataDirectory(), getBackupDirectory()]) rmSync(folder, { recursive: true, force: true });
  mkdirSync(getDataDirectory(), { recursive: true });
});

const query = (file: string, sql: string) => withDatabase(file, (connection) => connection.prepare(sql).pluck().all());
const backups = () => (existsSync(getBackupDirectory()) ? readdirSync(getBackupDirectory()) : []);

test("a new shop is made once", async () => {
  const first = await bootstrapDatabase();
  expect(first).toMatchObject({
    classification: "new",
    migrationCount: items.length,
    appliedBefore: 0,
    recoveryFileName: null,
  });
  const stores = query(getDatabasePath(), "SELECT id FROM Store");
  expect(await bootstrapDatabase()).toMatchObject({ classification: "journaled", appliedBefore: items.length });
  expect(query(getDatabasePath(), "SELECT id FROM Store")).toEqual(stores);
  // The exact listing also proves that the lock, manifest, work and rollback files are gone, and
  // that neither a new shop nor an unchanged one gets a recovery copy.
  expect([readdirSync(getDataDirectory()), backups()]).toEqual([["orvela-pos.db"], []]);
});

test("an old shop without a journal keeps its sales, and each gets its key", async () => {
  // With 33 migrations already in the schema and no journal, the run has to record those 33 and
  // execute the rest.
  const file = databaseAfter(33, getDatabasePath(), { legacy: true });
  withDatabase(file, (connection) => {
    insertRow(connection, "Sale", { id: "a" });
    insertRow(connection, "SaleReturn", { id: "r", saleId: "a" });
    for (const table of ["Register", "CompanySettings"]) insertRow(connection, table, {});
  });
  const { recoveryFileName, ...result } = await bootstrapDatabase();
  expect(result).toMatchObject({ classification: "legacy", appliedBefore: 33 });
  expect(query(file, "SELECT clientRequestId FROM Sale")).toEqual(["legacy-sale:a"]);
  expect(query(file, "SELECT idempotencyKey FROM SaleReturn WHERE saleId = 'a'")).toEqual(["legacy-return:r"]);
  expect(backups()).toEqual([recoveryFileName]);
  // The copy dates from before the migration, so the sale in it still has no key.
  expect(query(path.join(getBackupDirectory(), recoveryFileName ?? ""), "SELECT clientRequestId FROM Sale")).toEqual([
    null,
  ]);
});

test("what can't be migrated stays as it was, with one copy for support", async () => {
  const file = databaseAfter(37, getDatabasePath());
  withDatabase(file, (connection) => {
    insertRow(connection, "Sale", { id: "a" });
    // Sale "b" already holds the key that the migration would give to sale "a", so the two collide
    // and the migration fails.
    insertRow(connection, "Sale", { id: "b", clientRequestId: "legacy-sale:a" });
  });
  const before = readFileSync(file);
  await expect(bootstrapDatabase()).rejects.toMatchObject({
    name: "DatabaseMigrationError",
    code: "DATABASE_MIGRATION_FAILED",
    message: "La base locale n’a pas pu être migrée en toute sécurité.",
    recoveryFileName: expect.stringMatching(/^migration-recovery-\d{17}-.*\.db$/),
  });
  expect(readFileSync(file).equals(before)).toBe(true);

  rmSync(file);
  // The extra row has the latest started_at, so it sorts after the known migrations. These all
  // match, and readJournal finds one row too many rather than a wrong order.
  withDatabase(databaseAfter(items.length, file), (connection) =>
    connection.exec("INSERT INTO MigrationJournal VALUES ('next', '20991231000000_next', 'digest', 9e15, 9e15, NULL)"),
  );
  const refusal = await bootstrapDatabase().catch((error: unknown) => error);
  expect(refusal).toMatchObject({ code: "DATABASE_JOURNAL_INVALID" });
  expect(storageTroubleOf(refusal)).toBe(storageTroubles.newer);

  // Plain text where a database should be. Starting three times checks that the same damaged file
  // is not copied again.
  writeFileSync(file, "Chez Ana".repeat(1000));
  for (let start = 0; start < 3; start++) {
    await expect(bootstrapDatabase()).rejects.toMatchObject({
      code: "DATABASE_CORRUPT",
      recoveryFileName: expect.any(String),
    });
  }
  // One copy each for the colliding sales, the newer journal and the damaged file: 1 + 1 + 1,
  // although there were five failed starts.
  expect(backups()).toHaveLength(3);
});

test("a new shop whose seed fails is not published", async () => {
  const full = Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });
  await expect(migrateDatabase({ seed: () => Promise.reject(full) })).rejects.toMatchObject({
    code: "DATABASE_DISK_FULL",
    cause: full,
  });
  // The seed runs on the work file before publication, so its failure leaves no file at the live
  // path.
  expect(existsSync(getDatabasePath())).toBe(false);
  // This seed succeeds but inserts nothing, so the refusal has to come from a check made after it.
  await expect(migrateDatabase({ seed: async () => {} })).rejects.toMatchObject({
    cause: new Error("Les invariants du seed ne sont pas satisfaits."),
  });
  // Still "new": the two failed runs left nothing that passes for an existing shop.
  expect(await bootstrapDatabase()).toMatchObject({ classification: "new" });
});

test("sales that a reader keeps out of the main file stop the migration", async () => {
  const file = databaseAfter(55, getDatabasePath());
  const till = new Sqlite(file);
  const reader = new Sqlite(file);
  try {
    till.pragma("journal_mode = WAL");
    // BEGIN alone takes no snapshot; the SELECT does. The reader then holds a state older than the
    // "late" row, so a checkpoint can't move the whole write-ahead log into the main file, and a
    // copy of that file alone would lose the row.
    reader.exec("BEGIN; SELECT count(*) FROM Store");
    insertRow(till, "Store", { id: "late" });
    await expect(bootstrapDatabase()).rejects.toMatchObject({ code: "DATABASE_LOCKED" });
  } finally {
    reader.close();
    till.close();
  }
  await bootstrapDatabase();
  expect(query(file, "SELECT id FROM Store")).toContain("late");
});

test("changes left beside an empty file don't replace the new shop", async () => {
  const old = databaseAfter(1, path.join(getBaseRuntimeRoot(), "old.db"));
  const connection = new Sqlite(old);
  connection.pragma("journal_mode = WAL");
  insertRow(connection, "Store", { id: "old" });
  // Read while the connection is open, because closing the last connection checkpoints the log and
  // deletes it.
  const wal = readFileSync(`${old}-wal`);
  connection.close();
  writeFileSync(getDatabasePath(), "");
  writeFileSync(`${getDatabasePath()}-wal`, wal);

  await bootstrapDatabase();
  expect(query(getDatabasePath(), "SELECT count(*) FROM MigrationJournal")).toEqual([items.length]);
  expect(query(getDatabasePath(), "SELECT id FROM Store")).not.toContain("old");
  // The stray log is kept in the backup folder under a name of its own and doesn't count as a
  // recovery copy.
  expect(backups()).toEqual([expect.stringMatching(/^migration-leftover-.*\.db-wal$/)]);
});

test("the shop that an interrupted restore had moved aside comes back", async () => {
  await seedDatabase(databaseAfter(items.length, getDatabasePath()));
  const [store] = query(getDatabasePath(), "SELECT id FROM Store");
  renameSync(getDatabasePath(), `${getDatabasePath()}.restore-rollback-2`);
  const older = databaseAfter(items.length, `${getDatabasePath()}.restore-rollback-1`);
  // Sets the modification time to one second after 1970, so the file ending in 2 is the more
  // recent one and its store must come back.
  utimesSync(older, 1, 1);
  expect(await bootstrapDatabase()).toMatchObject({ classification: "journaled", appliedBefore: items.length });
  expect(query(getDatabasePath(), "SELECT id FROM Store")).toEqual([store]);
});

test("one migration at a time", async () => {
  // Both calls run in one process, so the second is stopped by the flag in memory, with a
  // different message from the one for a lock file held by another process.
  const [first, second] = await Promise.allSettled([bootstrapDatabase(), bootstrapDatabase()]);
  expect(first.status).toBe("fulfilled");
  expect(second).toMatchObject({
    reason: { code: "DATABASE_MIGRATION_LOCKED", message: "Une migration est déjà active." },
  });
});

const lockPath = () => path.join(getDataDirectory(), "orvela-pos.migration.lock");
const justNow = () => new Date().toISOString();
const beforeLastStart = "2020-01-01T00:00:00.000Z";
// A null refusal means that the lock counts as stale and the start succeeds. The parent process is
// alive, so the rows that use its id and still pass do so because of createdAt alone. The "{" file
// was written a moment ago, after the machine started, so it can't be put down to a power cut.
test.each<[string, unknown, string | null]>([
  ["of a living process", { pid: process.ppid, createdAt: justNow() }, "Une autre instance migre déjà la base."],
  ["of a process that ended", { pid: 2 ** 30, createdAt: justNow() }, null],
  ["older than the machine's start", { pid: process.ppid, createdAt: beforeLastStart }, null],
  ["from a clock that was ahead", { pid: process.ppid, createdAt: "2099-01-01T00:00:00.000Z" }, null],
  ["with this process id, from before it", { pid: process.pid, createdAt: beforeLastStart }, null],
  ["that is empty", "", null],
  ["cut short", "{", "Verrou de migration illisible."],
])("a lock %s", async (_, lock, refusal) => {
  // A string is written as it is: passing "" through JSON.stringify would give two quotes, not an
  // empty file.
  writeFileSync(lockPath(), typeof lock === "string" ? lock : JSON.stringify(lock));
  if (refusal === null) await bootstrapDatabase();
  else {
    await expect(bootstrapDatabase()).rejects.toMatchObject({ code: "DATABASE_MIGRATION_LOCKED", message: refusal });
    // The refused start leaves the other process's lock in place and adds no file.
    expect(readdirSync(getDataDirectory())).toEqual(["orvela-pos.migration.lock"]);
  }
});

test("a lock cut short by a power cut doesn't close the shop for ever", async () => {
  writeFileSync(lockPath(), "{");
  // The same content as in the refused case above, but with a modification time before the
  // machine's start, so assertStale lets it go.
  utimesSync(lockPath(), 1, 1);
  expect(await bootstrapDatabase()).toMatchObject({ classification: "new" });
});

test("a manifest that names files elsewhere is refused", async () => {
  const manifest = { format: 1, operationId: "o", correlationId: "c", stage: "preparing", recoveryPath: null };
  const victim = path.join(getBaseRuntimeRoot(), "victim");
  writeFileSync(victim, "mine");
  // databasePath is right, so the refusal can come only from the two paths outside the data
  // folder.
  const paths = { databasePath: getDatabasePath(), workPath: victim, rollbackPath: victim };
  writeFileSync(path.join(getDataDirectory(), "orvela-pos.migration.json"), JSON.stringify({ ...manifest, ...paths }));
  await expect(bootstrapDatabase()).rejects.toMatchObject({ cause: new Error("Chemin de migration non sûr.") });
  expect(readFileSync(victim, "utf8")).toBe("mine");
});
