// The sold and the returned lines of a period, added up by item. Products, services and profit all come from these.
import { getDatabaseClient } from "../database/client.ts";
import { type Sql, sql } from "../database/layer/index.ts";
import { countedSales, type ReportScope, returnedItems } from "./report-scope.ts";

/** The lines of one product or variant under one name. Its codes are those of the first line. */
export interface ItemTotal {
  productId: string;
  variantId: string | null;
  productName: string;
  sku: string | null;
  barcode: string | null;
  kind: "PRODUCT" | "SERVICE";
  quantity: number;
  amountCents: number;
  taxCents: number;
  beforeTaxCents: number;
  /** The cost recorded at the sale; for lines without one, today's purchase price. */
  costCents: number;
  lineCount: number;
  missingCostLineCount: number;
}

/** Each list is in the order of the items' first lines. */
export interface ItemTotals {
  sold: ItemTotal[];
  returned: ItemTotal[];
}

export function readItemTotals(scope: ReportScope): ItemTotals {
  return {
    sold: addUpLines({
      source: countedSales(scope, sql`CROSS JOIN SaleItem l ON l.saleId = s.id`),
      line: sql`l`,
      amountCents: sql`l.totalCents`,
      recordedCostCents: sql`max(0, l.costTotalSnapshotCents)`,
    }),
    returned: addUpLines({
      source: returnedItems(scope),
      line: sql`i`,
      amountCents: sql`i.refundAmountCents`,
      recordedCostCents: sql`max(0, l.unitCostSnapshotCents) * i.quantity`,
    }),
  };
}

const hasUsableCost = sql`typeof(l.unitCostSnapshotCents) = 'integer' AND typeof(l.costTotalSnapshotCents) = 'integer'
  AND coalesce(l.costSnapshotSource, '') NOT IN ('', 'MISSING_COST', 'LEGACY')`;

/** `line` names the sold or the returned line in `source`. Names, codes and costs are always those of the sale line. */
function addUpLines(lines: Record<"source" | "line" | "amountCents" | "recordedCostCents", Sql>): ItemTotal[] {
  const { source, line, amountCents, recordedCostCents } = lines;
  // Beside a single min(), SQLite takes the ungrouped columns from the row that holds the minimum.
  return getDatabaseClient().query<ItemTotal>(sql`
    SELECT productId, variantId, productName, item.sku, item.barcode, p.kind, quantity, amountCents, taxCents,
      beforeTaxCents, recordedCostCents + missingCostQuantity * max(0, coalesce(p.purchasePriceCents, 0)) AS costCents,
      lineCount, missingCostLineCount
    FROM (
      SELECT ${line}.productId, ${line}.variantId, l.productNameSnapshot AS productName,
        min(${line}.rowid) AS firstLine, l.skuSnapshot AS sku, l.barcodeSnapshot AS barcode,
        sum(${line}.quantity) AS quantity, sum(${amountCents}) AS amountCents, sum(${line}.taxAmountCents) AS taxCents,
        sum(max(0, ${amountCents} - ${line}.taxAmountCents)) AS beforeTaxCents,
        sum(iif(${hasUsableCost}, ${recordedCostCents}, 0)) AS recordedCostCents,
        sum(iif(${hasUsableCost}, 0, ${line}.quantity)) AS missingCostQuantity,
        count(*) AS lineCount, sum(iif(${hasUsableCost}, 0, 1)) AS missingCostLineCount
      FROM ${source} GROUP BY 1, 2, 3
    ) item CROSS JOIN Product p ON p.id = item.productId
    ORDER BY firstLine`);
}
