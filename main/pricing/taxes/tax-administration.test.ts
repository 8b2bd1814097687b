/*
 * Drives the administration of tax rates, tax categories and the store's tax settings through the
 * shop's request channels, and checks both the answers and the audit rows that changes leave. The
 * small helpers send a valid request from a few arguments, so each test spells out only what it is
 * about. One shop is opened for the whole run and shared, so rows written by one test are still
 * there in the next. The first test compares the complete list of rates, so a rate added before it
 * would break it, and codes must differ between tests unless a conflict is what is wanted.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { auditRowsOf } from "../../../test/fixtures/audit.ts";
import { storeId } from "../../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { TaxSettingsInput } from "./tax-settings.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

/**
 * The code also serves as the name, which decides the order in lists; 1800 basis points are 18 %.
 */
const addRate = (code: string, rateBps = 1800) =>
  shop.request("taxes:createRate", { token: shop.token, rate: { name: code, code, rateBps } });
const addCategory = (code: string, active?: boolean) =>
  shop.request("taxes:createCategory", {
    token: shop.token,
    category: { name: code, code, description: "Texte", active },
  });
/**
 * The changes are spread last and so win over these values. A default category that isn't among
 * them is left out of the request, which clears it.
 */
const saveSettings = (changes: Partial<TaxSettingsInput>) =>
  shop.request("taxes:updateSettings", {
    token: shop.token,
    settings: { enabled: true, mode: "INCLUDED", showTaxOnReceipt: false, ...changes },
  });

test("a rate is created, changed and deactivated, and its code stays its own", async () => {
  const { token } = shop;
  // The code is trimmed and put in upper case before it is stored, so " tva-18 " comes back as
  // "TVA-18".
  const { id: rateId, code } = await addRate(" tva-18 ");
  expect(code).toBe("TVA-18");
  // 10,000 basis points are 100 %, the highest rate accepted.
  const rate = { name: "Accise", code, rateBps: 10_000 };
  expect(await shop.request("taxes:updateRate", { token, rateId, rate })).toMatchObject(rate);
  await shop.request("taxes:deactivateRate", { token, rateId });

  const other = await addRate("CSS");
  const conflict = "TAX_RATE_CODE_CONFLICT: Ce code de taux existe déjà.";
  // The first rate is inactive by now, yet its code stays taken, in lower case too.
  await expect(addRate("tva-18")).rejects.toThrow(conflict);
  await expect(shop.request("taxes:updateRate", { token, rateId: other.id, rate })).rejects.toThrow(conflict);
  await expect(shop.request("taxes:deactivateRate", { token, rateId: "none" })).rejects.toThrow(
    "NOT_FOUND: Taux de taxe introuvable.",
  );

  // Inserted directly, because the channel would refuse a rate without a code. Its listed code is
  // made from its id: "rate-abc123" gives "UNSET-ABC123".
  getDatabaseClient().insert("TaxRate", { id: "rate-abc123", storeId: storeId(), name: "Ancien", rateBps: 1 });
  const rates = await shop.request("taxes:listRates", { token });
  // Active ones come first, then the name decides: "Ancien" before "CSS", while "Accise" goes last
  // for being inactive.
  expect(rates.map(({ code, active }) => [code, active])).toEqual([
    ["UNSET-ABC123", true],
    ["CSS", true],
    ["TVA-18", false],
  ]);
  expect(auditRowsOf(rateId)).toMatchObject([
    { action: "taxes.rate.created", after: { code: "[REDACTED]", rateBps: 1800 } },
    { action: "taxes.rate.updated", before: { rateBps: 1800 }, after: { rateBps: 10_000 } },
    { action: "taxes.rate.deactivated", before: { active: true }, after: { active: false } },
  ]);
});

// Each row breaks a single rule: a space in the code, 41 characters where 40 are allowed, one
// basis point above 100 %, and a fraction of a basis point.
test.each([
  ["TVA 18", 100],
  ["A".repeat(41), 100],
  ["HIGH", 10_001],
  ["PART", 12.5],
])("code %s at %d basis points is refused", async (code, rateBps) => {
  await expect(addRate(code, rateBps)).rejects.toThrow("VALIDATION_ERROR: Données invalides.");
});

