/*
 * Tests the first start of a shop, the later starts that bring its roles and permissions up to
 * date, and the handling of the root user's first password. The tests share one shop and run in
 * order, each on the data that the ones before have left. The checks of a new shop therefore stand
 * first, before later tests alter roles, permissions and the root user. Environment variables are
 * stubbed per test and restored after it.
 */
import { hashSync } from "bcrypt";
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "../database/client.ts";
import { ensureSeedData } from "./first-run-seed.ts";
import { getUserPermissions, loadUser } from "./identity.ts";
import { findRoleByName } from "./roles/roles.ts";
import { ensureAuthorizationCatalog } from "./roles/system-roles.ts";
import { chooseInitialPassword, disableKnownDefaultRootPasswordInProduction } from "./users/initial-password.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterEach(() => vi.unstubAllEnvs());
afterAll(() => shop.close());

/**
 * A role that does not exist gives an empty list, so it shows up as a wrong length or a missing
 * key.
 */
const keysOf = (name: string) => findRoleByName(name)?.permissions.map(({ permission }) => permission.key) ?? [];
/**
 * The fixed order lets two snapshots be compared as arrays.
 */
const grants = () =>
  getDatabaseClient().many("RolePermission", {}, { orderBy: { permissionId: "asc", roleId: "asc" } });

test("a new shop has its store, till, settings, roles and a root without password", async () => {
  const db = getDatabaseClient();
  // The filters of these lookups carry the expected values, so a row is found only if the seed
  // stored exactly these.
  const store = db.get("Store", { code: "MAIN" });
  db.get("Register", { storeId: store.id, code: "REG-001", name: "Caisse principale" });
  db.get("CompanySettings", { storeId: store.id, receiptFooterMessage: "Merci de votre achat." });
  const root = db.get("User", { username: "admin", isRootSuperAdmin: true, passwordHash: null });
  expect(getUserPermissions(root.id)).toHaveLength(175);
  // `SUPER_ADMIN` is given every permission key, so a permission added to the catalog changes the
  // 175 here.
  expect(["SUPER_ADMIN", "ADMIN", "MANAGER", "CASHIER"].map((name) => keysOf(name).length)).toEqual([
    175, 175, 100, 27,
  ]);
  const seeded = { action: "seed.initialized", entityId: store.id, userId: root.id };
  expect(JSON.parse(db.get("AuditLog", seeded).metadata ?? "")).toEqual({
    defaultUser: "admin",
    defaultStore: "MAIN",
    defaultRegister: "REG-001",
    initialPasswordMode: "disabled",
  });
  // Seeding again must notice the existing shop; a second run that did its work anyway would raise
  // the count to 2.
  await ensureSeedData();
  expect(db.count("AuditLog", seeded)).toBe(1);
});

test("the role editor is offered every right but the retired ones, in order", async () => {
  const groups = await shop.request("permissions:listGrouped", { token: shop.token });
  expect(groups).toHaveLength(27);
  // Three fewer than the 175 that `SUPER_ADMIN` holds: those are the retired ones, which roles may
  // keep but the editor does not offer.
  expect(groups.flatMap(({ permissions }) => permissions)).toHaveLength(172);
  expect(groups.find(({ module }) => module === "settings_backup")?.permissions.map(({ key }) => key)).toEqual([
    "backup.create",
    "backup.restore",
    "settings.backup.read",
    "settings.backup.automatic.update",
  ]);
});

