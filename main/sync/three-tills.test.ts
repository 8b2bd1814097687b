// Three tills whose people do the same thing, or the opposite, within the same minutes.
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { allPermissionKeys } from "../../shared/access/permission-catalog.ts";
import { parseStoredModules } from "../../shared/cloud/modules.ts";
import { loseReply } from "../../test/cloud/faults.ts";
import { syncTill } from "../../test/cloud/two-tills.ts";
import { openCashDay } from "../../test/fixtures/cash-day.ts";
import { imageLabelOf, pngDataUrl } from "../../test/fixtures/images.ts";
import type * as products from "../../test/fixtures/products.ts";
import { sell } from "../../test/fixtures/sales.ts";
import { password } from "../../test/fixtures/users.ts";
import { differences } from "../../test/histories/differences.ts";
import { History } from "../../test/histories/history.ts";
import { Till } from "../../test/histories/till.ts";
import { openOtherTill } from "../../test/other-till.ts";
import type { DatabaseClient } from "../database/client.ts";
import { is } from "../database/layer/index.ts";

/**
 * The tests share this one history, so the data that one of them leaves behind is there for the
 * next. a and b are the first two tills and act by name; the others take part whenever the history
 * comes to rest.
 */
let history: History;
let a: Till;
let b: Till;
beforeAll(async () => {
  history = await History.open(1, ["ana", "ben", "cleo"]);
  await history.begin([]);
  [a, b = a] = history.tills;
  await history.signEverybodyIn();
  await openCashDay(a);
  await settle();
}, 120_000);
afterAll(() => history.close());

/** Conflicts are resolved at random. */
async function settle(): Promise<void> {
  expect(await history.comeToRest(), history.story.join("\n")).toBe(true);
  await history.signEverybodyIn();
}

/** Leaves what waits for a person. */
async function exchange(): Promise<void> {
  // The result is not checked, since an open conflict may remain. Tests that need to keep one open
  // use this in place of settle, which would resolve it at random.
  await history.comeToRest(2);
  await history.signEverybodyIn();
}

function expectAgreement(): void {
  // Every till is measured against a. Two other tills that differ from each other cannot both
  // equal a, so at least one of them shows up here.
  for (const { name, db } of history.tills) expect(differences(a.db, db), name).toEqual([]);
}

/**
 * The spread comes last, so a product may bring its own price and stock. The tests calculate with
 * these defaults: 50 in stock less 3 sold leaves 47, and a quantity of 2 costs 200 cents.
 */
const addProduct = (
  { request, token }: Pick<Till, "request" | "token">,
  product: { id?: string; name: string; sku?: string | undefined; barcode?: string; imageData?: string },
) => request("products:save", { token, product: { salePriceCents: 100, stockQuantity: 50, ...product } });

