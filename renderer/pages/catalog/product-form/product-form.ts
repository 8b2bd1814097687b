// Between a product and the texts of its form.
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import type { Whole } from "../../../shell/service.ts";
import type {
  ProductDetail,
  ProductSaveInput,
  ProductVariantDetail,
  TaxCategoryOption,
  VariantSaveInput,
} from "../records.ts";
import { productTaxFieldsFromTreatment, productTaxTreatmentFromValues } from "./tax-treatment.ts";

export interface ProductForm {
  name: string;
  description: string;
  sku: string;
  barcode: string;
  categoryId: string;
  taxTreatment: string;
  supplierId: string;
  purchasePrice: string;
  salePrice: string;
  lowStockThreshold: string;
  active: boolean;
  /** The chosen image as a data URL. */
  imageData?: string;
}

export const productToForm = (
  product: ProductDetail,
  taxCategories: readonly TaxCategoryOption[],
  taxesEnabled: boolean,
): ProductForm => ({
  name: product.name,
  description: product.description ?? "",
  sku: product.sku ?? "",
  barcode: product.barcode ?? "",
  categoryId: product.categoryId ?? "",
  taxTreatment: productTaxTreatmentFromValues(product, taxCategories, taxesEnabled),
  supplierId: product.supplierId ?? "",
  purchasePrice: decimalFromCents(product.purchasePriceCents),
  salePrice: decimalFromCents(product.salePriceCents),
  lowStockThreshold: String(product.lowStockThreshold),
  active: product.active,
});

/** The numbers of the form, once they are read. Without a purchase price the stored one stays. */
type ProductNumbers = Pick<
  ProductSaveInput,
  "purchasePriceCents" | "salePriceCents" | "lowStockThreshold" | "stockQuantity"
>;

/** What both the new and the changed product send. `stored` keeps its taxes where none were chosen. */
export const formToProductInput = (
  form: ProductForm,
  numbers: ProductNumbers,
  variants: VariantSaveInput[],
  stored?: ProductDetail,
): ProductNumbers & Whole<Omit<ProductSaveInput, "kind" | keyof ProductNumbers>> => ({
  id: stored?.id,
  name: form.name,
  description: form.description || null,
  imageData: form.imageData,
  sku: form.sku || null,
  barcode: form.barcode || null,
  categoryId: form.categoryId || null,
  ...productTaxFieldsFromTreatment(form.taxTreatment, stored),
  supplierId: form.supplierId || null,
  ...numbers,
  active: form.active,
  variants,
});

/** A save sends every variant as it is; their images and stocks are left alone. */
export const variantToInput = (
  variant: ProductVariantDetail,
): Whole<Omit<VariantSaveInput, "imageData" | "stockQuantity">> => ({
  id: variant.id,
  name: variant.name,
  sku: variant.sku,
  barcode: variant.barcode,
  color: variant.color,
  size: variant.size,
  format: variant.format,
  shoeSize: variant.shoeSize,
  model: variant.model,
  priceCents: variant.priceCents,
  lowStockThreshold: variant.lowStockThreshold,
  active: variant.active,
});
