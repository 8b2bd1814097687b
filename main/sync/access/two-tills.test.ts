// Two installations, each with its own ids for the system roles and its own root called "admin".
import { expect, test } from "vitest";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { answering } from "../../../test/cloud/faults.ts";
import { connectTwoTills, syncTill, type Till } from "../../../test/cloud/two-tills.ts";
import { password } from "../../../test/fixtures/users.ts";
import { transaction } from "../../database/client.ts";
import { writeCloudData } from "../outgoing/cloud-writes.ts";

/**
 * The tests share these tills and this cloud and build on each other, so their order matters: the
 * chunk test copies fields from awa, and later tests use a7, a8, a100 and a110, which it inserts.
 */
let a: Till;
let b: Till;
let cloud: TestCloud;
let settle: () => Promise<void>;
connectTwoTills(["receiveUsersRolesPermissions"], async (tills) => {
  ({ a, b, cloud, settle } = tills);
  await settle();
});

/**
 * Looks the account up by its present username on that till. After a rename the old name finds
 * nobody or a successor, so tests that rename take the id beforehand.
 */
const userOn = ({ database }: Till, username: string) => database.get("User", { username }, { with: { role: true } });
const roleOn = ({ database }: Till, name: string) => database.get("Role", { name });
const keysOn = (till: Till, name: string) =>
  till.database
    .many("RolePermission", { roleId: roleOn(till, name).id }, { with: { permission: true } })
    .map(({ permission }) => permission.key)
    .sort();

/**
 * The role is resolved by name on the till that hires, because CASHIER has a different id on each.
 */
const hire = (till: Till, username: string, role: string) =>
  till.request("users:create", {
    token: till.token,
    user: { username, fullName: username, password, roleId: roleOn(till, role).id },
  });
const edit = (till: Till, username: string, user: { username?: string; fullName?: string; phone?: string }) =>
  till.request("users:update", { token: till.token, userId: userOn(till, username).id, user });

test("each till keeps its own root and system roles", () => {
  expect(userOn(a, "admin").id).not.toBe(userOn(b, "admin").id);
  expect(roleOn(a, "CASHIER").id).not.toBe(roleOn(b, "CASHIER").id);
  // Both roots are called "admin", yet each till counts one user: the other root is not added as a
  // second account. The count of 1 holds only before the first hire.
  expect([b.database.count("Role"), b.database.count("User")]).toEqual([a.database.count("Role"), 1]);
});

test("a user hired on one till signs in on the other, until the first disables the account", async () => {
  const { id: userId } = await hire(b, "awa", "CASHIER");
  await settle();
  expect(userOn(a, "awa").role?.name).toBe("CASHIER");
  // This session is open on a before b disables the account, so the rejection below shows that a
  // received dismissal also ends a session that already exists.
  const { token } = await a.request("auth:loginWithPassword", { username: "awa", password });

  await b.request("users:disable", { token: b.token, userId });
  await settle();
  await expect(a.request("auth:getCurrentUser", { token })).rejects.toThrow();
  expect(userOn(a, "awa").active).toBe(false);
  // The expected array fixes both number and order: one record for the arrival and one for the
  // dismissal. Sorting by id as well keeps the order defined when two records have the same time.
  const received = a.database.many(
    "AuditLog",
    { action: "USER_RECEIVED" },
    { orderBy: { createdAt: "asc", id: "asc" } },
  );
  expect(received.map(({ after }) => JSON.parse(after ?? ""))).toMatchObject([
    { username: "awa", active: true, passwordHash: "[REDACTED]" },
    { active: false },
  ]);
});

test("the rights of a role can be changed on either till", async () => {
  const input = { role: { name: "Magasinier" }, permissionKeys: ["products.read"] };
  const { id } = await a.request("roles:save", { token: a.token, input });
  await settle();
  // The id that a returned is used on b, so a custom role keeps its id there, unlike the system
  // roles. The new keys replace the old set, which is why products.read must be gone from a.
  await b.request("roles:save", { token: b.token, input: { id, permissionKeys: ["sales.read", "customers.read"] } });
  await settle();
  expect(keysOn(a, "Magasinier")).toEqual(["customers.read", "sales.read"]);
});

test("changes made at the same time are merged field by field", async () => {
  await hire(a, "moussa", "CASHIER");
  await settle();
  // Both hires and both edits happen before either till syncs again, so the two sides start from
  // the same common values. For moussa, a changes just the full name and b just the phone, which
  // leaves no field changed on both sides.
  await Promise.all([hire(a, "fatou", "CASHIER"), hire(b, "ali", "CASHIER")]);
  await edit(a, "moussa", { fullName: "Moussa Diallo" });
  await edit(b, "moussa", { phone: "690000000" });
  // The tills sync at the same time, so either may publish first. The result below must be the
  // same in both orders.
  await Promise.all([syncTill(a), syncTill(b)]);
  await settle();
  for (const till of [a, b]) {
    expect(userOn(till, "moussa")).toMatchObject({ fullName: "Moussa Diallo", phone: "690000000" });
    expect([userOn(till, "fatou").active, userOn(till, "ali").active]).toEqual([true, true]);
  }
});

