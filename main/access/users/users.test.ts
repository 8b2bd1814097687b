/*
 * Exercises the management of users through requests, from creating an account to resetting its
 * PIN, and compares answers, stored rows and audit entries. The tests share one shop and the token
 * of its root user, so accounts and roles add up from test to test and each test brings its own
 * names. Sessions with fewer permissions come from `signInWith`. States that are awkward to reach
 * by request, such as locks and deleted users, are written straight to the database.
 */
import { setImmediate } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { addUser, auditLogOf } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";

let shop: TestShop;
let token: string;
beforeAll(async () => {
  shop = await openTestShop();
  token = shop.token;
});
afterAll(() => shop.close());

const root = () => getDatabaseClient().get("User", { isRootSuperAdmin: true });
const stored = (id: string) => getDatabaseClient().get("User", { id });
const addRole = (name: string, active = true) => getDatabaseClient().insert("Role", { name, active });
/**
 * A minute ahead, so a lock set with it is still running when the test looks at it.
 */
const later = () => new Date(Date.now() + 60_000);

test("somebody new signs in, changes role, leaves and comes back", async () => {
  const role = addRole("Caissier");
  // The blanks around the name are to be removed. The empty phone number stays an empty string,
  // while the email that was never given is null.
  const person = { username: " awa ", fullName: "Awa Diallo", phone: "", password: "Grand marché", roleId: role.id };
  const made = await shop.request("users:create", { token, user: person });
  expect(made).toMatchObject({
    username: "awa",
    phone: "",
    email: null,
    roleName: "Caissier",
    active: true,
    createdByUserId: root().id,
  });
  const userId = made.id;
  await shop.request("auth:loginWithPassword", { username: "awa", password: "Grand marché" });

  // The name is the user's own, so sending it again must not count as taken. Null clears the phone
  // number.
  const { username, sessionIdleTimeoutMinutes } = await shop.request("users:update", {
    token,
    userId,
    user: { username: "awa", phone: null, sessionIdleTimeoutMinutes: 30 },
  });
  expect([username, stored(userId).phone, sessionIdleTimeoutMinutes]).toEqual(["awa", null, 30]);
  // Leaving out the role id removes the role.
  expect(await shop.request("users:assignRole", { token, userId })).toMatchObject({ roleId: null, roleName: null });
  await shop.request("users:disable", { token, userId });
  // The lock is set by hand to prove that reactivating clears it.
  getDatabaseClient().update("User", { id: userId }, { failedPinAttempts: 5, pinLockedUntil: later() });
  const back = await shop.request("users:reactivate", { token, userId });
  expect(back).toMatchObject({ active: true, failedPinAttempts: 0, pinLockedUntil: null });

  // The values before the update. The phone number changed as well, but it is not among the
  // audited fields.
  const fields = { username: "awa", fullName: "Awa Diallo", active: true, sessionIdleTimeoutMinutes: null };
  const auditEntries = getDatabaseClient().many("AuditLog", { entityId: userId }, { orderBy: { id: "asc" } });
  expect(
    auditEntries
      .filter(({ action }) => action.startsWith("USER_"))
      .map(({ action, before, after }) => [action, JSON.parse(before ?? "null"), JSON.parse(after ?? "null")]),
  ).toEqual([
    ["USER_CREATED", null, { username: "awa", roleId: role.id, active: true, sessionIdleTimeoutMinutes: null }],
    ["USER_UPDATED", fields, { ...fields, sessionIdleTimeoutMinutes: 30 }],
    ["USER_ROLE_CHANGED", { roleId: role.id, roleName: "Caissier" }, { roleId: null, roleName: null }],
    ["USER_DISABLED", { active: true }, { active: false }],
    ["USER_REACTIVATED", { active: false }, { active: true }],
  ]);
});

