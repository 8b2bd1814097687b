// Simulates power cuts by killing a real process. The next start must find the data intact.
import { cpSync, readdirSync } from "node:fs";
import path from "node:path";
import { beforeAll, describe, expect, test } from "vitest";
import { databaseAfter, items } from "../../../test/fixtures/database-files.ts";
import { runProgram } from "../../../test/fixtures/run-program.ts";
import { seedDatabase } from "../../app/seed.ts";
import { getBaseRuntimeRoot } from "../../runtime/profile.ts";
import { withDatabase } from "../connection.ts";
import type { MigrationResult } from "./migrate.ts";

const root = getBaseRuntimeRoot();
const oldDatabase = path.join(root, "old-shop.db");

// Builds the old shop once; each case then works on its own copy. The new store name is the mark
// that tells kept data from freshly seeded data, and it is set after the seed so that it has a row
// to change.
beforeAll(async () => {
  databaseAfter(55, oldDatabase);
  await seedDatabase(oldDatabase);
  withDatabase(oldDatabase, (connection) => connection.exec("UPDATE Store SET name = 'Chez Ana'"));
});

/**
 * Source text for a child process, with its imports written as full URLs so that they don't depend
 * on where it runs. SIGKILL ends the process at once, so no finally block or exit handler can tidy
 * up, much as in a power cut.
 */
const program = `
  import { migrateDatabase } from ${JSON.stringify(new URL("./migrate.ts", import.meta.url))};
  import { seedDatabase } from ${JSON.stringify(new URL("../../app/seed.ts", import.meta.url))};
  const reached = (boundary) => boundary === process.env.KILL_AT && process.kill(process.pid, "SIGKILL");
  console.log(JSON.stringify(await migrateDatabase({ seed: seedDatabase, reached })));`;

/**
 * An empty killAt is meant for the second start: it equals none of the boundary names, so the
 * program runs to its end and prints its result.
 */
const start = (runtimeRoot: string, killAt = "") =>
  runProgram<MigrationResult>(program, { ORVELA_POS_DATA_DIR: runtimeRoot, KILL_AT: killAt });

/**
 * Returns the names of all stores, so comparing with a list of one also shows that no second store
 * was added.
 */
const name = (file: string) =>
  withDatabase(file, (connection) => connection.prepare("SELECT name FROM Store").pluck().all());

describe.concurrent("a start after a crash", () => {
  // The second column is the number of migrations that the next start finds applied.
  test.each([
    ["after_inventory", 55],
    ["after_recovery_copy", 55],
    ["before_work_create", 55],
    ["after_work_create", 55],
    ["after_deploy", 55],
    ["after_seed", 55],
    ["after_work_validated", 55],
    ["after_original_rename", 55],
    ["after_original_renamed", items.length],
    ["after_publish_rename", items.length],
    ["after_publish", items.length],
    ["before_work_cleanup", items.length],
  ])("%s keeps an old shop", async (boundary, appliedBefore) => {
    // The cases run concurrently, so each has a folder named after its boundary. The new shops
    // below add a prefix, because some boundaries occur in both tables.
    const runtimeRoot = path.join(root, boundary);
    const file = path.join(runtimeRoot, "data/orvela-pos.db");
    cpSync(oldDatabase, file);

    expect(await start(runtimeRoot, boundary)).toBe("killed");
    expect(await start(runtimeRoot)).toMatchObject({ classification: "journaled", appliedBefore });
    expect(name(file)).toEqual(["Chez Ana"]);
    // The next start must also clear up: a leftover working copy, recovery copy or -wal file in
    // this folder would fail here.
    expect(readdirSync(path.dirname(file))).toEqual(["orvela-pos.db"]);
  });

  test.each([
    ["after_work_create", 0],
    ["after_work_validated", 0],
    ["after_publish_rename", items.length],
    ["before_work_cleanup", items.length],
  ])("%s opens a new shop", async (boundary, appliedBefore) => {
    const runtimeRoot = path.join(root, `new-${boundary}`);
    expect(await start(runtimeRoot, boundary)).toBe("killed");
    expect(await start(runtimeRoot)).toMatchObject({ migrationCount: items.length, appliedBefore });
    expect(readdirSync(path.join(runtimeRoot, "data"))).toEqual(["orvela-pos.db"]);
  });
});
