// One till, and a cloud in which the test speaks as a second one.

import { randomUUID } from "node:crypto";
import { describe, expect, test } from "vitest";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import { loseReply } from "../../../test/cloud/faults.ts";
import { newestReceived } from "../../../test/fixtures/sync-rows.ts";
import { addRole, addUser, password } from "../../../test/fixtures/users.ts";
import type { TestShop } from "../../../test/shop.ts";
import { reconcileRolePermissions } from "../../access/roles/system-roles.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { type AccessRow, type RoleRow, rolesOf, type UserRow, usersOf } from "./payload.ts";
import { findLocalRole } from "./values.ts";

/**
 * Both are assigned again for each test, so the helpers below are functions that read them when
 * called. A value taken while the module loads would be undefined.
 */
let shop: TestShop;
let cloud: TestCloud;
connectShopForEachTest(["receiveUsersRolesPermissions"], (ready) => ({ shop, cloud } = ready));

const db = getDatabaseClient;
const sync = () => shop.request("cloudApi:syncNow", { token: shop.token });
/**
 * The helpers look at chunk 0 alone, so these tests count on all users and roles fitting into one
 * chunk.
 */
const chunk = () => ({ aggregateType: "UserRoleCollection", aggregateId: `${cloud.store.id}:0` });
/**
 * Reads the newest version that the cloud holds, whichever till sent it. Before the first
 * publication there is none, and the cast hides that.
 */
const cloudRows = () => cloud.store.newestOf(chunk())?.payload.rows as AccessRow[];
const cloudUser = (username: string) => usersOf(cloudRows()).find((row) => row.username === username) as UserRow;
const cloudUsernames = () =>
  usersOf(cloudRows())
    .map(({ username }) => username)
    .sort();
const cloudRole = (name: string) => rolesOf(cloudRows()).find((row) => row.name === name) as RoleRow;
/**
 * The reasons noted here for keeping something back from a received version. An empty list means
 * that nothing had to be preserved.
 */
const preservations = () =>
  db()
    .many("SyncLog", { id: is({ startsWith: "rbac-preserved:" }) })
    .map(({ metadataJson }) => JSON.parse(String(metadataJson)).reason);

/** The other till sends the cloud's chunk with these rows added or replaced. */
function publish(...changed: AccessRow[]): void {
  // A row with a known id is replaced and the others are kept, as a till always sends whole
  // chunks. Two changed rows with the same id both stay, which is how the case of "a role twice"
  // is made.
  const rows = [...cloudRows().filter(({ id }) => !changed.some((row) => row.id === id)), ...changed];
  const payload = { schemaVersion: 1, module: "USERS_RBAC", cloudStoreId: cloud.store.id, rows };
  cloud.store.append("other", {
    eventType: "USERS_RBAC_SNAPSHOT_V1",
    ...chunk(),
    idempotencyKey: randomUUID(),
    payload,
  });
}

/**
 * The result of the run is not checked here, because some tests send a chunk that must be refused.
 */
async function receive(...changed: AccessRow[]): Promise<void> {
  publish(...changed);
  await sync();
}

/** Changes something else here, so that the whole chunk is sent again. */
async function publishAgain(): Promise<void> {
  // The random value makes this a real change in whichever test calls it.
  addRole(randomUUID(), []);
  expect(await sync()).toMatchObject({ success: true });
}

/**
 * Fixed times make two rows built with the same arguments equal, so a row read from the cloud can
 * be compared with a freshly built one.
 */
const times = { createdAt: "2026-01-05T08:00:00.000Z", updatedAt: "2026-01-05T08:00:00.000Z" };
const role = (id: string, fields: Partial<RoleRow> = {}): RoleRow => ({
  ...{ entity: "ROLE", id, name: id, description: null, active: true, permissionKeys: ["sales.read"] },
  ...times,
  ...fields,
});
/**
 * The id also serves as username and full name unless `fields` says otherwise. "cloud-hash" is a
 * marker to compare, and no password matches it.
 */
const user = (id: string, fields: Partial<UserRow> = {}): UserRow => ({
  ...{ entity: "USER", id, username: id, fullName: id, roleId: null, active: true, deletedAt: null },
  ...{ email: null, phone: null, passwordHash: "cloud-hash", pinHash: null },
  ...times,
  ...fields,
});

