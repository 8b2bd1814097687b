/*
 * Lets two tills change the same records before they have heard of each other, and checks which
 * changes merge silently and which become an open conflict. A scenario usually settles first, so
 * that both tills hold a common version, then changes each till, syncs them in a chosen order,
 * answers what is open, settles again and compares both databases. Where A syncs before B, the
 * cloud already holds A's version when B comes, so the question arises on B and "here" means B's
 * value. Tills and cloud are shared by the whole module, so records and cash days outlive the test
 * that made them. Hence the distinct names and codes, and the checks for a cash day that is still
 * open.
 */
import { setTimeout as wait } from "node:timers/promises";
import { beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { allPermissionKeys } from "../../../shared/access/permission-catalog.ts";
import { decidedMessages } from "../../../shared/cloud/messages.ts";
import { moduleKeys } from "../../../shared/cloud/modules.ts";
import { stringifyPeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import {
  parseReceiptConfigJson,
  type ReceiptConfig,
  stringifyReceiptConfig,
} from "../../../shared/settings/receipt-config.ts";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { connectTwoTills, syncTill, type Till } from "../../../test/cloud/two-tills.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { promotionForm } from "../../../test/fixtures/promotion-form.ts";
import { cancelReturn, returnGoods } from "../../../test/fixtures/returns.ts";
import { sell } from "../../../test/fixtures/sales.ts";
import { addUserWith, pin } from "../../../test/fixtures/users.ts";
import { differences } from "../../../test/histories/differences.ts";
import { is, sql } from "../../database/layer/index.ts";
import { stablePayloadHash } from "../contract/digests.ts";
import { localMembers } from "../contract/projections.ts";
import { promotionKinds } from "../outgoing/kinds/master-data.ts";
import { distrustMarks } from "../outgoing/marks.ts";
import { noteTypes, writeNote } from "../outgoing/notes.ts";
import { allIdPages } from "../outgoing/record-kind.ts";
import { restartCloudSyncScheduler, stopCloudSyncScheduler, waitForCloudSyncRun } from "../scheduler.ts";
import type { Resolution } from "./resolvable.ts";

/**
 * Filtering the full list, not naming the modules wanted, lets a key that is added to `moduleKeys`
 * take part in these tests by itself.
 */
const modules = moduleKeys.filter((key) => !["syncProductImages", "syncStoreLogo", "cloudBackup"].includes(key));

/**
 * These are filled by the setup callback below, so they are undefined while the `describe` bodies
 * and the `test.each` tables are built. Table entries therefore have to be functions that receive
 * a till or read these variables when they run.
 */
let a: Till;
let b: Till;
let cloud: TestCloud;
let settle: () => Promise<void>;
connectTwoTills(modules, async (tills) => {
  ({ a, b, cloud, settle } = tills);
  // As after an enrolment: the tills share the register's id, and their roots have different names.
  b.database.update("Register", {}, { id: a.database.get("Register", {}).id });
  b.database.update("User", {}, { username: "admin-b" });
  // A sends its initial data first, so that B meets them with its own still unsent. Answering in
  // favour of the cloud makes A's data the common starting point. Without this, later tests would
  // find these conflicts among the ones they count.
  await syncTill(a);
  await syncTill(b);
  await resolveAll(b, "USE_REMOTE");
  await settle();
});

/**
 * Goes through the request an operator's screen would use, so each item carries its `comparison`.
 * Answered conflicts are dropped, which lets a test expect an empty list after it has resolved
 * something.
 */
const openConflicts = async ({ request, token }: Till) =>
  (await request("cloudApi:listConflicts", { token })).items.filter(({ status }) => status === "OPEN");

/**
 * The list is read once, before the first answer, so a conflict that opens during the loop is not
 * answered. Nothing is synced here: callers have to settle afterwards for the other till to learn
 * of the decision.
 */
async function resolveAll(till: Till, resolution: Resolution): Promise<void> {
  for (const { id } of await openConflicts(till)) {
    await till.request("cloudApi:resolveConflict", { token: till.token, conflictId: id, resolution });
  }
}

/**
 * Reads the table and not the list of open conflicts, so it also shows those that ended without an
 * operator, such as "CASH_DAY_MERGED". An empty array means that no conflict was recorded for this
 * aggregate.
 */
const resolutionsOn = ({ database }: Till, aggregateId: string) =>
  database.many("SyncConflict", { aggregateId }).map(({ resolution }) => resolution);

describe("an operator's resolution", () => {
  // The name serves as the code, too. Distinct names thus give distinct codes, and no clash of
  // codes gets mixed up with the conflict under test.
  const addSupplier = ({ database }: Till, name: string) =>
    database.insert("Supplier", { storeId: database.get("Store", {}).id, supplierCode: name, name });
  const rename = ({ database }: Till, id: string, name: string) => database.update("Supplier", { id }, { name });
  // The prefix is the resolution of the running case, which keeps the suppliers of the other case
  // out of the result. The order by name makes the lists of both tills comparable.
  const names = ({ database }: Till, prefix: string) =>
    database
      .many("Supplier", { name: is({ startsWith: prefix }) }, { orderBy: { name: "asc" } })
      .map(({ name }) => name);

  // The winner is seen from B, where the question is answered: KEEP_LOCAL carries B's name to both
  // tills, USE_REMOTE that of A.
  test.each([
    ["KEEP_LOCAL", "from B"],
    ["USE_REMOTE", "from A"],
  ] as const)("%s decides the row that both changed, and holds up no other", async (resolution, winner) => {
    const named = (name: string) => `${resolution} ${name}`;
    const { id } = addSupplier(a, named("shared"));
    await settle();
    // Further suppliers are added on both tills, before the question arises and while it is open.
    // They have to cross although the shared supplier is waiting for an answer.
    addSupplier(a, named("new on A"));
    await syncTill(a);
    rename(a, id, named("from A"));
    await syncTill(a);
    // B has not received A's rename yet, so both names start from the same common version. That
    // makes it a conflict and not a plain later edit.
    rename(b, id, named("first on B"));
    addSupplier(b, named("new on B"));
    const message = expect.stringContaining("1 fiche(s) modifiée(s) sur deux postes attendent votre choix.");
    expect(await syncTill(b)).toMatchObject({ success: true, message });
    // One difference is expected although each till has also added a supplier: the additions touch
    // nothing that the other side has changed.
    expect(await openConflicts(b)).toMatchObject([
      { conflictReason: "AGGREGATE_VERSION", comparison: { differenceCount: 1, changedCount: 1 } },
    ]);
    const [{ id: conflictId } = { id: "" }] = await openConflicts(b);
    // Changing the contested supplier again makes the conflict id noted above outdated. It stands
    // for a comparison with "first on B", a name that B no longer has.
    rename(b, id, named("from B"));
    addSupplier(a, named("newer on A"));
    addSupplier(b, named("newer on B"));
    await settle();
    const others = ["new on A", "new on B", "newer on A", "newer on B"];
    // While the question is open, each till keeps its own name for the contested supplier and
    // already has the four others.
    expect([names(a, resolution), names(b, resolution)]).toEqual([
      ["from A", ...others].map(named),
      ["from B", ...others].map(named),
    ]);

    // An answer to the question as it was before decides nothing.
    await b.request("cloudApi:resolveConflict", { token: b.token, conflictId, resolution });
    // The outdated answer has left a conflict open, and its comparison now shows the name B has at
    // present. Had the answer counted, the list would be empty and `values` undefined.
    const [values] = (await openConflicts(b)).flatMap(({ comparison }) => comparison.differences[0]?.values ?? []);
    expect(values).toMatchObject({ here: named("from B"), cloud: named("from A") });
    await resolveAll(b, resolution);
    await settle();
    const expected = [winner, ...others].map(named);
    expect([names(a, resolution), names(b, resolution)]).toEqual([expected, expected]);
    // Looks for the outbox rows that still hold B's first name. Matching against an array also
    // compares its length, so there has to be exactly one, and it has to be superseded by the
    // merge.
    const carriers = b.database
      .many("SyncOutbox")
      .filter(({ payloadJson }) => payloadJson.includes(named("first on B")));
    expect(carriers).toMatchObject([{ status: "SUPERSEDED", lastError: decidedMessages.merged }]);
  });

  test.each([
    ["KEEP_LOCAL", "A"],
    ["KEEP_LOCAL", "B"],
    ["USE_REMOTE", "A"],
    ["USE_REMOTE", "B"],
  ] as const)(
    "%s keeps two suppliers that drew one code, %s being first, but not a namesake",
    async (resolution, first) => {
      // Both parameters are part of the prefix, so the four cases never meet each other's
      // suppliers.
      const prefix = `Code ${resolution} ${first}`;
      const create = ({ request, token }: Till, name: string) =>
        request("suppliers:create", { token, supplier: { name: `${prefix} ${name}` } });
      // The order of creation varies, but A syncs first in each case. This separates the two
      // influences: the supplier created earlier keeps the code, even if the other one reached the
      // cloud before it, and whatever the answer is.
      const [early, late] = first === "A" ? [a, b] : [b, a];
      const mill = await create(early, "mill");
      // Of two ids from one millisecond, either may be the smaller one.
      await wait(2);
      const dairy = await create(late, "dairy");
      // Both tills also enter a supplier of the same name. Unlike mill and dairy, these two have
      // to end as one row, which keeps the code drawn on the earlier till.
      const { supplierCode: sharedCode } = await create(early, "shared");
      await create(late, "shared");
      // This checks the premise, not the result: the tills number their suppliers apart from each
      // other, so the second one has to have drawn the code of the first.
      expect(dairy.supplierCode).toBe(mill.supplierCode);
      await syncTill(a);
      await syncTill(b);
      await resolveAll(b, resolution);
      await settle();
      for (const { database } of [a, b]) {
        // Sorted by name, the rows are dairy, mill and shared, and a fourth would fail the match.
        // The later supplier gets the end of its id as a suffix: with the code "X1" and an id
        // ending in "00ab12cd" it becomes "X1-00AB12CD".
        expect(
          database.many("Supplier", { name: is({ startsWith: prefix }) }, { orderBy: { name: "asc" } }),
        ).toMatchObject([
          { id: dairy.id, supplierCode: `${mill.supplierCode}-${dairy.id.slice(-8).toUpperCase()}` },
          { id: mill.id, supplierCode: mill.supplierCode },
          { supplierCode: sharedCode },
        ]);
      }
    },
  );
});

describe("a cash day of two tills", () => {
  let rice: string;
  beforeAll(async () => {
    rice = insertProduct({ name: "Riz", salePriceCents: 1000, stockQuantity: 1000 }).id;
    addUserWith("manager", allPermissionKeys);
    // The product and the manager have to reach the other till before the tests start, since both
    // tills sell this product and cancel with this manager's PIN.
    await settle();
    const peripheralConfig = stringifyPeripheralConfig({ cashDrawer: { autoOpenAfterCashSale: true } });
    // Both tills get the same value, so the setting itself gives them nothing to disagree about.
    for (const { database } of [a, b]) database.update("CompanySettings", {}, { peripheralConfig });
  });

  const sellForCash = async (till: Till) => {
    const { id: saleId } = await sell(till, [{ productId: rice, quantity: 1 }]);
    await till.request("peripherals:completeSale", { token: till.token, saleId });
  };
  const spend = ({ request, token }: Till, amountCents: number) =>
    request("cashOperations:create", { token, operation: { type: "EXPENSE", amountCents, reason: "Glace" } });
  const cancel = ({ request, token }: Till, operationId: string) =>
    request("cashOperations:cancel", {
      token,
      input: { operationId, reason: "Erreur", managerUsername: "manager", managerPin: pin },
    });
  // Compares the complete answers of both tills, not single columns. Callers that take the first
  // element rely on the day they have just opened being at the head of the list.
  async function expectEqualDays() {
    const [days, daysOnB] = await Promise.all(
      [a, b].map(({ request, token }) => request("cashSessions:list", { token })),
    );
    expect(daysOnB).toEqual(days);
    return days ?? [];
  }

  test("asks nobody anything while both sell, spend and cancel, and one of them closes", async () => {
    const sync = async (till: Till) => expect(await syncTill(till)).toMatchObject({ success: true });
    const { id } = await openCashDay(a, 10_000);
    await settle();
    // This expense is known to both tills after the next syncs, so that each of them can cancel it
    // by itself further down.
    const { id: operationId } = await spend(a, 300);
    await sellForCash(b);
    await sync(a);
    await sellForCash(a);
    // The sale on A reaches the cloud between B's pull and its push.
    cloud.failNext("/sync/push", async (serve) => {
      // A's whole sync runs inside B's push request, and the request is served only afterwards.
      // The cloud therefore holds A's sale for certain when it handles B's push, whatever the
      // timing.
      await sync(a);
      return serve();
    });
    await sync(b);
    for (const till of [a, b]) {
      // Both cancel the same expense and add one of their own before either syncs. The
      // cancellation has to count once, the two expenses of 50 both.
      await cancel(till, operationId);
      await spend(till, 50);
    }
    await sync(a);
    await sync(b);
    await closeCashDay(a);
    await sellForCash(b);
    await sync(a);
    await settle();
    // A has no conflict row for the day. B has one, which `sendMergedDay()` ended by itself, so
    // nobody was asked on either side.
    expect([a, b].map((till) => resolutionsOn(till, id))).toEqual([[], ["CASH_DAY_MERGED"]]);
    const [day] = await expectEqualDays();
    // A closed and counted without B's last expense and sale. They are listed, and the count stays as it was.
    const figures = { cashSalesCents: 3000, cashExpensesCents: 100, closingExpectedCashCents: 11_950 };
    // Three sales at 1000 make 3000, and two expenses of 50 make 100, since the cancelled 300 no
    // longer counts. A closed knowing two sales and one expense: 10,000 + 2000 - 50 = 11,950.
    // Later arrivals change the totals of the day but neither the expected amount nor the
    // difference.
    expect(day).toMatchObject({ status: "CLOSED", ...figures, closingDifferenceCents: 0 });
  });

  test.each([
    ["KEEP_LOCAL", 200],
    ["USE_REMOTE", 100],
  ] as const)(
    "that both closed takes one of the two counts, and keeps all operations: %s",
    async (resolution, counted) => {
      const { id: cashSessionId } = await openCashDay(a);
      await settle();
      // The notes are alike but the counts differ, which is enough for `bringsAnotherClosing()` to
      // refuse the merge. Each till syncs right after closing, so A's closing is in the cloud when
      // B arrives with its own.
      for (const [till, closingCountedCashCents] of [[a, 100] as const, [b, 200] as const]) {
        await spend(till, 50);
        const session = { cashSessionId, closingCountedCashCents, closingNote: "Écart" };
        await till.request("cashSessions:close", { token: till.token, session });
        await syncTill(till);
      }
      expect(await openConflicts(b)).toMatchObject([{ aggregateId: cashSessionId }]);
      await resolveAll(b, resolution);
      await settle();
      const [day] = await expectEqualDays();
      // The answer decides the count alone. The expenses of both tills remain under either answer,
      // 50 + 50 = 100.
      expect(day).toMatchObject({ closingCountedCashCents: counted, cashExpensesCents: 100 });
    },
  );

  test("that another till has just opened is not opened twice", async () => {
    // A is not synced by hand between B's opening and its own attempt, so it can learn of B's day
    // only through its automatic sync.
    a.database.update("CloudConnectionSettings", {}, { autoSyncEnabled: true });
    await restartCloudSyncScheduler();
    // Registered before the expectations, so that it also runs when one of them fails. Stopping
    // prevents further runs, and waiting lets one already under way end before the next test uses
    // the same databases.
    onTestFinished(async () => {
      stopCloudSyncScheduler();
      await waitForCloudSyncRun();
    });
    await openCashDay(b);
    await syncTill(b);
    await expect(openCashDay(a)).rejects.toThrow("CASH_SESSION_OPEN");
    // A closes the day that B opened. Otherwise it would stay open and the next test could not
    // open one.
    await closeCashDay(a);
  });

  test("that both closed alike asks nobody", async () => {
    const { id: cashSessionId } = await openCashDay(a);
    await settle();
    // No sync lies between the two closings, so B closes the day without knowing of A's. Count,
    // difference and note are equal, and the received closing can be merged.
    for (const till of [a, b]) await closeCashDay(till);
    await settle();
    expect(await openConflicts(b)).toEqual([]);
    expect(await expectEqualDays()).toContainEqual(expect.objectContaining({ id: cashSessionId, status: "CLOSED" }));
  });

  test("a sale of which each till takes back another article needs no operator", async () => {
    // A sale needs an open day, and the tests before this one may have left it open or closed.
    if (!(await a.request("cashSessions:current", { token: a.token }))) await openCashDay(a);
    const manager = { managerUsername: "manager", managerPin: pin };
    const { id } = await sell(
      a,
      ["Sel", "Mil", "Thé", "Lait"].map((name) => ({
        productId: insertProduct({ name, stockQuantity: 5 }).id,
        quantity: 1,
      })),
    );
    await settle();
    const saleOn = ({ database }: Till) => database.get("Sale", { id }, { with: { items: true } });
    // Each array holds the quantities to take back, in the order of the sale's items. In the first
    // round two of the four articles come back. In the second each till by itself sees three of
    // four returned, and only both returns together make the sale "REFUNDED".
    for (const [ofA, ofB, status] of [
      [[1], [0, 1], "PARTIALLY_REFUNDED"],
      [[0, 0, 1], [0, 0, 0, 1], "REFUNDED"],
    ] as const) {
      await returnGoods(a, saleOn(a), ofA, manager);
      await returnGoods(b, saleOn(b), ofB, manager);
      await syncTill(a);
      // Checked right after B's own sync, before `settle` runs further syncs that could hide a
      // failure or a short-lived question.
      expect([(await syncTill(b)).success, await openConflicts(b)]).toEqual([true, []]);
      await settle();
      expect([a, b].map((till) => saleOn(till).status)).toEqual([status, status]);
    }
  });

  test("the status of a sale follows its returns, whatever each till does to another of them", async () => {
    const manager = { managerUsername: "manager", managerPin: pin };
    const { id } = await sell(a, [{ productId: rice, quantity: 2 }]);
    const saleOn = ({ database }: Till) => database.get("Sale", { id }, { with: { items: true } });
    const returns = [await returnGoods(a, saleOn(a), [1], manager), await returnGoods(a, saleOn(a), [1], manager)];
    await settle();
    // A cancels the first return and B the second, without hearing of each other. Each till still
    // sees one return standing, so "PAID" can only come from working out the status again once
    // both cancellations are there.
    for (const [index, till] of [a, b].entries()) await cancelReturn(till, String(returns[index]?.returnId), manager);
    await settle();
    expect([a, b].map((till) => saleOn(till).status)).toEqual(["PAID", "PAID"]);

    // One takes back what the other has just been given back.
    const { returnId } = await returnGoods(a, saleOn(a), [1], manager);
    await settle();
    await cancelReturn(a, returnId, manager);
    // B has not received A's cancellation and takes back the second piece while it still counts
    // the first as returned. Once both are known, one of two pieces is returned, so the sale ends
    // as refunded in part and not in full.
    await returnGoods(b, saleOn(b), [1], manager);
    await settle();
    expect([a, b].map((till) => saleOn(till).status)).toEqual(["PARTIALLY_REFUNDED", "PARTIALLY_REFUNDED"]);
  });

  test("one article that both take back is a question on the later till, until one of the returns is cancelled", async () => {
    const manager = { managerUsername: "manager", managerPin: pin };
    const { id } = await sell(a, [{ productId: rice, quantity: 3 }]);
    const saleOn = ({ database }: Till) => database.get("Sale", { id }, { with: { items: true } });
    // The sale is refunded in part from now on, so the next returns change nothing about it.
    await returnGoods(a, saleOn(a), [1], manager);
    await settle();
    // Two of the three pieces are left. A takes back one and B two, which makes four returned of
    // three sold.
    await returnGoods(a, saleOn(a), [1], manager);
    const { returnId } = await returnGoods(b, saleOn(b), [2], manager);
    // A's return reaches the cloud first, which makes B the later till and the one that is asked.
    // The last run gives A the return from B, and A still must not ask.
    for (const till of [a, b, b, a]) await syncTill(till);
    expect([await openConflicts(a), await openConflicts(b)]).toMatchObject([
      [],
      [{ doubleReturnOf: saleOn(b).reference }],
    ]);
    expect([a, b].map((till) => saleOn(till).status)).toEqual(["REFUNDED", "REFUNDED"]);
    // Cancelling B's return leaves 1 + 1 = 2 of 3 pieces returned. The reason for the question is
    // gone, so it has to close without an answer.
    await cancelReturn(b, returnId, manager);
    await settle();
    expect(await openConflicts(b)).toEqual([]);
    expect([a, b].map((till) => saleOn(till).status)).toEqual(["PARTIALLY_REFUNDED", "PARTIALLY_REFUNDED"]);

    // Or until somebody says that both may stay.
    for (const till of [a, b]) await returnGoods(till, saleOn(till), [1], manager);
    for (const till of [a, b]) await syncTill(till);
    expect(await openConflicts(b)).toHaveLength(1);
    await resolveAll(b, "KEEP_LOCAL");
    await settle();
    expect(await openConflicts(b)).toEqual([]);
  });
});

describe("what both tills change apart from each other", () => {
  let productId: string;
  let taxRateId: string;
  // The tests of this block share the order, the codes and the product. Each code serves one
  // scenario, as its use count and status carry over from test to test.
  let order: { id: string; items: { id: string }[] };
  let codes: { code: string; codeMasked: string }[];
  const masked = (index: number) => ({ codeMasked: String(codes[index]?.codeMasked) });
  beforeAll(async () => {
    const { request, token, database } = a;
    const storeId = database.get("Store", {}).id;
    const taxCategoryId = database.insert("TaxCategory", { storeId, name: "Normal", code: "N" }).id;
    taxRateId = database.insert("TaxRate", { storeId, name: "TVA", code: "TVA", rateBps: 1800 }).id;
    productId = insertProduct({ name: "Riz", salePriceCents: 1000, stockQuantity: 1000, taxCategoryId }).id;
    const promotion = promotionForm({ triggerType: "CODE" });
    const { id: promotionId } = await request("promotions:create", { token, promotion });
    const batch = { promotionId, name: "Bons", quantity: 5, expiresAt: "2099-01-01T00:00:00.000Z" };
    ({ generatedCodes: codes } = await request("promotion-codes:generate-batch", { token, batch }));
    // Three uses are allowed here, so that one use on each till leaves the code "ACTIVE" with a
    // count of 2.
    database.update("PromotionCode", masked(2), { maxRedemptions: 3 });
    const { id: supplierId } = await request("suppliers:create", { token, supplier: { name: "Rizerie" } });
    const { id: orderedId } = insertProduct({ name: "Riz rouge" });
    const items = [{ productId: orderedId, quantityOrdered: 8, unitCostCents: 200 }];
    order = await request("purchases:create", { token, purchase: { supplierId, items } });
    if (!(await request("cashSessions:current", { token }))) await openCashDay(a);
    await settle();
  });

  // Each call books 4 of the 8 ordered, so one delivery on each till fills the order exactly.
  // `beginOrderMerge()` lets that pass: a delivery of 4 fits the 8 - 4 = 4 still open.
  const receiveGoods = ({ request, token }: Till) => {
    const items = order.items.map(({ id }) => ({ purchaseItemId: id, quantityReceived: 4 }));
    return request("purchases:receive", { token, receipt: { purchaseId: order.id, items } });
  };

  // The outer call happens while the table below is built, when `codes` is still undefined. The
  // code is looked up in the inner function, which runs after `beforeAll`. `codeOn` is split in
  // two for the same reason.
  const use = (index: number) => (till: Till) =>
    sell(till, [{ productId, quantity: 1 }], { promotionCode: codes[index]?.code });
  const codeOn = (index: number) => (till: Till) => {
    const { status, redeemedCount } = till.database.get("PromotionCode", masked(index));
    return [status, redeemedCount];
  };

  const receiptOf = ({ database }: Till) => parseReceiptConfigJson(database.get("CompanySettings", {}).receiptConfig);
  // Starts from what this till has now and writes the whole text back. Two tills that change
  // different parts thus both change the same column, and the merge has to look inside it.
  const changeReceipt = (change: (receipt: ReceiptConfig) => ReceiptConfig) => (till: Till) =>
    till.database.update("CompanySettings", {}, { receiptConfig: stringifyReceiptConfig(change(receiptOf(till))) });

  test("what an earlier version left out of the receipt counts as changed on neither till", async () => {
    a.database.update("CompanySettings", {}, { receiptConfig: "{}" });
    await settle();
    // The common version is an empty object, while both tills now store a fuller text.
    // `openedSettings()` fills the gaps of the common version from the defaults, so that only the
    // changed message and the changed `showSku` count as changes.
    changeReceipt((receipt) => ({ ...receipt, identity: { ...receipt.identity, thankYouMessage: "Bonne fête" } }))(a);
    changeReceipt((receipt) => ({ ...receipt, content: { ...receipt.content, showSku: false } }))(b);
    await settle();
    const values = [a, b].map(receiptOf).map(({ identity, content }) => [identity.thankYouMessage, content.showSku]);
    expect(values).toEqual(Array(2).fill(["Bonne fête", false]));
  });

  test("a product entered on one till while another was changed arrives together with its stock", async () => {
    a.database.update("Product", { id: productId }, { description: "Parfumé" });
    const product = { name: "Mil", salePriceCents: 500, stockQuantity: 5, taxable: false };
    const { id } = await b.request("products:save", { token: b.token, product });
    // A first sends its own change, then B sends the new product, and A's second run receives it.
    // The stock has to be there after that single run.
    for (const till of [a, b, a]) expect(await syncTill(till)).toMatchObject({ success: true });
    expect(a.database.get("Product", { id }).stockQuantity).toBe(5);
  });

  test("a coupon used on one till is refused on the other as soon as the sale has arrived, which is all that travels", async () => {
    // Counts the promotion snapshots in the cloud's journal. The number has to stay the same while
    // the coupon's use reaches B, which shows that the sale carries the use and no snapshot is
    // sent for it.
    const sentPromotions = () => cloud.store.journal.filter(({ eventType }) => eventType === "PROMOTIONS_SNAPSHOT_V1");
    const sentBefore = sentPromotions().length;
    await use(4)(a);
    await settle();
    await expect(use(4)(b)).rejects.toThrow("déjà utilisé");
    expect(sentPromotions()).toHaveLength(sentBefore);
  });

  // A row holds a title, what A does, what B does, how to read the outcome on a till, and the
  // outcome expected on both. The rows work on shared records, so each one uses a code or a
  // setting that no other row relies on.
  test.each<[string, (till: Till) => unknown, (till: Till) => unknown, (till: Till) => unknown, unknown]>([
    [
      "two coupons used",
      use(0),
      use(1),
      (till) => [0, 1].map((index) => codeOn(index)(till)[0]),
      ["REDEEMED", "REDEEMED"],
    ],
    ["two uses of one coupon", use(2), use(2), codeOn(2), ["ACTIVE", 2]],
    [
      "a coupon used and withdrawn",
      use(3),
      ({ database }) => database.update("PromotionCode", masked(3), { status: "DISABLED" }),
      codeOn(3),
      ["DISABLED", 1],
    ],
    [
      "two deliveries of one order, although they are alike",
      receiveGoods,
      receiveGoods,
      ({ database }) => [
        database.get("PurchaseOrder", { id: order.id }).status,
        database.get("PurchaseItem", { purchaseId: order.id }).quantityReceived,
        database.get("Product", { name: "Riz rouge" }).stockQuantity,
      ],
      ["RECEIVED", 8, 8],
    ],
    [
      "a tax taken off a product and a rate renamed",
      ({ database }) => database.update("Product", { id: productId }, { taxCategoryId: null }),
      ({ database }) => database.update("TaxRate", { id: taxRateId }, { name: "TVA 18 %" }),
      ({ database }) => [
        database.get("Product", { id: productId }).taxCategoryId,
        database.get("TaxRate", { id: taxRateId }).name,
      ],
      [null, "TVA 18 %"],
    ],
    [
      "two settings of the shop",
      ({ database }) => database.update("Store", {}, { phone: "690000000" }),
      ({ database }) => database.update("CompanySettings", {}, { receiptFooterMessage: "À bientôt" }),
      ({ database }) => [database.get("Store", {}).phone, database.get("CompanySettings", {}).receiptFooterMessage],
      ["690000000", "À bientôt"],
    ],
    [
      "a text of the receipt, and what it shows",
      changeReceipt((receipt) => ({ ...receipt, identity: { ...receipt.identity, thankYouMessage: "À bientôt" } })),
      changeReceipt((receipt) => ({ ...receipt, content: { ...receipt.content, showCustomer: false } })),
      (till) => [receiptOf(till).identity.thankYouMessage, receiptOf(till).content.showCustomer],
      ["À bientôt", false],
    ],
    [
      "a setting of the shop, and two versions of another",
      ({ database }) => database.update("Store", {}, { phone: "690000001" }),
      async (till) => {
        // B sends its two footers in separate runs while A's phone number is still unsent. The
        // phone number has to survive both versions, and the later footer has to win over the
        // earlier one.
        for (const receiptFooterMessage of ["À demain", "À lundi"]) {
          till.database.update("CompanySettings", {}, { receiptFooterMessage });
          await syncTill(till);
        }
      },
      ({ database }) => [database.get("Store", {}).phone, database.get("CompanySettings", {}).receiptFooterMessage],
      ["690000001", "À lundi"],
    ],
  ])("needs no operator: %s", async (_, onA, onB, stateOf, expected) => {
    // B acts without having received A's change, so both start from the same common version.
    await onA(a);
    await onB(b);
    await settle();
    expect([...(await openConflicts(a)), ...(await openConflicts(b))]).toEqual([]);
    expect([a, b].map(stateOf)).toEqual([expected, expected]);
  });

  test.each([
    ["KEEP_LOCAL", 8],
    ["USE_REMOTE", 6],
  ] as const)(
    "a delivery that both have booked is a question if more has come than was ordered: %s, %i of 8",
    async (resolution, quantityReceived) => {
      const { supplierId } = a.database.get("PurchaseOrder", { id: order.id });
      const { id: deliveredId } = insertProduct({ name: "Gombo" });
      const items = [{ productId: deliveredId, quantityOrdered: 8, unitCostCents: 200 }];
      const purchase = { supplierId: supplierId ?? "", items };
      const { id: purchaseId, items: lines } = await a.request("purchases:create", { token: a.token, purchase });
      await settle();
      const received = lines.map(({ id }) => ({ purchaseItemId: id, quantityReceived }));
      // Both tills book the whole delivery before either syncs. With 6 of 8, B's 6 exceed the 8 -
      // 6 = 2 that A's version leaves open. With 8 of 8 nothing is left open. `beginOrderMerge()`
      // returns null in both cases, and the question arises.
      for (const { request, token } of [a, b]) {
        await request("purchases:receive", { token, receipt: { purchaseId, items: received } });
      }
      for (const till of [a, b]) await syncTill(till);
      expect(await openConflicts(b)).toMatchObject([{ aggregateId: purchaseId }]);
      await resolveAll(b, resolution);
      await settle();
      for (const till of [a, b]) {
        expect(till.database.get("PurchaseItem", { purchaseId })).toMatchObject({ quantityReceived });
        // The answer settles the quantity on the order, not the stock. Both bookings remain there:
        // 16 pieces after two deliveries of 8, and 12 after two of 6.
        expect(till.database.get("Product", { id: deliveredId }).stockQuantity).toBe(2 * quantityReceived);
      }
    },
  );
});

test("a till that was just updated sends no promotion again, and asks nothing about one that was changed elsewhere", async () => {
  const { id: promotionId } = await b.request("promotions:create", { token: b.token, promotion: promotionForm() });
  await settle();
  // Earlier versions noted the last editor and the uses of a code too, and kept no notes of unsent edits.
  const storeId = a.database.get("Store", {}).id;
  // Replaces A's notes with hashes taken over more members than are noted today, so that they look
  // like those of an earlier version.
  for (const kind of promotionKinds) {
    for (const { id, row } of [...allIdPages(kind)].flatMap((ids) => kind.read(ids, storeId))) {
      // Returning undefined makes `JSON.stringify` leave a member out, at any depth. The hash is
      // then taken from the parsed copy, which lacks the local members.
      const noted = JSON.stringify(row, (name, value) => (localMembers.includes(name) ? undefined : value));
      writeNote(noteTypes.record(kind), id, stablePayloadHash(JSON.parse(noted)));
    }
  }
  a.database.delete("SyncProjectionState", { aggregateType: "Unsent" });
  distrustMarks();
  // B changes a promotion before A has synced with the altered notes, so that A's first run also
  // meets a version from elsewhere.
  await b.request("promotions:pause", { token: b.token, promotionId });
  await syncTill(b);

  // Taken after B has sent its pause, which therefore does not count. From here on neither till
  // may add anything to the journal.
  const sentBefore = cloud.store.journal.length;
  await settle();
  expect(cloud.store.journal.slice(sentBefore)).toEqual([]);
  expect(await openConflicts(a)).toEqual([]);
  expect(a.database.get("Promotion", { id: promotionId }).status).toBe("PAUSED");
});

test.each([
  ["KEEP_LOCAL", "De B, d’abord"],
  ["USE_REMOTE", "De A, ensuite"],
] as const)("a text that both tills have changed is asked about alone, and once: %s", async (resolution, footer) => {
  const settings = ({ database }: Till) => {
    const { receiptFooterMessage, enabledPaymentMethods, phone, address } = database.get("CompanySettings", {});
    return [receiptFooterMessage, enabledPaymentMethods, phone, address];
  };
  const change = ({ database }: Till, changes: object) => database.update("CompanySettings", {}, changes);
  // The resolution is part of the value, as it is for the phone and the address below. The second
  // case would otherwise set what the first has left behind, and nothing would change.
  const enabledPaymentMethods = JSON.stringify(["CASH", resolution]);
  // The expected footer goes to the till that the answer favours: B for KEEP_LOCAL, A for
  // USE_REMOTE. In this test `cloud` is the text A sends and hides the test cloud of the same
  // name.
  const [here, cloud] = resolution === "KEEP_LOCAL" ? [footer, "De A"] : ["De B", footer];
  await settle();
  change(a, { receiptFooterMessage: cloud, enabledPaymentMethods });
  change(b, { receiptFooterMessage: here, phone: resolution });
  await syncTill(a);
  await syncTill(b);
  const [question] = await openConflicts(b);
  // The exact match shows that the footer alone is asked about. The payment methods were changed
  // on A only and the phone on B only, so both are merged without a word.
  expect(question?.comparison.differences[0]?.values).toEqual([{ member: "receiptFooterMessage", here, cloud }]);
  // A changes the address after the question has been asked. The answer has to be applied to this
  // newer version, or the address would be lost.
  change(a, { address: resolution });
  await syncTill(a);
  await resolveAll(b, resolution);
  await settle();
  // The answer decides the footer. The other three values come from the till that changed them,
  // whatever the answer is.
  expect([a, b].map(settings)).toEqual(Array(2).fill([footer, enabledPaymentMethods, resolution, resolution]));
});

test("an answer that the other till has given, too, is not asked for again", async () => {
  const setFooter = ({ database }: Till, receiptFooterMessage: string) =>
    database.update("CompanySettings", {}, { receiptFooterMessage });
  await settle();
  setFooter(a, "Bonne année");
  setFooter(b, "Bonnes fêtes");
  await syncTill(a);
  await syncTill(b);
  // A takes over B's text while the question is still open on B, which has not synced since. B's
  // answer then meets a cloud version that already says the same.
  setFooter(a, "Bonnes fêtes");
  await syncTill(a);
  await resolveAll(b, "KEEP_LOCAL");
  await settle();
});

test("the same settings, of which one till then changes another, need no operator", async () => {
  const settings = ({ database }: Till) => {
    const { phone, receiptFooterMessage } = database.get("CompanySettings", {});
    return [phone, receiptFooterMessage];
  };
  await settle();
  for (const { database } of [a, b]) database.update("CompanySettings", {}, { phone: "692" });
  // B tries to send the phone number without a connection and changes the footer only afterwards.
  // Equal settings have the same key on both tills, so `beginSettingsMerge()` also compares the
  // sending device. By the key alone, B could take A's version for its own.
  cloud.isOffline = true;
  await syncTill(b);
  cloud.isOffline = false;
  b.database.update("CompanySettings", {}, { receiptFooterMessage: "Au revoir" });
  await settle();
  expect([a, b].map(settings)).toEqual(Array(2).fill(["692", "Au revoir"]));
});

describe("the same change on both tills", () => {
  const manager = { managerUsername: "manager", managerPin: pin };
  type Goods = { productId: string; sale: Parameters<typeof returnGoods>[1] };
  const addPromotion = async ({ request, token }: Till) =>
    (await request("promotions:create", { token, promotion: promotionForm() })).id;

  // The second entry creates a record on A and returns its id. The third is run with that id on
  // both tills, once the record has reached them.
  test.each<
    [string, (till: Till, goods: Goods) => Promise<string>, (till: Till, id: string, goods: Goods) => Promise<unknown>]
  >([
    [
      "a category removed",
      async ({ request, token }) => (await request("categories:save", { token, category: { name: "Cahiers" } })).id,
      ({ request, token }, categoryId) => request("categories:remove", { token, categoryId }),
    ],
    [
      "a promotion archived",
      addPromotion,
      ({ request, token }, promotionId) => request("promotions:archive", { token, promotionId }),
    ],
    [
      "a promotion aimed at the same goods",
      addPromotion,
      ({ request, token }, promotionId, { productId }) => {
        const targets = [{ productId, variantId: null, categoryId: null }];
        const promotion = promotionForm({ scope: "PRODUCT", targets });
        return request("promotions:update", { token, promotionId, promotion });
      },
    ],
    [
      "an order cancelled",
      async ({ request, token }, { productId }) => {
        const { id: supplierId } = await request("suppliers:create", { token, supplier: { name: "Papeterie" } });
        const items = [{ productId, quantityOrdered: 6, unitCostCents: 200 }];
        return (await request("purchases:create", { token, purchase: { supplierId, items } })).id;
      },
      ({ request, token }, purchaseId) => request("purchases:cancel", { token, purchase: { purchaseId } }),
    ],
    [
      "a return cancelled, whose goods leave the shelf once",
      async (till, { sale }) => (await returnGoods(till, sale, [2], manager)).returnId,
      (till, returnId) => cancelReturn(till, returnId, manager),
    ],
  ])("needs no operator, although each notes its own moment: %s", async (_, make, change) => {
    // The goods are sold on A and a return may follow, so a day has to be open, whichever test ran
    // before.
    if (!(await a.request("cashSessions:current", { token: a.token }))) await openCashDay(a);
    const { id: productId } = insertProduct({ name: "Ardoise", salePriceCents: 500, stockQuantity: 9 });
    const goods = { productId, sale: await sell(a, [{ productId, quantity: 2 }]) };
    const id = await make(a, goods);
    await settle();
    // No sync lies between the two changes, so each till carries out the act itself and notes its
    // own moment.
    for (const till of [a, b]) await change(till, id, goods);
    await settle();
    expect([...(await openConflicts(a)), ...(await openConflicts(b))]).toEqual([]);
    // Only lines that mention this record count, since the two databases may differ in matters of
    // other tests.
    expect(differences(a.database, b.database).filter((line) => line.includes(id))).toEqual([]);
    // 9 in stock less 2 sold makes 7. For the cancelled return the 2 come back and leave again,
    // which is 7 as well. Were the cancellation applied twice, 5 would remain.
    expect([a, b].map(({ database }) => database.get("Product", { id: productId }).stockQuantity)).toEqual([7, 7]);
  });

  test("a price needs no operator, unless the two prices differ", async () => {
    const { id } = insertProduct({ name: "Riz" });
    await settle();
    // Both prices are set before either till syncs. A goes first, so the returned result is that
    // of B, the till that has to compare the two.
    const reprice = async (onA: number, onB: number) => {
      a.database.update("Product", { id }, { salePriceCents: onA });
      b.database.update("Product", { id }, { salePriceCents: onB });
      await syncTill(a);
      return syncTill(b);
    };
    expect(await reprice(500, 500)).toMatchObject({ success: true });
    await settle();
    await reprice(600, 700);
    expect(await openConflicts(b)).toMatchObject([{ comparison: { differences: [{ kind: "CHANGED", name: "Riz" }] } }]);
    await resolveAll(b, "KEEP_LOCAL");
    await settle();
    // Looking at A is enough to show that the answer has travelled: the 700 was entered on B.
    expect(a.database.get("Product", { id }).salePriceCents).toBe(700);
  });

  test.each([
    ["KEEP_LOCAL", 600],
    ["USE_REMOTE", 500],
  ] as const)("a product gets variants on one till and another price on the other: %s", async (resolution, price) => {
    const product = { name: "Chemise", salePriceCents: 500, taxable: true };
    const { id } = await a.request("products:save", { token: a.token, product });
    await settle();
    const variants = [{ name: "M", stockQuantity: 5 }];
    await a.request("products:save", { token: a.token, product: { ...product, id, variants } });
    await b.request("products:save", { token: b.token, product: { ...product, id, salePriceCents: 600 } });
    // B supplies 10 pieces to a product that has no variants there yet, while A has already given
    // it some.
    await b.request("stock:supply", { token: b.token, supply: { productId: id, quantity: 10 } });
    for (const till of [a, b]) await syncTill(till);
    await resolveAll(b, resolution);
    await settle();
    // The answer decides the price alone. Under either one the product keeps A's variants and
    // their stock of 5, and the 10 supplied to the product itself do not count.
    const expected = { salePriceCents: price, hasVariants: true, stockQuantity: 5 };
    for (const { database } of [a, b]) expect(database.get("Product", { id })).toMatchObject(expected);
  });

  test("a product that both entered is asked about as one, with what differs", async () => {
    // Each till creates its own category and product, with different ids. The name of the category
    // and the barcode of the product are what show them to be the same.
    for (const [{ request, token }, salePriceCents] of [[a, 500] as const, [b, 600] as const]) {
      const { id: categoryId } = await request("categories:save", { token, category: { name: "Biscuits" } });
      const product = { name: "Sablés", barcode: "6180000000017", categoryId, salePriceCents, taxable: true };
      await request("products:save", { token, product });
    }
    await syncTill(a);
    await syncTill(b);
    const differences = [{ kind: "CHANGED", values: [{ member: "salePriceCents", here: 600, cloud: 500 }] }];
    // The different category ids are not listed as a difference, which leaves the price alone to
    // ask about.
    expect(await openConflicts(b)).toMatchObject([{ comparison: { differences } }]);
    await resolveAll(b, "USE_REMOTE");
    await settle();
  });

  test("a tax that both entered needs no operator", async () => {
    // B enters rate, category and their link without having seen A's, so all three exist twice
    // under different ids until the tills sync.
    for (const { request, token } of [a, b]) {
      const { id: rateId } = await request("taxes:createRate", {
        token,
        rate: { name: "TPS", code: "TPS", rateBps: 500 },
      });
      const { id: categoryId } = await request("taxes:createCategory", {
        token,
        category: { name: "TPS", code: "TPS" },
      });
      await request("taxes:assignRatesToCategory", { token, input: { categoryId, rateIds: [rateId] } });
    }
    await settle();
    expect(await openConflicts(b)).toEqual([]);
  });

  test("a question about taxes names the product, or the category and its rates", async () => {
    const { request, token } = a;
    const names = ["Locale", "Luxe"];
    const rateIds: string[] = [];
    const categoryIds: string[] = [];
    for (const name of names) {
      const code = name.toUpperCase();
      rateIds.push((await request("taxes:createRate", { token, rate: { name, code, rateBps: 100 } })).id);
      categoryIds.push((await request("taxes:createCategory", { token, category: { name, code } })).id);
    }
    const [categoryId = ""] = categoryIds;
    const { id } = insertProduct({ name: "Savon" });
    await settle();
    for (const [index, till] of [a, b].entries()) {
      // `slice(index)` gives the category both rates on A and only "Luxe" on B. The product gets
      // "Locale" on A and "Luxe" on B. Two differences arise, and both have to be shown by name
      // and not by id.
      const input = { categoryId, rateIds: rateIds.slice(index) };
      await till.request("taxes:assignRatesToCategory", { token: till.token, input });
      till.database.update("Product", { id }, { taxCategoryId: categoryIds[index] ?? null });
      await syncTill(till);
    }
    const taxQuestions = (await openConflicts(b)).filter(({ eventType }) => eventType === "TAXES_SNAPSHOT_V1");
    expect(taxQuestions.flatMap(({ comparison }) => comparison.differences)).toMatchObject([
      { name: "Savon", values: [{ member: "taxCategoryId", here: "Luxe", cloud: "Locale" }] },
      { name: "Locale", values: [{ member: "rates", here: "Luxe", cloud: "Locale, Luxe" }] },
    ]);
    await resolveAll(b, "USE_REMOTE");
    await settle();
  });

  test("a product that both entered is known by the codes of its variants, and so are its sales", async () => {
    // The barcodes come out as 2000000000100 for S and 2000000000101 for M. The product itself has
    // none, so the variants have to show that both entries are the same.
    const variants = ["S", "M"].map((name, index) => ({ name, barcode: `200000000010${index}`, stockQuantity: 0 }));
    const product = { name: "T-shirt", salePriceCents: 500, taxable: true, variants };
    for (const { request, token } of [a, b]) await request("products:save", { token, product });
    await settle();
    if (!(await b.request("cashSessions:current", { token: b.token }))) await openCashDay(b);
    // The ids are read after settling, since the two entries have become one and the ids made on B
    // need not be the ones that remain.
    const { id: variantId, productId } = b.database.get("ProductVariant", { barcode: "2000000000101" });
    await b.request("stock:supply", { token: b.token, supply: { productId, variantId, quantity: 9 } });
    await sell(b, [{ productId, variantId, quantity: 2 }]);
    await settle();
    for (const { database } of [a, b]) {
      // The array of one element also shows that no second T-shirt is left. 9 supplied less 2 sold
      // makes 7, for the product as for its variant M.
      expect(database.many("Product", { name: "T-shirt" })).toMatchObject([{ stockQuantity: 7 }]);
      expect(database.get("ProductVariant", { barcode: "2000000000101" }).stockQuantity).toBe(7);
    }
  });

  test("a question about a variant names its product", async () => {
    const product = { name: "Polo", salePriceCents: 500, taxable: true, variants: [{ name: "M", stockQuantity: 0 }] };
    const { id: productId } = await a.request("products:save", { token: a.token, product });
    await settle();
    for (const [till, priceCents] of [[a, 600] as const, [b, 700] as const]) {
      till.database.update("ProductVariant", { productId }, { priceCents });
      await syncTill(till);
    }
    expect((await openConflicts(b)).flatMap(({ comparison }) => comparison.differences)).toMatchObject([
      { name: "Polo M", values: [{ member: "priceCents", here: 700, cloud: 600 }] },
    ]);
    await resolveAll(b, "USE_REMOTE");
    await settle();
  });

  test("a question about a promotion leaves out the goods that both have aimed it at", async () => {
    const { id: productId } = insertProduct({ name: "Thon" });
    const promotionId = await addPromotion(a);
    await settle();
    // The goods are the same on both tills and only the names differ. The targets therefore have
    // to be missing from the comparison.
    for (const [{ request, token }, name] of [[a, "Thon du jour"] as const, [b, "Thon du mois"] as const]) {
      const promotion = promotionForm({ name, scope: "PRODUCT", targets: [{ productId }] });
      await request("promotions:update", { token, promotionId, promotion });
    }
    for (const till of [a, b]) await syncTill(till);
    const values = [{ member: "name", here: "Thon du mois", cloud: "Thon du jour" }];
    expect(await openConflicts(b)).toMatchObject([{ comparison: { differences: [{ values }] } }]);
    await resolveAll(b, "USE_REMOTE");
    await settle();
  });

  test("a sale that both cancel needs no operator, and its goods come back once", async () => {
    const { id: productId } = insertProduct({ name: "Huile", stockQuantity: 10 });
    if (!(await a.request("cashSessions:current", { token: a.token }))) await openCashDay(a);
    await settle();
    const { id: saleId } = await sell(a, [{ productId, quantity: 3 }]);
    // B needs the sale before it can cancel it, so this settles before the cancellations and not
    // just after them.
    await settle();
    for (const { request, token } of [a, b])
      await request("sales:cancel", { token, saleId, reason: "Erreur de saisie" });
    await settle();
    expect(resolutionsOn(b, saleId)).toEqual(["SALE_CANCELLATION_EQUIVALENT"]);
    // The 3 pieces sold leave 7 and come back once, which makes 10. If each cancellation returned
    // them, it would be 13.
    expect([a, b].map(({ database }) => database.get("Product", { id: productId }).stockQuantity)).toEqual([10, 10]);
  });
});

describe("categories and codes that change hands", () => {
  // Creates a category without an id and edits the one given otherwise. The id is returned in both
  // cases, so callers can go on with it.
  const save = async (
    { request, token }: Till,
    category: { id?: string; name: string; description?: string; parentId?: string },
  ) => (await request("categories:save", { token, category })).id;
  const saveProduct = async (
    { request, token }: Till,
    product: { id?: string; name: string; barcode: string | null; categoryId?: string },
  ) => (await request("products:save", { token, product: { salePriceCents: 500, taxable: true, ...product } })).id;
  // The code is fixed, so a second tax can take it only after the first has given it up.
  const addTax = ({ request, token }: Till, name: string) =>
    request("taxes:createCategory", { token, category: { name, code: "T-1" } });
  // Sets up a name with two claims: B renames the category and gives the free name to a new one,
  // while A, unaware of this, saves the old category under the old name. The others inserted
  // between them serve to push the two into different chunks.
  const passNameOn = async (name: string, othersBetween = 0) => {
    const id = await save(a, { name });
    const { storeId } = a.database.get("Category", { id });
    for (let n = 0; n < othersBetween; n++) a.database.insert("Category", { storeId, name: `Rayon ${n}` });
    await settle();
    await save(b, { id, name: `${name} moulu` });
    await save(b, { name });
    await save(a, { id, name, description: "En grains" });
  };

  test.each<[string, () => Promise<unknown>]>([
    [
      "a category is renamed on one till, and the other gives the same name to a new one",
      async () => {
        const id = await save(a, { name: "Papeterie" });
        await settle();
        await save(b, { id, name: "École" });
        await save(a, { name: "École" });
      },
    ],
    [
      "a category gives its name to a new one, and lies in another chunk until shortly before the other till syncs",
      async () => {
        const parentId = await save(a, { name: "Boissons froides" });
        const { storeId } = a.database.get("Category", { id: parentId });
        // A hundred subcategories share the parent, so that a category placed among them lies in
        // another chunk than one without a parent.
        for (let n = 0; n < 100; n++) a.database.insert("Category", { storeId, parentId, name: `Jus ${n}` });
        const id = await save(a, { name: "Infusions" });
        await settle();
        await save(b, { id, name: "Infusions glacées", parentId });
        await save(b, { name: "Infusions" });
        await syncTill(b);
        // Saved without a parent, the category leaves the place it was sent with a moment ago. A
        // receives both versions only afterwards.
        await save(b, { id, name: "Infusions glacées" });
        await syncTill(b);
      },
    ],
    ["a category is renamed and its name given to a new one, and the other till edits it", () => passNameOn("Poivre")],
    [
      "the same, where the two lie in different chunks, and the clock was ahead until now",
      () => {
        // Changes the ids of what A has received so far, so that they do not line up with the ids
        // to come. What arrived last can then not be told from the ids.
        a.database.run(sql`UPDATE SyncInbox SET id = 'ahead-' || id`);
        return passNameOn("Café", 100);
      },
    ],
    [
      "a category is entered on both tills, and renamed on one before it has that of the other",
      async () => {
        const id = await save(a, { name: "Boissons" });
        const formerId = await save(b, { name: "Boissons" });
        for (const till of [a, b]) await syncTill(till);
        // A renames its category before it has received B's of the same name. The product below
        // still refers to the id B gave, although that category may have been joined with A's by
        // then.
        await save(a, { id, name: "Boissons chaudes" });
        // From a form that was open meanwhile.
        await saveProduct(b, { name: "Limonade", barcode: null, categoryId: formerId });
      },
    ],
    [
      "the same, where the till with the later one was not allowed to send it at first",
      async () => {
        const [device = expect.fail("no device")] = cloud.store.devices;
        const { capabilities } = device;
        cloud.isOffline = true;
        await save(a, { name: "Épices" });
        await syncTill(a);
        cloud.isOffline = false;
        // With this capability alone the device may receive but not send, so its category stays
        // back while the one from the other till arrives. The former capabilities are put back
        // further down.
        device.capabilities = ["sync:read"];
        await syncTill(a);
        const id = await save(b, { name: "Épices" });
        for (const till of [b, a]) await syncTill(till);
        device.capabilities = capabilities;
        await save(b, { id, name: "Épices moulues" });
        await syncTill(a);
      },
    ],
    [
      "a barcode is given to a new product, and the other till edits the old one",
      async () => {
        const id = await saveProduct(a, { name: "Cola", barcode: "6180000000024" });
        await settle();
        await saveProduct(b, { id, name: "Cola", barcode: null });
        await saveProduct(b, { name: "Soda", barcode: "6180000000024" });
        // A still has the barcode on the old product and sends it again with the new name, while B
        // has already given it to another one.
        await saveProduct(a, { id, name: "Cola 33 cl", barcode: "6180000000024" });
        await syncTill(b);
      },
    ],
    [
      "the code of a tax is given to a new one, and the other till edits the old one",
      async () => {
        const { id } = await addTax(a, "Normale");
        await settle();
        const rename = ({ request, token }: Till, name: string, code: string) =>
          request("taxes:updateCategory", { token, categoryId: id, category: { name, code } });
        await rename(b, "Ancienne", "T-OLD");
        await addTax(b, "Nouvelle");
        await rename(a, "Courante", "T-1");
      },
    ],
  ])("%s", async (_, change) => {
    await change();
    await settle();
    // Whether a question arises is not checked, as the scenarios differ in this. What is open on
    // either till is answered, and what counts is that both end alike.
    for (const till of [a, b]) await resolveAll(till, "USE_REMOTE");
    await settle();
    // Where a table has no `code`, the text contains "undefined" on both sides, which does no harm
    // to the comparison. Sorting removes differences in the order of the rows.
    const [namesOnA, namesOnB] = [a, b].map(({ database }) =>
      (["Category", "Product", "TaxCategory"] as const)
        .flatMap((table) => database.byName.many(table, {}).map(({ name, code }) => `${name} ${code}`))
        .sort(),
    );
    expect(namesOnB).toEqual(namesOnA);
  });
});
