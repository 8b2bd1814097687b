// The gross profit of a period, net of returns. It is exact only when every line carries the cost recorded at its sale.

import type { ProfitSummary } from "../../shared/reports/report-record.ts";
import { PROFIT_ESTIMATED_WARNING, PROFIT_MIXED_ESTIMATED_WARNING } from "../../shared/reports/report-warnings.ts";
import type { LineTotals } from "./item-totals.ts";

/**
 * A period without lines is exact, with zeros and a coverage of 100, so the division below never
 * meets a line count of 0.
 */
export function buildProfitSummary(totals: LineTotals): ProfitSummary {
  const { costCents, lineCount: totalCostLineCount, missingCostLineCount } = totals;
  // `costCents` already includes today's purchase price for lines without a recorded cost, so one
  // subtraction serves both the exact and the estimated profit.
  const profitCents = totals.beforeTaxCents - costCents;
  const snapshotCostLineCount = totalCostLineCount - missingCostLineCount;
  const isExact = missingCostLineCount === 0;
  const estimateWarning = snapshotCostLineCount > 0 ? PROFIT_MIXED_ESTIMATED_WARNING : PROFIT_ESTIMATED_WARNING;
  // Each amount fills either its exact or its estimated field, and the other is null. With 1 of 8
  // lines missing a cost, the coverage is 87.5, rounded to 88. With 1 of 1000 missing it rounds to
  // 100 although the status is ESTIMATED, so the status tells whether a profit is exact, not the
  // percentage.
  return {
    status: isExact ? "EXACT" : "ESTIMATED",
    grossProfitCents: isExact ? profitCents : null,
    estimatedGrossProfitCents: isExact ? null : profitCents,
    costOfGoodsSoldCents: isExact ? costCents : null,
    estimatedCostOfGoodsSoldCents: isExact ? null : costCents,
    cogsCoveragePercent: isExact ? 100 : Math.round((snapshotCostLineCount / totalCostLineCount) * 100),
    missingCostLineCount,
    totalCostLineCount,
    snapshotCostLineCount,
    warning: isExact ? null : estimateWarning,
  };
}