test("a field changed on both tills stays on each until one takes the other's value", async () => {
  await hire(a, "binta", "CASHIER");
  await settle();
  await edit(a, "binta", { fullName: "Binta A" });
  await edit(b, "binta", { fullName: "Binta B" });
  await settle();
  // Both names have left the common "binta", which is a conflict: each till preserves its own
  // value and nothing is applied.
  expect([userOn(a, "binta").fullName, userOn(b, "binta").fullName]).toEqual(["Binta A", "Binta B"]);
  const namesToCheck = async () => (await b.request("cloudApi:getStatus", { token: b.token })).accessUnderReview;
  expect(await namesToCheck()).toContain("binta");

  // Typing a's value on b makes the two hashes equal, and that alone clears the conflict. The next
  // name typed on b is then a change on one side and is applied on a.
  await edit(b, "binta", { fullName: "Binta A" });
  await settle();
  expect(await namesToCheck()).not.toContain("binta");
  await edit(b, "binta", { fullName: "Binta Sow", phone: "691000000" });
  await settle();
  expect(userOn(a, "binta")).toMatchObject({ fullName: "Binta Sow", phone: "691000000" });
});

test.each([
  ["A", "B"],
  ["B", "A"],
] as const)(
  "of two PINs that were reset on both tills the later counts, first %s's and then %s's, and then the next",
  async (first, last) => {
    const till = { A: a, B: b };
    // The two runs share the tills, so the username contains the first till: rokia-a, then
    // rokia-b.
    const username = `rokia-${first}`.toLowerCase();
    const { id: userId } = await hire(a, username, "CASHIER");
    await settle();
    const reset = (name: "A" | "B", newPin: string) =>
      till[name].request("users:resetPin", { token: till[name].token, userId, newPin });
    // The PIN has to work on both tills, so one that kept the losing PIN would make this fail.
    const signIn = (pin: string) =>
      Promise.all([a, b].map(({ request }) => request("auth:loginWithPin", { username, pin })));
    await reset(first, "2468");
    await reset(last, "1357");
    // A sign-in is no change of the account.
    await till[first].request("auth:loginWithPin", { username, pin: "2468" });
    await settle();
    await signIn("1357");
    // The till whose PIN has just lost resets it again. Its new PIN must win in turn, so the first
    // decision may not favour one till for good.
    await reset(first, "9753");
    await settle();
    await signIn("9753");
  },
);

test("a password and a PIN that are reset on one till end the locks that mistyped ones have set on the other", async () => {
  const username = "kofi";
  const { id: userId } = await hire(a, username, "CASHIER");
  await a.request("users:resetPin", { token: a.token, userId, newPin: "2468" });
  await settle();
  for (let attempt = 0; attempt < 5; attempt++) {
    await expect(b.request("auth:loginWithPin", { username, pin: "0000" })).rejects.toThrow();
    await expect(b.request("auth:loginWithPassword", { username, password: "?" })).rejects.toThrow();
  }
  // Even the right PIN is refused now, which proves that the failed attempts set the PIN lock.
  // Without this check the PIN sign-in at the end could pass with no lock to lift.
  await expect(b.request("auth:loginWithPin", { username, pin: "2468" })).rejects.toThrow("PIN_LOCKED");
  await a.request("users:resetPin", { token: a.token, userId, newPin: "1357" });
  await a.request("users:resetPassword", { token: a.token, userId, newPassword: `${password}!` });
  await settle();
  await b.request("auth:loginWithPin", { username, pin: "1357" });
  await b.request("auth:loginWithPassword", { username, password: `${password}!` });
});

test("a username passes to a successor, while the account that had it is renamed and disabled", async () => {
  const { id: formerId } = await hire(a, "caisse", "CASHIER");
  await settle();
  await edit(a, "caisse", { username: "caisse-2025" });
  // The account is addressed by the id taken at its hiring, since it no longer answers to "caisse"
  // on a.
  await a.request("users:disable", { token: a.token, userId: formerId });
  const { id } = await hire(a, "caisse", "CASHIER");
  await settle();
  // b learns of the rename, the dismissal and the new hire in one settle. The name must lead to
  // the successor's id there, while the former account keeps its own id under the new name.
  expect([userOn(b, "caisse").id, userOn(b, "caisse-2025")]).toMatchObject([id, { id: formerId, active: false }]);
});

