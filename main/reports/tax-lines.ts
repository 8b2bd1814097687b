// The taxes of a period by name, code, rate and mode: collected, returned and net.

import { sumOf } from "../../shared/pricing/amounts.ts";
import { mapStoredTaxMode } from "../../shared/pricing/taxes.ts";
import type { TaxReportLine } from "../../shared/reports/report-record.ts";
import { getDatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";
import { countedReturns, countedSales, type ReportScope } from "./report-scope.ts";

/**
 * One row per tax name, code, rate and stored mode. Sales, returns and the entry for older returns
 * share this shape, so they can be merged by key.
 */
interface TaxGroup {
  taxName: string;
  taxCode: string;
  rateBps: number;
  taxModeSnapshot: string | null;
  taxableCents: number;
  taxCents: number;
}

/**
 * `GROUP BY 1, 2, 3, 4` counts columns by position, so these three and the mode must stay the
 * first four of each SELECT, in front of the sums.
 */
const taxOfLine = sql`t.taxNameSnapshot AS taxName, t.taxCodeSnapshot AS taxCode, t.rateBpsSnapshot AS rateBps`;
const inOrderOfFirstUse = sql`GROUP BY 1, 2, 3, 4 ORDER BY min(t.rowid)`;

/** `taxReturnedCents` is the tax of the period's returns, which the lines must account for. */
export function readTaxLines(scope: ReportScope, taxReturnedCents: number): TaxReportLine[] {
  const db = getDatabaseClient();
  const sold = db.query<TaxGroup>(sql`
    SELECT ${taxOfLine}, s.taxModeSnapshot, sum(t.baseAmountCents) AS taxableCents, sum(t.taxAmountCents) AS taxCents
    FROM ${countedSales(scope, sql`CROSS JOIN SaleTaxLine t ON t.saleId = s.id`)} ${inOrderOfFirstUse}`);
  const returned = db.query<TaxGroup>(sql`
    SELECT ${taxOfLine}, t.taxModeSnapshot, sum(t.taxableAmountCents) AS taxableCents, sum(t.taxAmountCents) AS taxCents
    FROM ${countedReturns(scope, sql`CROSS JOIN ReturnTaxLine t ON t.returnId = r.id`)} ${inOrderOfFirstUse}`);
  const legacyCents = readLegacyReturnTax(scope);
  // `toSorted` copies the list but not the rows, so changing `largest` also corrects the row in
  // `returned`. With 1000 cents returned, 200 of them legacy, and rows of 500 and 299, the missing
  // cent makes 500 into 501. Without return lines there is no row to correct.
  const largest = returned.toSorted((a, b) => b.taxCents - a.taxCents)[0];
  // Earlier versions rounded each rate of a return by itself, which could leave a cent.
  if (largest) largest.taxCents += taxReturnedCents - legacyCents - sumOf(returned, "taxCents");
  // Added only after the correction, which already subtracts the legacy cents; inside `returned`
  // they would be subtracted twice.
  if (legacyCents > 0) returned.push(legacyReturns(legacyCents));

  // Supplies the labels of each tax, including one that was only sold or only returned. The
  // amounts come from the groupings below, because several rows can share a key when their stored
  // modes map to the same mode.
  const taxes = new Map([...sold, ...returned].map((group) => [taxKey(group), group]));
  const [soldByTax, returnedByTax] = [Map.groupBy(sold, taxKey), Map.groupBy(returned, taxKey)];
  return [...taxes]
    .map(([key, tax]) => taxLine(tax, soldByTax.get(key), returnedByTax.get(key)))
    .filter((line) => line.grossTaxAmountCents > 0 || line.returnedTaxAmountCents > 0)
    .sort((a, b) => a.taxCode.localeCompare(b.taxCode) || a.taxName.localeCompare(b.taxName));
}

/** Older returns were recorded without tax lines. */
function readLegacyReturnTax(scope: ReportScope): number {
  // Without GROUP BY the query gives one row even if nothing matches; its sum is then null, which
  // `coalesce` turns into 0.
  const [legacy] = getDatabaseClient().query<{ taxCents: number }>(sql`
    SELECT coalesce(sum(r.taxAmountCents), 0) AS taxCents FROM ${countedReturns(scope)}
      AND NOT EXISTS (SELECT 1 FROM ReturnTaxLine WHERE returnId = r.id)`);
  return legacy?.taxCents ?? 0;
}

const legacyReturns = (taxCents: number): TaxGroup => ({
  taxName: "Taxes retournées",
  taxCode: "LEGACY_RETURN",
  rateBps: 0,
  taxModeSnapshot: null,
  taxableCents: 0,
  taxCents,
});

/**
 * A Map compares objects by identity, so the key is text. JSON keeps the four parts distinct
 * whatever characters a name contains.
 */
const taxKey = ({ taxCode, rateBps, taxModeSnapshot, taxName }: TaxGroup) =>
  JSON.stringify([taxCode, rateBps, mapStoredTaxMode(taxModeSnapshot), taxName]);

/**
 * A tax without sales or without returns has no group on that side, hence the empty defaults. Net
 * is sold minus returned, so it is negative when a period returns more than it sells.
 */
function taxLine(tax: TaxGroup, sold: TaxGroup[] = [], returned: TaxGroup[] = []): TaxReportLine {
  return {
    taxName: tax.taxName,
    taxCode: tax.taxCode,
    rateBps: tax.rateBps,
    taxMode: mapStoredTaxMode(tax.taxModeSnapshot),
    grossTaxableAmountCents: sumOf(sold, "taxableCents"),
    returnedTaxableAmountCents: sumOf(returned, "taxableCents"),
    netTaxableAmountCents: sumOf(sold, "taxableCents") - sumOf(returned, "taxableCents"),
    grossTaxAmountCents: sumOf(sold, "taxCents"),
    returnedTaxAmountCents: sumOf(returned, "taxCents"),
    netTaxAmountCents: sumOf(sold, "taxCents") - sumOf(returned, "taxCents"),
  };
}
