// The sold and the returned lines of a period, added up by item. Products, services and profit all come from these.
// A long period has as many items as the catalog, so the database hands over only those that a report can list.
import type { ItemSalesLine } from "../../shared/reports/report-record.ts";
import { getDatabaseClient } from "../database/client.ts";
import { type Sql, sql } from "../database/layer/index.ts";
import { countedSales, isServiceOf, type ReportScope, returnedItems } from "./report-scope.ts";

export const topProductCount = 20;

export interface ItemTotals {
  /** The best items with all that tie with them, and every service, in the order of their first lines. */
  listed: ListedItem[];
  totals: LineTotals;
}

/** The lines of one product or variant under one name. Its codes are those of its first line. */
export interface ListedItem extends ItemSalesLine {
  isService: 0 | 1;
  taxNetCents: number;
}

/** Over all lines of the period. The amounts are net of returns. */
export interface LineTotals {
  soldQuantity: number;
  beforeTaxCents: number;
  /** The cost recorded at the sale; for lines without one, today's purchase price. */
  costCents: number;
  lineCount: number;
  missingCostLineCount: number;
}

const noLines: LineTotals = { soldQuantity: 0, beforeTaxCents: 0, costCents: 0, lineCount: 0, missingCostLineCount: 0 };

/** Rows and totals come from one query, since two would compute the costly sums twice. */
export function readItemTotals(scope: ReportScope): ItemTotals {
  const listed = getDatabaseClient().query<ListedItem & LineTotals>(sql`
    WITH item AS MATERIALIZED (${netItems(scope)})
    SELECT productId, variantId, productName, sku, barcode, quantityGross, quantityReturned, quantityNet,
      grossAmountCents, refundedAmountCents, netAmountCents, taxNetCents, totals.*,
      productId IN (SELECT p.id FROM Product p WHERE ${isServiceOf(scope)}) AS isService
    FROM (
      SELECT sum(quantityGross) AS soldQuantity, sum(beforeTaxCents) AS beforeTaxCents,
        sum(recordedCostCents + iif(missingCostQuantity = 0, 0, missingCostQuantity * ${purchasePrice})) AS costCents,
        sum(lineCount) AS lineCount, sum(missingCostLineCount) AS missingCostLineCount
      FROM item
    ) totals CROSS JOIN item
    WHERE isService OR (quantityNet, netAmountCents) IN (
      SELECT quantityNet, netAmountCents FROM item ORDER BY 1 DESC, 2 DESC LIMIT ${topProductCount})
    ORDER BY firstLine`);
  return { listed, totals: listed[0] ?? noLines };
}

const purchasePrice = sql`(SELECT max(0, coalesce(purchasePriceCents, 0)) FROM Product WHERE id = item.productId)`;

// Beside a single min(), SQLite takes the ungrouped columns, here the codes, from the row that holds the minimum.
function netItems(scope: ReportScope): Sql {
  const sold = addUpLines({
    source: countedSales(scope, sql`CROSS JOIN SaleItem l ON l.saleId = s.id`),
    line: sql`l`,
    amountCents: sql`l.totalCents`,
    recordedCostCents: sql`max(0, l.costTotalSnapshotCents)`,
  });
  const returned = addUpLines({
    source: returnedItems(scope),
    line: sql`i`,
    amountCents: sql`i.refundAmountCents`,
    recordedCostCents: sql`max(0, l.unitCostSnapshotCents) * i.quantity`,
  });
  // The shift puts every returned line after all sold lines.
  return sql`
    SELECT productId, variantId, productName, min(firstLine + ((sign < 0) << 53)) AS firstLine, sku, barcode,
      sum(iif(sign > 0, quantity, 0)) AS quantityGross, sum(iif(sign < 0, quantity, 0)) AS quantityReturned,
      sum(iif(sign > 0, amountCents, 0)) AS grossAmountCents, sum(iif(sign < 0, amountCents, 0)) AS refundedAmountCents,
      sum(sign * quantity) AS quantityNet, sum(sign * amountCents) AS netAmountCents,
      sum(sign * taxCents) AS taxNetCents, sum(sign * beforeTaxCents) AS beforeTaxCents,
      sum(sign * recordedCostCents) AS recordedCostCents, sum(sign * missingCostQuantity) AS missingCostQuantity,
      sum(lineCount) AS lineCount, sum(missingCostLineCount) AS missingCostLineCount
    FROM (SELECT 1 AS sign, * FROM (${sold}) UNION ALL SELECT -1, * FROM (${returned})) GROUP BY 1, 2, 3`;
}

/** Only a service costs nothing. Earlier versions recorded 0 as well for goods whose cost nobody had entered. */
const hasUsableCost = sql`typeof(l.unitCostSnapshotCents) = 'integer' AND typeof(l.costTotalSnapshotCents) = 'integer'
  AND coalesce(l.costSnapshotSource, '') NOT IN ('', 'MISSING_COST', 'LEGACY')
  AND (l.unitCostSnapshotCents > 0 OR l.productId IN (SELECT id FROM Product WHERE kind = 'SERVICE'))`;

/** `line` names the sold or the returned line in `source`. Names, codes and costs are always those of the sale line. */
function addUpLines(lines: Record<"source" | "line" | "amountCents" | "recordedCostCents", Sql>): Sql {
  const { source, line, amountCents, recordedCostCents } = lines;
  return sql`
    SELECT ${line}.productId, ${line}.variantId, l.productNameSnapshot AS productName,
      min(${line}.rowid) AS firstLine, l.skuSnapshot AS sku, l.barcodeSnapshot AS barcode,
      sum(${line}.quantity) AS quantity, sum(${amountCents}) AS amountCents, sum(${line}.taxAmountCents) AS taxCents,
      sum(max(0, ${amountCents} - ${line}.taxAmountCents)) AS beforeTaxCents,
      sum(iif(${hasUsableCost}, ${recordedCostCents}, 0)) AS recordedCostCents,
      sum(iif(${hasUsableCost}, 0, ${line}.quantity)) AS missingCostQuantity,
      count(*) AS lineCount, sum(iif(${hasUsableCost}, 0, 1)) AS missingCostLineCount
    FROM ${source} GROUP BY 1, 2, 3`;
}
