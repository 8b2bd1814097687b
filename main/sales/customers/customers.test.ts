/*
 * Sends customer requests to a test shop and checks the answers, the refusals and the audit rows
 * they leave. Rows that a request could not produce, such as deleted customers, foreign codes or
 * shared phones, are inserted straight into the database. Most checks compare two callers: the
 * shop's own token and a clerk with few permissions. One shop serves the whole file, and its
 * customers are removed before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { insertCustomer } from "../../../test/fixtures/customers.ts";
import { insertSale } from "../../../test/fixtures/sale-rows.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { parseCustomerCodeSequence } from "../../catalog/customer-code.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { CustomerUpdateInput, NewCustomerInput } from "./customer-changes.ts";
import type { CustomerFilters } from "./customers.ts";

let shop: TestShop;
let clerk: string;
// The clerk lacks the permissions to disable a customer, to change a limit and to view credit or
// loyalty, which the refusals and the null amounts below depend on.
beforeAll(async () => {
  shop = await openTestShop();
  clerk = shop.signInWith(["customers.read", "customers.create", "customers.update"]);
});
// Codes, lists and metrics look at the whole store, so a customer left by an earlier test would
// shift the expected numbers.
beforeEach(() => {
  getDatabaseClient().delete("Customer", {});
});
afterAll(() => shop.close());

const create = (customer: Partial<NewCustomerInput> = {}, token = shop.token) =>
  shop.request("customers:create", { token, customer: { fullName: "Ada", ...customer } });
/**
 * The name is required on each update, so it is filled in here. Other texts that a test leaves out
 * are cleared by the request.
 */
const update = (customerId: string, customer: Partial<CustomerUpdateInput> = {}, token = shop.token) =>
  shop.request("customers:update", { token, customerId, customer: { fullName: "Ada", ...customer } });
const deactivate = (customerId: string) => shop.request("customers:deactivate", { token: shop.token, customerId });
const list = (filters: CustomerFilters, token = shop.token) => shop.request("customers:list", { token, ...filters });
const actionsOf = (id: string) => auditRowsOf(id).map(({ action }) => action);

test.each<[Partial<NewCustomerInput>, object]>([
  [
    { fullName: " Ada ", email: " Ada@Example.COM ", phone: " ", city: "" },
    { fullName: "Ada", email: "ada@example.com", phone: null, city: null, creditLimitCents: 0, active: true },
  ],
  [
    { customerType: "BUSINESS", salutation: "MR", email: "" },
    { salutation: "COMPANY", email: null },
  ],
  [{ salutation: "COMPANY" }, { salutation: "NONE", customerType: "INDIVIDUAL" }],
])("the profile %j is stored in its plain form", async (profile, stored) => {
  expect(await create(profile)).toMatchObject(stored);
});

// The name is blank once trimmed, the address has no domain and the limit is below 0.
test.each([{ fullName: " " }, { email: "ada@" }, { creditLimitCents: -1 }])("%j is refused", async (profile) => {
  await expect(create(profile)).rejects.toThrow("VALIDATION_ERROR");
});

test("a new code follows the highest number of any generation, and finds its customer however it is typed", async () => {
  // The deleted customer still holds number 41. The imported code has no number that counts; if it
  // did, the next one would be 1000000 and not 42.
  insertCustomer({ customerCode: "CUST-000041", deletedAt: new Date() });
  insertCustomer({ customerCode: "IMPORTED-999999" });
  const { id, customerCode } = await create({ quickCreate: true });
  expect(parseCustomerCodeSequence(customerCode)).toBe(42);
  // toMatchObject also compares the length of an array, so these are exactly the two rows, in this
  // order.
  expect(auditRowsOf(id)).toMatchObject([
    { action: "CUSTOMER_CREATED", after: { customerCode }, metadata: { source: "POS_QUICK_CREATE" } },
    { action: "CUSTOMER_QUICK_CREATED_FROM_POS", metadata: { customerCode, fullName: "Ada" } },
  ]);
  const byCode = (code: string) => shop.request("customers:getByCode", { token: clerk, customerCode: code });
  expect((await byCode(` ${customerCode.toLowerCase()} `)).id).toBe(id);
  // The deleted customer's number stays taken, yet its code no longer finds anyone.
  await expect(byCode("CUST-000041")).rejects.toThrow("NOT_FOUND: Client introuvable.");
});

