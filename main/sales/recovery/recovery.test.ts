/*
 * Runs the cart recovery requests of a test shop from end to end and checks what they leave in the
 * database, in the recovery directory and in the quarantine. One shop and its database serve all
 * the tests, while the user, the product and the recovery directory are renewed for each of them.
 * The helpers send the requests as the current user. A ticket's revision goes up with each
 * accepted write, so the tests state exact revisions to prove which writes took place. Crashes and
 * full disks are produced through the store's fault injector, through spies, or by writing a
 * half-finished record directly.
 */
import { randomUUID } from "node:crypto";
import { readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { Row } from "../../../schema/tables.ts";
import { storageTroubles } from "../../../shared/runtime/storage-trouble.ts";
import type { CartRecoveryRecordView } from "../../../shared/sales/cart-recovery.ts";
import { type CartRecoveryDraft, saleInputFromDraft } from "../../../shared/sales/cart-recovery-draft.ts";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertProduct } from "../../../test/fixtures/products.ts";
import { draftOf } from "../../../test/fixtures/sales.ts";
import { openSession } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { getRecoveryDirectory } from "../../runtime/profile.ts";
import { saleRequestHash } from "../checkout/sale-input.ts";
import { acquireCartRecoveryDatabaseRestoreLock } from "./locks.ts";
import { createEmptyRecoveryRecord } from "./record.ts";
import { defaultStore } from "./record-store.ts";
import type { FileStep } from "./recovery-directory.ts";

let shop: TestShop;
/**
 * The request helpers read this at the time of the call, so a test changes user by assigning
 * another token.
 */
let token: string;
let rice: Row<"Product">;
/**
 * The function itself, not its result: the client is asked for at each use, and nothing is opened
 * while the module loads.
 */
const db = getDatabaseClient;

// The cash day is shared by all the tests. One that closes it must leave another one open, as
// startNextCashDay does.
beforeAll(async () => {
  shop = await openTestShop();
  await openCashDay(shop);
});
// A product of its own gives each test an untouched stock of 5, and lets salesOfRice count the
// sales of that test alone.
beforeEach(() => {
  token = shop.signInWith(["sales.create"]);
  rice = insertProduct({ name: "Riz", salePriceCents: 1000, stockQuantity: 5 });
});
// A fault, a spy or a set clock left behind would break the next test. Removing the whole
// directory takes the quarantine with it, so quarantineReasons reports only what the running test
// has caused.
afterEach(() => {
  defaultStore.faultInjector = undefined;
  vi.restoreAllMocks();
  shop.setTime(null);
  rmSync(getRecoveryDirectory(), { recursive: true, force: true });
});
afterAll(() => shop.close());

type Ticket = Pick<CartRecoveryRecordView, "draftId" | "revision">;
/**
 * Picks just the two fields, so a test can pass a whole record, or a copy of it with another
 * revision to play a caller that is behind.
 */
const named = ({ draftId, revision }: Ticket) => ({ draftId, expectedRevision: revision });
const emptyDraft = () => draftOf(rice, 1, { items: [] });
const saveOver = (ticket: Ticket, draft: CartRecoveryDraft) =>
  shop.request("recovery:saveDraft", { token, input: { ...named(ticket), draft } });
/**
 * Without a draftId the request asks for a new ticket, and is refused while another one is active.
 * The cast hides that an empty draft gives null.
 */
const save = async (draft = draftOf(rice)) =>
  (await shop.request("recovery:saveDraft", { token, input: { draft } })) as CartRecoveryRecordView;
const suspend = (ticket: Ticket, durationMinutes = 60) =>
  shop.request("recovery:suspend", { token, input: { ...named(ticket), durationMinutes } });
/**
 * The default sale gets a new UUID at each call, so two calls for one ticket are two rival
 * submissions and not the same one repeated.
 */
const submit = (ticket: CartRecoveryRecordView, sale = saleInputFromDraft(ticket.draft, randomUUID())) =>
  shop.request("recovery:submit", { token, input: { ...named(ticket), sale } });
