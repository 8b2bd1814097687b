import type { Operations } from "../../bridge/types.ts";
import { getProductTaxCategoryOptions } from "./taxes/tax-categories.ts";

export const channels = {
  "taxes:getProductTaxCategoryOptions": getProductTaxCategoryOptions,
} satisfies Operations;
