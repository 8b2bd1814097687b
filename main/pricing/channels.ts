/*
 * Binds the channel names for taxes, promotions and promotion codes to the functions that answer
 * them. The table holds no logic: `operations.ts` spreads it into the table of all operations, so
 * a name used here must not occur in another subsystem. It adds no permission check either.
 * Functions such as `revealCode` and `generatePromotionCodeBatch` check the token themselves, and
 * a newly bound function has to do the same before it reads or writes.
 */
import type { Operations } from "../../bridge/types.ts";
import { disableCode, listBatchCodes, revealCode } from "./codes/campaign-codes.ts";
import { generatePromotionCodeBatch } from "./codes/campaign-generation.ts";
import { archiveBatch, exportBatchCsv, getBatch, listBatches, pauseBatch } from "./codes/campaigns.ts";
import {
  activatePromotion,
  archivePromotion,
  createPromotion,
  pausePromotion,
  updatePromotion,
} from "./promotions/promotion-changes.ts";
import { getPromotion, listActivePromotionPrices, listPromotions } from "./promotions/promotions.ts";
import { validateCode } from "./quotes/code-check.ts";
import { priceCart } from "./quotes/quote.ts";
import { getProductTaxCategoryOptions, listTaxCategories } from "./taxes/tax-categories.ts";
import { assignRatesToCategory, createTaxCategory, updateTaxCategory } from "./taxes/tax-category-changes.ts";
import { createTaxRate, deactivateTaxRate, listTaxRates, updateTaxRate } from "./taxes/tax-rates.ts";
import { getTaxSettings, updateTaxSettings } from "./taxes/tax-settings.ts";

/**
 * With `satisfies` the table is checked against `Operations` while each entry keeps the exact type
 * of its function, which `typeof operations` then passes on. A type annotation would widen the
 * entries and lose the single names and signatures.
 */
export const channels = {
  "taxes:getSettings": getTaxSettings,
  "taxes:updateSettings": updateTaxSettings,
  "taxes:listRates": listTaxRates,
  "taxes:createRate": createTaxRate,
  "taxes:updateRate": updateTaxRate,
  "taxes:deactivateRate": deactivateTaxRate,
  "taxes:listCategories": listTaxCategories,
  "taxes:createCategory": createTaxCategory,
  "taxes:updateCategory": updateTaxCategory,
  "taxes:assignRatesToCategory": assignRatesToCategory,
  "taxes:getProductTaxCategoryOptions": getProductTaxCategoryOptions,
  "promotions:list": listPromotions,
  "promotions:list-active-prices": listActivePromotionPrices,
  "promotions:get": getPromotion,
  "promotions:create": createPromotion,
  "promotions:update": updatePromotion,
  "promotions:activate": activatePromotion,
  "promotions:pause": pausePromotion,
  "promotions:archive": archivePromotion,
  "promotions:price-cart": priceCart,
  "promotion-codes:generate-batch": generatePromotionCodeBatch,
  "promotion-codes:list-batches": listBatches,
  "promotion-codes:get-batch": getBatch,
  "promotion-codes:list-batch-codes": listBatchCodes,
  "promotion-codes:reveal-code": revealCode,
  "promotion-codes:validate-code": validateCode,
  "promotion-codes:disable-code": disableCode,
  "promotion-codes:pause-batch": pauseBatch,
  "promotion-codes:archive-batch": archiveBatch,
  "promotion-codes:export-batch-csv": exportBatchCsv,
} satisfies Operations;