/**
 * The type parameter keeps the literal name of the action, so the answer has the type of that one
 * request: retry, for instance, gives a recovery and a sale.
 */
const ask = <Action extends "restore" | "retry" | "resumeForEdit" | "acknowledgeCompleted" | "discard">(
  action: Action,
  ticket: Ticket,
) => shop.requestUnchecked(`recovery:${action}`, { token, input: named(ticket) });
const available = () => shop.request("recovery:getAvailable", { token });
const salesOfRice = () => db().count("SaleItem", { productId: rice.id });
/**
 * The reason stands between the "Z-" that ends the time and the next hyphen:
 * "2025-04-01T09-00-00-000Z-CARDINALITY_CONFLICT-<uuid>.recovery" gives CARDINALITY_CONFLICT. The
 * set is needed because archiving a ticket moves each of its generations, all under the same
 * reason. A name of another form gives undefined, which fails the comparison.
 */
const quarantineReasons = () => [
  ...new Set(
    readdirSync(path.join(getRecoveryDirectory(), "quarantine")).map((name) => /Z-([A-Z_]+)-/.exec(name)?.[1]),
  ),
];

/**
 * Closing comes first and can be refused while a submission is pending. The old day then stays
 * open and no new one is started.
 */
async function startNextCashDay(): Promise<string> {
  await closeCashDay(shop);
  return (await openCashDay(shop)).id;
}

/** The disk is full from the given write on, counted from 1. */
function failFromWrite(first: number): void {
  // Each write reaches before_temp_open once, so counting that step counts the writes from this
  // call on. With 2, the first write passes and the second and all later ones fail, until the test
  // clears the injector. The error is thrown before the temporary file exists, and its code is
  // what lets the refusal name a full disk.
  let writes = 0;
  defaultStore.faultInjector = (step: FileStep) => {
    if (step === "before_temp_open" && ++writes >= first) {
      throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
    }
  };
}

/** A ticket as a crash leaves it between the intent and its outcome, with or without its sale. */
async function interruptedSubmission({ sold }: { sold: boolean }) {
  // The draft is saved at revision 1 and the intent makes it 2, which is the revision of the
  // returned record. The intent goes straight to the store, because a real submission would go on
  // to its outcome.
  const { draftId, revision, draft } = await save();
  const frozenSale = saleInputFromDraft(draft, randomUUID());
  const intent = { frozenSale, clientRequestId: frozenSale.clientRequestId, requestHash: saleRequestHash(frozenSale) };
  const record = await defaultStore.update(draftId, revision, () => ({ state: "SUBMITTING", ...intent }));
  // The sale is made under the same key and content as the intent, and the ticket is not told. It
  // stays SUBMITTING, and only the key links the two.
  if (sold) await shop.request("sales:create", { token, sale: frozenSale });
  return record;
}