describe("codes of products", () => {
  // Filled by beforeAll and then shared by the tests below. Nouveau is overwritten by each test
  // that makes one, so the entry stands for the latest of them.
  const ids: Record<string, string> = {};
  /** New products then lie in another chunk, and are in no conflict with a change of the earlier ones. */
  async function fillChunk({ process }: Till): Promise<void> {
    const fixtures = process.module<typeof products>(new URL("../../test/fixtures/products.ts", import.meta.url));
    for (let count = 0; count < 100; count++) await fixtures.insertProduct({ name: "Article" });
  }
  beforeAll(async () => {
    for (const [name, sku] of [["Riz"], ["Huile", "OLD"], ["Sel"], ["Sucre"]] as const) {
      ids[name] = (await addProduct(a, { name, sku })).id;
    }
    const shirt = { name: "Chemise", salePriceCents: 100, variants: [{ name: "M", stockQuantity: 50 }] };
    const { id: productId } = await a.request("products:save", { token: a.token, product: shirt });
    // This is the id of the variant, not of the product Chemise, and tableOf recognises it by this
    // very name.
    ids["Chemise M"] = a.db.get("ProductVariant", { productId }).id;
    await fillChunk(a);
    // They are queued without a connection, and while the clock is a day ahead.
    history.cloud.isOffline = true;
    await a.process.setTime(new Date(Date.now() + 86_400_000));
    await a.inside.tick();
    history.cloud.isOffline = false;
    await settle();
  }, 90_000);

  const tableOf = (name: string) => (name === "Chemise M" ? "ProductVariant" : "Product");
  // Writes the row directly instead of through products:save, so no check in that request can keep
  // the test from claiming a barcode twice.
  const give = (till: Till, name: string, barcode: string | null) =>
    till.db.byName.update(tableOf(name), { id: ids[name] }, { barcode });
  // A till that lacks the row yields undefined, which does not equal null. A product that never
  // arrived therefore fails the check even where no barcode is expected.
  const expectBarcodes = (expected: Record<string, string | null>) => {
    expectAgreement();
    for (const { name: till, db } of history.tills) {
      const held = Object.keys(expected).map((name) => [
        name,
        db.byName.one(tableOf(name), { id: ids[name] })?.barcode,
      ]);
      expect(Object.fromEntries(held), till).toEqual(expected);
    }
  };

  // The first text is both part of the title and the barcode itself, so the two cases do not
  // compete for one code. Riz has no SKU, while Huile has OLD against the NEW of its rival.
  test.each([
    ["without SKUs", "Riz", undefined],
    ["with SKUs", "Huile", "NEW"],
  ])("a barcode given to an old and a new product %s stays with the old one", async (barcode, old, sku) => {
    give(a, old, barcode);
    ids.Nouveau = (await addProduct(b, { name: "Nouveau", barcode, sku })).id;
    // The sale is made while Nouveau still holds the barcode on b. Once the barcode is lost, the 3
    // pieces must still be missing from Nouveau (50 - 3 = 47) and not from the old product, which
    // stays at 50.
    await sell(b, [{ productId: ids.Nouveau, quantity: 3 }]);
    await settle();
    expectBarcodes({ [old]: barcode, Nouveau: null });
    expect([old, "Nouveau"].map((name) => a.db.get("Product", { id: String(ids[name]) }).stockQuantity)).toEqual([
      50, 47,
    ]);

    // When the old product lets go, Nouveau gets the barcode back without anybody entering it
    // again. A claim that loses must therefore be remembered, not erased.
    give(b, old, null);
    await settle();
    expectBarcodes({ [old]: null, Nouveau: barcode });
  });

  test("the same, where the till with the old one never learned that it has reached the others", async () => {
    const [, device] = history.cloud.store.devices;
    ids.Miel = (await addProduct(b, { name: "Miel" })).id;
    await fillChunk(b);
    // The reply to the push that carries Miel is lost, and before b can push again it loses the
    // right to send anything but sales. So b cannot confirm Miel by sending it once more, while a
    // has time to receive it.
    history.cloud.failNext("/sync/push", loseReply);
    await b.inside.tick();
    Object.assign(device ?? {}, { capabilities: ["sync:read", "sync:write:operations"] });
    for (const till of [b, b, a]) await till.inside.tick();

    // Both tills now use one barcode, but b may not send its claim yet, so the claim of a is the
    // first that can reach the cloud. Miel wins all the same once b may write again: the age of
    // the product decides, not the arrival of the barcode.
    give(b, "Miel", "kept");
    ids.Nouveau = (await addProduct(a, { name: "Nouveau", barcode: "kept" })).id;
    for (const till of [a, b]) await till.inside.tick();
    Object.assign(device ?? {}, { capabilities: ["*"] });
    await settle();
    expectBarcodes({ Miel: "kept", Nouveau: null });
  });

  test("a product has a barcode before a variant, and a barcode moves in both directions", async () => {
    // Both claims to the barcode are made before the tills settle. The variant is older than
    // Pantalon and loses nevertheless, so the kind of the record goes before its age.
    give(a, "Chemise M", "shirt");
    ids.Pantalon = (await addProduct(b, { name: "Pantalon", barcode: "shirt" })).id;
    give(a, "Sel", "moving");
    await settle();
    expectBarcodes({ Pantalon: "shirt", "Chemise M": null, Sel: "moving" });

    // The variant regains its barcode as a product would. Sel gives up its own and Sucre takes it
    // within the same exchange, so the release and the new claim have to work out together on
    // every till.
    give(a, "Pantalon", null);
    give(a, "Sel", null);
    give(a, "Sucre", "moving");
    await settle();
    expectBarcodes({ Pantalon: null, "Chemise M": "shirt", Sel: null, Sucre: "moving" });
  });
});

