/*
 * Exercises reading and exporting the audit log through the request channels of a test shop with a
 * real database. The setup writes a few dated entries, and the tests share that one shop, so
 * entries written by one test are still there for the next. The counting tests therefore narrow
 * the list to the setup's entity type. The last table calls the function that derives a result
 * directly, without the shop.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { insertSale } from "../../../test/fixtures/sale-rows.ts";
import { addUser } from "../../../test/fixtures/users.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { writeAuditLog } from "./audit.ts";
import { auditResultFromLog } from "./audit-log.ts";

let shop: TestShop;
let token: string;
let storeId: string;

beforeAll(async () => {
  shop = await openTestShop();
  token = shop.token;
  const awa = addUser("awa.d", { fullName: "Awa Diallo" });
  storeId = awa.storeId;
  const other = getDatabaseClient().insert("Store", { code: "OTHER", name: "Other" });
  // Entries get different days at noon UTC, so their order and the time filters are predictable.
  // Fields in `entry` replace the defaults.
  const write = (day: number, entry: object, store = storeId) => {
    shop.setTime(new Date(Date.UTC(2020, 0, day, 12)));
    writeAuditLog({ storeId: store, action: "TEST_DONE", entityType: "Test", ...entry });
  };
  write(1, { userId: awa.id, entityId: "first", metadata: { result: "partial", reason: "100%" } });
  write(2, { action: "TEST_COMPLETED", metadata: { reason: '=HYPERLINK("x")\nthen; "more", and more' } });
  // The plain 100 would also match a search for "0%" if the percent sign acted as a wildcard.
  write(3, { action: "TEST_SUCCESS", metadata: { amount: 100 } });
  // Belongs to another store, so it must not appear in a list or count below.
  write(4, { entityId: "elsewhere" }, other.id);
  shop.setTime(null);
});
afterAll(() => shop.close());

const list = (filters: object) => shop.request("audit:list", { token, ...filters });
/**
 * Entries added by later tests have other entity types, which keeps the expected totals at three.
 */
const tests = { entityType: "Test" };

test("lists the store's rows, newest first, page by page", async () => {
  const page = await list({ ...tests, pageSize: 2 });
  expect(page).toMatchObject({ total: 3, page: 1, pageSize: 2, totalPages: 2, hasMore: true });
  expect(page.items.map(({ action, result }) => [action, result])).toEqual([
    ["TEST_SUCCESS", "success"],
    ["TEST_COMPLETED", "success"],
  ]);
  // A fractional page is cut to a whole one, so 2.7 reads page 2, which holds the one row left of
  // three.
  const last = await list({ ...tests, pageSize: 2, page: 2.7 });
  expect(last).toMatchObject({
    page: 2,
    hasMore: false,
    items: [{ entityId: "first", userName: "Awa Diallo", result: "partial", createdAt: "2020-01-01T12:00:00.000Z" }],
  });
  // An empty result still has one page, so a viewer can show page 1 of 1.
  expect(await list({ search: "no such text" })).toMatchObject({ items: [], total: 0, totalPages: 1, hasMore: false });
});

// A number out of range moves to the nearest limit, while the text "50" isn't a number and gives
// the default of 100. `limit` counts only without `pageSize`.
test.each([
  [
    { page: -3, pageSize: 300 },
    { page: 1, pageSize: 200 },
  ],
  [{ pageSize: "50" }, { pageSize: 100 }],
  [{ page: 1e308 }, { items: [], hasMore: false }],
  [{ limit: 20 }, { pageSize: 20 }],
  [{ pageSize: 0 }, { pageSize: 1 }],
])("puts the paging %j right", async (paging, expected) => expect(await list(paging)).toMatchObject(expected));

// Both time limits include their own instant: the entry of 2 January is found by `from` and by
// `to`. "part" finds "partial" because a result matches from its beginning. "allo" and "a.d" find
// the acting user by full name and username. The underscore in "T_S" must be literal, since as a
// wildcard it would also match the "TES" in each action.
test.each([
  [{ from: "2020-01-02T12:00:00.000Z" }, 2],
  [{ to: "2020-01-02T12:00:00.000Z", from: "" }, 2],
  [{ action: " completed " }, 1],
  [{ result: "success" }, 1],
  [{ result: "part" }, 1],
  [{ search: "allo" }, 1],
  [{ search: "a.d" }, 1],
  [{ search: "0%" }, 1],
  [{ search: "T_S" }, 1],
  [{ userId: "nobody" }, 0],
])("finds by %j", async (filters, total) => expect((await list({ ...tests, ...filters })).total).toBe(total));