describe("a draft", () => {
  test("is saved by its owner at the revision last seen, and removed when it is emptied", async () => {
    expect(await save(emptyDraft())).toBeNull();
    const first = await save();
    // The ticket after the next save. `first` stays at revision 1, so both of its later uses are
    // out of date, the one that would empty the ticket included.
    const second = { ...first, revision: 2 };
    expect(await saveOver(first, draftOf(rice, 2))).toMatchObject({ revision: 2, draft: { items: [{ quantity: 2 }] } });

    await expect(saveOver(first, draftOf(rice))).rejects.toThrow("RECOVERY_REVISION_CONFLICT");
    await expect(saveOver(first, emptyDraft())).rejects.toThrow("RECOVERY_REVISION_CONFLICT");
    await expect(save()).rejects.toThrow("RECOVERY_ACTIVE_DRAFT_EXISTS: Un autre panier de reprise est déjà actif.");
    expect(await saveOver(second, emptyDraft())).toBeNull();
    expect((await available()).active).toBeNull();
  });

  test("leaves an audit entry for the money that is taken off it, however that is done", async () => {
    // The two amounts differ on purpose: what counts as money on the ticket is the amount
    // received, not the part that pays for the sale.
    const cash = (amountCents: number, receivedAmountCents: number) =>
      draftOf(rice, 1, { payments: [{ method: "CASH", amountCents, receivedAmountCents }] });
    const { draftId } = await save(cash(1000, 5000));
    const removed = () =>
      auditRowsOf(draftId).map(({ action, metadata }) => [action, (metadata as { amountCents: number }).amountCents]);
    // The ticket has become cheaper: there is more change, and the same money.
    await saveOver({ draftId, revision: 1 }, cash(800, 5000));
    expect(removed()).toEqual([]);
    // The money received drops from 5000 to 2000, which records 3000. The discard then takes off
    // the remaining 2000.
    await saveOver({ draftId, revision: 2 }, cash(1000, 2000));
    await ask("discard", { draftId, revision: 3 });
    const action = "payments.removed_from_ticket";
    expect(removed()).toEqual([
      [action, 3000],
      [action, 2000],
    ]);

    const emptied = await save();
    await saveOver(emptied, emptyDraft());
    expect(auditRowsOf(emptied.draftId)).toMatchObject([{ action, metadata: { method: "CASH", amountCents: 1000 } }]);
  });

  test("does not exist for another user", async () => {
    // The revision is wrong as well. Getting RECOVERY_NOT_FOUND and not a revision conflict shows
    // that the owner is checked first, so another user can't learn that the ticket exists.
    const stale = { ...(await save()), revision: 9 };
    token = shop.signInWith(["sales.create"]);
    const actions = ["restore", "retry", "resumeForEdit", "acknowledgeCompleted", "discard"] as const;
    const requests = [
      saveOver(stale, stale.draft),
      suspend(stale),
      submit(stale),
      ...actions.map((one) => ask(one, stale)),
    ];

    await Promise.all(requests.map((request) => expect(request).rejects.toThrow("RECOVERY_NOT_FOUND")));
    expect((await available()).active).toBeNull();
  });

  test("moves to the next cash day, in whatever way it goes on", async () => {
    // Suspending the first ticket makes room for a second active one, which in turn blocks the
    // restore of the first.
    const suspended = await suspend(await save());
    const draft = await save();
    await expect(ask("restore", suspended)).rejects.toThrow("Un panier actif existe déjà.");
    await closeCashDay(shop);
    await expect(saveOver(draft, draft.draft)).rejects.toThrow("Ouvrez la caisse avant de sauvegarder un panier.");
    await expect(submit(draft)).rejects.toThrow("La session de caisse de ce panier est fermée.");
    expect((await available()).active).toMatchObject({ status: "READY", conflicts: [] });

    const { id: secondDay } = await openCashDay(shop);
    // The save and the submission refused while the till was closed have changed nothing, so the
    // ticket is still accepted at its old revision.
    const saved = await saveOver(draft, draft.draft);
    expect(saved).toMatchObject({ state: "DRAFT", cashSessionId: secondDay });
    const thirdDay = await startNextCashDay();
    const { recovery, sale } = await submit(saved as CartRecoveryRecordView);
    expect([recovery.cashSessionId, sale.cashSessionId]).toEqual([thirdDay, thirdDay]);
    // A completed ticket stays the active one until it is acknowledged. Without this step the
    // restore would be refused again.
    await ask("acknowledgeCompleted", recovery);
    expect(await ask("restore", suspended)).toMatchObject({ state: "DRAFT", cashSessionId: thirdDay, expiresAt: null });
  });

  test("that is suspended until the end of the day expires at local midnight, unless it holds money", async () => {
    // A date and time without an offset is read as local time, so this is midnight where the test
    // runs.
    const midnight = new Date("2025-04-01T00:00");
    shop.setTime(new Date("2025-03-31T23:59:30"));
    token = shop.signInWith(["sales.create"]);
    // The default draft holds cash, so this ticket gets no expiry although a duration is asked
    // for. The next draft has its payments removed and can expire.
    const paid = await suspend(await save());
    const draft = await save(draftOf(rice, 1, { payments: [] }));
    await expect(suspend(draft, 59)).rejects.toThrow("VALIDATION_ERROR");
    const suspended = await shop.request("recovery:suspend", {
      token,
      input: { ...named(draft), untilEndOfDay: true },
    });
    expect(suspended.expiresAt).toBe(midnight.toISOString());
    expect((await available()).suspended).toHaveLength(2);

    // The limit is inclusive: at exactly midnight the ticket has already expired.
    shop.setTime(midnight);
    await expect(ask("restore", suspended)).rejects.toThrow("RECOVERY_EXPIRED");
    shop.setTime(new Date("2025-05-01T09:00"));
    token = shop.signInWith(["sales.create"]);
    expect((await available()).suspended).toEqual([]);
    // Only its cashier is told what was on it.
    token = openSession(paid.userId);
    const ends = (await available()).suspended.map(({ record }) => record.expiresAt);
    // The default sort compares as text, and null becomes "null", which comes after a time that
    // starts with a digit.
    expect(ends.toSorted()).toEqual([midnight.toISOString(), null]);
    // An expired ticket can no longer be restored, but it can still be discarded.
    for (const ticket of [suspended, paid]) await ask("discard", ticket);
    expect(readdirSync(getRecoveryDirectory())).toEqual(["quarantine"]);
  });
});

