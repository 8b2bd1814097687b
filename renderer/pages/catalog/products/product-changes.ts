// What the two forms of an opened product send. The service always gets the whole product, every variant included.
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { formReader } from "../product-form/form-reader.ts";
import { formToProductInput, type ProductForm, variantToInput } from "../product-form/product-form.ts";
import { assertTaxTreatment } from "../product-form/tax-treatment.ts";
import type { TaxCategories } from "../product-form/use-tax-categories.ts";
import { readVariant, type VariantForm, variantPrefix } from "../product-form/variant-form.ts";
import type { ProductDetail, ProductSaveInput } from "../records.ts";

/** A product as it is stored, and what has been typed since. */
export interface ProductDraft {
  product: ProductDetail;
  form: ProductForm;
  variant: VariantForm;
}

interface Rules {
  taxes: Pick<TaxCategories, "options" | "isEnabled">;
  seesCost: boolean;
  t: Translate;
}

export function changedProduct({ product, form }: ProductDraft, rules: Rules): ProductSaveInput {
  formReader(form, rules.t).text("name", "products.fields.name");
  assertTaxTreatment(form.taxTreatment, rules.taxes, rules.t);
  const numbers = readNumbers(form, "products.fields.lowThreshold", rules);
  return formToProductInput(form, numbers, product.variants.map(variantToInput), product);
}

/** Adds the typed variant. An image chosen for the product itself is not sent yet. */
export function productWithVariant({ product, form, variant }: ProductDraft, rules: Rules): ProductSaveInput {
  formReader(variant, rules.t, variantPrefix).text("name", "products.fields.variantName");
  assertTaxTreatment(form.taxTreatment, rules.taxes, rules.t);
  const added = readVariant(variant, "products.fields.lowThreshold", rules.t);
  const numbers = readNumbers(form, "products.fields.productLowThreshold", rules);
  const variants = [...product.variants.map(variantToInput), added];
  return formToProductInput({ ...form, imageData: undefined }, numbers, variants, product);
}

function readNumbers(form: ProductForm, thresholdLabel: LabelKey, { seesCost, t }: Rules) {
  const read = formReader(form, t);
  return {
    // A user who may not see costs received 0 instead. Leaving the field out keeps the stored price.
    purchasePriceCents: seesCost ? read.money("purchasePrice", "products.fields.purchasePrice") : undefined,
    salePriceCents: read.money("salePrice", "products.fields.salePrice"),
    lowStockThreshold: read.wholeNumber("lowStockThreshold", thresholdLabel),
  };
}