describe("users", () => {
  const userOn = ({ db }: Till, username: string) => db.get("User", { username }, { with: { role: true } });
  const hire = ({ request, token, db }: Till, username: string, role = "CASHIER") =>
    request("users:create", {
      token,
      user: { username, fullName: username, password, pin: "2468", roleId: db.get("Role", { name: role }).id },
    });
  const edit = (till: Till, userId: string, user: { username?: string; phone?: string }) =>
    till.request("users:update", { token: till.token, userId, user });
  // Signing in as the user makes the sale count under that userId. The username is read from this
  // till at that moment, because a rename may have changed it since the account was made.
  const sellAs = async (till: Till, userId: string, productId: string) => {
    const { token } = await till.request("auth:loginWithPassword", {
      username: till.db.get("User", { id: userId }).username,
      password,
    });
    return sell({ request: till.request, token }, [{ productId, quantity: 1 }]);
  };

  test("a till that may send only sales receives all the rest, and its own changes win nowhere", async () => {
    const [, device] = history.cloud.store.devices;
    const [rice, oil] = [await addProduct(a, { name: "Riz" }), await addProduct(a, { name: "Huile" })];
    const [awa, moussa, binta] = [await hire(a, "awa"), await hire(a, "moussa"), await hire(a, "binta")];
    await settle();
    // From here on b may send only sales, so its new phone number and price stay local. The test
    // goes on with exchange because the tills are meant to differ for a while.
    Object.assign(device ?? {}, { capabilities: ["sync:read", "sync:write:operations"] });
    await edit(b, awa.id, { phone: "690000001" });
    b.db.update("Product", { id: rice.id }, { salePriceCents: 1 });
    await exchange();

    const { token } = a;
    await a.request("users:disable", { token, userId: moussa.id });
    await a.request("users:assignRole", { token, userId: binta.id, roleId: a.db.get("Role", { name: "ana" }).id });
    await a.request("users:resetPin", { token, userId: awa.id, newPin: "8642" });
    a.db.update("Product", { id: oil.id }, { salePriceCents: 250 });
    await exchange();
    // Rice is back at 100 on b although a did not touch it again, so the local price of 1 gave way
    // to the shared one. Oil shows the 250 that a entered.
    expect([rice, oil].map(({ id }) => b.db.get("Product", { id }).salePriceCents)).toEqual([100, 250]);
    expect(b.db.count("SyncOutbox", { status: "QUARANTINED" })).toBe(0);
    expect(userOn(b, "moussa").active).toBe(false);
    expect(userOn(b, "binta").role?.name).toBe("ana");
    // The account is merged field by field: b keeps the phone number that it could not send, and
    // still takes over the new PIN hash.
    expect(userOn(b, "awa")).toMatchObject({ phone: "690000001", pinHash: userOn(a, "awa").pinHash });

    await edit(a, awa.id, { phone: "690000002" });
    await exchange();
    Object.assign(device ?? {}, { capabilities: ["*"] });
    await settle();
    // Getting full rights back neither sends the earlier phone number of b nor replaces it. The
    // two agree on it only after b enters the number that a already has.
    expect([a, b].map((till) => userOn(till, "awa").phone)).toEqual(["690000002", "690000001"]);
    await edit(b, awa.id, { phone: "690000002" });
    await settle();
    expectAgreement();
  });

  // The name serves as title, product and username. The passer-by has no part in the clash:
  // disabling that account must reach every till while the other two still wait for a rename.
  test.each(["first", "second"])("two accounts with one username both travel once the %s is renamed", async (name) => {
    const { id: productId } = await addProduct(a, { name });
    const passerBy = await hire(a, `${name}-passer-by`);
    await settle();
    const first = await hire(a, name);
    const second = await hire(b, name);
    await sellAs(a, first.id, productId);
    await sellAs(b, second.id, productId);
    await a.request("users:disable", { token: a.token, userId: passerBy.id });
    await exchange();
    for (const till of history.tills) expect(userOn(till, passerBy.username).active, till.name).toBe(false);

    // The rename is made on the till that hired the account, a for the first and b for the second.
    // One rename must be enough to release both.
    const [till, id] = name === "first" ? [a, first.id] : [b, second.id];
    await edit(till, id, { username: `${name}-2` });
    await settle();
    // Each user now sells on the other till, which needs the account and its password to have
    // arrived there. Together with the sale on the till that hired them, this makes 2 for each.
    // The second account is disabled only after its last sale.
    await sellAs(b, first.id, productId);
    await sellAs(a, second.id, productId);
    await a.request("users:disable", { token: a.token, userId: second.id });
    await settle();
    for (const { db } of history.tills) {
      expect([first, second].map(({ id }) => db.get("User", { id }).active)).toEqual([true, false]);
      expect([first, second].map(({ id }) => db.count("Sale", { userId: id }))).toEqual([2, 2]);
    }
    expectAgreement();
  });
});

