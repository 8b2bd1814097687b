import { refusalsAt } from "../../../shell/errors.ts";

/** A product or variant whose codes are new in this save, and the prefix of its fields; null where it has none on screen. */
interface CodeCarrier {
  prefix: string | null;
  sku?: string | null;
  barcode?: string | null;
}

/** Gives the refusals of a save their fields. The service does not say whose code is taken: with several, no field is marked. */
export function productRefusals(carriers: readonly CodeCarrier[]) {
  function fieldOf(code: "sku" | "barcode") {
    const [carrier, another] = carriers.filter((candidate) => candidate[code]?.trim());
    return carrier && !another && carrier.prefix !== null ? carrier.prefix + code : undefined;
  }
  return refusalsAt({
    PRODUCT_SKU_CONFLICT: fieldOf("sku"),
    PRODUCT_BARCODE_CONFLICT: fieldOf("barcode"),
    PRODUCT_CATEGORY_INVALID: "categoryId",
    PRODUCT_SUPPLIER_INVALID: "supplierId",
    PRODUCT_TAX_SELECTION_REQUIRED: "taxTreatment",
    TAX_CATEGORY_NOT_FOUND: "taxTreatment",
    TAX_CATEGORY_INACTIVE: "taxTreatment",
  });
}
