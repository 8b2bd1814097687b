// The request for the stock valuation. A hundred thousand lines take long enough to be read beside the till.
import { z } from "zod";
import { forbidden } from "../../access/identity.ts";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { choiceFilter, paging, searchTextSchema } from "../../runtime/schemas.ts";
import { categoryIdSchema } from "../categories/categories.ts";
import { canSeeCost } from "../products/product-queries.ts";
import type * as report from "./valuation-report.ts";

/**
 * The report is imported as a type only, which leaves no import at run time. Its code is loaded
 * through this URL, so moving or renaming the module means changing the path here too.
 */
const reports = readInWorker<typeof report>(new URL("./valuation-report.ts", import.meta.url));

const stockValuationSchema = z.object({
  query: searchTextSchema.default(""),
  categoryId: categoryIdSchema.nullish(),
  includeDescendants: z.boolean().default(true),
  includeZeroStock: z.boolean().default(false),
  activity: choiceFilter(["ACTIVE", "INACTIVE"]),
  sort: z
    .enum(["NAME_ASC", "STOCK_DESC", "PURCHASE_VALUE_DESC", "RETAIL_VALUE_DESC", "MARGIN_DESC"])
    .default("PURCHASE_VALUE_DESC"),
  ...paging(25, 200),
});
/**
 * The input side of the schema, where fields with a default may be left out.
 */
export type StockValuationOptions = z.input<typeof stockValuationSchema>;

/**
 * Both permission checks come before the options are parsed and before the worker is asked. The
 * right to see costs is needed on top of `stock.read`, because the answer carries purchase values
 * and margins.
 */
export async function getStockValuation(token: string, options: StockValuationOptions): Promise<report.StockValuation> {
  const session = requireAuth(token, "stock.read");
  if (!canSeeCost(session)) throw forbidden();
  return reports.readStockValuation(session.storeId, stockValuationSchema.parse(options));
}