test("a phone or an e-mail belongs to one customer, but who already shares one stays editable", async () => {
  // The holder is inactive and written with capitals and punctuation, so the refusals below show
  // that neither hides a contact.
  insertCustomer({ name: "Bio", email: "Ada@Example.com", phone: "+229 (01) 97.00-12", active: false });
  insertCustomer({ phone: "+" });
  await expect(create({ email: "ada@example.COM" })).rejects.toThrow("CUSTOMER_EMAIL_DUPLICATE");
  await expect(create({ phone: "+22901970012" })).rejects.toThrow(
    "CUSTOMER_PHONE_DUPLICATE: Un client avec ce téléphone existe déjà, mais il est inactif. Il s’agit de Bio.",
  );
  // A second "+" is accepted because it holds no number.
  await create({ phone: "+" });
  // Accepted beside Bio's number, since 00 and + are not treated as the same prefix.
  const { id } = await create({ phone: "0022901970012" });
  await expect(update(id, { phone: "+229 01970012" })).rejects.toThrow("CUSTOMER_PHONE_DUPLICATE");
  // Inserted directly, because a request would refuse the shared number. The update changes its
  // spaces but not its key, so it passes and is stored as typed.
  const twin = insertCustomer({ phone: "+22901970012" });
  expect((await update(twin.id, { phone: "+229 01 97 00 12" })).phone).toBe("+229 01 97 00 12");
});

test("an update clears the texts that it leaves out and keeps the limit, which only a permission may change", async () => {
  await expect(create({ creditLimitCents: 1 }, clerk)).rejects.toThrow("CUSTOMER_CREDIT_LIMIT_FORBIDDEN");
  await create({ creditLimitCents: 0 }, clerk);
  const { id } = await create({ creditLimitCents: 900, address: "Carré 12" });
  await expect(update(id, { creditLimitCents: 0 }, clerk)).rejects.toThrow("CUSTOMER_CREDIT_LIMIT_FORBIDDEN");
  // The clerk may send the limit as long as it equals the stored one.
  await update(id, { creditLimitCents: 900 }, clerk);
  expect(await update(id)).toMatchObject({ creditLimitCents: 900, address: null });
  await update(id, { creditLimitCents: 0 });
  // Skips the creation and the two accepted updates. The clerk's refused update left no row,
  // otherwise the count would be off.
  expect(auditRowsOf(id).slice(3)).toMatchObject([
    { action: "CUSTOMER_UPDATED" },
    { action: "CUSTOMER_CREDIT_LIMIT_CHANGED", before: { creditLimitCents: 900 }, after: { creditLimitCents: 0 } },
  ]);
});

// Both ways of deactivating must refuse for the same reasons.
test.each([
  ["deactivation", deactivate],
  ["an update", (id: string) => update(id, { active: false })],
])("%s deactivates only a customer who owes nothing", async (_, turnOff) => {
  await expect(turnOff(insertCustomer({ balanceDueCents: 1 }).id)).rejects.toThrow("CUSTOMER_CREDIT_OPEN");
  const unpaid = insertCustomer();
  // This customer has no balance, so the partly paid sale alone causes the refusal.
  insertSale({ customerId: unpaid.id, status: "PARTIAL" });
  await expect(turnOff(unpaid.id)).rejects.toThrow("CUSTOMER_ACTIVE_OPERATION");
  // Loyalty points are no debt and don't hold the deactivation back.
  expect((await turnOff(insertCustomer({ loyaltyPoints: 300 }).id)).active).toBe(false);
});

test("deactivating asks for its permission and happens once; reactivating is an ordinary update", async () => {
  const { id } = insertCustomer();
  await expect(update(id, { active: false }, clerk)).rejects.toThrow("FORBIDDEN");
  await deactivate(id);
  // The repeated call must succeed and add no second audit row.
  await deactivate(id);
  expect(actionsOf(id)).toEqual(["CUSTOMER_DEACTIVATED"]);
  // An update that doesn't mention `active` must not reactivate the customer.
  expect((await update(id, {}, clerk)).active).toBe(false);
  expect((await update(id, { active: true }, clerk)).active).toBe(true);
});