describe("a submission", () => {
  test("becomes one sale, whatever else the till sends meanwhile", async () => {
    const draft = await save();
    // The three requests are sent without waiting. The first submission takes the ticket from 1 to
    // 2 for the intent and to 3 for the outcome. The second still expects 1. The discard expects
    // 2, the revision of the intent, and would match if it could slip in between the two writes.
    const [first, second, discard] = await Promise.allSettled([
      submit(draft),
      submit(draft),
      ask("discard", { ...draft, revision: 2 }),
    ]);
    const refused = { reason: { message: expect.stringContaining("RECOVERY_REVISION_CONFLICT") } };
    const completed = { ...draft, revision: 3 };

    expect(first).toMatchObject({
      value: { recovery: { state: "COMPLETED", revision: 3 }, sale: { totalCents: 1000 } },
    });
    expect([second, discard]).toMatchObject([refused, refused]);
    // Emptying a completed ticket changes nothing and gives it back at the same revision, whereas
    // saving items over it is refused.
    expect(await saveOver(completed, emptyDraft())).toMatchObject({ state: "COMPLETED", revision: 3 });
    await expect(saveOver(completed, draft.draft)).rejects.toThrow("Ce panier n’est plus modifiable.");
    await expect(ask("discard", completed)).rejects.toThrow("Utilisez la confirmation de vente enregistrée.");
    expect((await available()).active).toMatchObject({ status: "COMPLETED", sale: { totalCents: 1000 } });
    expect(await ask("acknowledgeCompleted", completed)).toEqual({ ok: true });
    expect([salesOfRice(), (await available()).active]).toEqual([1, null]);
  });

  test("must be the sale of the saved draft, under a UUID", async () => {
    const draft = await save();
    const sale = saleInputFromDraft(draft.draft, randomUUID());

    await expect(submit(draft, { ...sale, clientRequestId: "sale-1" })).rejects.toThrow("La clé de soumission");
    for (const other of [{ customerId: undefined }, { globalDiscountCents: 1 }]) {
      await expect(submit(draft, { ...sale, ...other })).rejects.toThrow("La vente ne correspond plus au panier");
    }
    // Still at revision 1: these refusals come before the intent is written.
    expect((await available()).active?.record.revision).toBe(1);
  });

  test("that the sale refuses is a draft again", async () => {
    // Six are asked for and five are in stock. The save, the intent and the return to a draft make
    // revision 3, and the key is dropped with the failed attempt.
    await expect(submit(await save(draftOf(rice, 6)))).rejects.toThrow("STOCK_INSUFFICIENT");
    expect((await available()).active?.record).toMatchObject({ state: "DRAFT", revision: 3, clientRequestId: null });
  });

  test("is refused when it comes to another total than the till has shown", async () => {
    await expect(submit(await save(draftOf(rice, 1, { observedTotalCents: 900 })))).rejects.toThrow(
      "SALE_TOTAL_CHANGED",
    );
    expect([salesOfRice(), (await available()).active?.record.state]).toEqual([0, "DRAFT"]);
  });

  test.each([
    [1, "READY", 0],
    [2, "COMPLETED", 1],
  ])("whose write number %i meets a full disk is %s afterwards", async (write, status, sales) => {
    // Saved before the fault is set, so this write isn't counted. Write 1 is then the intent: it
    // fails before anything is sold. Write 2 is the outcome: the sale is already committed and
    // only the ticket is behind.
    const draft = await save();
    failFromWrite(write);
    await expect(submit(draft)).rejects.toThrow(`RECOVERY_PERSISTENCE_REQUIRED: ${storageTroubles.full}`);
    // Reading the tickets has to record the outcome first, which needs a write. It fails while the
    // disk is full and succeeds once the fault is cleared.
    if (sales > 0) await expect(available()).rejects.toThrow("RECOVERY_RECONCILIATION_FAILED");
    defaultStore.faultInjector = undefined;

    expect([(await available()).active?.status, salesOfRice()]).toEqual([status, sales]);
  });

  test("that fails after its commit is completed, not made editable", async () => {
    const draft = await save();
    const read = db().get.bind(db());
    // Bound before the spy takes its place, so the mock can pass on the calls that are not meant
    // to fail.
    const one = db().one.bind(db());
    const failOnce = vi.spyOn(db(), "one").mockImplementation((table, where, reading) => {
      // Only a read of a sale by its id, outside a transaction, is made to fail, which places the
      // error after the commit. The spy removes itself before it throws, so the reads that follow
      // work.
      if (table !== "Sale" || !("id" in where) || db().inTransaction) return one(table, where, reading);
      failOnce.mockRestore();
      throw new Error("disk I/O error");
    });
    const { recovery, sale } = await submit(draft);

    // Shows that the failure did happen: if no such read had been made, the spy would still be in
    // place.
    expect(vi.isMockFunction(db().one)).toBe(false);
    expect([recovery.state, sale.id]).toEqual(["COMPLETED", read("SaleItem", { productId: rice.id }).saleId]);
  });

  test("holds a restore back until it has ended, and then the restore holds every request back", async () => {
    // Not awaited, so that the lock is asked for while the submission is running. The lock is
    // granted only after it has ended, which is why the sale can be counted straight away.
    const submission = submit(await save());
    const release = await acquireCartRecoveryDatabaseRestoreLock();

    expect(salesOfRice()).toBe(1);
    await expect(shop.request("recovery:getAvailable", { token: "" })).rejects.toThrow(
      "verrouillée pendant la restauration",
    );
    // A second restore is refused at once and does not wait its turn.
    await expect(acquireCartRecoveryDatabaseRestoreLock()).rejects.toThrow("déjà en cours");
    release();
    expect((await available()).active?.record).toEqual((await submission).recovery);
  });
});

