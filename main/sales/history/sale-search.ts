// Finds the sales of one page of the history. It may run in a worker thread.
import type { ReturnFilter, SaleListItem, SaleStatus } from "../../../shared/sales/sale-detail.ts";
import { type SearchedWord, wordsOf } from "../../../shared/searchable.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { allOf, among, containing, everyWord, type Searched, type Sql, sql } from "../../database/layer/index.ts";
import { pageWindow, totalOfPages } from "../../runtime/schemas.ts";
import { customersMentioning } from "../customers/customer-record.ts";
import { loadListedSales, mapSaleListItem } from "./sale-records.ts";

export interface SaleSearch {
  query?: string;
  status: SaleStatus | "ALL";
  from?: Date;
  to?: Date;
  cashSessionId?: string;
  cashierId?: string;
  paymentMethod: PaymentMethod | "ALL";
  returnFilter: ReturnFilter;
  creditOnly?: boolean;
}

export function findSales(
  storeId: string,
  search: SaleSearch,
  paging: { page: number; pageSize: number },
): { items: SaleListItem[]; total: number } {
  const db = getDatabaseClient();
  const { take, skip } = pageWindow(paging);
  const matching = sql`Sale WHERE ${buildSaleListWhere(storeId, search)}`;
  const found = db.query<{ id: string }>(
    sql`SELECT id FROM ${matching} ORDER BY createdAt DESC, id DESC LIMIT ${take} OFFSET ${skip}`,
  );
  return {
    items: loadListedSales(found.map(({ id }) => id)).map(mapSaleListItem),
    total: totalOfPages(found.length, { take, skip }, () => db.countFrom(matching)),
  };
}

// Unary + keeps SQLite off the indexes of columns that most rows share: store, status and payment method.
const paidBy = (method: string) => sql`EXISTS (SELECT 1 FROM Payment WHERE saleId = Sale.id AND +method = ${method})`;
const returnedSaleIds = sql`SELECT saleId FROM SaleReturn WHERE status <> 'CANCELLED'`;

function buildSaleListWhere(storeId: string, filter: SaleSearch): Sql {
  const { cashSessionId, cashierId, paymentMethod, returnFilter, from, to, creditOnly, query } = filter;
  const status = wantedStatus(filter);
  const few = query && !cashSessionId && !from ? findFewOfAllTime(query, storeId) : null;
  const conditions = [
    cashierId && sql`userId = ${cashierId}`,
    status !== "ALL" && isListedAs(status),
    from && sql`createdAt >= ${from}`,
    to && sql`createdAt <= ${to}`,
    paymentMethod !== "ALL" && paidBy(paymentMethod),
    returnFilter === "WITH_RETURNS" && sql`id IN (${returnedSaleIds})`,
    returnFilter === "WITHOUT_RETURNS" && sql`id NOT IN (${returnedSaleIds})`,
    creditOnly && sql`(amountRemainingCents > 0 OR status IN ('PARTIAL', 'UNPAID') OR ${paidBy("CUSTOMER_CREDIT")})`,
    few && sql`rowid ${among(few)}`,
    query && isFound(query, storeId),
  ];
  const scope = cashSessionId
    ? sql`cashSessionId = ${cashSessionId} AND +storeId = ${storeId}`
    : sql`${few ? sql`+storeId` : sql`storeId`} = ${storeId}`;
  return allOf(scope, ...conditions);
}

/** What was sold on credit is recorded as paid at the till, but the history lists it as credit. */
function isListedAs(status: SaleStatus): Sql {
  if (status === "PAID") return sql`(+status = 'PAID' AND NOT ${paidBy("CUSTOMER_CREDIT")})`;
  if (status !== "UNPAID") return sql`+status = ${status}`;
  return sql`(+status = 'UNPAID' OR (+status = 'PAID' AND ${paidBy("CUSTOMER_CREDIT")}))`;
}

/** A filter on partial or total returns is a status, and takes the place of the one that was asked for. */
function wantedStatus({ status, returnFilter }: SaleSearch): SaleSearch["status"] {
  if (returnFilter === "PARTIAL") return "PARTIALLY_REFUNDED";
  return returnFilter === "TOTAL" ? "REFUNDED" : status;
}

const cashiersMentioning = (search: Searched) => sql`SELECT id FROM User WHERE ${containing(search, sql`fullName`)}`;

/** By its references and those of its payments, together with the name of its customer or its cashier. */
function isFound(query: string, storeId: string): Sql {
  const references = (word: SearchedWord) => sql`${containing(word, sql`reference`)}
    OR EXISTS (SELECT 1 FROM Payment p WHERE p.saleId = Sale.id AND (${containing(word, sql`p.reference`)}))`;
  const customers = (word: SearchedWord) => customersMentioning(word, storeId);
  return sql`(${everyWord(query, (word) => sql`customerId IN (${customers(word)}) OR ${references(word)}`)}
    OR ${everyWord(query, (word) => sql`userId IN (${cashiersMentioning(word)}) OR ${references(word)}`)})`;
}

const fewAtMost = 20_000;

/**
 * The rowids of all sales that the search can find, and of a few others, from the indexes alone: this is several times
 * faster than a look at each sale of all time. Null when they are many, as a cashier's sales are: then a page of them is
 * quickly found without.
 */
function findFewOfAllTime(query: string, storeId: string): number[] | null {
  const db = getDatabaseClient();
  if (db.query(cashiersMentioning(query)).length > 0) return null;
  // Where the customer doesn't have all these words, a reference has one of them.
  const withWord = (reference: Sql) =>
    wordsOf(query).reduce((any, word) => sql`${any} OR ${containing(word, reference)}`, sql`FALSE`);
  const found = db.query<{ place: number }>(sql`
    SELECT rowid AS place FROM Sale WHERE customerId IN (${customersMentioning(query, storeId)})
    UNION ALL SELECT rowid FROM Sale INDEXED BY Sale_reference_key WHERE ${withWord(sql`reference`)}
    UNION ALL SELECT s.rowid FROM Payment p INDEXED BY Payment_reference_idx CROSS JOIN Sale s ON s.id = p.saleId
      WHERE p.reference IS NOT NULL AND (${withWord(sql`p.reference`)})
    LIMIT ${fewAtMost + 1}`);
  return found.length > fewAtMost ? null : found.map(({ place }) => place);
}
