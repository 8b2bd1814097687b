import { afterAll, beforeAll, expect, test } from "vitest";
import { trainingAccounts, trainingPassword } from "../../shared/training/accounts.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { ensureRuntimeDirectories } from "../runtime/profile.ts";
import { ensureTrainingSeedData } from "./seed.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("the training profile has its accounts after every start, the shop never", async () => {
  const db = getDatabaseClient();
  await ensureTrainingSeedData();
  expect(db.count("User", { username: "caissier" })).toBe(0);

  process.argv.push("--orvela-pos-training");
  try {
    ensureRuntimeDirectories();
    await ensureTrainingSeedData();
    db.update("User", { username: "superviseur" }, { pinHash: null, pinLockedUntil: new Date(Date.now() + 60_000) });
    db.update("CompanySettings", {}, { backupEnabled: true });
    // Trainees may rename any user.
    db.update("User", { isRootSuperAdmin: true }, { username: "prof" });
    db.update("User", { username: "caissier" }, { username: "formateur" });
    await ensureTrainingSeedData();
  } finally {
    process.argv.pop();
  }
  expect(db.get("CompanySettings", {}).backupEnabled).toBe(false);
  const { cashier, supervisor, trainer } = trainingAccounts;
  const signedIn = await Promise.all([
    shop.request("auth:loginWithPin", cashier),
    shop.request("auth:loginWithPin", supervisor),
    shop.request("auth:loginWithPassword", { username: trainer.username, password: trainingPassword }),
  ]);
  expect(signedIn.map(({ user }) => [user.roleName, user.permissions.length])).toEqual([
    ["TRAINING_CASHIER", 34],
    ["MANAGER", 100],
    ["SUPER_ADMIN", 175],
  ]);
});
