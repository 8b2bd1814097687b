/*
 * Checks the pure logic behind the product form: reading typed numbers, turning stored tax fields
 * into a select value and back, and finding a product by a typed or scanned code. Small builders
 * make only the fields that a case depends on. Nothing is rendered and no service is called, so
 * each case is an input and its expected result.
 */
import { describe, expect, test } from "vitest";
import { translate } from "../../../../shared/translations/index.ts";
import type { ProductDetail, TaxCategoryOption } from "../records.ts";
import { parseMoneyCents, parseNonNegativeInteger } from "./amounts.ts";
import { exactProductMatch } from "./product-form.ts";
import {
  isProductTaxTreatmentValid,
  NO_TAX_TREATMENT,
  productTaxFieldsFromTreatment,
  productTaxTreatmentFromValues,
  productTaxTreatmentLabel,
} from "./tax-treatment.ts";

// White space is removed before reading, so "1 234 , 5" becomes "1234,5" and gives 123450.
// 2147483647 cents is the largest amount accepted; one cent more is invalid. A leading minus is
// refused before the rest is read, which is why "- abc" counts as negative and not as invalid.
test.each([
  ["12,5", 1250],
  ["5.05", 505],
  ["1 234 , 5", 123450],
  ["1\u202f234,50\u00a0", 123450],
  ["007", 700],
  ["21474836.47", 2147483647],
  ["21474836.48", "invalidMoney"],
  ["12.", "invalidMoney"],
  [".5", "invalidMoney"],
  ["+5", "invalidMoney"],
  ["1e3", "invalidMoney"],
  ["12,345", "invalidMoney"],
  ["1,234.56", "invalidMoney"],
  ["-0", "nonNegative"],
  ["- abc", "nonNegative"],
  [" ", "required"],
])("an amount typed as %j is %j", (text, expected) => {
  const { value, fault } = parseMoneyCents(text);
  expect(fault ?? value).toBe(expected);
});

// Only the ends are trimmed here, unlike for amounts: " 42 " passes while "4 2" is refused.
test.each([
  [" 42 ", 42],
  ["007", 7],
  ["4 2", "nonNegativeInteger"],
  ["2,5", "nonNegativeInteger"],
  ["-1", "nonNegativeInteger"],
  ["1e3", "nonNegativeInteger"],
  ["", "required"],
])("a whole number typed as %j is %j", (text, expected) => {
  const { value, fault } = parseNonNegativeInteger(text);
  expect(fault ?? value).toBe(expected);
});

describe("tax treatment", () => {
  // `fields` is spread last, so a case states only what differs from an active category that isn't
  // the default.
  const category = (id: string, fields: Partial<TaxCategoryOption> = {}): TaxCategoryOption => ({
    id,
    name: id.toUpperCase(),
    code: id,
    active: true,
    isDefault: false,
    rateSummary: "",
    ...fields,
  });
  const categories = [category("reduced"), category("normal", { isDefault: true }), category("old", { active: false })];
  // The only default is inactive, so a lookup of the active default finds nothing.
  const oldDefault = [category("old", { active: false, isDefault: true })];

  // The cases follow the order of precedence: not taxable wins over a stored category, a stored
  // category over the default, and the default counts only while it is active and taxes are on.
  test.each([
    [
      "not taxable, whatever is stored",
      { taxable: false, taxCategoryId: "normal" },
      categories,
      true,
      NO_TAX_TREATMENT,
    ],
    ["a stored category, even out of use", { taxable: true, taxCategoryId: "old" }, categories, true, "old"],
    ["the default one where none is stored", { taxable: true, taxCategoryId: null }, categories, true, "normal"],
    ["no default out of use", { taxable: true, taxCategoryId: null }, oldDefault, true, ""],
    ["no default while taxes are off", { taxable: true, taxCategoryId: null }, categories, false, ""],
  ])("the form shows %s", (_, fields, options, taxesEnabled, expected) => {
    expect(productTaxTreatmentFromValues(fields, options, taxesEnabled)).toBe(expected);
  });

  test("only what the shop can use is accepted, and nothing chosen keeps what is stored", () => {
    // The results keep the order of the five treatments, so the arrays below are read by position:
    // nothing chosen, inactive, unknown, active, no tax.
    const accepted = (isEnabled: boolean) =>
      ["", "old", "gone", "reduced", NO_TAX_TREATMENT].map((value) =>
        isProductTaxTreatmentValid(value, categories, isEnabled),
      );
    expect(accepted(true)).toEqual([false, false, false, true, true]);
    // With taxes off even an unknown id passes, so a shop without taxes isn't held up by this
    // field.
    expect(accepted(false)).toEqual([true, true, true, true, true]);
    const stored = { taxable: true, taxCategoryId: "old" };
    expect(productTaxFieldsFromTreatment("", stored)).toEqual(stored);
    expect(productTaxFieldsFromTreatment(NO_TAX_TREATMENT, stored)).toEqual({ taxable: false, taxCategoryId: null });
  });

  // The name stored with the product comes before the list, so "Ancien" is shown although no
  // category in the list has that name.
  test.each([
    [{ taxable: false, taxCategoryName: "Normal" }, categories, "Aucune taxe"],
    [{ taxable: true, taxCategoryName: "Ancien" }, categories, "Ancien"],
    [{ taxable: true, taxCategoryName: null }, categories, "NORMAL · défaut"],
    [{ taxable: true, taxCategoryName: null }, oldDefault, "Régime fiscal à préciser"],
  ])("%j reads as %j", (product, options, expected) => {
    expect(productTaxTreatmentLabel(product, options, (key, ...rest) => translate("fr", key, ...rest))).toBe(expected);
  });
});

test("a code opens the first product that has it, itself or in a variant", () => {
  // Each further argument becomes a variant with that barcode and no SKU. The cast is needed
  // because only the fields used for matching are filled in.
  const product = (id: string, sku: string | null, ...barcodes: string[]) =>
    ({
      id,
      sku,
      barcode: null,
      variants: barcodes.map((barcode) => ({ sku: null, barcode })),
    }) as unknown as ProductDetail;
  // "def" fits both a variant of the shirt and the SKU of the tea; the shirt is expected because
  // it comes first. Case and outer spaces don't matter, but a part such as "d" or a blank text
  // finds nothing.
  const products = [product("water", "EAU"), product("shirt", null, "abc", "DEF"), product("tea", "def")];
  expect([" eau ", "ABC", "def", "d", " "].map((code) => exactProductMatch(products, code)?.id)).toEqual([
    "water",
    "shirt",
    "shirt",
    undefined,
    undefined,
  ]);
});