describe("an interrupted submission", () => {
  test.each([
    ["discard", "RECOVERY_ALREADY_COMPLETED: Cette vente est déjà enregistrée."],
    ["resumeForEdit", "RECOVERY_ALREADY_COMPLETED: Cette vente a déjà été enregistrée sous la référence TV-"],
  ] as const)("that was sold refuses %s and is completed", async (action, refusal) => {
    const record = await interruptedSubmission({ sold: true });
    await expect(ask(action, record)).rejects.toThrow(refusal);
    // Read from the store, with no other request in between, so it is the refused action itself
    // that has completed the ticket.
    expect((await defaultStore.readAll()).records).toMatchObject([{ state: "COMPLETED" }]);
  });

  test("that was sold lets the day close, and a retry then reads its sale back", async () => {
    const record = await interruptedSubmission({ sold: true });
    await startNextCashDay();
    // Closing the day has completed the ticket, which took it from revision 2 to 3. The retry
    // therefore finds a finished sale and must not make a second one.
    const { recovery, sale } = await ask("retry", { ...record, revision: 3 });
    expect([recovery.saleId, salesOfRice()]).toEqual([sale.id, 1]);
  });

  test("that was not sold keeps the day open until it is discarded", async () => {
    const record = await interruptedSubmission({ sold: false });
    await expect(closeCashDay(shop)).rejects.toThrow("RECOVERY_SUBMISSION_PENDING");
    await ask("discard", record);
    await startNextCashDay();
    // The intent is kept in the quarantine, not deleted as a plain draft would be.
    expect([quarantineReasons(), salesOfRice()]).toEqual([["SUBMISSION_DISCARDED"], 0]);
  });

  test("is copied for editing, and stays the only ticket when the disk fails meanwhile", async () => {
    const record = await interruptedSubmission({ sold: false });
    // The first failure hits the write of the copy, so the original has not been touched.
    failFromWrite(1);
    await expect(ask("resumeForEdit", record)).rejects.toThrow("RECOVERY_PERSISTENCE_REQUIRED");
    defaultStore.faultInjector = undefined;
    // The second failure comes after the copy was written, when the original is to be archived.
    // The copy must be taken back, or two tickets would stand for one cart. The spy rejects only
    // once, so the third attempt goes through.
    vi.spyOn(defaultStore, "archive").mockRejectedValueOnce(new Error("EIO"));
    await expect(ask("resumeForEdit", record)).rejects.toThrow("INTERNAL_ERROR");
    expect((await defaultStore.readAll()).records).toEqual([record]);

    const copy = await ask("resumeForEdit", record);
    expect(copy).toMatchObject({ state: "DRAFT", revision: 1, clientRequestId: null, draft: record.draft });
    expect(await available()).toMatchObject({ active: { record: copy }, quarantined: false });
    expect(quarantineReasons()).toEqual(["SUBMISSION_REPLACED_FOR_EDIT"]);
  });

  test.each<[string, (sale: Row<"Sale">) => void]>([
    [
      "another user",
      ({ id }) => db().update("Sale", { id }, { userId: db().get("User", { isRootSuperAdmin: true }).id }),
    ],
    ["no request hash", ({ id }) => db().update("AuditLog", { entityId: id }, { metadata: "[]" })],
  ])("is quarantined when the sale under its key has %s", async (_, alter) => {
    const { clientRequestId } = await interruptedSubmission({ sold: true });
    // The fallback only satisfies the type, since the key of a record may be null. Here the intent
    // has set it.
    alter(db().get("Sale", { clientRequestId: clientRequestId ?? "" }));

    await expect(available()).rejects.toThrow(/La reprise de cette vente est bloquée\. Référence support : [\w-]{36}$/);
    // The ticket blocks one request only: once it is in the quarantine, the next one succeeds and
    // shows no active ticket.
    expect([(await available()).active, quarantineReasons()]).toEqual([null, ["RECOVERY_PAYLOAD_MISMATCH"]]);
  });
});

