// The fields of a variant that is being added, to a product or on the page of a new one.
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import type { VariantSaveInput } from "../records.ts";
import { formReader } from "./form-reader.ts";

export interface VariantForm {
  name: string;
  sku: string;
  barcode: string;
  color: string;
  size: string;
  format: string;
  model: string;
  /** Empty: it sells at the product's price. */
  price: string;
  stockQuantity: string;
  lowStockThreshold: string;
  /** The chosen image as a data URL. */
  imageData?: string;
}

export const emptyVariantForm: VariantForm = {
  name: "",
  sku: "",
  barcode: "",
  color: "",
  size: "",
  format: "",
  model: "",
  price: "",
  stockQuantity: "0",
  lowStockThreshold: "0",
};

/** Keeps the names of the variant's fields apart from those of the product on the same page. */
export const variantPrefix = "variant.";

/** The pages name the threshold differently, and so do their messages. */
export function readVariant(form: VariantForm, thresholdLabel: LabelKey, t: Translate): VariantSaveInput {
  const read = formReader(form, t, variantPrefix);
  return {
    name: form.name,
    imageData: form.imageData,
    sku: form.sku || null,
    barcode: form.barcode || null,
    color: form.color || null,
    size: form.size || null,
    format: form.format || null,
    model: form.model || null,
    priceCents: read.optionalMoney("price", "products.fields.specificPrice"),
    stockQuantity: read.wholeNumber("stockQuantity", "products.fields.initialStock"),
    lowStockThreshold: read.wholeNumber("lowStockThreshold", thresholdLabel),
  };
}
