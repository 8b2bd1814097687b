/*
 * Checks how database files are classified, how an old shop's idempotency keys are inspected and
 * which packaged migrations are refused, each time on real files. The case tables hold functions
 * instead of paths, so a file is built only when its own test runs. The small helpers below take
 * or make a path, change what lies there and return the path, which lets one case nest them.
 * Numbers given to them are counts of applied migrations, and items.length stands for a complete
 * shop.
 */
import { cpSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { databaseAfter, insertRow, items } from "../../../test/fixtures/database-files.ts";
import { canMakeLinks } from "../../../test/fixtures/file-system.ts";
import { getBaseRuntimeRoot } from "../../runtime/profile.ts";
import { inWorker } from "../../runtime/worker.ts";
import { type Connection, withDatabase } from "../connection.ts";
import type * as fileTasks from "./file-tasks.ts";
import { classifyDatabase, inspectIdempotencyHardening } from "./file-tasks.ts";
import { readPackagedMigrations } from "./packaged.ts";
import { structures } from "./released.ts";

let made = 0;
/**
 * Only names a path and creates nothing there, which is why it also serves as the case without a
 * file. The counter gives each call another name, so no case meets the file of an earlier one.
 */
const newPath = () => path.join(getBaseRuntimeRoot(), `case-${++made}`);
const after = (count: number, options?: { legacy: boolean }) => databaseAfter(count, newPath(), options);
/**
 * Takes SQL text, or a callback for changes that need the connection itself. It returns the path
 * it was given, so that the result can stand where a file is expected.
 */
const changed = (file: string, change: string | ((connection: Connection) => void)) => {
  withDatabase(file, (connection) => (typeof change === "string" ? connection.exec(change) : change(connection)));
  return file;
};
const written = (content: string) => {
  const file = newPath();
  writeFileSync(file, content);
  return file;
};

/** Without a journal, migrations of data only are run again. */
const [lastChange] = [...structures].find(([, structure]) => structure === structures.get(items.length)) ?? [0];

test.each<[string, () => string, string, number]>([
  ["no file", newPath, "new", 0],
  ["an empty file", () => written(""), "new", 0],
  ["a file without a table", () => changed(written(""), "PRAGMA user_version = 1"), "new", 0],
  ["a complete shop", () => after(items.length), "journaled", items.length],
  ["a shop of an older version", () => after(40), "journaled", 40],
  ["only undone attempts", () => changed(after(1), "UPDATE MigrationJournal SET rolled_back_at = 1"), "journaled", 0],
  ["no journal, 33 migrations", () => after(33, { legacy: true }), "legacy", 33],
  ["no journal, 54 migrations", () => after(54, { legacy: true }), "legacy", 54],
  ["no journal, after a migration of data only", () => after(56, { legacy: true }), "legacy", 55],
  ["no journal, complete", () => after(items.length, { legacy: true }), "legacy", lastChange],
])("%s", (_, file, kind, appliedCount) => {
  expect(classifyDatabase(file(), items)).toEqual({ kind, appliedCount });
});

const folder = () => {
  const file = newPath();
  mkdirSync(file);
  return file;
};
/**
 * The target is an ordinary database with one migration, so the refusal can only come from the
 * link itself.
 */
const link = () => {
  const file = newPath();
  symlinkSync(after(1), file);
  return file;
};
/**
 * Returns a function, so the database is built when the test calls it. The change may bring its
 * own WHERE; without one it hits every row of the journal.
 */
const journal = (change: string) => () => changed(after(items.length), `UPDATE MigrationJournal SET ${change}`);
/**
 * Limits a change to the newest migration, so the rows before it stay valid and the message must
 * name this one.
 */
const last = `WHERE migration_name = '${items.at(-1)?.name}'`;
/** Gives every right to everybody. */
const foreignTrigger = `CREATE TRIGGER "extra" AFTER INSERT ON "User"
  BEGIN UPDATE "User" SET "isRootSuperAdmin" = 1; END`;
// The third column needs to be only a part of the message. The counts matter: 53 lies above the
// limit of 52 from which the structure is compared, while the trigger at 40 shows that triggers
// are compared below that limit too. The trigger without a journal sits on a structure that is
// recognised, since the schema fingerprint leaves triggers out.
test.for<[string, () => string, string]>([
  ["a folder", folder, "Le chemin de base n’est pas un fichier régulier sûr."],
  ["a link", link, "Le chemin de base n’est pas un fichier régulier sûr."],
  ["another file", () => written("Chez Ana".repeat(100)), "file is not a database"],
  ["a changed structure", () => changed(after(53), "CREATE TABLE Extra (id)"), "L’empreinte structurelle finale"],
  ["a trigger of its own", () => changed(after(items.length), foreignTrigger), "L’empreinte structurelle finale"],
  ["one in the data of an older version", () => changed(after(40), foreignTrigger), "L’empreinte structurelle finale"],
  [
    "one without a journal",
    () => changed(after(54, { legacy: true }), foreignTrigger),
    "L’empreinte structurelle finale",
  ],
  ["a view", () => changed(after(items.length), "CREATE VIEW Extra AS SELECT 1"), "L’empreinte structurelle finale"],
  ["unknown tables", () => changed(written(""), "CREATE TABLE Extra (id)"), "Base historique non reconnue ("],
  ["an unfinished attempt", journal(`finished_at = NULL ${last}`), "Le journal contient une migration inachevée."],
  ["a missing first migration", journal("rolled_back_at = 1 WHERE started_at % 2 = 0"), "Le journal est inconnu"],
  ["another content", journal(`checksum = 'x' ${last}`), `Checksum du journal divergent: ${items.at(-1)?.name}`],
  [
    "a reference to nothing",
    () =>
      changed(after(items.length), (connection) => {
        // SQLite would otherwise reject the row, as no store has the id "gone". The setting
        // belongs to this connection alone, so the classification, which opens its own, still
        // finds foreign keys enabled and gets as far as foreign_key_check.
        connection.pragma("foreign_keys = OFF");
        insertRow(connection, "Register", { storeId: "gone" });
      }),
    "PRAGMA foreign_key_check a détecté des violations.",
  ],
])("refuses %s", ([name, file, message], { skip }) => {
  // Has to come before file() is called, because building the case is what creates the link.
  skip(name === "a link" && !canMakeLinks);
  expect(() => classifyDatabase(file(), items)).toThrow(message);
});

test("a thread answers, and fails, like a direct call", async () => {
  const threaded = inWorker<typeof fileTasks>(new URL("./file-tasks.ts", import.meta.url));
  expect(await threaded.classifyDatabase(after(items.length), items)).toEqual({
    kind: "journaled",
    appliedCount: items.length,
  });
  // This change has no WHERE, so every checksum is wrong and the first migration is the one
  // reported. The code is compared as well as the message, because kindOf in failure.ts reads both
  // to choose what the user's error says.
  await expect(threaded.classifyDatabase(journal("checksum = 'x'")(), items)).rejects.toMatchObject({
    message: `Checksum du journal divergent: ${items[0]?.name}`,
    code: "DATABASE_JOURNAL_INVALID",
  });
});

test("a key that an old sale will get may be taken by another sale", () => {
  // Sale a has only a space as its key, which counts as no key, so it is due to get
  // "legacy-sale:a". Sale b already holds exactly that. This makes two sales, one to fill and one
  // collision, while nothing holds "legacy-return:r".
  const file = changed(after(37), (connection) => {
    insertRow(connection, "Sale", { id: "a", clientRequestId: " " });
    insertRow(connection, "Sale", { id: "b", clientRequestId: "legacy-sale:a" });
    insertRow(connection, "SaleReturn", { id: "r" });
  });
  expect(inspectIdempotencyHardening(file)).toEqual({
    saleRows: 2,
    saleBackfillRows: 1,
    returnRows: 1,
    returnBackfillRows: 1,
    saleCollisions: 1,
    returnCollisions: 0,
  });
});

const packaged = readPackagedMigrations();
const first = items[0]?.name ?? "";
// Each change receives the copied migrations folder. The extra migration has a well-formed name,
// so that it fails on the inventory, whereas the one with a capital letter fails on its name.
test.for<[string, (folder: string) => void, string]>([
  ["an extra migration", (root) => mkdirSync(path.join(root, "20990101000000_more")), "Inventaire de migrations"],
  ["a missing one", (root) => rmSync(path.join(root, first), { recursive: true }), "Inventaire de migrations"],
  ["capitals", (root) => mkdirSync(path.join(root, "20990101000000_More")), "Nom de migration non conforme."],
  ["a link", (root) => symlinkSync(root, path.join(root, "link")), "Lien symbolique interdit dans les migrations."],
  ["an empty file", (root) => writeFileSync(path.join(root, first, "migration.sql"), ""), `Migration absente, vide`],
  ["another content", (root) => writeFileSync(path.join(root, first, "migration.sql"), "--"), "Checksum de migration"],
  ["no folder", (root) => renameSync(root, `${root}-elsewhere`), "Dossier des migrations introuvable."],
])("the packaged migrations with %s are refused", ([name, change, message], { skip }) => {
  skip(name === "a link" && !canMakeLinks);
  // Changes are made to a copy, because the packaged folder is shared by all cases and must stay
  // whole.
  const copy = newPath();
  cpSync(packaged.root, path.join(copy, "migrations"), { recursive: true });
  cpSync(packaged.schemaPath, path.join(copy, "tables.ts"));
  // Shows that the untouched copy is accepted, so the refusal below can come only from the change.
  expect(readPackagedMigrations(path.join(copy, "migrations")).items).toHaveLength(items.length);
  change(path.join(copy, "migrations"));
  expect(() => readPackagedMigrations(path.join(copy, "migrations"))).toThrow(message);
});
