/*
 * Takes a new till through its first setup by way of requests, and looks in the database for what
 * they left behind. Both tests use one shop and run in order: the second starts from the root user
 * and the other people that the first one made. `connect` puts the till in a given state of
 * enrolment by writing the single row "local".
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { addUser, pin } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

const form = { fullName: "Inês Rocha", username: "ines", password: "Mercado 2026", confirmPassword: "Mercado 2026" };
const setUp = (changes: object = {}) => shop.request("auth:completeInitialSetup", { ...form, ...changes });
const isRequired = async () => (await shop.request("auth:getSetupStatus")).required;
/**
 * The fields serve both as the new row and as the changes to an existing one, so the calls can
 * follow each other.
 */
const connect = (fields: {
  bootstrapState: "IDLE" | "APPLYING" | "COMPLETE";
  enabled?: boolean;
  storeId?: string | null;
}) => getDatabaseClient().upsert("CloudConnectionSettings", ["id"], { id: "local", ...fields }, fields);

test("the first person at the till becomes its root, and only the first", async () => {
  expect(await isRequired()).toBe(true);
  await expect(setUp({ pin: "12" })).rejects.toThrow("VALIDATION_ERROR: Données invalides.");
  await expect(setUp({ confirmPassword: "other" })).rejects.toThrow(/^SETUP_PASSWORD_MISMATCH: /);
  addUser("taken");
  await expect(setUp({ username: "taken" })).rejects.toThrow(/^USERNAME_CONFLICT: /);
  // An unfinished enrolment that already has a store id counts as half joined and stops the setup.
  // Taking the store id away again, two lines down, lets the setup go on.
  connect({ bootstrapState: "APPLYING", storeId: "another-shop" });
  await expect(setUp()).rejects.toThrow(/^CLOUD_ACTIVATION_RECOVERY_REQUIRED: /);
  connect({ bootstrapState: "IDLE", storeId: null });
  // This role is dated 1970, so it must not be chosen for its age or its similar name: the root is
  // expected to hold SUPER_ADMIN.
  getDatabaseClient().insert("Role", { name: "Super Admin", createdAt: new Date(0) });

  shop.desktop.language = "en";
  // Both requests pass the first check and then wait for their hashes. The check after hashing
  // refuses whichever comes second, so the winner's name is read from the database below.
  const both = await Promise.allSettled([setUp({ pin }), setUp({ username: "other", fullName: "Somebody else" })]);
  expect(both.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  expect(await isRequired()).toBe(false);
  await expect(setUp()).rejects.toThrow("SETUP_NOT_REQUIRED: La première configuration est déjà terminée.");

  const db = getDatabaseClient();
  const { username } = db.get("User", { isRootSuperAdmin: true });
  const { user } = await shop.request("auth:loginWithPassword", { username, password: form.password });
  expect(user).toMatchObject({ isRootSuperAdmin: true, roleName: "SUPER_ADMIN" });
  expect(db.get("CompanySettings", {}).displayLanguage).toBe("en");
  const refusals = db.many("AuditLog", { action: "INITIAL_SUPER_ADMIN_SETUP_FAILED" }, { orderBy: { id: "asc" } });
  // Six single attempts and one of the pair failed or were refused, but only calls to `refuse` are
  // recorded. The PIN "12" fails in the schema, and the half-joined till throws directly.
  expect(refusals.map(({ metadata }) => JSON.parse(metadata ?? "").reason)).toEqual([
    "PASSWORD_CONFIRMATION_MISMATCH",
    "USERNAME_CONFLICT",
    "SETUP_NOT_REQUIRED",
    "SETUP_NOT_REQUIRED",
  ]);
});

test("a till that received its people needs no root, also when it no longer synchronises", async () => {
  getDatabaseClient().update("User", { isRootSuperAdmin: true }, { passwordHash: null });
  expect(await isRequired()).toBe(true);
  connect({ bootstrapState: "COMPLETE", enabled: false });
  expect(await isRequired()).toBe(false);
  // With everybody but the root inactive, nobody received from the cloud can sign in, so the root
  // is needed again.
  getDatabaseClient().update("User", { isRootSuperAdmin: false }, { active: false });
  expect(await isRequired()).toBe(true);
});
