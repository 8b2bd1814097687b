// The sales of a period from gross to net, and by cashier.
import { compareNames } from "../../shared/name-order.ts";
import { sumOf } from "../../shared/pricing/amounts.ts";
import { mapStoredTaxMode } from "../../shared/pricing/taxes.ts";
import type { CashierSalesLine, SalesSummary } from "../../shared/reports/report-record.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { countedReturns, type ReportScope, returnedItems, salesOfPeriod } from "./report-scope.ts";
import { readTaxLines } from "./tax-lines.ts";

/**
 * One row sums the sales that share a cashier, a status and a tax mode. These three are kept apart
 * because the cancelled sales, the included tax and the list of cashiers each need one of them.
 */
interface SalesGroup {
  cashierId: string;
  status: string;
  taxModeSnapshot: string | null;
  count: number;
  subtotalCents: number;
  discountCents: number;
  promotionCents: number;
  taxCents: number;
  totalCents: number;
}

/**
 * Reads the sales once, in groups, and derives the totals and the cashier list from them. Returns
 * come from queries of their own, since they count on the day of the return.
 */
export function readSalesSummary(scope: ReportScope): SalesSummary {
  const groups = readSalesGroups(scope);
  // `groups` keeps the cancelled sales, because their number is the difference between the two
  // counts further down.
  const sales = groups.filter(({ status }) => status !== "CANCELLED");
  const returns = readReturnTotals(scope);
  const promotionReturnedCents = readReturnedPromotionCents(scope);
  const subtotalCents = sumOf(sales, "subtotalCents");
  const discountCents = sumOf(sales, "discountCents");
  const promotionCents = sumOf(sales, "promotionCents");
  const taxCents = sumOf(sales, "taxCents");
  const totalCents = sumOf(sales, "totalCents");
  // Where prices include the tax, so does the subtotal.
  const taxIncluded = sales.filter(({ taxModeSnapshot }) => mapStoredTaxMode(taxModeSnapshot) === "INCLUDED");
  // Tax added on top was never in the subtotal, so only the included tax comes off. With 1200
  // including 200 and another 1200 plus 240, the result is 2400 - 200 = 2200.
  const beforeTaxCents = subtotalCents - discountCents - promotionCents - sumOf(taxIncluded, "taxCents");
  return {
    grossSalesBeforeDiscountsCents: subtotalCents,
    manualDiscountsCents: discountCents,
    promotionDiscountsCents: promotionCents,
    promotionReturnedCents,
    netPromotionDiscountsCents: promotionCents - promotionReturnedCents,
    netSalesBeforeTaxCents: beforeTaxCents - returns.beforeTaxCents,
    grossSalesAfterTaxCents: totalCents,
    refundsCents: returns.refundCents,
    netSalesAfterReturnsCents: totalCents - returns.refundCents,
    taxGrossCollectedCents: taxCents,
    taxReturnedCents: returns.taxCents,
    taxNetCollectedCents: taxCents - returns.taxCents,
    completedSalesCount: sumOf(sales, "count"),
    cancelledSalesCount: sumOf(groups, "count") - sumOf(sales, "count"),
    returnedSalesCount: returns.salesCount,
    salesByCashier: salesByCashier(sales),
    taxLines: readTaxLines(scope, returns.taxCents),
  };
}

/**
 * Uses `salesOfPeriod` and not `countedSales`, which would drop the cancelled sales.
 */
const readSalesGroups = (scope: ReportScope) =>
  getDatabaseClient().query<SalesGroup>(sql`
    SELECT s.userId AS cashierId, s.status, s.taxModeSnapshot, count(*) AS count,
      sum(s.subtotalCents) AS subtotalCents, sum(s.discountTotalCents) AS discountCents,
      sum(s.promotionTotalCents) AS promotionCents, sum(s.taxTotalCents) AS taxCents, sum(s.totalCents) AS totalCents
    FROM Sale s WHERE ${salesOfPeriod(scope)} GROUP BY s.userId, s.status, s.taxModeSnapshot`);

function readReturnTotals(scope: ReportScope) {
  // Without GROUP BY, SQL answers with a row of null sums even when nothing matches. HAVING
  // removes that row, and the zeros below take its place. A sale returned in two steps counts
  // once, through DISTINCT.
  const [totals] = getDatabaseClient().query<
    Record<"salesCount" | "refundCents" | "taxCents" | "beforeTaxCents", number>
  >(sql`
    SELECT count(DISTINCT r.saleId) AS salesCount, sum(r.refundAmountCents) AS refundCents, sum(r.taxAmountCents) AS taxCents,
      sum(max(0, r.totalAmountCents - r.taxAmountCents)) AS beforeTaxCents
    FROM ${countedReturns(scope)} HAVING count(*) > 0`);
  return totals ?? { salesCount: 0, refundCents: 0, taxCents: 0, beforeTaxCents: 0 };
}

/** What `returnedPromotionCents` answers for each returned item. */
function readReturnedPromotionCents(scope: ReportScope): number {
  // What the refund falls short of the price, after the manual discount, is the promotion's share:
  // 1000 - 967 = 33. If the line total exceeds its discounted price, tax was added on top and sits
  // in the refund, so it is put back: 1000 - 1080 + 180 = 100. The condition after `returnedItems`
  // extends its WHERE.
  const [returned] = getDatabaseClient().query<{ promotionCents: number }>(sql`
    SELECT coalesce(sum(max(0, i.subtotalCents - i.discountCents - i.refundAmountCents
      + iif(l.totalCents > l.unitPriceCents * l.quantity - l.discountCents - l.promotionTotalCents, i.taxAmountCents, 0)
    )), 0) AS promotionCents
    FROM ${returnedItems(scope)} AND l.promotionTotalCents <> 0`);
  return returned?.promotionCents ?? 0;
}

function salesByCashier(sales: readonly SalesGroup[]): CashierSalesLine[] {
  // A cashier can have several groups, one for each status and tax mode, so they are merged before
  // the name is looked up.
  const lines = [...Map.groupBy(sales, ({ cashierId }) => cashierId)].map(([cashierId, groups]) => ({
    cashierId,
    cashierName: getDatabaseClient().get("User", { id: cashierId }).fullName,
    totalCents: sumOf(groups, "totalCents"),
    count: sumOf(groups, "count"),
  }));
  // The highest total comes first, and names settle a tie so that the order is stable.
  return lines.sort((a, b) => b.totalCents - a.totalCents || compareNames(a.cashierName, b.cashierName));
}