// The rows cross two choices: whether b's account is new or already known to a when it takes the
// name, and which till gives way afterwards.
test.each([
  ["a new account", "A", false],
  ["a new account", "B", false],
  ["another account", "A", true],
  ["another account", "B", true],
])("an account is renamed to the username of %s on the other till, until %s renames its own", async (...row) => {
  const [, renamer, isKnown] = row;
  const name = `${renamer}-${isKnown}`;
  // The third account takes no part in the clash over the name. Its dismissal further down must
  // still reach b, so one disputed username may not hold back other changes.
  const [{ id: onA }, passerBy] = [await hire(a, `${name}-a`, "CASHIER"), await hire(a, `${name}-x`, "CASHIER")];
  if (isKnown) await hire(a, `${name}-b`, "CASHIER");
  await settle();
  await edit(a, `${name}-a`, { username: name });
  const { id: onB } = isKnown ? await edit(b, `${name}-b`, { username: name }) : await hire(b, name, "CASHIER");
  await a.request("users:disable", { token: a.token, userId: passerBy.id });
  await settle();
  // While the clash lasts, the same username leads to a's account on a and to b's account on b.
  expect([userOn(b, passerBy.username).active, userOn(a, name).id, userOn(b, name).id]).toEqual([false, onA, onB]);

  await edit(renamer === "A" ? a : b, name, { username: `${name}-new` });
  await settle();
  // The account of the renaming till gets the new name and the other keeps the disputed one. For
  // renamer A that is onA as "A-false-new" and onB as "A-false", now on both tills.
  const expected = renamer === "A" ? [`${name}-new`, name] : [name, `${name}-new`];
  for (const { database } of [a, b]) {
    expect([onA, onB].map((id) => database.get("User", { id }).username)).toEqual(expected);
  }
});

test.each([
  ["known there under another id", "Livreur", ["sales.read"]],
  ["under review there", "Gardien", []],
] as const)("a role deleted on one till does not hold back the other's users when it is %s", async (_, name, same) => {
  const save = (till: Till, input: { id?: string; role?: { name: string }; permissionKeys: string[] }) =>
    till.request("roles:save", { token: till.token, input });
  const { id: roleId } = await save(a, { role: { name }, permissionKeys: ["sales.read"] });
  // The role reaches the cloud before b creates or receives its own, so a's id is the one that the
  // cloud knows.
  await syncTill(a);
  // With the same name and the same key on both tills, b keeps its own role id for the role of the
  // cloud. In the other case b first receives the role, then both tills change its keys from the
  // same base, which puts it under review.
  if (same.length > 0) await save(b, { role: { name }, permissionKeys: [...same] });
  else {
    await syncTill(b);
    await save(a, { id: roleId, permissionKeys: ["customers.read"] });
    await save(b, { id: roleId, permissionKeys: ["products.read"] });
    await syncTill(a);
  }
  await settle();
  // Checks that the setup produced the intended case before the deletion: another id and no review
  // for Livreur, the same id and one review for Gardien.
  expect([roleOn(b, name).id === roleId, b.database.count("CloudRbacRoleReview", { cloudRoleId: roleId })]).toEqual(
    same.length > 0 ? [false, 0] : [true, 1],
  );

  await a.request("roles:delete", { token: a.token, roleId });
  await settle();
  // This hire comes after the deletion and must still arrive on a. The role count of 0 shows that
  // b's copy of the role does not bring it back there.
  await hire(b, name.toLowerCase(), "CASHIER");
  await settle();
  expect([userOn(a, name.toLowerCase()).active, a.database.count("Role", { name })]).toEqual([true, 0]);
});

test("more users than one chunk holds arrive with their roles, and a sign-in sends nothing", async () => {
  const { storeId, passwordHash, roleId } = userOn(a, "awa");
  // Inserts straight into the database instead of hiring. The copied hash is that of awa, so the
  // shared test password also opens these accounts, which the sign-in as a7 relies on.
  const addUsers = ({ database }: Till, prefix: string, count: number, fields: object) => {
    for (let number = 0; number < count; number++) {
      database.insert("User", { storeId, username: prefix + number, fullName: "Vendeur", passwordHash, ...fields });
    }
  };
  transaction(() => addUsers(a, "a", 120, { roleId }));
  // The fields are spread last, so b's own store and CASHIER ids replace those taken from a, which
  // mean something else or nothing on b.
  addUsers(b, "b", 3, { storeId: userOn(b, "awa").storeId, roleId: roleOn(b, "CASHIER").id });
  await settle();
  const cashiers = (till: Till) => till.database.count("User", { active: true, role: { name: "CASHIER" } });
  // The two batches make 120 + 3 = 123 cashiers. Earlier tests leave more of them, so 123 is a
  // lower bound, and the exact check is that both tills agree.
  expect(cashiers(a)).toBeGreaterThanOrEqual(123);
  expect(cashiers(b)).toBe(cashiers(a));

  const eventCount = cloud.store.journal.length;
  await b.request("auth:loginWithPassword", { username: "a7", password });
  await settle();
  expect(cloud.store.journal).toHaveLength(eventCount);
});

