// The returns of a store: filtered, newest first, a page at a time.
import { z } from "zod";
import { paymentMethodCodes } from "../../../shared/settings/payment-methods.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { anything, ifGiven, is } from "../../database/layer/index.ts";
import { instantSchema, pageWindow, paging } from "../../runtime/schemas.ts";
import { mapReturnSummary, type ReturnSummary } from "./return-detail.ts";
import { asWritten } from "./returnable-sale.ts";

export interface ReturnListItem extends ReturnSummary {
  customerName: string | null;
}

export interface ReturnListPage {
  items: ReturnListItem[];
  total: number;
  page: number;
  pageSize: number;
}

const filterSchema = z.object({
  query: z.string().trim().max(160).optional(),
  dateFrom: instantSchema.optional(),
  dateTo: instantSchema.optional(),
  method: z.enum([...paymentMethodCodes, "ALL"]).default("ALL"),
  status: z.enum(["ALL", "COMPLETED", "CANCELLED"]).default("ALL"),
  ...paging(14, 100),
});
export type ReturnFilters = z.input<typeof filterSchema>;

export function listReturns(token: string, filters: ReturnFilters): ReturnListPage {
  const { storeId } = requireAuth(token, "returns.read");
  const { query, dateFrom, dateTo, method, status, page, pageSize } = filterSchema.parse(filters);
  const db = getDatabaseClient();
  const where = {
    // Counting would fetch the sale of every return, only to learn its store. Most databases hold a single store.
    sale: hasSalesOfAnotherStore(storeId) ? { storeId } : anything,
    createdAt: is({ gte: ifGiven(dateFrom), lte: ifGiven(dateTo) }),
    status: status === "ALL" ? anything : status,
    refunds: method === "ALL" ? anything : { method },
    or: query ? mentioning(query) : anything,
  };
  const returns = db.many("SaleReturn", where, {
    with: { sale: { with: { customer: true } }, user: true, items: true, refunds: asWritten },
    orderBy: { createdAt: "desc", id: "desc" },
    ...pageWindow({ page, pageSize }),
  });
  return {
    items: returns.map((stored) => ({ ...mapReturnSummary(stored), customerName: stored.sale.customer?.name ?? null })),
    total: db.count("SaleReturn", where),
    page,
    pageSize,
  };
}

/** Two ranges, since an index answers these at once and "not equal" only by reading all of it. */
const hasSalesOfAnotherStore = (storeId: string): boolean =>
  [is({ lt: storeId }), is({ gt: storeId })].some((other) => getDatabaseClient().one("Sale", { storeId: other }));

function mentioning(query: string) {
  const part = is({ contains: query });
  const customer = { or: [{ name: part }, { customerCode: part }, { phone: part }] };
  return [{ reference: part }, { sale: { or: [{ reference: part }, { customer }] } }];
}
