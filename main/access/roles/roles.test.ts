/*
 * Exercises the role operations through the request channels, from creation to deletion, along
 * with their audit entries, the protection of system roles and the permission that each change
 * needs. The tests share one shop and do not clean up after themselves, so roles made by one are
 * still there for the next. That is why they use different role names and compare counts taken
 * just before an action.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { addUser } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";

let shop: TestShop;
let token: string;
beforeAll(async () => {
  shop = await openTestShop();
  token = shop.token;
});
afterAll(() => shop.close());

/**
 * Sends the request as the shop's main user unless another token is given. The loose input type
 * lets tests send incomplete payloads.
 */
const save = (input: object, by = token) => shop.request("roles:save", { token: by, input });
const systemRole = (name: string) => getDatabaseClient().get("Role", { name }).id;
/**
 * Reads the entries in the order of their ids. Texts that start with a brace are parsed as JSON,
 * while the action and null values pass through unchanged. Entries are found by entity id, so this
 * also works after the role is deleted.
 */
const auditLogOf = (entityId: string) =>
  getDatabaseClient()
    .many("AuditLog", { entityId }, { orderBy: { id: "asc" } })
    .map(({ action, before, after, metadata }) =>
      [action, before, after, metadata].map((text) => (text?.startsWith("{") ? JSON.parse(text) : text)),
    );

test("a role is made with its permissions, changed, duplicated and deleted", async () => {
  // The name is padded and sales.read is given twice: the role must end up with the trimmed name
  // and two permissions, not three.
  const made = await save({
    role: { name: " Vendeur " },
    permissionKeys: ["sales.read", "sales.cancel", "sales.read"],
  });
  expect(made).toMatchObject({
    name: "Vendeur",
    description: null,
    active: true,
    isProtected: false,
    permissionCount: 2,
    sensitivePermissionCount: 1,
    userCount: 0,
    permissions: [{ key: "sales.read" }, { key: "sales.cancel", isSensitive: true }],
  });
  const { id: roleId } = made;
  // Without role fields only the permissions change. The new list replaces the old one, so the
  // sensitive sales.cancel is logged as removed.
  await save({ id: roleId, permissionKeys: ["products.read"] });
  // Once trimmed, this is the role's own name, which must not count as a conflict.
  await shop.request("roles:update", { token, roleId, role: { name: "Vendeur ", description: "Au comptoir" } });
  await shop.request("roles:disable", { token, roleId });
  // Leaving out the description clears it, whereas leaving out `active` keeps the role disabled.
  const cleared = await shop.request("roles:update", { token, roleId, role: { name: "Vendeur" } });
  expect(cleared).toMatchObject({ description: null, active: false, permissionCount: 1 });

  const names = [];
  // The copies are made one after the other, because the second name depends on the first being
  // stored.
  for (let copy = 0; copy < 2; copy++) names.push((await shop.request("roles:duplicate", { token, roleId })).name);
  expect(names).toEqual(["Vendeur (copie)", "Vendeur (copie 2)"]);

  expect(await shop.request("roles:delete", { token, roleId })).toEqual({ ok: true });
  await expect(shop.request("roles:getById", { token, roleId })).rejects.toThrow("NOT_FOUND: Rôle introuvable.");
  const fields = { name: "Vendeur", description: null, active: true };
  // The nine entries cover the role's whole life in order. The two copies do not show up, as they
  // are logged under their own ids.
  expect(auditLogOf(roleId)).toEqual([
    ["ROLE_CREATED", null, { name: "Vendeur", active: true }, null],
    ["ROLE_PERMISSIONS_UPDATED", { permissionKeys: [] }, { permissionKeys: ["sales.read", "sales.cancel"] }, null],
    ["SENSITIVE_PERMISSION_GRANTED", null, null, { permissionKeys: ["sales.cancel"] }],
    [
      "ROLE_PERMISSIONS_UPDATED",
      { permissionKeys: ["sales.read", "sales.cancel"] },
      { permissionKeys: ["products.read"] },
      null,
    ],
    ["SENSITIVE_PERMISSION_REMOVED", null, null, { permissionKeys: ["sales.cancel"] }],
    ["ROLE_UPDATED", fields, { ...fields, description: "Au comptoir" }, null],
    ["ROLE_DISABLED", { active: true }, { active: false }, null],
    ["ROLE_UPDATED", { ...fields, description: "Au comptoir", active: false }, { ...fields, active: false }, null],
    ["ROLE_DELETED", { name: "Vendeur" }, null, null],
  ]);
});