describe("the next start", () => {
  test("writes nothing when nothing changed", () => {
    // Whole rows are compared, so a rewritten row shows up through any column that the write
    // changes.
    const before = [getDatabaseClient().many("Role"), getDatabaseClient().many("Permission"), grants()];
    ensureAuthorizationCatalog();
    expect([getDatabaseClient().many("Role"), getDatabaseClient().many("Permission"), grants()]).toEqual(before);
  });

  test("gives the system roles back what they had, and no permission that has no meaning any more", () => {
    const db = getDatabaseClient();
    const cashier = db.get("Role", { name: "CASHIER" });
    // Puts a permission outside the catalog in the table and grants it, then takes `pos.access`
    // away. The cashier has 27 + 1 - 1 = 27 links before the update too, so the length alone would
    // prove nothing. Together with `pos.access` being back, it shows that the old grant is gone.
    const old = db.insert("Permission", { key: "sales.refund", module: "sales", label: "Old" });
    db.insert("RolePermission", { roleId: cashier.id, permissionId: old.id });
    db.delete("RolePermission", { roleId: cashier.id, permissionId: db.get("Permission", { key: "pos.access" }).id });
    db.update("Role", { id: cashier.id }, { active: false, isProtected: false, description: "" });
    db.update("Permission", { key: "sales.read" }, { label: "Other" });
    ensureAuthorizationCatalog();
    expect(keysOf("CASHIER")).toHaveLength(27);
    expect(keysOf("CASHIER")).toContain("pos.access");
    // The description stays as stored, since only a null one is replaced.
    expect(db.get("Role", { id: cashier.id })).toMatchObject({ active: true, isProtected: true, description: "" });
    expect(db.get("Permission", { key: "sales.read" }).label).toBe("Voir les ventes");
    // The old permission loses its grant to the role, but its row remains.
    expect(db.count("Permission", { key: "sales.refund" })).toBe(1);
  });

  test("renames the role that stood for the super administrator", () => {
    const db = getDatabaseClient();
    // With the flag off, the role can be found only by its name. The same id afterwards proves
    // that it was renamed and not replaced by a new one.
    const { id } = db.updateOne("Role", { name: "SUPER_ADMIN" }, { name: "Super Admin", isSuperAdminRole: false });
    ensureAuthorizationCatalog();
    expect(db.get("Role", { name: "SUPER_ADMIN" })).toMatchObject({ id, isSuperAdminRole: true, isProtected: true });
  });
});

const development = { ORVELA_POS_DEV_SERVER: "http://localhost", NODE_ENV: "test" };
// The columns are the case's name, its environment and the expected choice. The same password
// "known" is accepted in development and refused in production, where the result is no password at
// all.
test.each<[string, Record<string, string>, ReturnType<typeof chooseInitialPassword>]>([
  [
    "development, given",
    { ...development, ORVELA_POS_INITIAL_ADMIN_PASSWORD: " known " },
    { password: "known", mode: "env" },
  ],
  ["development", { ...development }, { password: "known", mode: "development-default" }],
  ["production, given", { ORVELA_POS_INITIAL_ADMIN_PASSWORD: "mine" }, { password: "mine", mode: "env" }],
  ["production, the known one", { ORVELA_POS_INITIAL_ADMIN_PASSWORD: "known" }, { password: null, mode: "disabled" }],
  ["production, blanks", { ORVELA_POS_INITIAL_ADMIN_PASSWORD: "  " }, { password: null, mode: "disabled" }],
])("the first password in %s", (_, environment, chosen) => {
  // Defines which password counts as the shared one; the cases refer to it as "known".
  vi.stubEnv("npm_package_config_development_password", "known");
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  expect(chooseInitialPassword()).toEqual(chosen);
});

test("an installed shop drops the password that developers share, once", async () => {
  const db = getDatabaseClient();
  // Cost 4 is the lowest that bcrypt takes and keeps the test quick. The comparison reads the cost
  // from the hash itself.
  const { id } = db.updateOne("User", { isRootSuperAdmin: true }, { passwordHash: hashSync("known", 4) });
  // This call and the next must leave the hash alone, because the shared password is not set to
  // "known" yet.
  await disableKnownDefaultRootPasswordInProduction();
  vi.stubEnv("npm_package_config_development_password", "other");
  await disableKnownDefaultRootPasswordInProduction();
  expect(loadUser(id).passwordHash).not.toBeNull();
  vi.stubEnv("npm_package_config_development_password", "known");
  // Now the shared password matches, so the hash is removed. The second call finds none and must
  // not add another audit entry.
  await disableKnownDefaultRootPasswordInProduction();
  await disableKnownDefaultRootPasswordInProduction();
  expect(loadUser(id).passwordHash).toBeNull();
  expect(db.count("AuditLog", { action: "ROOT_DEFAULT_PASSWORD_DISABLED" })).toBe(1);
});
