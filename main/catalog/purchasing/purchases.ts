// Orders to suppliers as the purchase screen sees them.
import type { Row } from "../../../schema/tables.ts";
import { listedPurchases } from "../../../shared/catalog/purchase-limits.ts";
import { dayOf, startOfDay, startOfMonth } from "../../../shared/days.ts";
import { can, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, newestFirst, oldestFirst, sql } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { assertFound } from "../../runtime/errors.ts";

export type PurchaseStatus = Row<"PurchaseOrder">["status"];

export interface PurchaseLineDetail {
  id: string;
  productId: string;
  variantId: string | null;
  /** With the variant's name, if there is one. */
  productName: string;
  variantName: string | null;
  sku: string | null;
  barcode: string | null;
  quantityOrdered: number;
  quantityReceived: number;
  unitCostCents: number;
  /**
   * Based on the quantity ordered, not on what has been received.
   */
  lineTotalCents: number;
}

/** Every cost is 0 for users who may not see costs. */
export interface PurchaseDetail {
  id: string;
  reference: string;
  supplierId: string | null;
  supplierName: string | null;
  status: PurchaseStatus;
  subtotalCents: number;
  invoiceReference: string | null;
  note: string | null;
  receivedAt: Date | null;
  cancelledAt: Date | null;
  createdAt: Date;
  items: PurchaseLineDetail[];
}

/**
 * Shared by the list and loadPurchase, so that mapPurchase can take the rows of both. Lines come
 * oldest first, which keeps their order steady between requests.
 */
const purchaseInclude = {
  supplier: true,
  items: { orderBy: oldestFirst, with: { product: true, variant: true } },
} as const;

/**
 * The newest orders, and of the older ones those that are open or were closed this month. The list is the only way to
 * receive or cancel an order, and the page's figures are counted from it.
 */
export function findPurchases(storeId: string, includeCosts: boolean): PurchaseDetail[] {
  const db = getDatabaseClient();
  // The id settles the order of purchases created at the same moment, so the cut at the limit is
  // stable.
  const newest = db.query<{ id: string }>(sql`
    SELECT id FROM PurchaseOrder WHERE storeId = ${storeId} ORDER BY createdAt DESC, id DESC LIMIT ${listedPurchases}`);
  // Reckoned from the runtime clock: on 15 March it reaches back to the start of 1 March.
  const sinceMonthStart = is({ gte: startOfDay(startOfMonth(dayOf(now()))) });
  // One match is enough. An order that is fully received leaves the open statuses but stays
  // through receivedAt until the month ends, unless it is still among the newest.
  const isListed = [
    { id: is({ in: newest.map(({ id }) => id) }) },
    { status: is({ in: ["DRAFT", "ORDERED", "PARTIALLY_RECEIVED"] as const }) },
    { receivedAt: sinceMonthStart },
    { cancelledAt: sinceMonthStart },
  ];
  // The store stands beside the alternatives, not within them, because the conditions on status
  // and dates would otherwise match orders of other stores.
  return db
    .many("PurchaseOrder", { storeId, or: isListed }, { with: purchaseInclude, orderBy: newestFirst })
    .map((purchase) => mapPurchase(purchase, includeCosts));
}

export const canViewPurchaseCosts = (session: SessionContext): boolean => can(session, "purchases.cost.view");

/**
 * An order of another store is reported as not found, just like an id that doesn't exist.
 */
export const loadPurchase = (storeId: string, id: string) =>
  assertFound(
    getDatabaseClient().one("PurchaseOrder", { id, storeId }, { with: purchaseInclude }),
    "Commande introuvable.",
  );
/**
 * Derived from the query, so a relation added to purchaseInclude shows up here too.
 */
export type Purchase = ReturnType<typeof loadPurchase>;

/**
 * Costs are included by default; a caller that answers a user has to pass what
 * canViewPurchaseCosts says.
 */
export function mapPurchase(purchase: Purchase, includeCosts = true): PurchaseDetail {
  return {
    id: purchase.id,
    reference: purchase.reference,
    supplierId: purchase.supplierId,
    supplierName: purchase.supplier?.name ?? null,
    status: purchase.status,
    subtotalCents: includeCosts ? purchase.subtotalCents : 0,
    invoiceReference: purchase.invoiceReference,
    note: purchase.note,
    receivedAt: purchase.receivedAt,
    cancelledAt: purchase.cancelledAt,
    createdAt: purchase.createdAt,
    items: purchase.items.map((line) => mapLine(line, includeCosts)),
  };
}

function mapLine(line: Purchase["items"][number], includeCosts: boolean): PurchaseLineDetail {
  const { product, variant, quantityOrdered } = line;
  // Masked before the total is worked out, so lineTotalCents becomes 0 as well. With costs shown,
  // 10 × 250 gives 2500.
  const unitCostCents = includeCosts ? line.unitCostCents : 0;
  // A variant's sku and barcode win over the product's; only null falls back, an empty text would
  // stand.
  return {
    id: line.id,
    productId: line.productId,
    variantId: line.variantId,
    productName: variant ? `${product.name} - ${variant.name}` : product.name,
    variantName: variant?.name ?? null,
    sku: variant?.sku ?? product.sku,
    barcode: variant?.barcode ?? product.barcode,
    quantityOrdered,
    quantityReceived: line.quantityReceived,
    unitCostCents,
    lineTotalCents: quantityOrdered * unitCostCents,
  };
}