test("a category's rates are replaced as a whole, in the order given", async () => {
  const { id: categoryId } = await addCategory("NORMAL");
  const [a, b] = [(await addRate("A")).id, (await addRate("B")).id];
  const assign = async (rateIds: string[]) => {
    const { rates } = await shop.request("taxes:assignRatesToCategory", {
      token: shop.token,
      input: { categoryId, rateIds },
    });
    return rates.map(({ code }) => code);
  };
  // A repeated id counts once, at its first place: [b, a, b] becomes B, A.
  expect(await assign([b, a, b])).toEqual(["B", "A"]);
  // The refused list must leave the earlier links alone; the audit row below proves it by still
  // showing [b, a] as the state before.
  await expect(assign([a, "none"])).rejects.toThrow("TAX_RATE_NOT_FOUND: ");
  // The limit of 20 applies to the list as sent, before duplicates are dropped, so 21 times the
  // same id is refused.
  await expect(assign(Array(21).fill(a))).rejects.toThrow("VALIDATION_ERROR: ");
  expect(await assign([])).toEqual([]);
  expect(auditRowsOf(categoryId).at(-1)).toMatchObject({ before: { rateIds: [b, a] }, after: { rateIds: [] } });
  await expect(addCategory("normal")).rejects.toThrow("TAX_CATEGORY_CODE_CONFLICT: ");
});

test("the default category is an active one of the store, and goes when it is deactivated or left out", async () => {
  const { token } = shop;
  const { id } = await addCategory("REDUIT");
  const closed = await addCategory("FERME", false);
  await expect(saveSettings({ defaultTaxCategoryId: "none" })).rejects.toThrow(
    "NOT_FOUND: Catégorie de taxe par défaut introuvable.",
  );
  await expect(saveSettings({ defaultTaxCategoryId: closed.id })).rejects.toThrow("TAX_CATEGORY_INACTIVE: ");

  expect(await saveSettings({ defaultTaxCategoryId: id })).toEqual({
    enabled: true,
    mode: "INCLUDED",
    showTaxOnReceipt: false,
    defaultTaxCategoryId: id,
    defaultTaxCategoryName: "REDUIT",
  });
  // The mode sent is still "INCLUDED", but switching taxes off stores "DISABLED" in its place.
  expect(await saveSettings({ enabled: false })).toMatchObject({
    enabled: false,
    mode: "DISABLED",
    defaultTaxCategoryId: null,
  });

  // Set again because the save above left the default out and so cleared it.
  await saveSettings({ defaultTaxCategoryId: id });
  const update = (active?: boolean) =>
    shop.request("taxes:updateCategory", {
      token,
      categoryId: id,
      category: { name: "Réduit", code: "REDUIT", active },
    });
  await update(false);
  expect(await shop.request("taxes:getSettings", { token })).toMatchObject({ defaultTaxCategoryId: null });
  // Leaving `active` out keeps the category inactive, whereas leaving the description out empties
  // it.
  expect(await update()).toMatchObject({ name: "Réduit", description: null, active: false });
});

test("reading taxes allows no change", async () => {
  const token = shop.signInWith(["taxes.read"]);
  expect(await shop.request("taxes:listCategories", { token })).not.toEqual([]);
  for (const channel of [
    "taxes:updateSettings",
    "taxes:createRate",
    "taxes:updateRate",
    "taxes:deactivateRate",
    "taxes:createCategory",
    "taxes:updateCategory",
    "taxes:assignRatesToCategory",
  ] as const) {
    // Just the token is sent, so the permission has to be checked before the input, or a
    // validation error would come first. The channel is given to `expect` as the message that
    // names it on failure.
    await expect(shop.requestUnchecked(channel, { token }), channel).rejects.toThrow("FORBIDDEN: ");
  }
});
