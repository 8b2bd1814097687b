// The data of the inventory screen: its totals, its alerts, and the stock lines that match the search or the selection.

import { z } from "zod";
import type { LowStockItem } from "../../../shared/catalog/low-stock-item.ts";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { searchTextSchema } from "../../runtime/schemas.ts";
import { canSeeCost } from "../products/product-queries.ts";
import { getInventorySummary, type InventorySummary } from "./inventory-summary.ts";
import type { InventoryTarget } from "./inventory-targets.ts";
import * as inventoryTargets from "./inventory-targets.ts";
import type * as lowStock from "./low-stock.ts";
import { stockTargetSchema } from "./stock-target.ts";

const searchInWorker = readInWorker<typeof inventoryTargets>(new URL("./inventory-targets.ts", import.meta.url));
const lowStockInWorker = readInWorker<typeof lowStock>(new URL("./low-stock.ts", import.meta.url));

export interface InventoryOverview {
  summary: InventorySummary;
  /** One page of the search result, plus every selected line. */
  targets: InventoryTarget[];
  targetTotal: number;
  query: string;
}

const inventoryOverviewSchema = z.object({
  query: searchTextSchema.default(""),
  selectedTargets: z.array(stockTargetSchema).max(20).default([]),
  pageSize: z.int().min(1).max(100).default(75),
});
export type InventoryOverviewOptions = z.input<typeof inventoryOverviewSchema>;

export async function getInventoryOverview(
  token: string,
  options: InventoryOverviewOptions,
): Promise<InventoryOverview> {
  const session = requireAuth(token, "stock.read");
  const search = inventoryOverviewSchema.parse(options);
  const summary = getInventorySummary(session.storeId);
  // A text is compared with every product.
  const reader = search.query ? searchInWorker : inventoryTargets;
  const { targets, targetTotal } = await reader.findInventoryTargets(session.storeId, search);
  const hideCost = (line: InventoryTarget) => ({ ...line, purchasePriceCents: 0 });
  const seesCost = canSeeCost(session);
  return {
    summary: seesCost ? summary : { ...summary, stockValueCents: 0 },
    targets: seesCost ? targets : targets.map(hideCost),
    targetTotal,
    query: search.query,
  };
}

/** Without a limit the whole list, which is megabytes long in a large shop. */
export async function getLowStockProducts(token: string, limit?: number): Promise<LowStockItem[]> {
  const { storeId } = requireAuth(token, "stock.low_stock.read");
  const length = z.int().min(1).default(Number.MAX_SAFE_INTEGER).parse(limit);
  return (await lowStockInWorker.readLowStockHead(storeId, length)).items;
}
