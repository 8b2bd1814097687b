/*
 * Exercises cash operations through the shop's request channel, from recording and replay to
 * cancellation and the control list. The tests share one shop and its users, but each starts with
 * a fresh cash day holding 10000 cents. Rows of earlier tests stay in the database, so lists are
 * read for the current day or filtered by its id. The helpers send a valid request by default, and
 * each test changes just the fields it is about.
 */
import { randomUUID } from "node:crypto";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { closeCashDay, openCashDay } from "../../../test/fixtures/cash-day.ts";
import { addUserWith, pin } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { CashOperationInput } from "./operation-payloads.ts";

let shop: TestShop;
/**
 * Set anew before each test, so helpers must read it when called and not when the file loads.
 */
let cashSessionId: string;
beforeAll(async () => {
  shop = await openTestShop();
  const sensitive = ["cash_operations.create_withdrawal", "cash_operations.create_correction"] as const;
  // Three kinds of user: one who may approve, one with the operation permissions but not the right
  // to approve, and one with that right but no cash permission.
  addUserWith("Awa", ["security.manager_approve", "cash_operations.cancel", ...sensitive]);
  addUserWith("sans-validation", ["cash_operations.cancel", ...sensitive]);
  addUserWith("sans-caisse", ["security.manager_approve"]);
});
beforeEach(async () => {
  // Closes the day that the previous test left open before a new one is opened.
  await closeCashDay(shop);
  cashSessionId = (await openCashDay(shop, 10_000)).id;
});
afterAll(() => shop.close());

const approval = { managerUsername: "Awa", managerPin: pin };
const create = (operation: Partial<CashOperationInput>, token = shop.token) =>
  shop.request("cashOperations:create", {
    token,
    operation: { type: "DEPOSIT", amountCents: 500, reason: "Monnaie", ...operation },
  });
/**
 * Confirms the opening balance of 10000. A test that has already moved cash must pass the new
 * balance, or the request is refused. Each call makes a new client request id; to test a replay,
 * keep the returned object and send it again.
 */
const withdrawal = (changes: Partial<CashOperationInput> = {}): Partial<CashOperationInput> => ({
  type: "WITHDRAWAL",
  clientRequestId: randomUUID(),
  cashSessionId,
  expectedCashCents: 10_000,
  ...approval,
  ...changes,
});
const cancel = (operationId: string, manager = approval) =>
  shop.request("cashOperations:cancel", { token: shop.token, input: { operationId, reason: "Erreur", ...manager } });
const current = () => shop.request("cashOperations:listCurrentSession", { token: shop.token });
const expectedCash = async () => (await current()).cashSession?.expectedCashCents;

test("each type moves the expected cash its own way, and only a withdrawal is held to it", async () => {
  // Takes exactly what is there, the largest withdrawal allowed. The blank note must be stored as
  // null.
  const all = await create(withdrawal({ amountCents: 10_000, note: " " }));
  expect(all).toMatchObject({ signedAmountCents: -10_000, note: null, approvedByName: "Awa", status: "ACTIVE" });
  expect(auditRowsOf(all.id)).toMatchObject([
    {
      action: "cash_operation.created",
      after: { operationId: all.id, signedAmountCents: -10_000 },
      metadata: { approvalMode: "MANAGER_PIN", expectedCashBeforeCents: 10_000, expectedCashAfterCents: 0 },
    },
  ]);
  // An explicit null direction must be accepted just like a missing one.
  await create({ direction: null });
  await create({});
  // The drawer holds 1000 by now, yet an expense of 3000 goes through: only withdrawals are
  // compared with the expected cash.
  await create({ type: "EXPENSE", amountCents: 3000 });
  const correction = await create({ type: "CORRECTION", direction: "INCREASE", amountCents: 70, ...approval });
  expect(auditRowsOf(correction.id)).toMatchObject([{ action: "cash_operation.correction_created" }]);

  const { cashSession, operations, summary } = await current();
  // 10000 - 10000 + 500 + 500 - 3000 + 70 = -1930. The net impact below leaves out the opening
  // 10000, which gives -11930.
  expect(cashSession).toMatchObject({ id: cashSessionId, expectedCashCents: -1930 });
  expect(operations.map(({ signedAmountCents }) => signedAmountCents)).toEqual([70, -3000, 500, 500, -10_000]);
  expect(summary).toMatchObject({ count: 5, totalDepositsCents: 1000, netImpactCents: -11_930 });
  expect(await shop.request("cashOperations:summaryCurrentSession", { token: shop.token })).toEqual(summary);
});

