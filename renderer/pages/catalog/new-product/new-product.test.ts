/*
 * Checks how a draft becomes a save input: which mistake is reported first, what happens to a
 * variant that was never added, and how attributes are worded. Messages are compared in French, so
 * a changed translation can fail these tests too.
 */
import { expect, test } from "vitest";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import { emptyVariantForm } from "../product-form/variant-form.ts";
import { emptyProductForm, type NewProductDraft, newProductInput, variantAttributeLabels } from "./new-product.ts";

const t = ((key, ...rest) => translate("fr", key, ...rest)) as Translate;
const rules = { taxes: { options: [], isEnabled: false }, t };
/**
 * A draft that passes with taxes off. Each test overrides only what it is about.
 */
const draft = (typed: Partial<NewProductDraft["form"]>, rest: Partial<NewProductDraft> = {}): NewProductDraft => ({
  form: { ...emptyProductForm, name: "Café", salePrice: "500", ...typed },
  variants: [],
  variant: null,
  ...rest,
});

// Several rows contain two mistakes on purpose, to pin the order of the checks. The third has an
// empty purchase price and a sale price of -2, and the purchase price must be the one reported.
test.each([
  ["name", { name: " ", salePrice: "" }, "Le nom du produit est obligatoire."],
  ["salePrice", { salePrice: emptyProductForm.salePrice, purchasePrice: "x" }, "Le prix de vente est obligatoire."],
  ["purchasePrice", { purchasePrice: "", salePrice: "-2" }, "Prix achat est obligatoire."],
  ["salePrice", { salePrice: "-2" }, "Prix vente ne peut pas être négatif."],
  ["stockQuantity", { stockQuantity: "2.5" }, "Stock initial doit être un entier positif ou zéro."],
  ["lowStockThreshold", { lowStockThreshold: "" }, "Seuil stock bas est obligatoire."],
])("%s stops %j", (field, typed, message) => {
  expect(() => newProductInput(draft(typed), rules)).toThrow(expect.objectContaining({ field, message }));
});

test("with taxes on, a treatment must be chosen", () => {
  const taxes = { options: [], isEnabled: true };
  // The empty purchase price would fail as well, so this also shows that the tax treatment is
  // checked before the numbers are read.
  expect(() => newProductInput(draft({ purchasePrice: "" }), { taxes, t })).toThrow("Sélectionnez le régime fiscal");
});

test("a variant that was typed but not added comes along, or stops the product", () => {
  const small = { name: "S", stockQuantity: 2 };
  const typed = { ...emptyVariantForm, name: "M", stockQuantity: "3" };
  const sent = newProductInput(draft({ stockQuantity: "9" }, { variants: [small], variant: typed }), rules);
  // The typed variant follows the added one, and the product's own stock of 9 is sent as 0.
  expect(sent).toMatchObject({ stockQuantity: 0, variants: [small, { name: "M", stockQuantity: 3 }] });

  // A copy of the empty form is a different object, so this holds only if edits are found by
  // comparing values.
  const untouched = newProductInput(draft({ stockQuantity: "9" }, { variant: { ...emptyVariantForm } }), rules);
  expect(untouched).toMatchObject({ stockQuantity: 9, taxable: false, taxCategoryId: null, variants: [] });

  // A colour alone makes the variant count as started, and then its missing name stops the
  // product.
  const nameless = { ...emptyVariantForm, color: "Bleu" };
  expect(() => newProductInput(draft({}, { variant: nameless }), rules)).toThrow("Le nom de variante est obligatoire.");
});

test("a variant tells what sets it apart", () => {
  // Colour comes first although size was given first, and the null model is left out.
  expect(variantAttributeLabels({ name: "x", size: "M", color: "Rouge", model: null }, t)).toEqual([
    "Couleur Rouge",
    "Taille M",
  ]);
});
