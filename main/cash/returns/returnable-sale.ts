// A sale with what has come back of it so far. Cancelled returns are not read: they count for nothing.
import type { ItemKind, Row } from "../../../schema/tables.ts";
import { sumOf } from "../../../shared/pricing/amounts.ts";
import { shownCustomerName } from "../../../shared/sales/customer-names.ts";
import type { PaymentMethod } from "../../../shared/settings/payment-methods.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, oldestFirst, sql } from "../../database/layer/index.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";
import { alreadyReturned } from "./proration.ts";

/**
 * The phone is null when the customer has none or an empty one, so a reader has one case to test
 * for.
 */
export interface ReturnCustomer {
  id: string;
  name: string;
  phone: string | null;
}

export interface OriginalPayment {
  method: PaymentMethod;
  amountCents: number;
}

/** The amounts are those of the whole line as it was sold. */
export interface SaleItemForReturn {
  /**
   * The id of the sale's line, not of the product: the same product can stand on two lines of a
   * sale, with a discount on one of them.
   */
  saleItemId: string;
  productId: string;
  kind: ItemKind;
  variantId: string | null;
  productName: string;
  sku: string | null;
  barcode: string | null;
  quantitySold: number;
  quantityAlreadyReturned: number;
  /**
   * Kept at 0 or more. Two tills can take back the same article, so with 2 sold and 3 back this is
   * 0, not -1.
   */
  quantityReturnable: number;
  unitPriceCents: number;
  /**
   * Unit price times quantity sold, before discount and promotion: 4 pieces at 1000 cents give
   * 4000, whatever was taken off.
   */
  subtotalCents: number;
  discountAmountCents: number;
  promotionAmountCents: number;
  taxAmountCents: number;
  totalAmountCents: number;
}

/**
 * Sale number and receipt number both carry the sale's reference.
 */
export interface SaleForReturn {
  saleId: string;
  saleNumber: string;
  receiptNumber: string;
  createdAt: Date;
  customer: ReturnCustomer | null;
  cashierName: string;
  totalAmountCents: number;
  alreadyReturnedAmountCents: number;
  /**
   * What was sold less what was refunded, kept at 0 or more.
   */
  returnableAmountCents: number;
  payments: OriginalPayment[];
  items: SaleItemForReturn[];
}

export const byTaxCode = { orderBy: { taxCodeSnapshot: "asc", ...oldestFirst } } as const;
/**
 * Used for the sale's returns and for the return items of its lines. Both need the same filter, or
 * the refunded money and the returned quantities would count different returns.
 */
const notCancelled = { status: is({ not: "CANCELLED" as const }) };

/**
 * The types below are inferred from this. A relation that is dropped here also vanishes from
 * ReturnableSale, and the code that reads it stops compiling.
 */
const saleInclude = {
  customer: true,
  user: true,
  payments: { orderBy: oldestFirst },
  taxLines: byTaxCode,
  returns: { where: notCancelled, with: { refunds: true, taxLines: true } },
  items: {
    orderBy: oldestFirst,
    with: { product: true, taxLines: byTaxCode, returnItems: { where: { return: notCancelled } } },
  },
} as const;

/**
 * Asks for the id and the store together, so a sale of another store is reported as not found. A
 * cancelled sale is loaded like any other: callers that can't use one must check for it.
 */
export const loadSaleWithReturns = (storeId: string, id: string) =>
  assertFound(getDatabaseClient().one("Sale", { id, storeId }, { with: saleInclude }), "Vente introuvable.");

export type ReturnableSale = ReturnType<typeof loadSaleWithReturns>;
export type ReturnableLine = ReturnableSale["items"][number];

/**
 * For callers that can't go on with a cancelled sale: it throws instead of handing one over.
 */
export function loadReturnableSale(storeId: string, id: string): ReturnableSale {
  const sale = loadSaleWithReturns(storeId, id);
  assertNotCancelled(sale);
  return sale;
}

export function assertNotCancelled({ status }: Pick<ReturnableSale, "status">): void {
  if (status !== "CANCELLED") return;
  throw new AppError("SALE_CANCELLED", "Cette vente est annulée et ne peut pas être retournée.");
}

/** Gives the sale the status that its returns leave it in, after one was made or cancelled. */
export function recalculateSaleRefundStatus(storeId: string, saleId: string): void {
  // Read afresh, so the return must be written, or marked as cancelled, before this is called.
  // Otherwise it is counted as it was.
  const sale = loadSaleWithReturns(storeId, saleId);
  // One till can cancel a sale while another takes its goods back.
  if (sale.status !== "CANCELLED") setStatus(sale, refundStatus(sale.items));
}