// The requests are functions because this table is built while the file loads, before beforeEach
// has set the cash session id that withdrawal() reads.
test.each<[string, () => Partial<CashOperationInput>]>([
  ["VALIDATION_ERROR", () => ({ amountCents: 0 })],
  ["CASH_OPERATION_CONFIRMATION_REQUIRED", () => withdrawal({ expectedCashCents: undefined })],
  ["CASH_OPERATION_DIRECTION_REQUIRED", () => ({ type: "CORRECTION", ...approval })],
  ["CASH_OPERATION_DIRECTION_NOT_ALLOWED", () => ({ direction: "INCREASE" })],
  ["MANAGER_APPROVAL_REQUIRED", () => ({ type: "CORRECTION", direction: "DECREASE" })],
  ["MANAGER_PERMISSION_MISSING", () => withdrawal({ managerUsername: "sans-caisse" })],
  ["CASH_SESSION_CHANGED", () => withdrawal({ cashSessionId: "yesterday" })],
  ["CASH_OPERATION_INSUFFICIENT_CASH", () => withdrawal({ amountCents: 10_001, expectedCashCents: 20_000 })],
  ["CASH_OPERATION_BALANCE_CHANGED", () => withdrawal({ expectedCashCents: 0 })],
])("%s records nothing", async (code, operation) => {
  await expect(create(operation())).rejects.toThrow(code);
  // The day is new for each case, so an empty list shows that the refused request left no row.
  expect((await current()).operations).toEqual([]);
});

test("each type has its own permission, and all need an open cash day", async () => {
  const token = shop.signInWith(["cash_operations.create_deposit"]);
  await create({}, token);
  await expect(create({ type: "EXPENSE" }, token)).rejects.toThrow("FORBIDDEN");
  await closeCashDay(shop);
  // The same user could record a deposit a moment ago, so the refusal comes from the closed day
  // and not from the permission.
  await expect(create({}, token)).rejects.toThrow("CASH_SESSION_REQUIRED");
  expect(await current()).toMatchObject({ cashSession: null, operations: [], summary: { cashSessionId: null } });
});

