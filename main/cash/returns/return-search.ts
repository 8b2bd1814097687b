// Which returns match the filters of the history. This may run in a worker thread.
import type { Row } from "../../../schema/tables.ts";
import type { SearchedWord } from "../../../shared/searchable.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { anything, containing, everyWord, ifGiven, is, newestFirst, sql } from "../../database/layer/index.ts";
import { totalOfPages } from "../../runtime/schemas.ts";
import { customersMentioning } from "../../sales/customers/customer-record.ts";

interface ReturnSearch {
  query?: string;
  dateFrom?: Date;
  dateTo?: Date;
  method: PaymentMethod | "ALL";
  status: Row<"SaleReturn">["status"] | "ALL";
}

/** The ids of one page, and the number of matches on all pages. */
export function findReturnIds(storeId: string, search: ReturnSearch, window: { take: number; skip: number }) {
  const { query, dateFrom, dateTo, method, status } = search;
  const db = getDatabaseClient();
  const where = {
    // Counting would fetch the sale of every return, only to learn its store. Most databases hold a single store.
    sale: hasSalesOfAnotherStore(storeId) ? { storeId } : anything,
    createdAt: is({ gte: ifGiven(dateFrom), lte: ifGiven(dateTo) }),
    status: status === "ALL" ? anything : status,
    refunds: method === "ALL" ? anything : { method },
    id: query ? is({ in: idsMentioning(query, storeId) }) : anything,
  };
  const ids = db.many("SaleReturn", where, { orderBy: newestFirst, ...window }).map(({ id }) => id);
  return { ids, total: totalOfPages(ids.length, window, () => db.count("SaleReturn", where)) };
}

/** Two ranges, since an index answers these at once and "not equal" only by reading all of it. */
const hasSalesOfAnotherStore = (storeId: string): boolean =>
  [is({ lt: storeId }), is({ gt: storeId })].some((other) => getDatabaseClient().one("Sale", { storeId: other }));

function idsMentioning(query: string, storeId: string): string[] {
  const mentions = (word: SearchedWord) =>
    sql`${containing(word, sql`r.reference`)} OR ${containing(word, sql`s.reference`)}
      OR s.customerId IN (${customersMentioning(word, storeId)})`;
  const found = getDatabaseClient().query<{ id: string }>(
    sql`SELECT r.id FROM SaleReturn r CROSS JOIN Sale s ON s.id = r.saleId WHERE ${everyWord(query, mentions)}`,
  );
  return found.map(({ id }) => id);
}