test("customers who drew one code keep their own debts, but one who was entered twice is one", async () => {
  const { id: productId } = await addProduct(a, { name: "Savon" });
  await settle();
  const create = ({ request, token }: Till, fullName: string, phone: string) =>
    request("customers:create", { token, customer: { fullName, phone, creditLimitCents: 90_000 } });
  const owe = (till: Till, customerId: string, quantity: number) =>
    sell(till, [{ productId, quantity }], {
      customerId,
      payments: [{ method: "CUSTOMER_CREDIT", amountCents: 100 * quantity }],
    });
  // The pairs have different names, then one name with two numbers, then one number written with
  // and without blanks. Only the last pair is one person, whose debts add up: 100 + 200 = 300.
  const customers = [
    ["Fatou", "690 000 001", "Moussa", "690 000 002"],
    ["Awa", "690 000 003", "Awa", "690 000 004"],
    ["Binta", "690 000 005", "Binta", "690000005"],
  ] as const;
  for (const [onA, phoneOnA, onB, phoneOnB] of customers) {
    const [first, second] = [await create(a, onA, phoneOnA), await create(b, onB, phoneOnB)];
    // As after a restore, which counts on from the backup.
    b.db.update("Customer", { id: second.id }, { customerCode: first.customerCode });
    await owe(a, first.id, 1);
    await owe(b, second.id, 2);
  }
  await settle();
  for (const { db } of history.tills) {
    const debts = db
      .many("Customer", { phone: is({ startsWith: "690" }) }, { orderBy: { phone: "asc" } })
      .map(({ name, balanceDueCents }) => [name, balanceDueCents]);
    expect(debts).toEqual([
      ["Fatou", 100],
      ["Moussa", 200],
      ["Awa", 100],
      ["Awa", 200],
      ["Binta", 300],
    ]);
  }
});

test("a till that joins after codes were made on two others receives what comes next", async () => {
  const { id: supplierId } = await a.request("suppliers:create", { token: a.token, supplier: { name: "Grossiste" } });
  await settle();
  const makeCode = ({ request, token, db }: Till) =>
    request("activationCodes:generate", { token, input: { userId: db.get("User", { username: "cleo" }).id } });
  await makeCode(b);
  const { plainCode } = await makeCode(a);
  const till = await openOtherTill();
  onTestFinished(() => till.close());
  const form = { apiUrl: history.cloud.apiUrl, activationCode: plainCode, deviceName: "Caisse 4" };
  await till.request("auth:activateInitialDevice", form);

  await a.request("suppliers:update", { token: a.token, supplierId, supplier: { name: "Moulin" } });
  await settle();
  for (const other of history.tills.slice(2)) await makeCode(other);
  await till.request("cloudApi:syncNow", { token: till.token });
  const unapplied = till.database.many("SyncInbox", { status: is({ in: ["PENDING", "FAILED", "QUARANTINED"] }) });
  // Comparing the mapped rows instead of their count makes a failure name the changes that got
  // stuck, with their errors.
  expect(unapplied.map(({ changeType, lastError }) => [changeType, lastError])).toEqual([]);
  expect(till.database.get("Supplier", { id: supplierId }).name).toBe("Moulin");

  // Its own first account, which nobody but this test has used, stays there when it sends others.
  till.database.update("User", { isRootSuperAdmin: true }, { lastLoginAt: null });
  const { id: roleId } = till.database.get("Role", { name: "CASHIER" });
  const user = { username: "nadia", fullName: "Nadia", password, roleId };
  await till.request("users:create", { token: till.token, user });
  await syncTill(till);
  await settle();
  // Both names are looked up on a. The root account of the joined till must not have come along,
  // while nadia, who was created there later, must have arrived exactly once.
  const { username } = till.database.get("User", { isRootSuperAdmin: true });
  expect([username, "nadia"].map((name) => a.db.count("User", { username: name }))).toEqual([0, 1]);
}, 300_000);

