// A product that is being put together, and what of it is sent.
import type { Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import { hasEdits } from "../../../shell/form-edits.ts";
import { formReader } from "../product-form/form-reader.ts";
import { formToProductInput, type ProductForm } from "../product-form/product-form.ts";
import { assertTaxTreatment } from "../product-form/tax-treatment.ts";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import { emptyVariantForm, readVariant, type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { ProductSaveInput, VariantSaveInput } from "../records.ts";

export interface NewProductForm extends ProductForm {
  /**
   * Kept as typed text, like the prices, and turned into a number only by newProductInput.
   */
  stockQuantity: string;
}

/**
 * Both the starting form and the yardstick for isBegun, so a default changed here does not count
 * as an edit. The sale price starts empty, which forces somebody to fill it in, while the other
 * numbers start at a readable zero.
 */
export const emptyProductForm: NewProductForm = {
  name: "",
  description: "",
  sku: "",
  barcode: "",
  categoryId: "",
  taxTreatment: "",
  supplierId: "",
  purchasePrice: "0.00",
  salePrice: "",
  stockQuantity: "0",
  lowStockThreshold: "0",
  active: true,
};

export interface NewProductDraft {
  form: NewProductForm;
  variants: readonly VariantSaveInput[];
  /** The variant that is being typed; null while its form is closed. */
  variant: VariantForm | null;
}

interface Rules {
  taxes: Pick<TaxCategories, "options" | "isEnabled">;
  t: Translate;
}

/**
 * Stops at the first mistake by throwing. The order is name, sale price present, tax treatment,
 * then the numbers in the order they are read below, and finally the open variant.
 */
export function newProductInput({ form, variants, variant }: NewProductDraft, rules: Rules): ProductSaveInput {
  const { t, taxes } = rules;
  if (!form.name.trim()) throw new FieldError("name", t("products.validation.productNameRequired"));
  if (!form.salePrice.trim()) throw new FieldError("salePrice", t("products.validation.salePriceRequired"));
  assertTaxTreatment(form.taxTreatment, taxes, t);
  const read = formReader(form, t);
  const numbers = {
    purchasePriceCents: read.money("purchasePrice", "products.fields.purchasePrice"),
    salePriceCents: read.money("salePrice", "products.fields.salePrice"),
    stockQuantity: read.wholeNumber("stockQuantity", "products.fields.initialStock"),
    lowStockThreshold: read.wholeNumber("lowStockThreshold", "products.fields.lowStockThreshold"),
  };
  // Somebody who typed a variant and forgot to add it still wants it.
  const all = variant && isStarted(variant) ? [...variants, readNewVariant(variant, t)] : [...variants];
  // Only variants carry stock once there are some: a typed 9 with one variant is sent as 0. The
  // typed value has been read by then, so an invalid one still stops the product.
  if (all.length > 0) numbers.stockQuantity = 0;
  return formToProductInput(form, numbers, all);
}

export function readNewVariant(variant: VariantForm, t: Translate): VariantSaveInput {
  // The prefix matches the one the variant form gives its inputs, so the error lands on the
  // variant's name and not on the product's.
  if (!variant.name.trim()) throw new FieldError(`${variantPrefix}name`, t("products.validation.variantNameRequired"));
  // Placed after the spread so that a new variant is active whatever was read.
  return { ...readVariant(variant, "products.fields.lowStockThreshold", t), active: true };
}

const isStarted = (variant: VariantForm): boolean => hasEdits(emptyVariantForm, variant);

/** Whether anything has been typed or chosen. */
export const isBegun = ({ form, variants, variant }: NewProductDraft): boolean =>
  hasEdits(emptyProductForm, form) || variants.length > 0 || (variant !== null && isStarted(variant));

/** "Couleur Rouge", "Taille M" */
export function variantAttributeLabels(variant: VariantSaveInput, t: Translate): string[] {
  // This list fixes the order of the labels, and attributes that are null or empty are skipped.
  return (["color", "size", "format", "model"] as const)
    .filter((name) => variant[name])
    .map((name) => `${t(`products.fields.${name}`)} ${variant[name]}`);
}
