import type { Operations } from "../../bridge/types.ts";
import { validateCode } from "./quotes/code-check.ts";
import { priceCart } from "./quotes/quote.ts";
import { getProductTaxCategoryOptions } from "./taxes/tax-categories.ts";

export const channels = {
  "taxes:getProductTaxCategoryOptions": getProductTaxCategoryOptions,
  "promotions:price-cart": priceCart,
  "promotion-codes:validate-code": validateCode,
} satisfies Operations;
