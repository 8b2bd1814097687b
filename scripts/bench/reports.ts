// Reports after a million sales: how long they take, how long the till waits meanwhile, and the memory that they need.
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { readLowStockHead } from "../../main/catalog/stock/low-stock.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import type { ReportPeriodInput } from "../../main/reports/report-period.ts";
import { reportRange } from "../../main/reports/reports.ts";
import { now } from "../../main/runtime/clock.ts";
import { addDays, dayOf } from "../../shared/days.ts";
import { measureStall, median, medianMs, type Report } from "../measure.ts";

export { size } from "./sales.ts";

/**
 * The rows run from the shortest period to the longest, and the all-time one comes last because
 * its time is the numerator of the ratio to plain SQL. The token belongs to the root super admin,
 * whose store also serves the low-stock query.
 */
export async function measure(report: Report): Promise<void> {
  const root = getDatabaseClient().get("User", { isRootSuperAdmin: true });
  const { token } = authenticateUserSession(root.id, "PIN_LOGIN_SUCCESS");
  const yesterday = addDays(dayOf(now()), -1);

  // Three figures come out of the rounds in two ways: the duration is their median, while the
  // pause and the memory are the worst of them. Only the median is returned, for the comparison
  // with plain SQL.
  async function row(what: string, period: ReportPeriodInput, rounds: number): Promise<number> {
    const runs = [];
    for (let round = 0; round < rounds; round++) runs.push(await measureWithMemory(() => reportRange(token, period)));
    const totalMs = median(runs.map((run) => run.totalMs));
    const stallMs = Math.max(...runs.map((run) => run.stallMs));
    // From bytes to units of 2 ** 20: a peak of 524,288,000 bytes prints as 500 MB.
    const megabytes = Math.max(...runs.map((run) => run.peakBytes)) / 2 ** 20;
    report(
      what,
      `${totalMs.toFixed(0)} ms, longest pause ${stallMs.toFixed(0)} ms, process ${megabytes.toFixed(0)} MB`,
    );
    return totalMs;
  }

  await row("Report of one day", { fromDate: yesterday, toDate: yesterday }, 15);
  const lowStockMs = medianMs(() => readLowStockHead(root.storeId, 20), 15);
  report("Of which the low stock among 100,000 products", `${lowStockMs.toFixed(0)} ms`);
  // Both ends count, so 29 days back from yesterday makes a period of 30 days.
  await row("Report of a month", { fromDate: addDays(yesterday, -29), toDate: yesterday }, 5);
  const allTimeMs = await row("Report of all time", { allTime: true }, 1);
  const byHandMs = medianMs(sumByHand, 1);
  report("The same sums in plain SQL", `${byHandMs.toFixed(0)} ms: ours ${(allTimeMs / byHandMs).toFixed(2)} times`);
}

/** The peak is that of the whole process, worker threads included. */
async function measureWithMemory(work: () => unknown) {
  // Read before the first tick, so that work shorter than 10 ms still has a peak.
  let peakBytes = process.memoryUsage.rss();
  const timer = setInterval(() => {
    peakBytes = Math.max(peakBytes, process.memoryUsage.rss());
  }, 10);
  // Cleared on failure too, since a running interval would keep the process alive.
  const times = await measureStall(work).finally(() => clearInterval(timer));
  return { ...times, peakBytes };
}

/** The large sums of an all-time report, without its store, period, filters, returns and order. */
function sumByHand(): void {
  // Shared by the three statements that start from a child table of Sale. The first statement
  // needs no such join: it groups by status, so cancelled sales get rows of their own.
  const ofCountedSale = "JOIN Sale s ON s.id = saleId WHERE s.status <> 'CANCELLED'";
  // The plus in the last GROUP BY makes the key an expression instead of the bare column, so that
  // an index on method does not serve the grouping.
  const statements = [
    `SELECT userId, status, count(*), sum(subtotalCents), sum(discountTotalCents), sum(promotionTotalCents),
      sum(taxTotalCents), sum(totalCents) FROM Sale GROUP BY 1, 2`,
    `SELECT taxCodeSnapshot, taxNameSnapshot, rateBpsSnapshot, taxModeSnapshot, sum(baseAmountCents), sum(taxAmountCents)
      FROM SaleTaxLine ${ofCountedSale} GROUP BY 1, 2, 3, 4`,
    `SELECT productId, variantId, productNameSnapshot, sum(quantity), sum(l.totalCents), sum(taxAmountCents),
      sum(costTotalSnapshotCents), count(costTotalSnapshotCents) FROM SaleItem l ${ofCountedSale} GROUP BY 1, 2, 3`,
    `SELECT method, sum(amountCents), count(*) FROM Payment p ${ofCountedSale} AND p.status = 'VALIDATED' GROUP BY +method`,
  ];
  // Fetching the rows with all() runs each statement to its end, so the time covers the whole
  // result.
  for (const statement of statements) getDatabaseClient().connection.prepare(statement).all();
}
