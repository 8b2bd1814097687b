// The returns of a store: filtered, newest first, a page at a time.
import { z } from "zod";
import { shownCustomerName } from "../../../shared/sales/customer-names.ts";
import { paymentMethodCodes } from "../../../shared/settings/payment-methods.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, newestFirst, oldestFirst } from "../../database/layer/index.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { choiceFilter, instantSchema, pageWindow, paging, searchTextSchema } from "../../runtime/schemas.ts";
import { mapReturnSummary, type ReturnSummary } from "./return-detail.ts";
import * as returnSearch from "./return-search.ts";

/**
 * The same module as the direct import, but run in a worker thread, so that a long search does not
 * hold up the main thread.
 */
const searchInWorker = readInWorker<typeof returnSearch>(new URL("./return-search.ts", import.meta.url));

export interface ReturnListItem extends ReturnSummary {
  /**
   * Null for a sale without a customer.
   */
  customerName: string | null;
}

export interface ReturnListPage {
  items: ReturnListItem[];
  total: number;
  page: number;
  pageSize: number;
}

/**
 * Both dates are inclusive, since the search compares with `gte` and `lte`. For method and status,
 * "ALL" means no restriction.
 */
const filterSchema = z.object({
  query: searchTextSchema.optional(),
  dateFrom: instantSchema.optional(),
  dateTo: instantSchema.optional(),
  method: choiceFilter(paymentMethodCodes),
  status: choiceFilter(["COMPLETED", "CANCELLED"]),
  ...paging(14, 100),
});
export type ReturnFilters = z.input<typeof filterSchema>;

export async function listReturns(token: string, filters: ReturnFilters): Promise<ReturnListPage> {
  const { storeId } = requireAuth(token, "returns.read");
  const { page, pageSize, ...search } = filterSchema.parse(filters);
  // A text is compared with the sale and the customer of every return, and a method with its refunds.
  const reader = search.query || search.method !== "ALL" ? searchInWorker : returnSearch;
  // `await` serves both readers: the worker answers with a promise, the direct call with a plain
  // value.
  const { ids, total } = await reader.findReturnIds(storeId, search, pageWindow({ page, pageSize }));
  return { items: loadListItems(ids), total, page, pageSize };
}

/**
 * Loads the relations for the ids of one page alone. An `in` condition says nothing about order,
 * so `newestFirst` is given again. It has to match the order in `findReturnIds`, or the rows
 * within a page would no longer follow that of the pages.
 */
function loadListItems(ids: readonly string[]): ReturnListItem[] {
  const include = {
    sale: { with: { customer: true } },
    user: true,
    items: true,
    refunds: { orderBy: oldestFirst },
  } as const;
  return getDatabaseClient()
    .many("SaleReturn", { id: is({ in: ids }) }, { with: include, orderBy: newestFirst })
    .map((stored) => {
      const { customer } = stored.sale;
      return { ...mapReturnSummary(stored), customerName: customer && shownCustomerName(customer, customer.name) };
    });
}
