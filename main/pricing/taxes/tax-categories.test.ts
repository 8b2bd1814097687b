/*
 * Checks what forms receive when they offer tax categories: the order, the default mark, the
 * summary of rates and the tax included in prices. The rows are written straight to the database,
 * then the same options are requested before and after the store's prices come to include taxes.
 * The expected lists are complete, so the shop must hold no other category.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { setTaxMode } from "../../../test/fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("forms are offered the tax categories, active ones first, with what they come to", async () => {
  const db = getDatabaseClient();
  const { id: storeId } = db.get("Store", {});
  const rate = (name: string, rateBps: number, active = true) =>
    db.insert("TaxRate", { storeId, name, code: name, rateBps, active });
  const category = (name: string, rates: { id: string }[], active = true) => {
    const inserted = db.insert("TaxCategory", { storeId, name, code: name, active });
    // The links are added one by one, since the summary names the rates in that order.
    for (const { id } of rates) db.insert("TaxCategoryRate", { taxCategoryId: inserted.id, taxRateId: id });
    return inserted;
  };
  const vat = rate("TVA", 1800);
  const normal = category("Normal", [vat, rate("CSS", 100), rate("Ancienne", 2000, false)]);
  category("Ancien", [vat], false);
  category("Exonéré", []);
  db.update("CompanySettings", { storeId }, { defaultTaxCategoryId: normal.id });

  const options = await shop.request("taxes:getProductTaxCategoryOptions", {
    token: shop.signInWith(["services.manage"]),
  });
  expect(options.map(({ name, active, isDefault, rateSummary }) => [name, active, isDefault, rateSummary])).toEqual([
    ["Exonéré", true, false, "Aucun taux"],
    ["Normal", true, true, "TVA 18.00 % + CSS 1.00 %"],
    ["Ancien", false, false, "TVA 18.00 %"],
  ]);
  // The store's prices don't include taxes yet, so even the category with rates comes to 0.
  expect(options.map(({ includedRateBps }) => includedRateBps)).toEqual([0, 0, 0]);
  setTaxMode("INCLUDED", normal.id);
  const included = await shop.request("taxes:getProductTaxCategoryOptions", { token: shop.token });
  // "Normal" comes to 1800 + 100 = 1900, without the 2000 of its inactive rate. "Ancien" gives 0
  // although its rate is active, because the category itself is not.
  expect(included.map(({ includedRateBps }) => includedRateBps)).toEqual([0, 1900, 0]);
  const cashier = shop.signInWith(["sales.create"]);
  await expect(shop.request("taxes:getProductTaxCategoryOptions", { token: cashier })).rejects.toThrow("FORBIDDEN");
});
