// Finds the sales of one page of the history. It may run in a worker thread.
import type { ReturnFilter, SaleListItem, SaleStatus } from "../../../shared/sales/sale-detail.ts";
import { searchedWords } from "../../../shared/searchable.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { allOf, among, containing, containingCode, everyWord, type Sql, sql } from "../../database/layer/index.ts";
import { withWholePhone } from "../../database/phone-search.ts";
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
  const { cashSessionId, cashierId, paymentMethod, returnFilter, from, to, creditOnly } = filter;
  const query = filter.query && withWholePhone(filter.query);
  const status = wantedStatus(filter);
  const few = query && !cashSessionId && !from ? fewMentioning(query) : null;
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
    query && everyWord(query, mentions),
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

const usersMentioning = (word: string) => sql`SELECT id FROM User WHERE fullName ${containing(word)}`;

const mentions = (word: string) => sql`reference ${containingCode(word)}
  OR customerId IN (${customersMentioning(word)}) OR userId IN (${usersMentioning(word)})
  OR EXISTS (SELECT 1 FROM Payment WHERE saleId = Sale.id AND Payment.reference ${containingCode(word)})`;

const fewAtMost = 20_000;

/**
 * The rowids of all sales that the search can find, and of a few others, from the indexes alone: this is several times
 * faster than looking at every sale. Null when they are many, as a cashier's sales are.
 */
function fewMentioning(query: string): number[] | null {
  const db = getDatabaseClient();
  const words = searchedWords(query).filter((word) => db.query(usersMentioning(word)).length === 0);
  if (words.length === 0) return null;
  // Where the customer doesn't have all these words, a reference has one of them.
  const withWord = (reference: Sql) =>
    words.reduce((any, word) => sql`${any} OR ${reference} ${containingCode(word)}`, sql`FALSE`);
  const found = db.query<{ place: number }>(sql`
    SELECT rowid AS place FROM Sale WHERE customerId IN (${customersMentioning(words.join(" "))})
    UNION ALL SELECT rowid FROM Sale INDEXED BY Sale_reference_key WHERE ${withWord(sql`reference`)}
    UNION ALL SELECT s.rowid FROM Payment p INDEXED BY Payment_reference_idx CROSS JOIN Sale s ON s.id = p.saleId
      WHERE p.reference IS NOT NULL AND (${withWord(sql`p.reference`)})
    LIMIT ${fewAtMost + 1}`);
  return found.length > fewAtMost ? null : found.map(({ place }) => place);
}
