/*
 * Checks which values of a product draft reach the save input and which are refused before it is
 * built. Each draft lays typed overrides over the stored `sandals`, and `rules` supplies tax
 * settings, cost permission and a French translator. `changedProduct` and `productWithVariant` are
 * called directly, with no service or rendering. The refusal cases also pin the order of the
 * checks, because some drafts hold two mistakes and expect only the first to be reported.
 */
import { describe, expect, test } from "vitest";
import { translate } from "../../../../shared/translations/index.ts";
import { productToForm } from "../product-form/product-form.ts";
import { emptyVariantForm } from "../product-form/variant-form.ts";
import type { ProductDetail, ProductVariantDetail } from "../records.ts";
import { changedProduct, type ProductDraft, productWithVariant } from "./product-changes.ts";

/**
 * Variant 40 costs 0 and variant 42 has null, so a save that mixed up a free variant with one
 * lacking its own price would show. The tax category "old" is absent from the empty options in
 * `rules`.
 */
const sandals = {
  id: "sandals",
  name: "Sandales",
  description: null,
  sku: "SAN",
  barcode: null,
  categoryId: null,
  taxable: true,
  taxCategoryId: "old",
  supplierId: "port",
  purchasePriceCents: 900,
  salePriceCents: 1234,
  lowStockThreshold: 3,
  active: true,
  variants: [
    { id: "40", name: "40", shoeSize: "40", active: true, stockQuantity: 7, imagePath: "40.png", priceCents: 0 },
    { id: "42", name: "42", shoeSize: "42", active: false, stockQuantity: 2, imagePath: null, priceCents: null },
  ] as ProductVariantDetail[],
} as ProductDetail;

const rules = {
  taxes: { options: [], isEnabled: false },
  seesCost: true,
  t: ((key, ...rest) => translate("fr", key, ...rest)) as Parameters<typeof changedProduct>[1]["t"],
};

/**
 * The typed values are spread last, so they win over the stored ones. An image is always chosen
 * here, which lets a test tell whether the picture is sent or held back.
 */
const draft = (typed: Partial<ProductDraft["form"]> = {}, variant: Partial<ProductDraft["variant"]> = {}) => ({
  product: sandals,
  form: { ...productToForm(sandals, [], false), imageData: "data:image/png;base64,AA==", ...typed },
  variant: { ...emptyVariantForm, ...variant },
});

describe("a save", () => {
  test("sends the whole product, with every variant but neither their stocks nor their pictures", () => {
    // The space in "1 500" groups thousands: 1500 units become 150000 cents. The blank description
    // is passed on untrimmed.
    const sent = changedProduct(draft({ salePrice: "1 500", description: "  " }), rules);
    expect(sent).toMatchObject({
      id: "sandals",
      description: "  ",
      imageData: "data:image/png;base64,AA==",
      barcode: null,
      taxable: true,
      taxCategoryId: "old",
      purchasePriceCents: 900,
      salePriceCents: 150000,
      variants: [
        { id: "40", shoeSize: "40", active: true, priceCents: 0 },
        { id: "42", shoeSize: "42", active: false, priceCents: null },
      ],
    });
    // `toMatchObject` ignores extra properties, so the absence of stock and picture needs a check
    // of its own.
    for (const variant of sent.variants ?? []) {
      expect(variant).not.toHaveProperty("stockQuantity");
      expect(variant).not.toHaveProperty("imageData");
    }
  });

  test("leaves out a purchase price that the user never saw", () => {
    // The blank price would be refused if costs were visible, as a case below shows. Here it must
    // not even be read.
    const sent = changedProduct(draft({ purchasePrice: "" }), { ...rules, seesCost: false });
    expect(sent.purchasePriceCents).toBeUndefined();
  });

  test("of a new variant takes the product's form along, but not its picture", () => {
    const sent = productWithVariant(draft({ name: "Tongs" }, { name: "44", stockQuantity: "5" }), rules);
    expect(sent).toMatchObject({ name: "Tongs", imageData: undefined });
    // The added variant comes last and has no id. Its blank price becomes null, not 0.
    expect(sent.variants?.map(({ id, name, priceCents }) => [id, name, priceCents])).toEqual([
      ["40", "40", 0],
      ["42", "42", null],
      [undefined, "44", null],
    ]);
    expect(sent.variants?.at(-1)).not.toHaveProperty("active");
  });
});

test.each([
  ["name", "Nom est obligatoire.", changedProduct, draft({ name: "" })],
  ["purchasePrice", "Prix achat est obligatoire.", changedProduct, draft({ purchasePrice: "", salePrice: "x" })],
  ["salePrice", "Prix vente doit être un montant valide.", changedProduct, draft({ salePrice: "12.3456" })],
  [
    "lowStockThreshold",
    "Seuil bas doit être un entier positif ou zéro.",
    changedProduct,
    draft({ lowStockThreshold: "2,5" }),
  ],
  ["variant.name", "Nom variante est obligatoire.", productWithVariant, draft({}, { price: "-1" })],
  [
    "variant.price",
    "Prix spécifique ne peut pas être négatif.",
    productWithVariant,
    draft({}, { name: "S", price: "-1" }),
  ],
  [
    "lowStockThreshold",
    "Seuil bas produit est obligatoire.",
    productWithVariant,
    draft({ lowStockThreshold: "" }, { name: "S" }),
  ],
])("%s stops it: %s", (field, message, read, typed) => {
  // Both the field and the message are compared, since the field name tells the form where the
  // error belongs.
  expect(() => read(typed, rules)).toThrow(expect.objectContaining({ field, message }));
});

test("with taxes on, a treatment that is out of use must be replaced first", () => {
  // The blank sale price is a second mistake. Getting the tax message shows that the treatment is
  // checked before the numbers.
  const taxes = { options: [], isEnabled: true };
  expect(() => changedProduct(draft({ salePrice: "" }), { ...rules, taxes })).toThrow("Sélectionnez le régime fiscal");
});