test("the roles of the system come first and can only be copied", async () => {
  // By name alone "Caissier" would sort before "MANAGER", so this role shows that system roles are
  // really placed first.
  await shop.request("roles:create", { token, role: { name: "Caissier" } });
  const roles = await shop.request("roles:list", { token });
  // These are exact figures, so the test has to be adjusted whenever the permissions of this role
  // change in number.
  const counts = { permissionCount: 175, sensitivePermissionCount: 137, userCount: 1 };
  expect(roles[0]).toMatchObject({ isProtected: true, isSuperAdminRole: true, active: true, ...counts });
  const names = roles.map(({ name }) => name);
  expect(names.slice(0, 4)).toEqual(["SUPER_ADMIN", "ADMIN", "CASHIER", "MANAGER"]);
  expect(names).toContain("Caissier");

  const roleId = systemRole("ADMIN");
  const role = { name: "Chef" };
  // Covers each way of changing a role, including the combined save. All five must be refused
  // although the main user has the permissions for them.
  const attempts = [
    save({ id: roleId, role }),
    shop.request("roles:update", { token, roleId, role }),
    shop.request("roles:disable", { token, roleId }),
    shop.request("roles:delete", { token, roleId }),
    shop.request("roles:updatePermissions", { token, roleId, permissionKeys: [] }),
  ];
  for (const attempt of attempts) await expect(attempt).rejects.toThrow("ROLE_PROTECTED: Rôle protégé.");
  const copy = await shop.request("roles:duplicate", { token, roleId: systemRole("SUPER_ADMIN") });
  expect(copy).toMatchObject({ name: "SUPER_ADMIN (copie)", isProtected: false, isSuperAdminRole: false });
  const { permissionCount } = await shop.request("roles:getById", { token, roleId });
  // The copy was made from SUPER_ADMIN but is compared with ADMIN, so this also requires both to
  // hold equally many permissions.
  expect(copy.permissionCount).toBe(permissionCount);
});