/**
 * The same for a sale from another till, whose status counts the returns that this till knew. While some of them are
 * still on their way here, they keep the sale from looking less refunded than it is.
 */
export function countKnownReturns(storeId: string, saleId: string, areAllHere: () => boolean): void {
  // With no return here, the status that the sale came with stands: counting would give PAID.
  // Cancelled returns count in this test, so a sale whose one return was cancelled still goes on
  // to be worked out again.
  if (getDatabaseClient().count("SaleReturn", { saleId }) === 0) return;
  const sale = loadSaleWithReturns(storeId, saleId);
  const status = refundStatus(sale.items);
  // A sale that came as PARTIALLY_REFUNDED and is counted as REFUNDED is a rise and is stored at
  // once. One that came as REFUNDED and is counted as PARTIALLY_REFUNDED has to wait until all its
  // returns are here.
  const isRise = status !== "PAID" && sale.status !== "REFUNDED";
  // The callback comes last, so it is asked only when the answer depends on it: not for a
  // cancelled sale, nor for a rise.
  if (sale.status !== "CANCELLED" && (isRise || areAllHere())) setStatus(sale, status);
}

/** Two tills can take back the same article before either knows of the other. */
export const hasExcessReturns = (saleId: string): boolean =>
  getDatabaseClient().countFrom(sql`
    SaleItem line WHERE saleId = ${saleId} AND quantity < (
      SELECT total(item.quantity) FROM ReturnItem item JOIN SaleReturn r ON r.id = item.returnId
      WHERE item.saleItemId = line.id AND r.status <> 'CANCELLED')`) > 0;

function setStatus({ id, status: before }: ReturnableSale, status: Row<"Sale">["status"]): void {
  if (status !== before) getDatabaseClient().updateOne("Sale", { id }, { status });
}

/**
 * Goes by quantities, not by money. Of 3 pieces and 1 service, 2 and 1 back give
 * PARTIALLY_REFUNDED, and the last piece makes it REFUNDED. A line with more back than was sold
 * counts as fully returned, hence the >=. A sale without lines is PAID.
 */
function refundStatus(lines: readonly ReturnableLine[]): Row<"Sale">["status"] {
  if (lines.every((line) => alreadyReturned(line, "quantity") === 0)) return "PAID";
  return lines.every((line) => alreadyReturned(line, "quantity") >= line.quantity) ? "REFUNDED" : "PARTIALLY_REFUNDED";
}

export function mapSaleForReturn(sale: ReturnableSale): SaleForReturn {
  // The loaded returns exclude cancelled ones, so cancelling a return makes its amount returnable
  // again.
  const alreadyReturnedAmountCents = sumOf(sale.returns, "refundAmountCents");
  return {
    saleId: sale.id,
    saleNumber: sale.reference,
    receiptNumber: sale.reference,
    createdAt: sale.createdAt,
    customer: mapReturnCustomer(sale.customer),
    cashierName: sale.user.fullName,
    totalAmountCents: sale.totalCents,
    alreadyReturnedAmountCents,
    returnableAmountCents: Math.max(0, sale.totalCents - alreadyReturnedAmountCents),
    payments: sale.payments.map(mapOriginalPayment),
    items: sale.items.map(mapSaleItemForReturn),
  };
}

export const mapReturnCustomer = (customer: Row<"Customer"> | null): ReturnCustomer | null =>
  customer && { id: customer.id, name: shownCustomerName(customer, customer.name), phone: customer.phone || null };

export const mapOriginalPayment = ({ method, amountCents }: Row<"Payment">): OriginalPayment => ({
  method,
  amountCents,
});

/**
 * Names and codes come from the snapshots on the line, so they stay those of the day of the sale.
 * The kind alone is read from the product as it is now.
 */
export function mapSaleItemForReturn(line: ReturnableLine): SaleItemForReturn {
  const quantityAlreadyReturned = alreadyReturned(line, "quantity");
  return {
    saleItemId: line.id,
    productId: line.productId,
    kind: line.product.kind,
    variantId: line.variantId,
    productName: line.productNameSnapshot,
    sku: line.skuSnapshot,
    barcode: line.barcodeSnapshot,
    quantitySold: line.quantity,
    quantityAlreadyReturned,
    quantityReturnable: Math.max(0, line.quantity - quantityAlreadyReturned),
    unitPriceCents: line.unitPriceCents,
    subtotalCents: line.unitPriceCents * line.quantity,
    discountAmountCents: line.discountCents,
    promotionAmountCents: line.promotionTotalCents,
    taxAmountCents: line.taxAmountCents,
    totalAmountCents: line.totalCents,
  };
}