describe("a withdrawal takes the cash once", () => {
  test("sent twice at once, again without the manager, and again after its cancellation", async () => {
    const request = withdrawal();
    // Sent together, so neither can count on the other's row being stored when it starts.
    const [first, second] = await Promise.all([create(request), create(request)]);
    expect(second).toEqual(first);
    // The PIN is not part of the request hash, and a null note or direction equals one left out,
    // so this is still the same request.
    expect(await create({ ...request, managerPin: null, note: null, direction: null })).toEqual(first);
    // One withdrawal of 500 and one audit entry, after three sends.
    expect([await expectedCash(), auditRowsOf(first.id).length]).toEqual([9500, 1]);
    await cancel(first.id);
    // Comes back cancelled: the key stays used, and sending it again does not take the cash a
    // second time.
    expect(await create(request)).toMatchObject({ id: first.id, status: "CANCELLED" });
  });

  test("two withdrawals can't both rely on the same balance", async () => {
    // Two different client request ids, both confirming 10000. Whichever comes second finds 9500.
    // The outcomes are sorted because it doesn't matter which one wins.
    const outcomes = await Promise.allSettled([create(withdrawal()), create(withdrawal())]);
    expect(outcomes.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
    expect(await expectedCash()).toBe(9500);
  });

  test("its key stands for one request of one user", async () => {
    const request = withdrawal();
    const { id } = await create(request);
    await expect(create({ ...request, note: "Autre" })).rejects.toThrow("IDEMPOTENCY_KEY_REUSED");
    const colleague = shop.signInWith(["cash_operations.create_withdrawal"]);
    // The user is part of the operation id, so the colleague's request is a new one and has to
    // confirm the 9500 now left.
    expect((await create({ ...request, expectedCashCents: 9500 }, colleague)).id).not.toBe(id);
    // Removes the stored request hash together with the audit entry, while the operation stays.
    getDatabaseClient().delete("AuditLog", { entityId: id });
    await expect(create(request)).rejects.toThrow("CASH_OPERATION_REPLAY_UNAVAILABLE");
    // 10000 less the two recorded withdrawals of 500; the refused requests took nothing.
    expect(await expectedCash()).toBe(9000);
  });
});

test("a cancellation needs a manager, works once, and only while the cash day is open", async () => {
  const [first, second] = [await create({}), await create({ amountCents: 30 })];
  await expect(cancel(first.id, { ...approval, managerUsername: "sans-validation" })).rejects.toThrow(
    "MANAGER_PERMISSION_MISSING",
  );
  expect(await cancel(first.id)).toMatchObject({ status: "CANCELLED", cancellationReason: "Erreur" });
  // The entry at index 0 is the creation, so the cancellation is at index 1.
  expect(auditRowsOf(first.id)[1]).toMatchObject({
    action: "cash_operation.cancelled",
    before: { status: "ACTIVE" },
    after: { status: "CANCELLED" },
    metadata: { managerApproverId: getDatabaseClient().get("User", { username: "Awa" }).id },
  });
  // The cancelled 500 no longer counts, and the deposit of 30 does.
  expect(await expectedCash()).toBe(10_030);
  await expect(cancel(first.id)).rejects.toThrow("CASH_OPERATION_ALREADY_CANCELLED");
  await expect(cancel("unknown")).rejects.toThrow("NOT_FOUND: Opération caisse introuvable.");
  await closeCashDay(shop);
  // Uses the second operation, which is still active: for the first, the check for an earlier
  // cancellation would answer before the closed day is looked at.
  await expect(cancel(second.id)).rejects.toThrow("CASH_SESSION_CLOSED");
});

test("the control list filters, pages, and sums up all that matches", async () => {
  await create({ amountCents: 1, note: "Banque 100%" });
  await create({ type: "EXPENSE", amountCents: 20 });
  // The balance to confirm is 10000 + 1 - 20 = 9981.
  const { createdAt, cashSessionReference } = await create(withdrawal({ amountCents: 300, expectedCashCents: 9981 }));
  await cancel((await create({ type: "CORRECTION", direction: "DECREASE", amountCents: 4000, ...approval })).id);
  await create({ type: "CORRECTION", direction: "INCREASE", amountCents: 50_000, ...approval });
  const token = shop.signInWith(["cash_control.read"]);
  // Limited to this test's cash day, since the control list also covers earlier days. A filter
  // given by the caller can replace this one.
  const list = (filters: object) => shop.request("cashOperations:list", { token, cashSessionId, ...filters });
  const amounts = async (filters: object) => (await list(filters)).items.map(({ amountCents }) => amountCents);

  // The 4000 is the cancelled correction: impact goes by type and direction whatever the status.
  expect(await amounts({ impact: "NEGATIVE", status: "ALL" })).toEqual([4000, 300, 20]);
  expect(await amounts({ impact: "POSITIVE" })).toEqual([50_000, 1]);
  expect(await amounts({ type: "CORRECTION", status: "ACTIVE" })).toEqual([50_000]);
  expect(await amounts({ minAmountCents: 20, maxAmountCents: 300 })).toEqual([300, 20]);
  // The percent sign is searched for as text and not as a wildcard, so only the deposit with that
  // sign in its note is found.
  expect(await amounts({ search: "%" })).toEqual([1]);
  // Found by the approver's name, in any case of letters; the deposit and the expense had no
  // approver.
  expect(await amounts({ search: "awa" })).toEqual([50_000, 4000, 300]);
  // The reference matches all five, newest first: 50000, 4000 and 300 fill page one, 20 and 1 are
  // left for page two.
  expect(await amounts({ search: cashSessionReference, page: 2, pageSize: 3 })).toEqual([20, 1]);
  // Both bounds include their own moment. Other operations may share that timestamp, so the test
  // only asks that the 300 is among them.
  expect(await amounts({ from: createdAt, to: createdAt })).toContain(300);
  expect(await amounts({ to: "2020-01-01T00:00:00Z" })).toEqual([]);
  expect(await amounts({ userId: "nobody" })).toEqual([]);
  // A page past the end has no items, but the totals still cover all five. The net is 1 - 300 - 20
  // + 50000 = 49681, without the cancelled 4000. The two sensitive ones are the cancelled
  // correction and the active one.
  expect(await list({ page: 9 })).toEqual({
    items: [],
    total: 5,
    page: 9,
    pageSize: 24,
    summary: {
      count: 5,
      activeCount: 4,
      cancelledCount: 1,
      sensitiveCount: 2,
      totalDepositsCents: 1,
      totalWithdrawalsCents: 300,
      totalExpensesCents: 20,
      totalCorrectionsIncreaseCents: 50_000,
      totalCorrectionsDecreaseCents: 0,
      netImpactCents: 49_681,
    },
  });
});
