// A recorded sale as the till, the history, the receipts and the returns read it.
import type { TaxLine, TaxMode } from "../pricing/taxes.ts";
import type { PaymentMethod } from "../settings/payment-methods.ts";

export const saleStatusValues = ["PAID", "PARTIAL", "UNPAID", "CANCELLED", "REFUNDED", "PARTIALLY_REFUNDED"] as const;
export type SaleStatus = (typeof saleStatusValues)[number];

export const returnFilterValues = ["ALL", "WITH_RETURNS", "WITHOUT_RETURNS", "PARTIAL", "TOTAL"] as const;
export type ReturnFilter = (typeof returnFilterValues)[number];

/** Cancelled returns do not count. */
export interface SaleReturnSummary {
  returnStatus: "NONE" | "PARTIAL" | "TOTAL";
  returnedAmountCents: number;
  returnableAmountCents: number;
  returnsCount: number;
}

export interface SalePaymentView {
  id: string;
  method: PaymentMethod;
  /** What it paid of the sale. */
  amountCents: number;
  /** The cash handed over; null for other methods. */
  receivedAmountCents: number | null;
  changeAmountCents: number | null;
  status: string;
  /** For mobile money, the provider's name. */
  reference: string | null;
  mobileMoneyProviderId: string | null;
  customerPhone: string | null;
  note: string | null;
  createdByName: string | null;
  createdAt: string;
}

export interface SalePromotionSnapshotView {
  saleItemId: string | null;
  promotionId: string | null;
  promotionCodeId: string | null;
  promotionCodeBatchId: string | null;
  promotionCodeMasked: string | null;
  promotionName: string;
  promotionCodeLabel: string | null;
  scope: string;
  discountType: string;
  /** A percentage or an amount in currency units, with two decimals. */
  discountValue: string;
  discountAmountCents: number;
  applicationLevel: "LINE" | "CART";
}

export interface SaleItemView {
  id: string;
  productId: string;
  variantId: string | null;
  productNameSnapshot: string;
  skuSnapshot: string | null;
  barcodeSnapshot: string | null;
  quantity: number;
  unitPriceCents: number;
  /** The line's manual discount and its share of the global discount. */
  discountCents: number;
  promotionTotalCents: number;
  taxAmountCents: number;
  totalCents: number;
  promotionSnapshots: SalePromotionSnapshotView[];
  quantityAlreadyReturned: number;
  quantityReturnable: number;
}

/** What the history and the detail of a sale have in common. */
export interface SaleSummary extends SaleReturnSummary {
  id: string;
  reference: string;
  registerName: string | null;
  cashSessionId: string | null;
  cashSessionReference: string | null;
  customerId: string | null;
  customerCode: string | null;
  customerName: string | null;
  cashierId: string;
  cashierName: string;
  totalCents: number;
  amountPaidCents: number;
  amountRemainingCents: number;
  changeAmountCents: number;
  status: SaleStatus;
  createdAt: string;
  payments: SalePaymentView[];
}

export interface SaleListItem extends SaleSummary {
  /** Each method once, in the order of the payments. */
  paymentMethods: PaymentMethod[];
}

export interface SaleDetail extends SaleSummary {
  subtotalCents: number;
  discountTotalCents: number;
  promotionTotalCents: number;
  taxTotalCents: number;
  totalBeforeTaxCents: number;
  taxMode: TaxMode;
  taxLines: TaxLine[];
  promotionSnapshots: SalePromotionSnapshotView[];
  items: SaleItemView[];
}