describe("received users and roles", () => {
  test("a new credential ends the account's sessions, and a new e-mail address does not", async () => {
    const { id } = addUser("awa");
    await shop.request("auth:loginWithPassword", { username: "awa", password });
    // Publishes awa, so that `cloudUser` finds a row to change below.
    await sync();
    const openSessions = () => db().count("Session", { userId: id, active: true });

    await receive({ ...cloudUser("awa"), email: "awa@example.org" });
    expect([db().get("User", { id }).email, openSessions()]).toEqual(["awa@example.org", 1]);
    // The row is read from the cloud again and so keeps the new e-mail address. The hash is the
    // one thing that changes, and the open sessions go from 1 to 0.
    await receive({ ...cloudUser("awa"), passwordHash: "new-hash" });
    expect([db().get("User", { id }).passwordHash, openSessions()]).toEqual(["new-hash", 0]);
    expect(newestReceived()).toMatchObject({ status: "APPLIED", failureClass: null });
  });

  test("the root and the system roles are never changed, and the cloud's values are not overwritten", async () => {
    // Taken before the chunk arrives, to show afterwards that neither row has changed in any
    // column.
    const [root, cashier] = [db().get("User", { username: "admin" }), findLocalRole(cloudRole("CASHIER").id)];
    await receive(
      { ...cloudUser("admin"), passwordHash: "intruder" },
      { ...cloudRole("CASHIER"), permissionKeys: ["users.create"] },
      user("moussa", { roleId: cloudRole("CASHIER").id }),
    );
    expect([db().get("User", { id: root.id }), findLocalRole(cloudRole("CASHIER").id)]).toEqual([root, cashier]);
    // The role that moussa was given differs between the two sides, so the account arrives without
    // it and inactive.
    expect(db().get("User", { id: "moussa" })).toMatchObject({ active: false, roleId: null });
    expect(newestReceived()).toMatchObject({
      failureClass: "REVIEW",
      lastError: expect.stringMatching(/^2 utilisateur/),
    });

    // This till now sends the whole chunk. For all that it did not take over, it must send the
    // cloud's values, or its own would overwrite them.
    await publishAgain();
    expect(cloudUser("admin").passwordHash).toBe("intruder");
    expect(cloudRole("CASHIER").permissionKeys).toEqual(["users.create"]);
    expect(cloudUser("moussa")).toMatchObject({ active: true, roleId: cashier?.id });
  });

  test("a role with an unknown permission arrives inactive, and one with a taken name under another", async () => {
    // The first role mixes a known permission with an unknown one, and the second has the name of
    // a system role under another id.
    await receive(role("future", { permissionKeys: ["sales.read", "drones.fly"] }), role("twin", { name: "CASHIER" }));
    expect(findLocalRole("future")).toMatchObject({ active: false, permissionKeys: ["sales.read"] });
    expect(findLocalRole("twin")).toMatchObject({
      active: true,
      name: expect.stringMatching(/^CASHIER \(Cloud \w{8}\)$/),
    });
    // Sorted because the order of the two log entries does not matter.
    expect(preservations().sort()).toEqual(["distinct_role_name_preserved", "unknown_permissions_require_review"]);

    await publishAgain();
    expect(cloudRole("future")).toMatchObject({ active: true, permissionKeys: ["sales.read", "drones.fly"] });
    // Looked for by id, since two rows in the cloud are now called CASHIER and `cloudRole` would
    // return the first.
    expect(rolesOf(cloudRows()).find(({ id }) => id === "twin")?.name).toBe("CASHIER");
  });

  test("an account with the same username is taken for the same one only if all its values are equal", async () => {
    // Equal to the received "cloud-awa" in the values set here, whereas the local moussa below
    // keeps the fixture's own password hash.
    const same = addUser("awa", { passwordHash: "cloud-hash", pinHash: null, fullName: "Awa" });
    const other = addUser("moussa");
    await receive(
      user("cloud-awa", { username: "awa", fullName: "Awa" }),
      user("cloud-moussa", { username: "moussa" }),
    );
    // One reason for two accounts: awa was matched without a review, and only moussa is in doubt.
    expect(preservations()).toEqual(["username_collision_requires_review"]);
    expect(cloudUser("moussa")).toEqual(user("cloud-moussa", { username: "moussa" }));

    // The update for "cloud-awa" must reach the local account, which has another id. The one for
    // moussa must not, as the two accounts are not known to be the same.
    await receive({ ...cloudUser("awa"), phone: "690" }, { ...cloudUser("moussa"), phone: "691" });
    expect(db().get("User", { id: same.id }).phone).toBe("690");
    expect(db().get("User", { id: other.id })).toEqual(other);
  });

  test.each<[string, AccessRow[], RegExp]>([
    ["a role twice", [role("twice"), role("twice")], /apparaît plusieurs fois/],
    ["a username twice", [user("one"), user("two", { username: "one" })], /est ambiguë/],
    ["a user without a name", [user("nameless", { fullName: "" })], /incomplet ou invalide/],
  ])("a chunk with %s changes nothing", async (_, rows, refusal) => {
    // The sound role comes first and is valid by itself, so its absence below shows that a chunk
    // is applied as a whole or not at all.
    await receive(role("sound"), ...rows);
    expect(newestReceived()).toMatchObject({ status: "QUARANTINED", lastError: expect.stringMatching(refusal) });
    expect(findLocalRole("sound")).toBeNull();
  });

  test("a role that was deleted here does not stop the chunks that still carry it", async () => {
    await receive(role("old"));
    await shop.request("roles:delete", { token: shop.token, roleId: "old" });
    await sync();
    // The other till has not heard of the deletion. The new user shows that its chunk was applied,
    // while the deleted role did not come back.
    await receive(role("old"), user("awa"));
    expect([findLocalRole("old"), db().count("User", { id: "awa" })]).toEqual([null, 1]);
  });
});

