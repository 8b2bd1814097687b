// The movements of the ledger, newest first. Every line of every sale is one, so a worker thread counts them.
import { z } from "zod";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { choiceFilter, idSchema, paging, searchTextSchema } from "../../runtime/schemas.ts";
import type * as movementSearch from "./movement-search.ts";

const searchInWorker = readInWorker<typeof movementSearch>(new URL("./movement-search.ts", import.meta.url));

const movementFilterSchema = z.object({
  productId: idSchema.optional(),
  /** Null: only movements without a variant. */
  variantId: z.string().nullish(),
  type: choiceFilter(["IN", "OUT", "ADJUSTMENT", "RETURN"]),
  dateFrom: z.iso.datetime().optional(),
  dateTo: z.iso.datetime().optional(),
  createdById: idSchema.optional(),
  query: searchTextSchema.default(""),
  ...paging(50, 200),
});
export type MovementFilter = z.input<typeof movementFilterSchema>;
export type MovementSearch = z.output<typeof movementFilterSchema>;

export async function getMovements(token: string, filter: MovementFilter): Promise<movementSearch.StockMovementPage> {
  const { storeId } = requireAuth(token, "stock.movements.read");
  return searchInWorker.findMovements(storeId, movementFilterSchema.parse(filter));
}
