// Which sales and returns a report counts, as pieces of SQL. Without statistics SQLite may start from the wrong table or
// index, so CROSS JOIN fixes the order of the tables and unary + keeps it off the indexes on status and method.

import type { ReportPeriod } from "../../shared/reports/report-record.ts";
import { allOf, type Sql, sql } from "../database/layer/index.ts";

export interface ReportScope {
  storeId: string;
  period: ReportPeriod;
}

export const isInPeriod = (time: Sql, { fromInclusive, toExclusive }: ReportPeriod): Sql =>
  sql`(${time} >= ${new Date(fromInclusive)} AND ${time} < ${new Date(toExclusive)})`;

/** The sales `s` made in the period, cancelled ones included. */
export const salesOfPeriod = (scope: ReportScope): Sql =>
  sql`${isSaleInScope(scope)} AND ${isInPeriod(sql`s.createdAt`, scope.period)}`;

/** What follows FROM for the counted sales `s`, joined with their rows in another table. */
export const countedSales = (scope: ReportScope, join = sql``): Sql =>
  sql`Sale s ${join} WHERE ${salesOfPeriod(scope)} AND +s.status <> 'CANCELLED'`;

/** The same for the returns `r` completed in the period. The filters apply to their sale, whenever it was made. */
export const countedReturns = (scope: ReportScope, join = sql``): Sql => sql`
  SaleReturn r CROSS JOIN Sale s ON s.id = r.saleId ${join}
  WHERE ${isInPeriod(sql`r.createdAt`, scope.period)} AND +r.status = 'COMPLETED' AND ${isSaleInScope(scope)}`;

/** The returned items `i` of the counted returns, each with its sale line `l`. */
export const returnedItems = (scope: ReportScope): Sql =>
  countedReturns(scope, sql`CROSS JOIN ReturnItem i ON i.returnId = r.id CROSS JOIN SaleItem l ON l.id = i.saleItemId`);

/** Whether the sale `s` has a line of a product `p` that meets the condition. */
export const hasProduct = (condition: Sql): Sql => sql`EXISTS (
  SELECT 1 FROM SaleItem WHERE saleId = s.id AND productId IN (SELECT p.id FROM Product p WHERE ${condition}))`;

export const isServiceOf = ({ storeId }: ReportScope): Sql => sql`p.storeId = ${storeId} AND p.kind = 'SERVICE'`;

/** A filter chooses whole sales, with all their lines and payments. Several filters must all hold. */
function isSaleInScope({ storeId, period }: ReportScope): Sql {
  const { cashSessionId, cashierId, paymentMethod, productId, categoryId } = period;
  return allOf(
    sql`s.storeId = ${storeId}`,
    cashSessionId && sql`s.cashSessionId = ${cashSessionId}`,
    cashierId && sql`s.userId = ${cashierId}`,
    paymentMethod !== "ALL" &&
      sql`EXISTS (SELECT 1 FROM Payment WHERE saleId = s.id AND +method = ${paymentMethod} AND status = 'VALIDATED')`,
    productId && hasProduct(sql`p.id = ${productId}`),
    categoryId && hasProduct(sql`p.storeId = ${storeId} AND p.categoryId = ${categoryId}`),
  );
}
