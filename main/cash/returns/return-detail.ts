// One return with everything that its page and its receipt show.
import type { Row } from "../../../schema/tables.ts";
import { sumOf } from "../../../shared/pricing/amounts.ts";
import type { TaxMode } from "../../../shared/pricing/taxes.ts";
import { mapStoredTaxMode } from "../../../shared/pricing/taxes.ts";
import { isPaymentMethod, type PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { requireAuth } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { oldestFirst } from "../../database/layer/index.ts";
import { assertFound } from "../../runtime/errors.ts";
import { idSchema } from "../../runtime/schemas.ts";
import { returnedPromotionCents } from "./proration.ts";
import {
  byTaxCode,
  mapOriginalPayment,
  mapReturnCustomer,
  type OriginalPayment,
  type ReturnCustomer,
} from "./returnable-sale.ts";

/** What the list and the detail of a return have in common. */
export interface ReturnSummary {
  id: string;
  returnNumber: string;
  saleId: string;
  saleNumber: string;
  cashierName: string;
  /**
   * Status and type are copied from the return row. Nothing here works them out again from the
   * items.
   */
  status: Row<"SaleReturn">["status"];
  type: Row<"SaleReturn">["type"];
  /** Units, not lines. */
  itemsCount: number;
  refundAmountCents: number;
  refundMethodLabel: string;
  /** Each once, in the order of the refunds. */
  refundMethods: PaymentMethod[];
  createdAt: string;
}

export interface ReturnDetailItem {
  id: string;
  saleItemId: string;
  productId: string;
  variantId: string | null;
  productName: string;
  sku: string | null;
  barcode: string | null;
  quantity: number;
  unitPriceCents: number;
  subtotalCents: number;
  discountAmountCents: number;
  /**
   * Not a stored column of the returned item: `mapItem` works it out from the sale item whenever a
   * return is read.
   */
  promotionAmountCents: number;
  taxAmountCents: number;
  totalAmountCents: number;
  restock: boolean;
  reason: string | null;
}

export interface ReturnDetail extends ReturnSummary {
  saleCreatedAt: string;
  /**
   * The customer of the return row itself, while the list takes its name from the customer of the
   * sale. `insertReturn` copies the customer id of the sale, so both start out the same.
   */
  customer: ReturnCustomer | null;
  reason: string;
  note: string | null;
  subtotalCents: number;
  discountAmountCents: number;
  promotionReturnedCents: number;
  taxAmountCents: number;
  totalAmountCents: number;
  cashSessionId: string | null;
  cashSessionReference: string | null;
  /** Those of the sale. */
  payments: OriginalPayment[];
  refunds: {
    id: string;
    method: PaymentMethod;
    /**
     * The amount of this one refund. The field of the same name in the summary belongs to the
     * whole return.
     */
    refundAmountCents: number;
    reference: string | null;
    note: string | null;
    createdAt: string;
  }[];
  taxLines: {
    taxName: string;
    taxCode: string;
    rateBps: number;
    taxableAmountCents: number;
    taxAmountCents: number;
    taxMode: TaxMode | null;
  }[];
  items: ReturnDetailItem[];
}

/**
 * The relations to load with a return. `as const` keeps the literal keys, from which the type of
 * the loaded row and so `StoredReturn` follow: a relation that `mapReturnDetail` reads has to be
 * listed here.
 */
const detailInclude = {
  sale: { with: { payments: { orderBy: oldestFirst } } },
  customer: true,
  user: true,
  cashSession: true,
  refunds: { orderBy: oldestFirst },
  taxLines: byTaxCode,
  items: { orderBy: oldestFirst, with: { saleItem: true } },
} as const;

/**
 * Looks up the id together with the store of the sale, so a return of another store ends in the
 * same "Retour introuvable." as an unknown id. The receipts load through here too and rely on that
 * condition.
 */
export const loadReturn = (storeId: string, id: string) =>
  assertFound(
    getDatabaseClient().one("SaleReturn", { id, sale: { storeId } }, { with: detailInclude }),
    "Retour introuvable.",
  );

export type StoredReturn = ReturnType<typeof loadReturn>;
type StoredItem = StoredReturn["items"][number];

/**
 * The store comes from the session, not from the caller, and the id is parsed before it reaches
 * the query.
 */
export function getReturnById(token: string, id: string): ReturnDetail {
  const { storeId } = requireAuth(token, "returns.read");
  return mapReturnDetail(loadReturn(storeId, idSchema.parse(id)));
}

/**
 * The page and the receipt both get their values from this mapping, so a change to an amount here
 * shows on both.
 */
export function mapReturnDetail(stored: StoredReturn): ReturnDetail {
  // Mapped ahead of the result because `promotionReturnedCents` adds up amounts that `mapItem` has
  // just worked out: items with 150 and 50 give 200.
  const items = stored.items.map(mapItem);
  return {
    ...mapReturnSummary(stored),
    saleCreatedAt: stored.sale.createdAt.toISOString(),
    customer: mapReturnCustomer(stored.customer),
    reason: stored.reason,
    note: stored.note,
    subtotalCents: stored.subtotalCents,
    discountAmountCents: stored.discountAmountCents,
    promotionReturnedCents: sumOf(items, "promotionAmountCents"),
    taxAmountCents: stored.taxAmountCents,
    totalAmountCents: stored.totalAmountCents,
    cashSessionId: stored.cashSessionId,
    cashSessionReference: stored.cashSession?.reference ?? null,
    payments: stored.sale.payments.map(mapOriginalPayment),
    refunds: stored.refunds.map(({ id, method, amountCents, reference, note, createdAt }) => ({
      id,
      method,
      refundAmountCents: amountCents,
      reference,
      note,
      createdAt: createdAt.toISOString(),
    })),
    taxLines: stored.taxLines.map((line) => ({
      taxName: line.taxNameSnapshot,
      taxCode: line.taxCodeSnapshot,
      rateBps: line.rateBpsSnapshot,
      taxableAmountCents: line.taxableAmountCents,
      taxAmountCents: line.taxAmountCents,
      taxMode: mapStoredTaxMode(line.taxModeSnapshot),
    })),
    items,
  };
}

/**
 * The least that a summary needs. The list and the detail load different relations, and both
 * results fit this type.
 */
interface SummarizedReturn extends Row<"SaleReturn"> {
  sale: Row<"Sale">;
  user: Row<"User">;
  items: Row<"ReturnItem">[];
  refunds: Row<"RefundPayment">[];
}

export function mapReturnSummary(stored: SummarizedReturn): ReturnSummary {
  // A `Set` keeps a method at its first occurrence, so the refunds have to arrive oldest first, as
  // both loads order them: CUSTOMER_CREDIT, CASH, CASH becomes CUSTOMER_CREDIT, CASH.
  // `isPaymentMethod` drops a value outside the known methods, which would have no label.
  const refundMethods = [...new Set(stored.refunds.map(({ method }) => method))].filter(isPaymentMethod);
  return {
    id: stored.id,
    returnNumber: stored.reference,
    saleId: stored.saleId,
    saleNumber: stored.sale.reference,
    cashierName: stored.user.fullName,
    status: stored.status,
    type: stored.type,
    itemsCount: sumOf(stored.items, "quantity"),
    refundAmountCents: stored.refundAmountCents,
    refundMethodLabel: refundMethodLabel(refundMethods),
    refundMethods,
    createdAt: stored.createdAt.toISOString(),
  };
}

const paymentMethodLabels: Record<PaymentMethod, string> = {
  CASH: "Cash",
  CARD: "Carte",
  MOBILE_MONEY: "Mobile Money",
  BANK_TRANSFER: "Virement",
  LOYALTY_POINTS: "Fidélité",
  CUSTOMER_CREDIT: "Crédit client",
};

/**
 * Looks at the first two entries alone, so the list must be free of duplicates: CASH twice would
 * read "Mixte" instead of "Cash". An empty list gives "-".
 */
function refundMethodLabel([method, another]: readonly PaymentMethod[]): string {
  if (!method) return "-";
  return another ? "Mixte" : paymentMethodLabels[method];
}

/**
 * Name, SKU and barcode come from the snapshots on the sale item, not from the current product.
 * The amounts come from the returned item, some under another name: its `refundAmountCents` is the
 * total here.
 */
const mapItem = (item: StoredItem): ReturnDetailItem => ({
  id: item.id,
  saleItemId: item.saleItemId,
  productId: item.productId,
  variantId: item.variantId,
  productName: item.saleItem.productNameSnapshot,
  sku: item.saleItem.skuSnapshot,
  barcode: item.saleItem.barcodeSnapshot,
  quantity: item.quantity,
  unitPriceCents: item.unitPriceCents,
  subtotalCents: item.subtotalCents,
  discountAmountCents: item.discountCents,
  promotionAmountCents: returnedPromotionCents(item.saleItem, item),
  taxAmountCents: item.taxAmountCents,
  totalAmountCents: item.refundAmountCents,
  restock: item.restockable,
  reason: item.reason,
});