test("a dismissal and a change on the other till arrive, though a new role moves both users to another chunk", async () => {
  // This edit is still unsent on b when a adds a role and publishes. The merge has to match both
  // users by their identity, not by the chunk in which each till has them.
  await edit(b, "a110", { phone: "692000000" });
  await a.request("roles:save", {
    token: a.token,
    input: { role: { name: "Renfort" }, permissionKeys: ["sales.read"] },
  });
  await a.request("users:disable", { token: a.token, userId: userOn(a, "a100").id });
  await syncTill(a);
  await settle();
  for (const till of [a, b]) {
    expect([userOn(till, "a100").active, userOn(till, "a110").phone]).toEqual([false, "692000000"]);
  }
});

test("a dismissal is not undone by a till that has the user in another chunk", async () => {
  const firstChunk = { aggregateType: "UserRoleCollection", aggregateId: `${cloud.store.id}:0` };
  // The last row of the first chunk is the user next to its boundary, so the four roles added on b
  // can push that user into the following chunk there.
  const rows = cloud.store.newestOf(firstChunk)?.payload.rows as { id: string }[];
  const userId = String(rows.at(-1)?.id);
  for (const name of ["Matin", "Midi", "Soir", "Nuit"]) {
    await b.request("roles:save", { token: b.token, input: { role: { name }, permissionKeys: ["sales.read"] } });
  }
  // The refused push keeps b's chunks, in which the user is still active, waiting in its outbox
  // while a publishes the dismissal.
  cloud.failNext("/sync/push", answering(403));
  await syncTill(b);
  await a.request("users:disable", { token: a.token, userId });
  await syncTill(a);
  // Clears the retry time of the failed rows, so that settle need not wait for it before b takes
  // them up again.
  b.database.update("SyncOutbox", { status: "FAILED" }, { nextRetryAt: null });
  await settle();
  expect([a, b].map(({ database }) => database.get("User", { id: userId }).active)).toEqual([false, false]);
});

test("a chunk that was queued before a dismissal arrived is not sent any more", async () => {
  const { id: userId } = userOn(a, "a8");
  const known = cloud.store.journal.length;
  await edit(a, "a7", { phone: "693000000" });
  // Despite the name of the helper, the request is served normally. The callback uses the moment
  // to disable a8 through writeCloudData, as a received version would, after a7's edit has been
  // made.
  cloud.failNext("/sync/events", (serve) => {
    transaction(() => writeCloudData(() => a.database.update("User", { id: userId }, { active: false })));
    return serve();
  });
  await settle();
  // Looks at the events after `known` only, because older ones rightly contain a8 as active.
  const sent = cloud.store.journal.slice(known).flatMap(({ payload }) => payload.rows as { id: string }[]);
  expect(sent).not.toContainEqual(expect.objectContaining({ id: userId, active: true }));
  expect([userOn(b, "a7").phone, userOn(b, "a8").active]).toEqual(["693000000", false]);
});

test("a PIN that another till gives the first user holds on all but the first till, and asks nobody a question", async () => {
  // Frees the name "admin" on b, where its own root had it, so that a's root can be found there
  // under that name.
  b.database.update("User", { username: "admin" }, { username: "admin-b" });
  await settle();
  const { id: userId } = userOn(a, "admin");
  await b.request("users:resetPin", { token: b.token, userId, newPin: "8642" });
  await settle();
  // Keeps just "admin", since earlier tests on the same tills may have left other names under
  // review.
  const underReview = async () =>
    (await a.request("cloudApi:getStatus", { token: a.token })).accessUnderReview.filter((name) => name === "admin");
  const pins = () => [a, b].map((till) => userOn(till, "admin").pinHash);
  const [first, given] = pins();
  // The PIN differs between the tills, yet is not listed for review, in contrast to the full name
  // further down.
  expect([first === given, await underReview()]).toEqual([false, []]);
  // Another change of the first user takes the PIN of the first till to no other.
  await edit(a, "admin", { fullName: "Patronne" });
  await settle();
  // The new name arrives on b while both PIN hashes stay as they were, so publishing the first
  // user's name must not carry a's PIN along.
  expect([userOn(b, "admin").fullName, pins()]).toEqual(["Patronne", [first, given]]);
  // A name that the first till keeps is a question, which ends once the same is typed there.
  await edit(b, "admin", { fullName: "Madame Awa" });
  await settle();
  expect([userOn(a, "admin").fullName, await underReview()]).toEqual(["Patronne", ["admin"]]);
  await edit(a, "admin", { fullName: "Madame Awa" });
  await settle();
  expect(await underReview()).toEqual([]);
});
