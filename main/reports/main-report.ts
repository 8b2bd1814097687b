// Puts a report together. It runs in a worker thread, on one state of the database, so its blocks agree with each other.

import type {
  MainReport,
  ReportBlocks,
  ReportPeriod,
  ReportPermissions,
  StockSummary,
} from "../../shared/reports/report-record.ts";
import { CREDIT_SETTLEMENT_WARNING, RETURN_DISCOUNT_PRECISION_NOTE } from "../../shared/reports/report-warnings.ts";
import { readLowStockHead } from "../catalog/stock/low-stock.ts";
import { getDatabaseClient } from "../database/client.ts";
import { now } from "../runtime/clock.ts";
import { AppError } from "../runtime/errors.ts";
import { readCashSessionSummary } from "./cash-session-summary.ts";
import { readCreditSummary } from "./credit-summary.ts";
import { buildProductSales, readServiceSales } from "./item-sales.ts";
import { readItemTotals } from "./item-totals.ts";
import { readPaymentsSummary } from "./payments-summary.ts";
import { buildProfitSummary } from "./profit-summary.ts";
import { reportBusinessDefinitions } from "./report-definitions.ts";
import type { ReportScope } from "./report-scope.ts";
import { readSalesSummary } from "./sales-summary.ts";

/**
 * Limits only the items that are listed; their count is handed over beside them.
 */
const lowStockItemCount = 20;

/**
 * The session is checked before anything is computed. The blocks are read before the result is
 * built, since the warnings in `meta` depend on which blocks are there.
 */
export function readMainReport(storeId: string, period: ReportPeriod, permissions: ReportPermissions): MainReport {
  const scope = { storeId, period };
  assertCashSessionExists(scope);
  const store = getDatabaseClient().one("Store", { id: storeId });
  // A plain error without a code, unlike the missing session, which is reported with an
  // `AppError`.
  if (!store) throw new Error(`Magasin introuvable pour les rapports: ${storeId}`);
  const blocks = readBlocks(scope, permissions);
  return {
    meta: {
      generatedAt: now().toISOString(),
      currencyCode: store.currency,
      period,
      precisionNotes: [RETURN_DISCOUNT_PRECISION_NOTE],
      dataQualityWarnings: dataQualityWarnings(blocks),
    },
    permissions,
    definitions: reportBusinessDefinitions,
    ...blocks,
  };
}

/**
 * A calendar report passes even if it names a session. In session mode the lookup includes the
 * store, so a session of another store is refused just like one that does not exist.
 */
function assertCashSessionExists({ storeId, period: { mode, cashSessionId } }: ReportScope): void {
  if (mode !== "cashSession") return;
  if (cashSessionId && getDatabaseClient().one("CashSession", { id: cashSessionId, storeId })) return;
  throw new AppError("REPORT_CASH_SESSION_NOT_FOUND", "Session de caisse introuvable pour ce magasin.");
}

/**
 * A block that the caller may not see is null, and its own reader is not run. The figures that
 * blocks share are computed in any case.
 */
function readBlocks(scope: ReportScope, may: ReportPermissions): ReportBlocks {
  // Several blocks need these three, whichever of them the caller may see.
  const items = readItemTotals(scope);
  const credit = readCreditSummary(scope);
  // Has to follow the credit summary, whose settlements are shown among the payments too.
  const payments = readPaymentsSummary(scope, credit.periodCreditSettlementsCents);
  return {
    salesSummary: may.canViewSales ? readSalesSummary(scope) : null,
    paymentsSummary: may.canViewPayments ? payments : null,
    profitSummary: may.canViewProfit ? buildProfitSummary(items.totals) : null,
    productSales: may.canViewSales ? buildProductSales(items) : null,
    serviceSales: may.canViewSales ? readServiceSales(scope, items) : null,
    cashSessionSummary: may.canViewCashSessions ? readCashSessionSummary(scope, payments) : null,
    creditSummary: may.canViewCredit ? credit : null,
    stockSummary: may.canViewStock ? readStockSummary(scope) : null,
  };
}

/**
 * Takes only the store from the scope, so neither the period nor the filters change this block.
 */
function readStockSummary({ storeId }: ReportScope): StockSummary {
  const { items, count } = readLowStockHead(storeId, lowStockItemCount);
  return { lowStockCount: count, lowStockItems: items };
}

/**
 * Works on the blocks after the permissions were applied, so a withheld block adds no warning. The
 * credit warning comes with every payments block, while the other two depend on what their blocks
 * found. The filter drops null and undefined: a caller who sees only payments gets exactly one
 * warning.
 */
const dataQualityWarnings = ({ profitSummary, paymentsSummary, cashSessionSummary }: ReportBlocks): string[] =>
  [profitSummary?.warning, paymentsSummary && CREDIT_SETTLEMENT_WARNING, cashSessionSummary?.warning].filter(
    (warning) => typeof warning === "string",
  );