describe("reviews", () => {
  const save = (permissionKeys: string[]) =>
    shop.request("roles:save", { token: shop.token, input: { id: "stock", permissionKeys } });

  test("rights changed on both sides wait until an administrator saves the cloud's", async () => {
    await receive(role("stock"));
    // Not sent yet when the cloud's version arrives, so both sides have moved away from the same
    // ["sales.read"].
    await save(["products.read"]);
    await receive(role("stock", { permissionKeys: ["sales.read", "customers.read"] }));
    // Neither side wins: each keeps its own permissions while the review is open.
    expect(findLocalRole("stock")?.permissionKeys).toEqual(["products.read"]);
    expect(cloudRole("stock").permissionKeys).toEqual(["sales.read", "customers.read"]);

    // One of the cloud's two permissions is not enough to end the review. The next save has both,
    // in another order, which counts as equal.
    await save(["sales.read"]);
    expect(db().count("CloudRbacRoleReview")).toBe(1);
    await save(["customers.read", "sales.read"]);
    expect(db().count("CloudRbacRoleReview")).toBe(0);
    // With the review closed, a local change reaches the cloud again.
    await save(["products.read"]);
    await sync();
    expect(cloudRole("stock").permissionKeys).toEqual(["products.read"]);
  });

  test("of a system role ends once both sides are equal, and those to whom the cloud gave the role get it", async () => {
    // The local id by name. The role id in a received row is the cloud's.
    const roleId = (name: string) => db().get("Role", { name }).id;
    addUser("awa", { roleId: roleId("MANAGER") });
    await sync();
    const newer = { ...cloudRole("CASHIER"), permissionKeys: ["sales.read" as const] };
    // awa exists here with another role and moussa does not exist yet, so the test covers both an
    // account that waits for its new role and one that waits to become active.
    await receive(newer, { ...cloudUser("awa"), roleId: newer.id }, user("moussa", { roleId: newer.id }));
    const accounts = () =>
      db()
        .many("User", { username: is({ in: ["awa", "moussa"] }) }, { orderBy: { username: "asc" } })
        .map((account) => [account.roleId, account.active]);
    // Sending the chunk again in the meantime must not end the wait: awa is still a manager, and
    // moussa still has no role.
    await publishAgain();
    expect(accounts()).toEqual([
      [roleId("MANAGER"), true],
      [null, false],
    ]);

    // Brings the local role to the cloud's permissions. The next run finds both sides equal,
    // closes the review and gives out the role that was held back.
    reconcileRolePermissions(roleId("CASHIER"), newer.permissionKeys);
    await sync();
    expect(db().count("CloudRbacRoleReview")).toBe(0);
    expect(accounts()).toEqual([
      [roleId("CASHIER"), true],
      [roleId("CASHIER"), true],
    ]);
  });

  test("without a proof of the cloud's value the publication is held, until the next version brings one", async () => {
    // The root's name is not taken over here, so from now on the cloud has a value that this till
    // must send back unchanged.
    await receive({ ...cloudUser("admin"), fullName: "Autre" });
    // The received version was the proof of that value. Without it the next publication could put
    // the local name over "Autre".
    db().delete("SyncInbox", {});
    addUser("awa");
    await sync();
    // The one unsent row is held for review instead of being sent with a guess.
    expect(db().many("SyncOutbox", { status: is({ not: "SYNCED" }) })).toMatchObject([
      { status: "QUARANTINED", failureClass: "REVIEW" },
    ]);

    // The other till's chunk carries all rows, the root's included, so its arrival brings the
    // proof back.
    await receive(role("stock"));
    expect([cloudUser("awa").username, cloudUser("admin").fullName]).toEqual(["awa", "Autre"]);
  });

  test("a held publication is tried again by every run, and leaves once its proof is there", async () => {
    await receive({ ...cloudUser("admin"), fullName: "Autre" });
    const { lastStoreRevision } = db().get("SyncAggregateCheckpoint", chunk());
    // Takes the proof away for a while by clearing the revision in the checkpoint; the inbox row
    // stays.
    db().update("SyncAggregateCheckpoint", chunk(), { lastStoreRevision: null });
    addUser("awa");
    await sync();
    // A second run tries the held row again. There must still be one such row and not one for each
    // run.
    await sync();
    expect(db().many("SyncOutbox", { failureClass: "REVIEW" })).toMatchObject([{ status: "QUARANTINED" }]);

    db().update("SyncAggregateCheckpoint", chunk(), { lastStoreRevision });
    // Nothing has been edited since, so what goes out now is the publication that was held.
    expect(await sync()).toMatchObject({ success: true });
    expect([cloudUsernames(), cloudUser("admin").fullName]).toEqual([["admin", "awa"], "Autre"]);
  });
});

