// Till B was activated for a cashier: it may not send all that people change on it.
import { beforeEach, describe, expect, test } from "vitest";
import type { ModuleKey } from "../../shared/cloud/modules.ts";
import type { TestCloud } from "../../test/cloud/cloud.ts";
import { modulesJsonOf } from "../../test/cloud/connect.ts";
import { changingReply, cutConnection, loseReply } from "../../test/cloud/faults.ts";
import type { CloudDevice } from "../../test/cloud/store.ts";
import { connectTwoTills, syncTill, type Till } from "../../test/cloud/two-tills.ts";
import { openCashDay } from "../../test/fixtures/cash-day.ts";
import { insertProduct } from "../../test/fixtures/products.ts";
import { sell } from "../../test/fixtures/sales.ts";
import { password } from "../../test/fixtures/users.ts";
import { is } from "../database/layer/index.ts";

const modules: ModuleKey[] = ["syncStoreSettings", "sendSalesPayments", "sendCashSessions", "sendStockMovements"];

/**
 * Set once by the callback below and then shared by the tests, which build on each other's data:
 * the second one expects A to still have the phone "1" that the first one sent.
 */
let a: Till;
let b: Till;
let cloud: TestCloud;
let deviceOfB: CloudDevice;
let settle: () => Promise<void>;
let userId: string;
connectTwoTills(modules, async (tills) => {
  ({ a, b, cloud, settle } = tills);
  [, deviceOfB] = cloud.store.devices as [CloudDevice, CloudDevice];
  // B's register takes the id of A's, so a sale or cash session made on one till names a register
  // that the other has too.
  b.database.update("Register", {}, { id: a.database.get("Register", {}).id });
  b.database.update("User", {}, { username: "admin-b" });
  insertProduct({ name: "Riz", salePriceCents: 1000, stockQuantity: 100 });
  await a.request("suppliers:create", { token: a.token, supplier: { name: "Moulin" } });
  const { id: roleId } = a.database.get("Role", { name: "CASHIER" });
  const user = { username: "awa", fullName: "Awa", password, roleId };
  // Created on A and settled before the first test, so both tills know this user and the same id
  // can be edited on either side.
  ({ id: userId } = await a.request("users:create", { token: a.token, user }));
  await settle();
});

/**
 * Enough for sales and suppliers, but not for changes to users, which the first test sees held
 * back.
 */
const cashier = ["sync:read", "sync:write:operations", "sync:write:master-data"];
// Undoes what the previous test did to B's rights and to the modules. The settling lets changes
// still under way arrive under these rights before the next test starts.
beforeEach(async () => {
  deviceOfB.capabilities = cashier;
  const modulesJson = modulesJsonOf([...modules, "syncSuppliers"]);
  for (const { database } of [a, b]) database.update("CloudConnectionSettings", {}, { modulesJson });
  await settle();
});

/**
 * Replaces B's rights rather than adding to them, then lets the tills exchange. A test that has to
 * control which till syncs first sets `deviceOfB.capabilities` itself.
 */
async function allow(...capabilities: string[]): Promise<void> {
  deviceOfB.capabilities = capabilities;
  await settle();
}

/**
 * Queued rows that are neither sent nor replaced. A change that is merely kept has no row here, so
 * an empty list beside an old value on A means kept, not sent.
 */
const unsent = ({ database }: Till) =>
  database.many("SyncOutbox", { status: is({ notIn: ["SYNCED", "SUPERSEDED"] }) }).map(({ eventType }) => eventType);
const statusOf = (till: Till) => till.request("cloudApi:getStatus", { token: till.token });
const phoneOn = ({ database }: Till) => database.get("User", { id: userId }).phone;
const setPhone = (till: Till, phone: string) =>
  till.request("users:update", { token: till.token, userId, user: { phone } });

/** Earlier versions queued and sent everything, and kept what the cloud refused. */
async function blockAsBefore(): Promise<void> {
  // One reply tells B that it may do everything, so B queues and pushes, while the cloud still
  // goes by the real rights of the device and refuses. B ends in ERROR with its refused rows in
  // the outbox.
  cloud.failNext(
    "/sync/events",
    changingReply(() => ({ capabilities: ["*"] })),
  );
  await syncTill(b);
  expect((await statusOf(b)).status).toBe("ERROR");
  // Without this row, the next sync has to deal with the refused rows with no remembered rights to
  // go by.
  b.database.delete("SyncProjectionState", { aggregateType: "Capabilities" });
}