test("entries are found by the number of their sale or return, which old ones lack, and by words without accents", async () => {
  const { id: saleId, userId } = insertSale({ storeId, reference: "TV-MAIN-000042" });
  const { id: returnId } = getDatabaseClient().insert("SaleReturn", {
    saleId,
    userId,
    reference: "RT-MAIN-000007",
    idempotencyKey: "return",
    reason: "Taille",
    refundMethod: "CASH",
    refundAmountCents: 1000,
  });
  const sale = { storeId, entityType: "Sale", entityId: saleId };
  writeAuditLog({ ...sale, action: "sales.cancelled", metadata: { reason: "Erro de digitação" } });
  writeAuditLog({ storeId, entityType: "SaleReturn", entityId: returnId, action: "RETURN_CREATED" });
  const actions = async (search: string) => (await list({ search })).items.map(({ action }) => action);
  // The sale's number finds the cancelled sale and also the return made on it; the newer entry
  // comes first.
  expect(await actions("000042")).toEqual(["RETURN_CREATED", "sales.cancelled"]);
  expect(await actions("rt-main-000007")).toEqual(["RETURN_CREATED"]);
  expect(await actions("digitacao")).toEqual(["sales.cancelled"]);
});

// The two security entries are written first, so with a page size of 2 the newer ones would fill
// the page if the filter ran after paging. "CASH_SESSION_OPENED" has a listed prefix only in its
// middle, and "user_created" has one in the wrong case.
test("the security log holds only its own actions, however many others are newer", async () => {
  const before = ["LOGIN_FAILED", "SENSITIVE_PERMISSION_GRANTED"];
  for (const action of [...before, "CASH_SESSION_OPENED", "user_created", "auth.logout"]) {
    writeAuditLog({ storeId, action, entityType: "Access" });
  }
  const { items } = await list({ entityType: "Access", securityOnly: true, pageSize: 2 });
  expect(items.map(({ action }) => action).reverse()).toEqual(before);
});

test("whoever may read the log may not export it", async () => {
  const by = shop.signInWith(["audit.read"]);
  await shop.request("audit:list", { token: by });
  await expect(shop.request("audit:exportCsv", { token: by })).rejects.toThrow("FORBIDDEN: Permission insuffisante.");
});

// Both channels must refuse these with a validation error. The long or deeply nested values exceed
// the length allowed for the filters as JSON, even under a name that no filter uses, such as
// `other`.
test.each([
  ["a very long text", { action: "x".repeat(200_000) }],
  ["a date that is none", { from: "yesterday" }],
  ["a nested text", { action: [["sale"]] }],
  ["a very long page", { page: "1".repeat(200_000) }],
  ["a deeply nested page", { page: JSON.parse("[".repeat(3000) + "]".repeat(3000)) }],
  ["deep nesting", { other: JSON.parse("[".repeat(3000) + "]".repeat(3000)) }],
])("refuses filters with %s", async (_, filters) => {
  for (const channel of ["audit:list", "audit:exportCsv"] as const) {
    await expect(shop.requestUnchecked(channel, { token, ...filters })).rejects.toThrow(/^VALIDATION_ERROR: /);
  }
});

// The seed entry is inserted directly, with its password mode readable in the table. The name of
// that property contains "password", so reading hides the value.
test("secrets in rows written past the writer stay hidden", async () => {
  const { items } = await list({ action: "seed.initialized" });
  expect(JSON.parse(items[0]?.metadata ?? "")).toMatchObject({ initialPasswordMode: "[REDACTED]" });
});

test("exports what a spreadsheet can open without running it", async () => {
  shop.setTime(new Date("2020-03-04T09:05:06.789Z"));
  const reader = shop.signInWith(["logs.export"]);
  const exported = await shop.request("audit:exportCsv", { token: reader, ...tests, pageSize: 10_000 });
  shop.setTime(null);
  expect(exported).toMatchObject({
    fileName: "audit-logs-2020-03-04T09-05-06-789Z.csv",
    mimeType: "text/csv",
    rowCount: 3,
  });
  // A line break inside a cell is written as CR LF and one between rows as a bare LF, so only the
  // latter splits.
  const lines = exported.content.split(/(?<!\r)\n/);
  expect(lines).toHaveLength(4);
  expect(lines[0]).toBe('"createdAt","action","entityType","entityId","userName","result","reason","metadata"');
  // Rows are newest first after the header, so index 2 is the entry of 2 January. The apostrophe
  // before the equals sign makes a spreadsheet take the cell as text instead of a formula.
  expect(lines[2]).toContain(`"","","success","'=HYPERLINK(""x"")\r\nthen; ""more"", and more","{""reason"":`);

  const [row] = (await list({ action: "audit.logs.exported" })).items;
  expect(JSON.parse(row?.metadata ?? "")).toMatchObject({
    filters: { token: "[REDACTED]", ...tests, pageSize: 10_000 },
    rowCount: 3,
    format: "csv",
    exportedAt: "2020-03-04T09:05:06.789Z",
  });
});

// A blank result is passed over for the action's name, and `result` wins over `status`. A status
// of 5 isn't text, and the lower-case "failed" in the last action isn't recognised, so nothing is
// left but null.
test.each([
  ["USER_PASSWORD_RESET_DENIED", null, "denied"],
  ["LOGIN_FAILED", { result: "  " }, "failed"],
  ["ROLE_CREATED", null, null],
  ["ROLE_CREATED", { result: "ok", status: "other" }, "ok"],
  ["cloud_api.sync_failed", { status: 5 }, null],
])("%s with %j ended as %s", (action, metadata, result) =>
  expect(auditResultFromLog(action, metadata && JSON.stringify(metadata)).result).toBe(result),
);
