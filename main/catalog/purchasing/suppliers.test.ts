/*
 * Checks supplier requests against a test shop: how codes are numbered, input is tidied,
 * duplicates are refused, activity is switched and the list is sorted and searched. After each
 * test the suppliers are deleted and the clock is released, so every test starts without suppliers
 * and numbering begins at F001 again. Audit entries are not cleared there, which is why they are
 * looked up by supplier id.
 */
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { SupplierInput } from "./supplier-changes.ts";
import type { SupplierSearch } from "./suppliers.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterEach(() => {
  shop.setTime(null);
  getDatabaseClient().delete("Supplier", {});
});
afterAll(() => shop.close());

const create = (supplier: SupplierInput) => shop.request("suppliers:create", { token: shop.token, supplier });
const update = (supplierId: string, supplier: SupplierInput) =>
  shop.request("suppliers:update", { token: shop.token, supplierId, supplier });
const setActive = (supplierId: string, isActive: boolean) =>
  shop.request("suppliers:setActive", { token: shop.token, supplierId, isActive });
/**
 * Writes straight to the database, past the numbering and the duplicate check, to plant chosen
 * codes and deleted suppliers.
 */
const insert = (supplierCode: string, deletedAt?: Date) =>
  getDatabaseClient().insert("Supplier", { storeId: storeId(), supplierCode, name: supplierCode, deletedAt });

// FX9 is no number and is ignored, while a lowercase f010 counts. In the last case F002 is the
// highest live code; F003 and F004 are skipped because deleted suppliers keep them, but the
// deleted F900 doesn't push the number up.
test.each<[string[], string[], string]>([
  [[], [], "F001"],
  [["F001", "F007", "FX9"], [], "F008"],
  [["f010"], [], "F011"],
  [["F999"], [], "F1000"],
  [["F002"], ["F003", "F004", "F900"], "F005"],
])("after %j, and %j deleted, comes %s", async (live, deleted, next) => {
  for (const code of live) insert(code);
  for (const code of deleted) insert(code, new Date());
  expect(await create({ name: "Nouveau" })).toMatchObject({ supplierCode: next });
});

test("what is typed is tidied up, and what is left out is cleared", async () => {
  const fields = { contactName: " ", phone: " 01 ", email: " Awa@Example.COM ", notes: "Le mardi" };
  const { id, ...created } = await create({ name: "  Awa   et fils ", ...fields });
  expect(created).toMatchObject({ name: "Awa et fils", contactName: null, phone: "01", email: "awa@example.com" });
  // Phone and notes are left out and the email is empty: all three end up null, while the code
  // stays.
  const updated = await update(id, { name: "Awa", email: "" });
  expect(updated).toMatchObject({ supplierCode: "F001", name: "Awa", phone: null, email: null, notes: null });
  expect(await shop.request("suppliers:get", { token: shop.token, id })).toEqual(updated);
});

test.each<[unknown, string]>([
  [{}, "Le nom du fournisseur est obligatoire."],
  [{ name: " A " }, "Le nom du fournisseur doit contenir au moins 2 caractères."],
  [{ name: "Awa", email: "awa" }, "Email invalide."],
])("%j is refused", async (supplier, message) => {
  await expect(create(supplier as SupplierInput)).rejects.toThrow(`SUPPLIER_VALIDATION_ERROR: ${message}`);
});

test("two suppliers share no name, email or phone", async () => {
  const first = await create({ name: "Grossiste Nord", email: "nord@example.com", phone: "+33 1-23" });
  // Inactive from here on, and still in the way of the new suppliers below.
  await setActive(first.id, false);
  // Has neither email nor phone; the next one has no email either, which must not count as a
  // conflict.
  await create({ name: "Sans rien" });
  await create({ name: "Par ami", phone: "chez Paul" });
  // The name "Autre" is free, so unless a case replaces it, only the given field can clash. It
  // stays free because each attempt is refused.
  const refused = async (supplier: Partial<SupplierInput>, field: string) =>
    expect(create({ name: "Autre", ...supplier })).rejects.toThrow(`SUPPLIER_${field}_CONFLICT: `);
  await refused({ name: "grossiste  NORD" }, "NAME");
  await refused({ email: "Nord@example.com" }, "EMAIL");
  await refused({ phone: "33123" }, "PHONE");
  await refused({ phone: "Chez paul" }, "PHONE");
  // The supplier may keep its own name and number in another spelling.
  await update(first.id, { name: "grossiste nord", phone: "33123" });
});

test("activity changes by its own action, and only when it does change", async () => {
  shop.setTime(new Date("2026-03-01T08:00:00Z"));
  const { id } = await create({ name: "Awa" });
  shop.setTime(new Date("2026-03-01T09:00:00Z"));
  // Already active, so the update time stays at 8:00 although the clock says 9:00.
  expect(await setActive(id, true)).toMatchObject({ updatedAt: "2026-03-01T08:00:00.000Z" });
  expect(await setActive(id, false)).toMatchObject({ isActive: false, updatedAt: "2026-03-01T09:00:00.000Z" });
  const journal = getDatabaseClient().many("AuditLog", { entityId: id }, { orderBy: { id: "asc" } });
  // Two entries for three requests: the one that changed nothing left no trace.
  expect(journal.map(({ action }) => action)).toEqual(["SUPPLIER_CREATED", "SUPPLIER_DEACTIVATED"]);
  await expect(update(id, { name: "Awa", isActive: true } as SupplierInput)).rejects.toThrow(
    "SUPPLIER_STATUS_CHANGE_NOT_ALLOWED: Le statut du fournisseur doit être modifié depuis l’action dédiée.",
  );
});

test("the list shows active suppliers first, by name", async () => {
  // Created in this order, they get the codes F001 to F004, which the search for f002 relies on.
  for (const name of ["demba", "Binta 100%", "Élise", "Awa"]) {
    await create({ name, ...(name === "Awa" && { contactName: "Paul", phone: "97 00.12" }) });
  }
  await setActive((await create({ name: "Ancien" })).id, false);
  // Deleted, so it appears in neither the lists nor the figures.
  insert("F099", new Date());
  // Shortens a page to the first letters of its names, next to the total over all pages.
  const list = async (options: SupplierSearch) => {
    const { items, total } = await shop.request("suppliers:list", { token: shop.token, ...options });
    return [items.map(({ name }) => name.slice(0, 1)).join(""), total];
  };
  // Case and accents don't disturb the order: demba comes before Élise. Ancien would be first by
  // name but is inactive and goes last.
  expect(await list({})).toEqual(["ABdÉA", 5]);
  expect(await list({ status: "INACTIVE" })).toEqual(["A", 1]);
  // Third and fourth of the five; the total still counts them all.
  expect(await list({ page: 2, pageSize: 2 })).toEqual(["dÉ", 5]);
  expect(await list({ search: " f002 " })).toEqual(["B", 1]);
  // Taken as a plain character, it finds only "Binta 100%"; as a wildcard it would match every
  // supplier.
  expect(await list({ search: "%" })).toEqual(["B", 1]);
  expect(await list({ search: "paul" })).toEqual(["A", 1]);
  // Found in "97 00.12", whose digits alone read 970012.
  expect(await list({ search: "97001" })).toEqual(["A", 1]);
  await expect(list({ pageSize: 101 })).rejects.toThrow(/^SUPPLIER_VALIDATION_ERROR: /);
  expect(await shop.request("suppliers:stats", { token: shop.token })).toEqual({ total: 5, active: 4, inactive: 1 });
});
