/*
 * Checks which store is resolved, or which error code is raised, for combinations of cloud
 * enrolment and local stores. The rows of the table all run against one shared test shop. For each
 * row, the helper applies the described changes inside a transaction, notes the outcome and then
 * throws on purpose, so the rollback hands the next row the same starting data.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient, transaction } from "../database/client.ts";
import { resolveOperationalStore } from "./operational-store.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

interface Situation {
  /** The cloud store that this till is enrolled in. */
  cloud?: string;
  main?: { active?: boolean; cloudExternalId?: string };
  second?: { active?: boolean; cloudExternalId?: string; deletedAt?: Date; hasRoot?: boolean };
}

/** Returns the code of the resolved store, or the error code. The database is left unchanged. */
function resolve({ cloud, main = {}, second }: Situation): string {
  let found = "";
  // This object is the rollback signal. The outer catch compares by identity, so a genuine failure
  // while preparing the data is thrown again and fails the test.
  const undo = new Error("undo");
  try {
    transaction(() => {
      const db = getDatabaseClient();
      db.update("Store", { code: "MAIN" }, main);
      if (cloud) db.upsert("CloudConnectionSettings", ["id"], { id: "local", storeId: cloud }, { storeId: cloud });
      if (second) {
        // hasRoot only steers the test, so it is split off before the other fields are spread into
        // the Store row.
        const { hasRoot, ...fields } = second;
        const { id: storeId } = db.insert("Store", { code: "SECOND", name: "Second", ...fields });
        if (hasRoot) db.insert("User", { storeId, username: "second", fullName: "Second", isRootSuperAdmin: true });
      }
      try {
        found = resolveOperationalStore().code;
      } catch (error) {
        // Catching here keeps an expected error apart from the rollback signal, which must be what
        // leaves the transaction.
        found = (error as { code: string }).code;
      }
      throw undo;
    });
  } catch (error) {
    if (error !== undo) throw error;
  }
  return found;
}

// The padded " c1 " must still find the store mapped to "c1", which pins the trimming of the
// enrolled id.
test.each<[string, Situation, string]>([
  ["the only store", {}, "MAIN"],
  ["the one with a root among two", { second: {} }, "MAIN"],
  ["two with a root", { second: { hasRoot: true } }, "LOCAL_STORE_AMBIGUOUS"],
  ["no active store", { main: { active: false } }, "LOCAL_STORE_NOT_FOUND"],
  ["the mapped one", { cloud: " c1 ", second: { cloudExternalId: "c1" } }, "SECOND"],
  [
    "a mapped one that is inactive",
    { cloud: "c1", second: { cloudExternalId: "c1", active: false } },
    "STORE_INACTIVE",
  ],
  [
    "a mapped one that is deleted",
    { cloud: "c1", second: { cloudExternalId: "c1", deletedAt: new Date() } },
    "STORE_INACTIVE",
  ],
  [
    "two mapped alike",
    { cloud: "c1", main: { cloudExternalId: "c1" }, second: { cloudExternalId: "c1" } },
    "CLOUD_STORE_MAPPING_CONFLICT",
  ],
  ["none mapped yet", { cloud: "c1" }, "MAIN"],
  ["one mapped elsewhere", { cloud: "c1", main: { cloudExternalId: "c2" } }, "CLOUD_STORE_MAPPING_CONFLICT"],
])("%s", (_, situation, result) => {
  expect(resolve(situation)).toBe(result);
});
