// Orders to suppliers as the purchase screen sees them.
import type { Row } from "../../../schema/tables.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { newestFirst, oldestFirst } from "../../database/layer/index.ts";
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

const purchaseInclude = {
  supplier: true,
  items: { orderBy: oldestFirst, with: { product: true, variant: true } },
} as const;

const newestPurchases = (storeId: string) =>
  getDatabaseClient().many("PurchaseOrder", { storeId }, { with: purchaseInclude, orderBy: newestFirst, take: 500 });

export type Purchase = ReturnType<typeof newestPurchases>[number];

export function listPurchases(token: string): PurchaseDetail[] {
  const session = requireAuth(token, "purchases.read");
  const includeCosts = canViewPurchaseCosts(session);
  return newestPurchases(session.storeId).map((purchase) => mapPurchase(purchase, includeCosts));
}

export const canViewPurchaseCosts = (session: SessionContext): boolean => can(session, "purchases.cost.view");

export const loadPurchase = (storeId: string, id: string): Purchase =>
  assertFound(
    getDatabaseClient().one("PurchaseOrder", { id, storeId }, { with: purchaseInclude }),
    "Commande introuvable.",
  );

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
  const unitCostCents = includeCosts ? line.unitCostCents : 0;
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