test("a form with faults is answered with what to show beside its fields", async () => {
  // The unchecked request lets the test send shapes that the types would forbid.
  const create = (user: unknown) => shop.requestUnchecked("users:create", { token, user });
  const users = getDatabaseClient().count("User");
  // Each value is just over its limit: a blank name is empty once trimmed, 121 characters exceed
  // 120, and seven fall short of eight. All three faults come back in one answer.
  await expect(create({ username: " ", fullName: "x".repeat(121), password: "1234567" })).rejects.toThrow(
    JSON.stringify([
      { field: "username", reason: "required" },
      { field: "fullName", reason: "tooLong", limit: 120 },
      { field: "password", reason: "passwordTooShort", limit: 8 },
    ]),
  );
  // A payload that is no object has no fields to point at, so the general message is given.
  await expect(create("nobody")).rejects.toThrow("VALIDATION_ERROR: Données invalides.");
  // The PIN is validated before the root is refused, so the fault in the field is what comes back
  // even for the root user.
  const reset = shop.request("users:resetPin", { token, userId: root().id, newPin: "12a4" });
  await expect(reset).rejects.toThrow('{"field":"pin","reason":"invalidPin"}');
  // The count is unchanged: none of the refused forms left an account behind.
  expect(getDatabaseClient().count("User")).toBe(users);
});

test("names are taken in every store, and for good; roles must exist and be active", async () => {
  const other = getDatabaseClient().insert("Store", { code: "OTHER", name: "Other" });
  // One name is held in another store and one by a deleted user. Both stay taken for "binta".
  const elsewhere = addUser("ailleurs", { storeId: other.id });
  const gone = addUser("partie", { deletedAt: new Date() });
  const { id: userId } = addUser("binta");
  for (const username of ["ailleurs", "partie"]) {
    const taken = shop.request("users:update", { token, userId, user: { username } });
    await expect(taken).rejects.toThrow("USERNAME_CONFLICT: Ce nom utilisateur existe déjà.");
  }
  const assign = (roleId: unknown) => shop.requestUnchecked("users:assignRole", { token, userId, roleId });
  await expect(assign("none")).rejects.toThrow("NOT_FOUND: Rôle introuvable.");
  // If this were taken as a condition, it would match the first role, which has every permission.
  await expect(assign({ not: null })).rejects.toThrow(/^VALIDATION_ERROR: /);
  await expect(assign(addRole("Fermé", false).id)).rejects.toThrow("ROLE_INACTIVE: Ce rôle est inactif.");

  // A user of another store is reported as not found, so the answer does not reveal that the id
  // exists.
  const foreign = shop.request("users:getById", { token, userId: elsewhere.id });
  await expect(foreign).rejects.toThrow("NOT_FOUND: Utilisateur introuvable.");
  const names = (await shop.request("users:list", { token })).map(({ username }) => username);
  expect(names[0]).toBe("admin");
  expect(names).toContain("binta");
  expect(names).not.toContain("partie");
  expect(names).not.toContain("ailleurs");
  // Lists can still be filtered by who has left.
  const people = await shop.request("users:names", { token: shop.signInWith(["sales.read"]) });
  // The list of names keeps the deleted user, unlike "users:list" above, but still leaves out the
  // other store.
  expect(people.map(({ id }) => id)).toEqual(expect.arrayContaining([userId, gone.id]));
  expect(people.map(({ id }) => id)).not.toContain(elsewhere.id);
});

