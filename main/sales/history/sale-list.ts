// The sales history: filtered, newest first, a page at a time.
import { z } from "zod";
import { returnFilterValues, type SaleListItem, saleStatusValues } from "../../../shared/sales/sale-detail.ts";
import { paymentMethodCodes } from "../../../shared/settings/payment-methods.ts";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { choiceFilter, idSchema, instantSchema, searchTextSchema } from "../../runtime/schemas.ts";
import * as saleSearch from "./sale-search.ts";

/**
 * The same search module as the direct import, so both readers offer the same `findSales`.
 */
const searchInWorker = readInWorker<typeof saleSearch>(new URL("./sale-search.ts", import.meta.url));

const maxPageSize = 100;

const saleListFilterSchema = z.object({
  page: z.int().min(1).default(1),
  pageSize: z.int().min(1).max(maxPageSize).optional(),
  /** Stands in for a missing `pageSize`. */
  limit: z.int().min(1).max(500).optional(),
  query: searchTextSchema.optional(),
  status: choiceFilter(saleStatusValues),
  from: instantSchema.optional(),
  to: instantSchema.optional(),
  cashSessionId: idSchema.optional(),
  cashierId: idSchema.optional(),
  paymentMethod: choiceFilter(paymentMethodCodes),
  returnFilter: z.enum(returnFilterValues).default("ALL"),
  creditOnly: z.boolean().optional(),
});
export type SaleListFilter = z.input<typeof saleListFilterSchema>;

export interface SaleListPage {
  items: SaleListItem[];
  total: number;
  page: number;
  pageSize: number;
}

export async function listSales(token: string, filter: SaleListFilter): Promise<SaleListPage> {
  const { storeId } = requireAuth(token, "sales.read");
  const { page, pageSize: wantedSize, limit, ...search } = saleListFilterSchema.parse(filter);
  // `pageSize` wins over `limit`, and 30 applies without either. A limit of 500 passes the schema
  // but gives 100 here.
  const paging = { page, pageSize: Math.min(wantedSize ?? limit ?? 30, maxPageSize) };
  // A search that may be long goes to the worker, so that it does not hold up this thread.
  const reader = mayReadEverySale(search) ? searchInWorker : saleSearch;
  return { ...(await reader.findSales(storeId, search, paging)), ...paging };
}

/** Indexes answer at once for a cash day and for a period. All time is counted, and other filters look at each sale. */
function mayReadEverySale(search: saleSearch.SaleSearch): boolean {
  // `to` is not considered: without `from`, a search counts as one over all time. A period alone
  // is read directly, the same period with status PAID goes to the worker.
  const { cashSessionId, from, query, cashierId, creditOnly, status, paymentMethod, returnFilter } = search;
  // Comes first, so a cash session is read directly even when combined with a text or a status.
  if (cashSessionId) return false;
  return (
    !from ||
    Boolean(query || cashierId || creditOnly) ||
    [status, paymentMethod, returnFilter].some((one) => one !== "ALL")
  );
}
