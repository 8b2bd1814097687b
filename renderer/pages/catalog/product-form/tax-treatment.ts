// How a product is taxed, as one value of a select: a tax category, no tax, or nothing chosen yet ("").
import type { Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import type { ProductDetail, TaxCategoryOption } from "../records.ts";
import type { TaxCategories } from "./use-tax-categories.ts";

/**
 * Must differ from "" (nothing chosen) and from every category id, because all three share the
 * value of one select.
 */
export const NO_TAX_TREATMENT = "__NO_TAX__";

type TaxFields = Pick<ProductDetail, "taxable" | "taxCategoryId">;

/** What a chosen value stands for; nothing chosen leaves the `fallback`. */
export function productTaxFieldsFromTreatment(
  treatment: string,
  fallback: TaxFields = { taxable: false, taxCategoryId: null },
): TaxFields {
  // Copies just the two fields: callers pass a whole stored product as the fallback and spread the
  // result, which would otherwise carry along the rest of the product.
  if (treatment === "") return { taxable: fallback.taxable, taxCategoryId: fallback.taxCategoryId };
  const taxable = treatment !== NO_TAX_TREATMENT;
  return { taxable, taxCategoryId: taxable ? treatment : null };
}

/**
 * A stored category is returned without a look at the list, so an inactive one stays visible. With
 * `resolveDefaultCategory` off, a taxable product without a category gives "", which later keeps
 * its stored fields.
 */
export function productTaxTreatmentFromValues(
  { taxable, taxCategoryId }: TaxFields,
  categories: readonly TaxCategoryOption[],
  resolveDefaultCategory = true,
): string {
  if (!taxable) return NO_TAX_TREATMENT;
  if (taxCategoryId) return taxCategoryId;
  return (resolveDefaultCategory && activeDefault(categories)?.id) || "";
}

export function isProductTaxTreatmentValid(
  treatment: string,
  categories: readonly TaxCategoryOption[],
  taxesEnabled = true,
): boolean {
  // With taxes off anything passes, even "". With taxes on, "" matches no category and is refused.
  if (!taxesEnabled || treatment === NO_TAX_TREATMENT) return true;
  return categories.some(({ id, active }) => active && id === treatment);
}

/** Throws when the chosen treatment can't be used in this shop. */
export function assertTaxTreatment(
  treatment: string,
  { options, isEnabled }: Pick<TaxCategories, "options" | "isEnabled">,
  t: Translate,
): void {
  if (isProductTaxTreatmentValid(treatment, options, isEnabled)) return;
  throw new FieldError("taxTreatment", t("products.validation.taxTreatmentRequired"));
}

/**
 * Prefers the category name stored with the product, so the label doesn't depend on that category
 * still being in the list. Only a taxable product without one falls back to the active default.
 */
export function productTaxTreatmentLabel(
  product: Pick<ProductDetail, "taxable" | "taxCategoryName">,
  taxCategories: readonly TaxCategoryOption[],
  t: Translate,
): string {
  if (!product.taxable) return t("products.detail.noTax");
  if (product.taxCategoryName) return product.taxCategoryName;
  const standard = activeDefault(taxCategories);
  return standard ? `${standard.name} · ${t("products.options.default")}` : t("products.detail.taxTreatmentMissing");
}

/**
 * A default that is no longer active counts as no default. With several, the first in the list
 * wins.
 */
const activeDefault = (categories: readonly TaxCategoryOption[]) =>
  categories.find(({ active, isDefault }) => active && isDefault);
