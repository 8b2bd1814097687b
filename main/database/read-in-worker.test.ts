/*
 * Runs the functions of a fixture module through `readInWorker` against a real test shop and
 * checks what the thread sees: which file, what time, one state, no writing. The tests share one
 * shop, whose store the second test renames. The last test calls the same module through plain
 * `inWorker`, where asking for the database must fail.
 */
import { copyFileSync } from "node:fs";
import path from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type * as reads from "../../test/fixtures/worker-reads.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { AppError } from "../runtime/errors.ts";
import { getDatabasePath } from "../runtime/profile.ts";
import { inWorker } from "../runtime/worker.ts";
import { disconnectDatabaseClient, getDatabaseClient, withDatabaseClient } from "./client.ts";
import { readInWorker } from "./read-in-worker.ts";

const module = new URL("../../test/fixtures/worker-reads.ts", import.meta.url);
const reader = readInWorker<typeof reads>(module);

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("the thread reads the file that the service has open, at the service's time", async () => {
  const time = new Date("2026-03-01T08:00:00Z");
  shop.setTime(time);
  const file = path.join(shop.dataDirectory, "another-profile.db");
  // The copy takes just the main file, so the client lets go of the database first.
  await disconnectDatabaseClient();
  copyFileSync(getDatabasePath(), file);
  expect(await withDatabaseClient(file, () => reader.describeView())).toEqual({ file, time });
});

test("it sees one state of the database from start to end", async () => {
  const { name } = getDatabaseClient().get("Store", {});
  // The name changes during the read, yet both answers are the old one. The next line shows that
  // the write did arrive.
  expect(await reader.readAroundAWrite("Chez Awa")).toEqual([name, name]);
  expect(getDatabaseClient().get("Store", {}).name).toBe("Chez Awa");
});

test("it can't write, and a refusal stays a refusal", async () => {
  await expect(reader.renameStores()).rejects.toMatchObject({ code: "SQLITE_READONLY" });
  // Strict equality compares the class too, so a plain error with the same text would not do.
  await expect(reader.refuse()).rejects.toStrictEqual(new AppError("NOT_FOUND", "Introuvable."));
});

test("any other thread has no database", async () => {
  await expect(inWorker<typeof reads>(module).describeView()).rejects.toThrow("only through readInWorker");
});