describe("unconfirmed publications", () => {
  test("a push that meets a newer version is merged with it and sent again", async () => {
    addUser("awa");
    // The other till gets in just before the push is served, so the push is based on a version
    // that is no longer the newest.
    cloud.failNext("/sync/push", (serve) => {
      publish(user("moussa"));
      return serve();
    });
    await sync();
    expect(db().many("SyncConflict")).toMatchObject([{ status: "RESOLVED", resolution: "USERS_RBAC_RECONCILED" }]);
    // The first run settled the conflict, and this one sends the merged chunk with the users of
    // both tills.
    expect(await sync()).toMatchObject({ success: true });
    expect(cloudUsernames()).toEqual(["admin", "awa", "moussa"]);
  });

  test("a lost reply is made up for by the journal, without a second event", async () => {
    addUser("awa");
    cloud.failNext("/sync/push", loseReply);
    await sync();
    // Counted after the first push. If the journal has the same number of events at the end, no
    // publication was stored twice.
    const sentCount = db().count("SyncOutbox");
    expect(await sync()).toMatchObject({ success: true });
    expect([db().count("SyncOutbox", { status: "SYNCED" }), cloud.store.journal.length]).toEqual([
      sentCount,
      sentCount,
    ]);
  });

  test("an edit after a lost reply is not in conflict with the edit before it", async () => {
    const { id } = addUser("awa");
    await sync();
    db().update("User", { id }, { phone: "1" });
    cloud.failNext("/sync/push", loseReply);
    await sync();
    // The cloud already has phone "1", but this till has not heard so. It must recognise its own
    // earlier edit there and not take it for a change by another till.
    db().update("User", { id }, { phone: "2" });
    await sync();
    expect([cloudUser("awa").phone, preservations()]).toEqual(["2", []]);
  });

  test("an operator who keeps the local version of a chunk loses no received user", async () => {
    addUser("awa");
    cloud.failNext("/sync/push", (serve) => {
      publish(user("moussa"));
      const { status, body } = serve();
      // A hash that differs from the received version's leaves the conflict unproven.
      const results = (body.results as object[]).map((result) => ({ ...result, currentPayloadHash: "0".repeat(64) }));
      return { status, body: { ...body, results } };
    });
    await sync();
    // Still open because the hashes disagree, so the run could not settle it and an operator has
    // to choose.
    const { id: conflictId } = db().get("SyncConflict", { status: "OPEN" });
    await shop.request("cloudApi:resolveConflict", { token: shop.token, conflictId, resolution: "KEEP_LOCAL" });
    expect(await sync()).toMatchObject({ success: true });
    // "Keep local" concerns what this till has changed. The user moussa, whom the other till
    // added, must still be in the chunk that is sent.
    expect(cloudUsernames()).toEqual(["admin", "awa", "moussa"]);
  });
});