describe("each change needs its own permission", () => {
  // Builds the part of a payload that carries permissions. Audit entries have the same shape, so
  // it also serves for expected values.
  const keys = (...permissionKeys: string[]) => ({ permissionKeys });
  let id: string;
  beforeAll(async () => {
    // users.read is sensitive and sales.read is not, which the tests below depend on.
    id = (await save({ role: { name: "Stagiaire" }, ...keys("sales.read", "users.read") })).id;
  });

  test("permissions are given without the permission to rename, and taken away without the one for sensitive permissions", async () => {
    const by = shop.signInWith(["roles.assign_permissions"]);
    // Role fields on an existing role need roles.update; in the next attempt the id is absent, so
    // roles.create is needed. This user has neither.
    await expect(save({ id, role: { name: "Autre" } }, by)).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
    await expect(save({ role: { name: "Autre" } }, by)).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
    await expect(save({ id, ...keys("sales.read", "users.read", "users.create") }, by)).rejects.toThrow(
      "FORBIDDEN: Permission insuffisante pour attribuer des permissions sensibles.",
    );
    // Counted after the refused attempts, so the slice below holds only what the next two saves
    // log.
    const before = auditLogOf(id).length;
    // Saving the same keys again is allowed, because users.read is already held and therefore not
    // newly granted.
    await save({ id, ...keys("sales.read", "users.read") }, by);
    // An empty list takes everything away, including the sensitive users.read, without the right
    // to assign sensitive permissions.
    expect(await save({ id, ...keys() }, by)).toMatchObject({ permissionCount: 0 });
    expect(auditLogOf(id).slice(before)).toMatchObject([
      ["ROLE_PERMISSIONS_UPDATED", keys("sales.read", "users.read"), keys("sales.read", "users.read"), null],
      ["ROLE_PERMISSIONS_UPDATED", keys("sales.read", "users.read"), keys(), null],
      ["SENSITIVE_PERMISSION_REMOVED", null, null, keys("users.read")],
    ]);
  });

  test("a copy needs the permissions to give what it holds", async () => {
    const creator = shop.signInWith(["roles.create"]);
    const giver = shop.signInWith(["roles.create", "roles.assign_permissions"]);
    const roleId = systemRole("CASHIER");
    const empty = await shop.request("roles:create", { token: creator, role: { name: "Vide" } });
    // An empty role holds nothing to hand out, so roles.create is enough to copy it.
    await shop.request("roles:duplicate", { token: creator, roleId: empty.id });
    const roles = getDatabaseClient().count("Role");
    await expect(shop.request("roles:duplicate", { token: creator, roleId })).rejects.toThrow(
      "FORBIDDEN: Permission insuffisante.",
    );
    // This user may assign permissions and passes the first check, but CASHIER holds at least one
    // sensitive permission.
    await expect(shop.request("roles:duplicate", { token: giver, roleId })).rejects.toThrow("permissions sensibles");
    // Neither refused copy may leave a role behind.
    expect(getDatabaseClient().count("Role")).toBe(roles);
  });

  test("what is wrong is found in this order: keys, role, protection, permissions, name, sensitive permissions", async () => {
    const by = shop.signInWith(["roles.update", "roles.assign_permissions"]);
    const admin = systemRole("ADMIN");
    const taken = { name: "SUPER_ADMIN" };
    const sensitive = keys("users.create");
    const stranger = shop.signInWith([]);
    // Each request in this series corrects the mistake reported by the one before and keeps the
    // later ones, so the error code shows which check runs first. Here sales.refund is not a known
    // key, which is reported before the missing role.
    await expect(save({ id: "none", ...keys("sales.refund") }, stranger)).rejects.toThrow(/^PERMISSION_INVALID: /);
    await expect(save({ id: "none", role: taken, ...sensitive }, stranger)).rejects.toThrow(/^NOT_FOUND: /);
    await expect(save({ id: admin, role: taken, ...sensitive }, stranger)).rejects.toThrow(/^ROLE_PROTECTED: /);
    // The role now exists and is writable, so the missing permissions come to light before the
    // taken name.
    await expect(save({ id, role: taken, ...sensitive }, stranger)).rejects.toThrow(/^FORBIDDEN: /);
    await expect(save({ id, role: taken, ...sensitive }, by)).rejects.toThrow(
      "ROLE_NAME_CONFLICT: Ce nom de rôle existe déjà.",
    );
    // With the role's own name the conflict is gone, and only the sensitive users.create is left
    // to refuse.
    await expect(save({ id, role: { name: "Stagiaire" }, ...sensitive }, by)).rejects.toThrow("permissions sensibles");
    // These two fail on the shape of the input: an id without any change, then a new role without
    // its fields.
    await expect(save({ id })).rejects.toThrow(/^VALIDATION_ERROR: /);
    await expect(save({ permissionKeys: [] })).rejects.toThrow(/^VALIDATION_ERROR: /);
  });
});

test("a role that somebody holds stays, even when only a deleted user holds it", async () => {
  const { id: roleId } = await save({ role: { name: "Ancien" } });
  // The user is deleted from the start, so only a count that includes deleted users can keep the
  // role in place.
  addUser("partie", { roleId, deletedAt: new Date() });
  await expect(shop.request("roles:delete", { token, roleId })).rejects.toThrow(
    "ROLE_IN_USE: Ce rôle est encore attribué à des utilisateurs.",
  );
});

test("who loses the role's permissions has none at the next request", async () => {
  const by = shop.signInWith(["sales.read"]);
  expect(await shop.request("permissions:getMyPermissions", { token: by })).toEqual(["sales.read"]);
  const { roleId } = await shop.request("auth:getCurrentUser", { token: by });
  // The user stays signed in with the same token. The next call returns an empty list instead of
  // an error, because permissions are worked out from the stored role at each request.
  await shop.request("roles:disable", { token, roleId: roleId as string });
  expect(await shop.request("permissions:getMyPermissions", { token: by })).toEqual([]);
});