test("the list and the till's search filter and order, while the metrics cover the whole store", async () => {
  // Distinct years make the order by latest change predictable.
  const changedIn = (year: number) => ({ updatedAt: new Date(year, 0) });
  insertCustomer({
    name: "Ada",
    phone: "97 00.12",
    district: "Akpakpa",
    balanceDueCents: 500,
    loyaltyPoints: 3,
    ...changedIn(2020),
  });
  const company = { customerType: "BUSINESS", companyName: "Épi d’or" } as const;
  insertCustomer({ name: "Bio", ...company, email: "akpakpa@example.com", ...changedIn(2021) });
  insertCustomer({ name: "Céline Akpakpa", active: false, loyaltyPoints: 4, ...changedIn(2023) });
  insertCustomer({ name: "Dossou", salutation: "MRS", address: "Akpakpa", notes: "Akpakpa", ...changedIn(2022) });
  insertCustomer({ name: "Akpakpa", loyaltyPoints: 100, deletedAt: new Date() });
  const names = (customers: { fullName: string }[]) => customers.map(({ fullName }) => fullName);
  const search = async (query: string, limit?: number) =>
    names(await shop.request("customers:search", { token: clerk, query, limit }));

  // Ada matches by district, Bio by e-mail and Céline by name. Dossou has the word just in the
  // address and the notes, which are not searched.
  expect(names((await list({ query: " AKPAKPA " })).items)).toEqual(["Ada", "Bio", "Céline Akpakpa"]);
  expect(names((await list({ status: "INACTIVE" })).items)).toEqual(["Céline Akpakpa"]);
  // Three customers are active, so the second page of two holds one. The metrics ignore the status
  // filter: 3 + 4 = 7 points include the inactive Céline but not the 100 of the deleted customer.
  expect(await list({ status: "ACTIVE", page: 2, pageSize: 2 })).toMatchObject({
    items: [{ fullName: "Bio" }],
    total: 3,
    metrics: { totalCustomers: 4, activeCustomers: 3, customersWithOpenCredit: 1, totalLoyaltyPoints: 7 },
  });
  expect((await list({}, clerk)).metrics).toMatchObject({ customersWithOpenCredit: null, totalLoyaltyPoints: null });
  // Words may come in any order, without accents, and from different columns: the company and the
  // name here.
  expect(names((await list({ query: "or bio epi" })).items)).toEqual(["Bio"]);
  expect(names((await list({ query: "Mme Dossou" })).items)).toEqual(["Dossou"]);
  expect(names((await list({ query: "ada 97" })).items)).toEqual(["Ada"]);
  // The till's search puts the latest change first and leaves out the inactive Céline. "97001" is
  // found inside "97 00.12" without its punctuation, an empty query gives the newest customers up
  // to the limit, and "%" is an ordinary character, not a wildcard.
  expect([await search("akpakpa"), await search("97001"), await search("", 2), await search("%")]).toEqual([
    ["Bio", "Ada"],
    ["Ada"],
    ["Dossou", "Bio"],
    [],
  ]);
});

test("whoever's whole name was searched comes first, in whatever capitals and accents", async () => {
  // The oldest change of the three, so its first place can't come from the date; its company name
  // is the whole query.
  insertCustomer({ name: "Kossi", customerType: "BUSINESS", companyName: "Béa", updatedAt: new Date(2020, 0) });
  insertCustomer({ name: "Béa Kossi", updatedAt: new Date(2021, 0) });
  insertCustomer({ name: "Agossou Béa", updatedAt: new Date(2022, 0) });
  const found = await shop.request("customers:search", { token: clerk, query: "BEA" });
  const { items } = await list({ query: "bea" });
  const names = [found, items].map((customers) => customers.map(({ fullName }) => fullName));
  expect(names).toEqual([
    ["Kossi", "Agossou Béa", "Béa Kossi"],
    ["Kossi", "Agossou Béa", "Béa Kossi"],
  ]);
});

test("an index has the names as the list shows and sorts them", async () => {
  const prepare = vi.spyOn(getDatabaseClient().connection, "prepare");
  await list({ query: "nobody", status: "INACTIVE" });
  // Picks the list's own statement from those prepared, by its ordering.
  const reading = prepare.mock.calls.map(([text]) => text).find((text) => text.includes("ORDER BY active"));
  // The plan needs no real values, so each placeholder becomes 0.
  const plan = getDatabaseClient()
    .connection.prepare(`EXPLAIN QUERY PLAN ${reading?.replaceAll("?", "0")}`)
    .all();
  // A covering index holds each column that the statement needs, so SQLite doesn't visit the table
  // rows.
  expect(JSON.stringify(plan)).toContain("SCAN Customer USING COVERING INDEX");
});

test("record and summary count the sales that stand, and mask the accounts by permission", async () => {
  const { id: customerId } = insertCustomer({ balanceDueCents: 500 });
  // One sale a month from January to April. The refunded and the cancelled one are the newest, so
  // February is the right answer only if both are skipped.
  for (const [index, status] of (["PAID", "PARTIALLY_REFUNDED", "REFUNDED", "CANCELLED"] as const).entries()) {
    insertSale({ customerId, status, totalCents: 1000, createdAt: new Date(Date.UTC(2024, index)) });
  }
  const february = "2024-02-01T00:00:00.000Z";
  // Two sales of 1000 stand. The limit is 0 and the debt 500, so the available credit is held at 0
  // instead of -500.
  expect(await shop.request("customers:summary", { token: shop.token, customerId })).toMatchObject({
    salesCount: 2,
    totalSpentCents: 2000,
    lastSaleAt: february,
    loyaltyPoints: 0,
    creditBalanceCents: 500,
    availableCreditCents: 0,
  });
  // The four amounts are null for the clerk, while the date of the last activity stays visible.
  expect(await shop.request("customers:getById", { token: clerk, customerId })).toMatchObject({
    lastActivityAt: february,
    loyaltyPoints: null,
    creditLimitCents: null,
    creditBalanceCents: null,
    availableCreditCents: null,
  });
});