test("tills that join later agree with one that had a shop of its own, also with a code of that one", async () => {
  const makeCode = async ({ request, token }: Pick<Till, "request" | "token">, db: DatabaseClient) => {
    const input = { userId: db.get("User", { username: "cleo" }).id };
    return (await request("activationCodes:generate", { token, input })).plainCode;
  };
  // The first till fills a shop of its own before it connects. The second joins with a code from
  // a, and the last with a code made on the first.
  const tills = await Promise.all([openOtherTill(), openOtherTill(), openOtherTill()]);
  const [first, later, last] = tills;
  onTestFinished(() => Promise.all(tills.map((till) => till.close())).then(() => {}));
  const owner = { request: first.request, token: await first.signInWith(allPermissionKeys) };
  await openCashDay(owner);
  const product = { name: "Miel", barcode: "2000000000039" };
  // The two shops hold the same barcode on separately created products, and only the one on a has
  // an image.
  const { id: sharedId } = await addProduct(a, { ...product, imageData: pngDataUrl("front") });
  const { id: productId } = await addProduct(owner, product);
  await sell(owner, [{ productId, quantity: 1 }]);
  const modules = parseStoredModules(a.db.get("CloudConnectionSettings", {}).modulesJson);
  const { apiUrl } = history.cloud;
  const settings = { enabled: true, apiUrl, activationCode: await makeCode(a, a.db), modules };
  await owner.request("cloudApi:updateSettings", { token: owner.token, settings });
  await settle();

  const form = { apiUrl, activationCode: await makeCode(a, a.db), deviceName: "Caisse 5" };
  await later.request("auth:activateInitialDevice", form);
  const { id } = await sell(owner, [{ productId, quantity: 1 }]);
  await settle();
  for (const till of [first, later, first, later]) await syncTill(till);
  expect(later.database.count("Sale", { id })).toBe(1);

  // What came before its record is tried again after a while.
  await first.setTime(new Date(Date.now() + 3_600_000));
  await new Till("first", first).inside.tick();
  await first.setTime(null);
  const lastForm = { apiUrl, activationCode: await makeCode(owner, first.database), deviceName: "Caisse 6" };
  await last.request("auth:activateInitialDevice", lastForm);
  await syncTill(first);
  await settle();
  // Passing the id changes the existing product of a. The last till joined while the image was
  // still the front one, so finding the back one there proves that a later image reaches it too.
  await addProduct(a, { ...product, id: sharedId, imageData: pngDataUrl("back") });
  await settle();
  await syncTill(last);
  const { imagePath } = last.database.get("Product", { barcode: product.barcode });
  expect(imageLabelOf(last.database, imagePath)).toBe("back");
}, 300_000);

test("a code for a new till is made while another one sells for cash", async () => {
  const { id: productId } = await addProduct(a, { name: "Lait" });
  await settle();
  const sellForCash = async () => {
    const { id: saleId } = await sell(b, [{ productId, quantity: 1 }]);
    await b.request("peripherals:completeSale", { token: b.token, saleId });
    await b.inside.tick();
  };
  // The cash day as the cloud has it then comes from the other till, and the first one sends its own again.
  await sellForCash();
  await settle();
  const { cloud } = history;
  // Here b sells after the push of a has arrived but before the cloud serves it. That push is thus
  // handled against a state that a has not seen yet.
  cloud.failNext("/sync/push", async (serve) => {
    await sellForCash();
    return serve();
  });
  const input = { userId: a.db.get("User", { username: "cleo" }).id };
  const { plainCode } = await a.request("activationCodes:generate", { token: a.token, input });

  const till = await openOtherTill();
  onTestFinished(() => till.close());
  const form = { apiUrl: cloud.apiUrl, activationCode: plainCode, deviceName: "Caisse 4" };
  await till.request("auth:activateInitialDevice", form);
  // The second cash sale was made while the code was being created. The counts match only if the
  // new till received that one as well.
  expect(till.database.count("Sale")).toBe(b.db.count("Sale"));
});
