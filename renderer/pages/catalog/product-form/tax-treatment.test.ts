/*
 * Covers the life of a tax treatment: stored fields to select value, the check of that value, the
 * way back to stored fields, and the label shown for a product. The cases share two category
 * lists, one with an active default and one whose only default is inactive, so that the fallback
 * to a default is tested both ways.
 */
import { expect, test } from "vitest";
import { translate } from "../../../../shared/translations/index.ts";
import type { TaxCategoryOption } from "../records.ts";
import {
  isProductTaxTreatmentValid,
  NO_TAX_TREATMENT,
  productTaxFieldsFromTreatment,
  productTaxTreatmentFromValues,
  productTaxTreatmentLabel,
} from "./tax-treatment.ts";

/**
 * The name is the id in capitals, which is where the "NORMAL" in the expected label comes from.
 */
const category = (id: string, fields: Partial<TaxCategoryOption> = {}): TaxCategoryOption => ({
  id,
  name: id.toUpperCase(),
  code: id,
  active: true,
  isDefault: false,
  rateSummary: "",
  includedRateBps: 0,
  ...fields,
});
/**
 * One category for each situation: plain, default and inactive.
 */
const categories = [category("reduced"), category("normal", { isDefault: true }), category("old", { active: false })];
const oldDefault = [category("old", { active: false, isDefault: true })];

// A stored "old" is kept although it is inactive, whereas an inactive default is never filled in
// for a product that has no category.
test.each([
  ["not taxable, whatever is stored", { taxable: false, taxCategoryId: "normal" }, categories, true, NO_TAX_TREATMENT],
  ["a stored category, even out of use", { taxable: true, taxCategoryId: "old" }, categories, true, "old"],
  ["the default one where none is stored", { taxable: true, taxCategoryId: null }, categories, true, "normal"],
  ["no default out of use", { taxable: true, taxCategoryId: null }, oldDefault, true, ""],
  ["no default while taxes are off", { taxable: true, taxCategoryId: null }, categories, false, ""],
])("the form shows %s", (_, fields, options, taxesEnabled, expected) => {
  expect(productTaxTreatmentFromValues(fields, options, taxesEnabled)).toBe(expected);
});

test("only what the shop can use is accepted, and nothing chosen keeps what is stored", () => {
  const accepted = (isEnabled: boolean) =>
    ["", "old", "gone", "reduced", NO_TAX_TREATMENT].map((value) =>
      isProductTaxTreatmentValid(value, categories, isEnabled),
    );
  // "old" fails for being inactive, "gone" for not being in the list, and "" because a choice is
  // required while taxes are on.
  expect(accepted(true)).toEqual([false, false, false, true, true]);
  expect(accepted(false)).toEqual([true, true, true, true, true]);
  const stored = { taxable: true, taxCategoryId: "old" };
  // "" returns the stored pair unchanged, while the no-tax value clears the category too, so no id
  // stays behind on an untaxed product.
  expect(productTaxFieldsFromTreatment("", stored)).toEqual(stored);
  expect(productTaxFieldsFromTreatment(NO_TAX_TREATMENT, stored)).toEqual({ taxable: false, taxCategoryId: null });
});

// The last two rows differ only in their list: without an active default, the label says that the
// treatment still has to be set.
test.each([
  [{ taxable: false, taxCategoryName: "Normal" }, categories, "Aucune taxe"],
  [{ taxable: true, taxCategoryName: "Ancien" }, categories, "Ancien"],
  [{ taxable: true, taxCategoryName: null }, categories, "NORMAL · défaut"],
  [{ taxable: true, taxCategoryName: null }, oldDefault, "Régime fiscal à préciser"],
])("%j reads as %j", (product, options, expected) => {
  // The wrapper fixes the language to French, since the label function expects a translate
  // function that takes only the key and its values.
  expect(productTaxTreatmentLabel(product, options, (key, ...rest) => translate("fr", key, ...rest))).toBe(expected);
});