test("some changes and some answers need a permission of their own", async () => {
  const by = shop.signInWith(["users.create", "users.update", "users.read"]);
  const user = { username: "carla", fullName: "Carla" };
  // A null role id is enough to be refused, because this session lacks "users.assign_role".
  // Without the field, the same request passes below.
  await expect(shop.request("users:create", { token: by, user: { ...user, roleId: null } })).rejects.toThrow(
    /^FORBIDDEN: /,
  );
  const { id: userId } = await shop.request("users:create", { token: by, user });
  const change = (active: boolean) => shop.request("users:update", { token: by, userId, user: { active } });
  // Carla is active already, so nothing changes and "users.disable" is not needed. Switching her
  // off does need it.
  await change(true);
  await expect(change(false)).rejects.toThrow(/^FORBIDDEN: /);

  getDatabaseClient().update("User", { id: userId }, { failedLoginAttempts: 5, lockedUntil: later() });
  // This session gets these harmless values although five failures and a lock are stored. The
  // root's session sees the real number.
  const hidden = { failedLoginAttempts: 0, lockedUntil: null };
  expect(await shop.request("users:getById", { token: by, userId })).toMatchObject(hidden);
  expect(await shop.request("users:getById", { token, userId })).toMatchObject({ failedLoginAttempts: 5 });
});

test("nobody locks themselves or the root out", async () => {
  // The session holds the permissions for all the requests below, so the refusals come from the
  // protection of the account and not from a missing permission.
  const by = shop.signInWith(["users.update", "users.disable", "users.assign_role", "users.reset_password"]);
  const { id: self } = await shop.request("auth:getCurrentUser", { token: by });
  const refusals = [
    [self, "SELF_ACCESS_LOCK: Vous ne pouvez pas modifier votre propre accès critique."],
    [root().id, "ROOT_USER_PROTECTED: Le Super Admin racine est protégé."],
  ] as const;
  for (const [userId, refusal] of refusals) {
    await expect(shop.request("users:disable", { token: by, userId })).rejects.toThrow(refusal);
    await expect(shop.request("users:assignRole", { token: by, userId })).rejects.toThrow(refusal);
    const turnOff = shop.request("users:update", { token: by, userId, user: { active: false } });
    await expect(turnOff).rejects.toThrow(refusal);
    // Reactivating is allowed for both accounts, as it takes no access away.
    await shop.request("users:reactivate", { token: by, userId });
  }

  const reset = (userId: string) =>
    shop.request("users:resetPassword", { token: by, userId, newPassword: "Nouveau marché" });
  // Resetting one's own password is allowed. Only the root is refused, and that attempt must leave
  // an audit entry with its reason.
  await reset(self);
  await expect(reset(root().id)).rejects.toThrow(/^ROOT_USER_PROTECTED: /);
  expect(auditLogOf(root()).at(-1)).toEqual([
    "USER_PASSWORD_RESET_DENIED",
    { username: "admin", reason: "ROOT_USER_PROTECTED" },
  ]);
});

test("a new PIN is stored without the blanks around it and ends the lock", async () => {
  // The account starts locked, so the sign-in below succeeds only if the reset ended the lock and
  // stored the trimmed PIN.
  const { id: userId } = addUser("diego", { failedPinAttempts: 5, pinLockedUntil: later() });
  await shop.request("users:resetPin", { token, userId, newPin: " 2468 " });
  await shop.request("auth:loginWithPin", { username: "diego", pin: "2468" });
});

test("a name taken or a role disabled while the PIN is hashed is refused as such", async () => {
  const create = (username: string, roleId?: string) =>
    shop.request("users:create", { token, user: { username, fullName: "Fatou", pin: "2468", roleId } });
  // Both requests find the name free before either has its hash. The check inside the transaction
  // then refuses the second one with the usual conflict, not with an error from the database.
  const doublePress = await Promise.allSettled([create("fatou"), create("fatou")]);
  expect(doublePress.flatMap((outcome) => (outcome.status === "rejected" ? outcome.reason.message : []))).toEqual([
    "USERNAME_CONFLICT: Ce nom utilisateur existe déjà.",
  ]);

  const role = addRole("Saisonnier");
  const creating = create("gilles", role.id);
  // One turn of the event loop lets the request get past its first look at the role and start
  // hashing. The role is then disabled, and the second look has to notice it.
  await setImmediate();
  getDatabaseClient().update("Role", { id: role.id }, { active: false });
  await expect(creating).rejects.toThrow("ROLE_INACTIVE: ");
});
