// A sale read with everything that its detail and its row in the history show.

import { sumCents, sumOf } from "../../../shared/pricing/amounts.ts";
import { normalizeConfiguredTaxMode, type TaxMode } from "../../../shared/pricing/taxes.ts";
import { shownCustomerName } from "../../../shared/sales/customer-names.ts";
import type {
  SaleDetail,
  SaleItemView,
  SaleListItem,
  SalePaymentView,
  SalePromotionSnapshotView,
  SaleReturnSummary,
  SaleSummary,
} from "../../../shared/sales/sale-detail.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is, newestFirst, oldestFirst } from "../../database/layer/index.ts";
import { assertFound } from "../../runtime/errors.ts";
import { idSchema } from "../../runtime/schemas.ts";
import { mapSalePromotionSnapshots } from "./sale-promotions.ts";

/**
 * Covers what `mapSaleSummary` reads. The detail below spreads it, so a sale loaded for its detail
 * can be mapped by the same function.
 */
const saleListInclude = {
  user: true,
  register: true,
  cashSession: true,
  customer: true,
  returns: true,
  payments: { with: { cashier: true }, orderBy: oldestFirst },
} as const;

/**
 * For the tax lines the tax code is the first sort key and age only settles equal codes, so the
 * spread has to stay after it.
 */
const saleDetailInclude = {
  ...saleListInclude,
  items: { with: { returnItems: { with: { return: true } } }, orderBy: oldestFirst },
  taxLines: { orderBy: { taxCodeSnapshot: "asc", ...oldestFirst } },
  promotionSnapshots: { orderBy: oldestFirst },
} as const;

/**
 * The store is part of both lookups, which makes a sale of another store look the same as one that
 * does not exist.
 */
const findSale = (where: { storeId: string } & ({ id: string } | { clientRequestId: string })) =>
  getDatabaseClient().one("Sale", where, { with: saleDetailInclude });

/** Newest first. */
export const loadListedSales = (ids: readonly string[]) =>
  getDatabaseClient().many("Sale", { id: is({ in: ids }) }, { with: saleListInclude, orderBy: newestFirst });

/**
 * Derived from the query, so a relation removed from the include above shows up as a type error
 * where it is still read.
 */
export type StoredSale = NonNullable<ReturnType<typeof findSale>>;
type ListedSale = ReturnType<typeof loadListedSales>[number];

/**
 * The store comes from the session and not from the caller.
 */
export function getSale(token: string, id: string): SaleDetail {
  const { storeId } = requireAuth(token, "sales.read");
  return mapSale(loadSaleById(idSchema.parse(id), storeId));
}

/** For the receipt and the drawer of a sale, which its seller gets also without the right to see sales. */
export function loadSaleToHandOver(session: SessionContext, id: string): StoredSale {
  // The sale has to be loaded first, since the right to it depends on who sold it. An unknown id
  // is therefore reported as not found, also to a session without rights.
  const sale = loadSaleById(id, session.storeId);
  // Having sold it is not enough: the session must still hold the right to sell. Without that,
  // only the right to see sales opens it.
  const isOwn = sale.userId === session.userId && can(session, "sales.create");
  if (!isOwn && !can(session, "sales.read")) throw forbidden();
  return sale;
}

export const loadSaleById = (id: string, storeId: string): StoredSale =>
  assertFound(findSale({ id, storeId }), "Vente introuvable.");

/**
 * Null is a normal answer here, where `loadSaleById` throws.
 */
export const loadSaleByClientRequestId = (storeId: string, clientRequestId: string): StoredSale | null =>
  findSale({ storeId, clientRequestId });

export function mapSale(sale: StoredSale): SaleDetail {
  // Read once and used twice: in full for the sale, and split by item id for the lines.
  const promotionSnapshots = mapSalePromotionSnapshots(sale);
  // A total of 3000 with 120 of tax gives 2880 before tax. The floor of 0 covers a tax larger than
  // the total.
  return {
    ...mapSaleSummary(sale),
    subtotalCents: sale.subtotalCents,
    discountTotalCents: sale.discountTotalCents,
    promotionTotalCents: sale.promotionTotalCents,
    taxTotalCents: sale.taxTotalCents,
    totalBeforeTaxCents: Math.max(0, sale.totalCents - sale.taxTotalCents),
    taxMode: mapSaleTaxMode(sale),
    taxLines: sale.taxLines.map((line) => ({
      taxName: line.taxNameSnapshot,
      taxCode: line.taxCodeSnapshot,
      rateBps: line.rateBpsSnapshot,
      baseAmountCents: line.baseAmountCents,
      taxAmountCents: line.taxAmountCents,
    })),
    promotionSnapshots,
    items: sale.items.map((item) => mapItem(item, promotionSnapshots)),
  };
}

