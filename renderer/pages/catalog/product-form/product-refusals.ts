import {
  applicationErrorCode,
  applicationErrorMessage,
  errorMessage,
  refusalsAt,
  TranslatedError,
} from "../../../shell/errors.ts";
import { withColon } from "../../../shell/format.ts";

/** A product or variant whose codes are new in this save, and the prefix of its fields; null where it has none on screen. */
interface CodeCarrier {
  prefix: string | null;
  name?: string;
  sku?: string | null;
  barcode?: string | null;
}

const refusedCodes: Readonly<Record<string, "sku" | "barcode">> = {
  PRODUCT_SKU_CONFLICT: "sku",
  PRODUCT_BARCODE_CONFLICT: "barcode",
};

/** Gives the refusals of a save their fields. A variant that has no fields on screen is named instead. */
export function productRefusals(carriers: readonly CodeCarrier[]) {
  return (error: unknown): never => {
    const refusal = applicationErrorCode(error) ?? "";
    const code = refusedCodes[refusal];
    const carrier = code && carriers.findLast((candidate) => isRefused(candidate[code], error));
    if (carrier?.prefix === null) throw new TranslatedError(`${withColon(carrier.name ?? "")} ${errorMessage(error)}`);
    return refusalsAt({
      [refusal]: carrier && carrier.prefix + code,
      PRODUCT_CATEGORY_INVALID: "categoryId",
      PRODUCT_SUPPLIER_INVALID: "supplierId",
      PRODUCT_TAX_SELECTION_REQUIRED: "taxTreatment",
      TAX_CATEGORY_NOT_FOUND: "taxTreatment",
      TAX_CATEGORY_INACTIVE: "taxTreatment",
    })(error);
  };
}

/** Where a save holds several codes, the service puts the one that is taken in brackets. */
function isRefused(code: string | null | undefined, error: unknown): boolean {
  const [, taken] = /\((.*)\)$/.exec(applicationErrorMessage(error) ?? "") ?? [];
  return Boolean(code?.trim()) && (taken === undefined || code?.trim() === taken);
}
