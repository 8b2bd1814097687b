/*
 * Checks what seeding does to a production shop, to a new training shop, to one that trainees have
 * changed and to one that has lost its marker. Opening a training shop already seeds it, so a
 * further call of ensureTrainingSeedData in a test plays the part of a later start. The tests
 * damage the database directly in between and then compare rows, settings and sign-ins.
 */
import { afterEach, expect, test } from "vitest";
import { trainingAccounts, trainingPassword } from "../../shared/training/accounts.ts";
import { openTestShop, openTrainingShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient as db } from "../database/client.ts";
import { ensureTrainingSeedData } from "./seed.ts";

let shop: TestShop;
// Each test opens a shop of its own, so no damage done in one reaches the next.
afterEach(() => shop.close());

const countRows = () =>
  (["Category", "Supplier", "Product", "Customer", "CashSession", "Sale", "Payment", "StockMovement"] as const).map(
    (table) => db().count(table),
  );
/**
 * In the order of the tables above: 3 categories, 1 supplier, 4 products, 3 customers and one row
 * in each of the others. A second seeding that doubled a row would change one of these numbers.
 */
const datasetRows = [3, 1, 4, 3, 1, 1, 1, 1];
/**
 * The audit entry that decides whether the dataset is created. Deleting it makes a furnished shop
 * look new to the seeding.
 */
const marker = { action: "training.seed.initialized" };

test("production gets nothing of the training shop", async () => {
  shop = await openTestShop();
  await ensureTrainingSeedData();
  expect(db().count("User", { username: "caissier" })).toBe(0);
  expect(db().count("Product")).toBe(0);
});

test("the demonstration shop has a past day that the cash desk and the reports can read", async () => {
  shop = await openTrainingShop();
  const { token } = shop;
  expect(countRows()).toEqual(datasetRows);
  expect(db().get("AuditLog", marker).metadata).toBe('{"profile":"training","datasetVersion":1}');
  expect(await shop.request("cashSessions:openingContext", { token })).toMatchObject({
    openingExpectedCashCents: 10_000,
  });
  expect(await shop.request("sales:get", { token, id: "training-historical-sale" })).toMatchObject({
    reference: "FORM-RETURN-001",
    customerName: "Awa Diallo",
    totalCents: 400,
    items: [{ productNameSnapshot: "Eau formation", quantity: 2 }],
  });
  const report = await shop.request("reports:range", { token, fromDate: "2026-01-01", toDate: "2026-01-03" });
  expect(report.profitSummary).toMatchObject({ status: "EXACT", costOfGoodsSoldCents: 140 });
});

test("a later start restores accounts, isolation and language, and keeps what else trainees did to the shop", async () => {
  shop = await openTrainingShop();
  // Without its PIN, and locked for another minute, this account could not sign in below unless
  // seeding restored both.
  db().update("User", { username: "superviseur" }, { pinHash: null, pinLockedUntil: new Date(Date.now() + 60_000) });
  db().update("User", { isRootSuperAdmin: true }, { username: "prof" });
  db().update("User", { username: "caissier" }, { username: "formateur" });
  db().update("CompanySettings", {}, { backupEnabled: true, companyName: "Chez nous" });
  shop.desktop.language = "pt";
  // Seeding must undo the connection but keep the company name changed above, which is written at
  // the first start only.
  db().update("CloudConnectionSettings", {}, { enabled: true, deviceId: "till" });
  db().delete("Product", { sku: "FORM-SAC" });
  await ensureTrainingSeedData();

  expect(db().get("CompanySettings", {})).toMatchObject({
    backupEnabled: false,
    companyName: "Chez nous",
    displayLanguage: "pt",
  });
  expect(db().get("CloudConnectionSettings", {})).toMatchObject({ enabled: false, deviceId: null });
  // One of the four products was deleted. It stays away, because the marker is still there and the
  // dataset is not created again.
  expect(db().count("Product")).toBe(3);
  const { cashier, supervisor, trainer } = trainingAccounts;
  const signedIn = await Promise.all([
    shop.request("auth:loginWithPin", cashier),
    shop.request("auth:loginWithPin", supervisor),
    shop.request("auth:loginWithPassword", { username: trainer.username, password: trainingPassword }),
  ]);
  // Signing in shows that names, PINs and password work again; the roles and numbers of
  // permissions show that the accounts have their rights back.
  expect(signedIn.map(({ user }) => [user.roleName, user.permissions.length])).toEqual([
    ["TRAINING_CASHIER", 35],
    ["MANAGER", 100],
    ["SUPER_ADMIN", 175],
  ]);
});

test("a dataset without its marker is completed, and no row is doubled or overwritten", async () => {
  shop = await openTrainingShop();
  db().delete("AuditLog", marker);
  db().delete("Customer", { customerCode: "FORM-003" });
  // Seven is the trainees' stock. Creating the dataset again must add the deleted customer without
  // putting the old quantity back.
  db().update("Product", { sku: "FORM-CAFE" }, { stockQuantity: 7 });
  await ensureTrainingSeedData();
  expect(countRows()).toEqual(datasetRows);
  expect(db().get("Product", { sku: "FORM-CAFE" }).stockQuantity).toBe(7);
});