/**
 * A set keeps the first occurrence, so methods stand in the order of payment: cash, credit and
 * cash again give cash, credit.
 */
export const mapSaleListItem = (sale: ListedSale): SaleListItem => ({
  ...mapSaleSummary(sale),
  paymentMethods: [...new Set(sale.payments.map(({ method }) => method))],
});

/**
 * Shared by the list and the detail, so a field added here appears in both. Customer fields are
 * null for a sale without a customer, and a payment without change counts as 0 in the sum.
 */
const mapSaleSummary = (sale: ListedSale): SaleSummary => ({
  id: sale.id,
  reference: sale.reference,
  registerName: sale.register.name,
  cashSessionId: sale.cashSessionId,
  cashSessionReference: sale.cashSession?.reference ?? null,
  customerId: sale.customerId,
  customerCode: sale.customer?.customerCode ?? null,
  customerName: sale.customer && shownCustomerName(sale.customer, sale.customer.name),
  cashierId: sale.userId,
  cashierName: sale.user.fullName,
  totalCents: sale.totalCents,
  amountPaidCents: sale.amountPaidCents,
  amountRemainingCents: sale.amountRemainingCents,
  changeAmountCents: sumCents(sale.payments.map((payment) => payment.changeAmountCents ?? 0)),
  status: sale.status,
  ...saleReturnSummary(sale),
  createdAt: sale.createdAt.toISOString(),
  payments: sale.payments.map(mapPayment),
});

/** Sales from before the tax modes have no snapshot; their taxes were always added. */
function mapSaleTaxMode(sale: { taxModeSnapshot: string | null; taxTotalCents: number }): TaxMode {
  if (sale.taxModeSnapshot) return normalizeConfiguredTaxMode(sale.taxModeSnapshot);
  // Reached also for an empty snapshot. A tax of 120 gives ADDED, one of 0 gives DISABLED.
  return sale.taxTotalCents > 0 ? "ADDED" : "DISABLED";
}

function saleReturnSummary({ status, totalCents, returns }: ListedSale): SaleReturnSummary {
  // Cancelled returns are left out of the amount and the count alike.
  const active = returns.filter((saleReturn) => saleReturn.status !== "CANCELLED");
  const returnedAmountCents = sumOf(active, "refundAmountCents");
  // The status alone is enough, so a partly refunded sale shows as PARTIAL even when no return is
  // stored with it.
  const hasReturns = status === "PARTIALLY_REFUNDED" || active.length > 0;
  // Only the status makes a return TOTAL; amounts that add up to the full price do not. With 1000
  // of 3000 returned, the result is PARTIAL and 2000 remain.
  return {
    returnStatus: status === "REFUNDED" ? "TOTAL" : hasReturns ? "PARTIAL" : "NONE",
    returnedAmountCents,
    returnableAmountCents: Math.max(0, totalCents - returnedAmountCents),
    returnsCount: active.length,
  };
}

function mapItem(item: StoredSale["items"][number], promotions: SalePromotionSnapshotView[]): SaleItemView {
  // Whether a returned item counts is decided by the status of the return it belongs to. Of 3
  // sold, with 1 in a completed return and 3 in a cancelled one, 1 is returned and 2 can still be.
  const standing = item.returnItems.filter((returned) => returned.return.status !== "CANCELLED");
  const quantityAlreadyReturned = sumOf(standing, "quantity");
  // Cart promotions have a null item id and so appear on no line, only in the list of the whole
  // sale.
  return {
    id: item.id,
    productId: item.productId,
    variantId: item.variantId,
    productNameSnapshot: item.productNameSnapshot,
    skuSnapshot: item.skuSnapshot,
    barcodeSnapshot: item.barcodeSnapshot,
    quantity: item.quantity,
    unitPriceCents: item.unitPriceCents,
    discountCents: item.discountCents,
    promotionTotalCents: item.promotionTotalCents,
    taxAmountCents: item.taxAmountCents,
    totalCents: item.totalCents,
    promotionSnapshots: promotions.filter(({ saleItemId }) => saleItemId === item.id),
    quantityAlreadyReturned,
    quantityReturnable: Math.max(0, item.quantity - quantityAlreadyReturned),
  };
}

/**
 * Here missing change stays null, unlike in the sum of the sale, so a payment without change can
 * be told from one with 0.
 */
const mapPayment = (payment: ListedSale["payments"][number]): SalePaymentView => ({
  id: payment.id,
  method: payment.method,
  amountCents: payment.amountCents,
  receivedAmountCents: payment.receivedAmountCents,
  changeAmountCents: payment.changeAmountCents,
  status: payment.status,
  reference: payment.reference,
  mobileMoneyProviderId: payment.mobileMoneyProviderId,
  customerPhone: payment.customerPhone,
  note: payment.note,
  createdByName: payment.cashier.fullName,
  createdAt: payment.createdAt.toISOString(),
});