describe("the available tickets", () => {
  test("keep only the active one that changed last", async () => {
    const older = await save();
    // The clock moves on by a second so that the two tickets differ in age. The second one is
    // created through the store because the save request refuses another active ticket.
    shop.setTime(new Date(now().getTime() + 1000));
    const { draftId } = await defaultStore.create(createEmptyRecoveryRecord(older, older, older.draft));

    expect(await available()).toMatchObject({
      active: { record: { draftId } },
      quarantined: true,
      correlationId: expect.any(String),
    });
    expect(quarantineReasons()).toEqual(["CARDINALITY_CONFLICT"]);
  });

  test("warn of a price that changed, on the line and on the total", async () => {
    // Two at 1000 make the 2000 observed. At 1100 the total becomes 2200, so the unit price and
    // the total each give a warning. The observed tax of 5 matches no real tax and gives the
    // third.
    await save(draftOf(rice, 2, { observedTotalCents: 2000, observedTaxTotalCents: 5 }));
    db().update("Product", { id: rice.id }, { salePriceCents: 1100 });
    const warning = (code: string, previousValueCents: number, currentValueCents: number) => ({
      code,
      severity: "WARNING",
      previousValueCents,
      currentValueCents,
    });
    const { active } = await available();

    expect(active).toMatchObject({ status: "READY", products: [{ id: rice.id, salePriceCents: 1100 }] });
    // Compared in order: the lines come first, then the tax, then the total.
    expect(active?.conflicts).toEqual([
      { ...warning("PRICE_CHANGED", 1000, 1100), productId: rice.id, variantId: null },
      warning("TAX_CHANGED", 5, 0),
      warning("PRICE_CHANGED", 2000, 2200),
    ]);
  });

  const line = (productId: string, quantity = 1, variantId?: string) => ({
    productId,
    variantId,
    quantity,
    discountCents: 0,
    observedUnitPriceCents: 100,
  });
  const fromAccounts = (creditCents: number, loyaltyCents: number): Partial<CartRecoveryDraft> => ({
    customerId: "awa",
    payments: [
      { method: "CUSTOMER_CREDIT", amountCents: creditCents },
      { method: "LOYALTY_POINTS", amountCents: loyaltyCents },
    ],
  });
  // These rows stay in the shared database, so their fixed ids can be inserted only once. Awa can
  // still owe 700 - 200 = 500, and her 10 points cover 1000. CARD is in the enabled list while
  // MOBILE_MONEY is not, which separates an unavailable method from a disabled one.
  beforeAll(() => {
    insertProduct({ id: "soap", stockQuantity: 1 });
    insertProduct({ id: "retired", active: false, stockQuantity: 1 });
    insertProduct({ id: "cut", kind: "SERVICE" });
    insertProduct({ id: "shirt" }, [{ id: "old", active: false, stockQuantity: 1 }]);
    insertCustomer({ id: "awa", creditLimitCents: 700, balanceDueCents: 200, loyaltyPoints: 10 });
    insertCustomer({ id: "gone", active: false });
    db().update("CompanySettings", {}, { enabledPaymentMethods: '["CASH","CARD","CUSTOMER_CREDIT","LOYALTY_POINTS"]' });
  });

  // The codes are compared exactly, so each row also shows what is not reported. The two soap
  // lines exceed the stock of 1 and give one conflict, and the service has no stock to run out of.
  // The account rows go one cent over a single limit and exactly meet the other: 501 with 1000,
  // then 500 with 1001. The unknown promotion code is not reported beside missing products, only
  // when the items are sound.
  test.each<[string[], Partial<CartRecoveryDraft>]>([
    [["PRODUCT_DELETED", "PRODUCT_INACTIVE"], { items: [line("nothing"), line("retired")], promotionCode: "NOPE" }],
    [["VARIANT_DELETED", "VARIANT_INACTIVE"], { items: [line("shirt", 1, "nothing"), line("shirt", 1, "old")] }],
    [["STOCK_INSUFFICIENT"], { items: [line("soap", 2), line("soap", 3), line("cut", 9)] }],
    [["PAYMENT_METHOD_UNAVAILABLE"], { selectedPaymentMethod: "CARD" }],
    [["PAYMENT_METHOD_DISABLED"], { selectedPaymentMethod: "MOBILE_MONEY" }],
    [["CUSTOMER_DELETED"], { customerId: "nobody" }],
    [["CUSTOMER_INACTIVE"], { customerId: "gone" }],
    [["CUSTOMER_CREDIT_INSUFFICIENT"], fromAccounts(501, 1000)],
    [["CUSTOMER_LOYALTY_INSUFFICIENT"], fromAccounts(500, 1001)],
    [["PROMOTION_INVALID"], { promotionCode: "NOPE" }],
  ])("are blocked by %s", async (codes, draft) => {
    await save(draftOf(rice, 1, draft));
    const { active } = await available();
    expect([active?.status, active?.conflicts.map(({ code }) => code)]).toEqual(["BLOCKED", codes]);
  });
});