/**
 * This also runs a sync of B, so callers rely on it for progress and not just for the check. After
 * `blockAsBefore`, the null `lastError` shows that the old error was cleared.
 */
async function expectNoFailure(): Promise<void> {
  expect(await syncTill(b)).toMatchObject({ success: true });
  expect(await statusOf(b)).toMatchObject({ status: "READY", lastError: null });
}

describe("what a till may not send", () => {
  test("is no failure, is named, and leaves once the till may send it", async () => {
    await setPhone(b, "1");
    await b.request("suppliers:create", { token: b.token, supplier: { name: "Laiterie" } });
    await expectNoFailure();
    expect(unsent(b)).toEqual([]);
    // Compared in order. Suppliers are not named, although one was just created, because the
    // cashier's rights cover them.
    expect((await statusOf(b)).keptModules).toEqual([
      "syncStoreSettings",
      "syncRegistersDevices",
      "receiveUsersRolesPermissions",
    ]);
    // What others send of the same kinds still arrives, and what follows from sales hides no change.
    await a.request("users:update", { token: a.token, userId, user: { email: "awa@example.org" } });
    await settle();
    // A's version of the user has the new email and no phone. B must take the email and keep its
    // own unsent "1", while A must not have received that phone yet.
    expect([b.database.get("User", { id: userId }).email, phoneOn(a), phoneOn(b)]).toEqual([
      "awa@example.org",
      null,
      "1",
    ]);

    // Nothing is edited again here: the wider rights alone must make the kept phone leave.
    await allow("*");
    expect([phoneOn(a), phoneOn(b), (await statusOf(b)).keptModules]).toEqual(["1", "1", []]);
  });

  test("goes away where an earlier version had blocked it, and is not lost", async () => {
    await setPhone(b, "2");
    await blockAsBefore();
    expect(unsent(b)).toEqual(["USERS_RBAC_SNAPSHOT_V1"]);
    await expectNoFailure();
    // The refused row has left the outbox, yet A still shows "1" from the previous test. The "2"
    // now lives only in B's own user row, from which it is sent below.
    expect([unsent(b), phoneOn(a)]).toEqual([[], "1"]);
    await allow("*");
    expect(phoneOn(a)).toBe("2");
  });

  test("the audit log leaves in order once it may, and blocks nothing after its module is off again", async () => {
    // Changes B only, and starts again from the base list, so the supplier module that
    // `beforeEach` added is off during this test.
    const turn = (...more: ModuleKey[]) =>
      b.database.update("CloudConnectionSettings", {}, { modulesJson: modulesJsonOf([...modules, ...more]) });
    const sent = () => cloud.store.journal.filter(({ eventType }) => eventType === "AUDIT_LOG_APPENDED_V1");
    turn("sendAuditLogs");
    await blockAsBefore();
    expect(unsent(b).length).toBeGreaterThan(5);
    // The module goes off while its refused entries are still queued. They must leave the outbox
    // without reaching the cloud's journal.
    turn();
    await expectNoFailure();
    expect([unsent(b), sent()]).toEqual([[], []]);

    // On again, but still without the right: the entries are neither queued nor sent, and the
    // module is named as kept instead.
    turn("sendAuditLogs");
    await expectNoFailure();
    expect([unsent(b), sent(), (await statusOf(b)).keptModules]).toEqual([
      [],
      [],
      expect.arrayContaining(["sendAuditLogs"]),
    ]);
    await allow("*");
    const entries = b.database.many("AuditLog", {}, { orderBy: { id: "asc" } });
    // The journal must match the whole table in id order, including entries written while the
    // module was off. An entry that is missing, doubled or out of order fails the comparison.
    // Actions that start with "cloud_api." are not expected there.
    const ids = entries.filter(({ action }) => !action.startsWith("cloud_api.")).map(({ id }) => id);
    expect(sent().map(({ aggregateId }) => aggregateId)).toEqual(ids);
  });

  test("a change of an article survives the sales of others, and is sent with the first right to", async () => {
    await allow("sync:read", "sync:write:operations");
    const [rice] = b.database.many("Product", { name: "Riz" });
    // Written straight to the table, with no request that could announce the change.
    b.database.update("Product", { id: rice?.id ?? "" }, { salePriceCents: 1200 });
    await expectNoFailure();
    await openCashDay(a);
    await sell(a, [{ productId: rice?.id ?? "", quantity: 3 }]);
    await settle();
    const riceOn = ({ database }: Till) => database.get("Product", { name: "Riz" });
    // A's sale of 3 takes the stock from 100 to 97 on B, while B's unsent price of 1200 stays. The
    // two fields of one article thus come from different tills.
    expect(riceOn(b)).toMatchObject({ salePriceCents: 1200, stockQuantity: 97 });
    expect(riceOn(a).salePriceCents).toBe(1000);
    await allow(...cashier);
    expect([riceOn(a), riceOn(b)]).toMatchObject(Array(2).fill({ salePriceCents: 1200, stockQuantity: 97 }));
  });

  test("a deleted section of services comes back with the next catalog of another till, as any other change", async () => {
    await allow("sync:read", "sync:write:operations");
    const save = ({ request, token }: Till, name: string) =>
      request("services:saveSection", { token, section: { name } });
    const { id: sectionId } = await save(a, "Coiffure");
    const service = { name: "Coupe", salePriceCents: 50_000, taxable: false, sectionId };
    const { id } = await a.request("services:save", { token: a.token, service });
    await settle();
    await b.request("services:deleteSection", { token: b.token, sectionId });
    // B now has its own section with the same name but another id, beside the one it deleted.
    await save(b, "Coiffure");
    // Saving another section makes A send its catalog again, and that still contains the section B
    // deleted. As B could not send the deletion, the service is back in A's section on B.
    await save(a, "Manucure");
    await settle();
    expect(b.database.get("Product", { id }).categoryId).toBe(sectionId);
    await allow("*");
    const [sections, sectionsOnB] = [a, b].map(({ database }) =>
      database.many("Category", { kind: "SERVICE", deletedAt: null }, { orderBy: { id: "asc" } }).map(({ id }) => id),
    );
    expect(sectionsOnB).toEqual(sections);
  });

  test("a supplier that got another code, since one of another till has its own, is still sent", async () => {
    await allow("sync:read", "sync:write:operations");
    const add = ({ request, token }: Till, name: string) => request("suppliers:create", { token, supplier: { name } });
    const { id: otherId } = await add(a, "Savonnerie");
    const { id } = await add(b, "Brasserie");
    const { supplierCode } = a.database.get("Supplier", { id: otherId });
    // Forces the clash: two different suppliers, each made on its own till, now have the same code
    // before the tills exchange.
    b.database.update("Supplier", { id }, { supplierCode });
    await settle();
    await allow("*");
    // Exactly one: the supplier was neither dropped because of the clash nor created twice.
    expect(a.database.count("Supplier", { name: "Brasserie" })).toBe(1);
  });

  test("an article that is made here holds up its sales elsewhere only until the first exchange with its right", async () => {
    await allow("sync:read", "sync:write:operations");
    const { id: productId } = await b.request("products:save", {
      token: b.token,
      product: { name: "Pain", salePriceCents: 250, stockQuantity: 50 },
    });
    await sell(b, [{ productId, quantity: 1 }]);
    await sell(b, [{ productId, quantity: 2 }]);
    // What others make is no reason to ask for a right.
    insertProduct({ name: "Lait" });
    const { id: roleId } = a.database.get("Role", { name: "CASHIER" });
    const user = { username: "nadia", fullName: "Nadia", password, roleId };
    await a.request("users:create", { token: a.token, user });
    await syncTill(a);
    // B goes first so that its sales are in the cloud when A syncs. A then receives sales of an
    // article it has never seen, and they fail while they wait for it.
    for (const till of [b, a]) await syncTill(till);
    // The user and the article made on A have reached B as well, but only B's own article asks for
    // a right.
    expect((await statusOf(b)).missingRights).toEqual(["sync:write:master-data"]);
    expect((await statusOf(a)).awaitedRecords).toEqual([expect.stringContaining("Envoyer les données de gestion")]);
    expect((await syncTill(a)).message).toContain("Envoyer les données de gestion");
    expect((await syncTill(b)).message).toContain("n’est pas autorisé");
    // Puts the waiting rows in two bad states: one given up after 12 tries, the others not due for
    // another 30 minutes (1,800,000 ms). Both kinds must still be applied in A's next sync.
    const [given, ...waiting] = a.database.many("SyncInbox", { status: "FAILED" });
    const longAgo = { retryCount: 12, nextRetryAt: null, status: "QUARANTINED" } as const;
    a.database.update("SyncInbox", { id: given?.id ?? "" }, longAgo);
    const later = { retryCount: 9, nextRetryAt: new Date(Date.now() + 1_800_000) };
    a.database.update("SyncInbox", { id: is({ in: waiting.map(({ id }) => id) }) }, later);

    // Set directly, since `allow` would settle both tills. One sync of B followed by one of A has
    // to be enough.
    deviceOfB.capabilities = cashier;
    await syncTill(b);
    expect(await syncTill(a)).toMatchObject({ success: true });
    // 50 made, less the sales of 1 and 2, gives 47: each sale counts once, whether A learns of it
    // from the article or from the sale.
    expect(a.database.get("Product", { id: productId }).stockQuantity).toBe(47);
    expect([(await statusOf(b)).missingRights, (await statusOf(a)).awaitedRecords]).toEqual([[], []]);
  });

  test("a stock movement names the person who was hired here once that one is known, and nobody before", async () => {
    const { id: roleId } = b.database.get("Role", { name: "MANAGER" });
    const user = { username: "moussa", fullName: "Moussa", password, roleId };
    await b.request("users:create", { token: b.token, user });
    // The adjustment has to be made under the new person's own session, so that the movement
    // carries an author A doesn't know.
    const { token } = await b.request("auth:loginWithPassword", { username: "moussa", password });
    const { id: productId } = b.database.get("Product", { name: "Riz" });
    await b.request("stock:adjust", { token, adjustment: { productId, delta: -1, reason: "Casse" } });
    await settle();
    const nameOnA = async () => {
      const journal = await a.request("stock:getMovements", { token: a.token, query: "Casse" });
      return journal.items.map(({ userName }) => userName);
    };
    // The movement arrives without waiting for its author and shows no name. Once the user is
    // sent, the same movement shows it.
    expect(await nameOnA()).toEqual([null]);
    await allow("*");
    expect(await nameOnA()).toEqual(["Moussa"]);
  });

  test("a change whose reply was lost does not come back as news, and the next one is not lost", async () => {
    await allow("*");
    const { id: supplierId } = b.database.get("Supplier", { name: "Moulin" });
    const change = async ({ request, token }: Till, phone: string) => {
      await request("suppliers:update", { token, supplierId, supplier: { name: "Moulin", phone } });
      await request("settings:update", { token, settings: { phone } });
    };
    const phonesOn = ({ database }: Till) =>
      [database.get("Supplier", { id: supplierId }), database.get("CompanySettings", {})].map(({ phone }) => phone);
    await change(b, "71");
    // The cloud has taken "71", but B never learns so and may get it back as an event. By then B
    // holds "72", which it may not send with read rights alone, and the returning "71" must not
    // overwrite it.
    cloud.failNext("/sync/push", loseReply);
    await syncTill(b);
    await change(b, "72");
    await allow("sync:read");
    expect(phonesOn(b)).toEqual(["72", "72"]);
    await allow("*");
    expect([phonesOn(a), phonesOn(b)]).toEqual(Array(2).fill(["72", "72"]));
  });

  test("sales wait for their right, and no one has to send them by hand", async () => {
    const { id: productId } = a.database.get("Product", { name: "Riz" });
    const salesOnA = () => a.database.count("Sale");
    const before = salesOnA();
    // The first of three unsent sales, each held up differently: this one by a broken connection,
    // the next by a refusal, the last by the missing right alone. Together they make the `before +
    // 3` at the end.
    cloud.failNext("/sync/push", cutConnection);
    await sell(b, [{ productId, quantity: 1 }]);
    await syncTill(b);
    await blockSalesAsBefore();
    await sell(b, [{ productId, quantity: 1 }]);
    await expectNoFailure();
    await settle();
    // Unlike kept changes of users or articles, sales stay queued in the outbox while they wait.
    expect([salesOnA(), unsent(b)]).toEqual([before, expect.arrayContaining(["SALE_AGGREGATE_V1"])]);
    await allow(...cashier);
    expect([salesOnA(), unsent(b)]).toEqual([before + 3, []]);

    async function blockSalesAsBefore(): Promise<void> {
      // Set without a sync, so the sale is made before B can learn of the narrower rights. They
      // stay in force until the test calls `allow`.
      deviceOfB.capabilities = ["sync:read"];
      await sell(b, [{ productId, quantity: 1 }]);
      await blockAsBefore();
    }
  });
});
