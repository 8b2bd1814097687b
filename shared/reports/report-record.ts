// The record from which the dashboard and the reports page take every figure. A net figure may be negative.

import type { LowStockItem } from "../catalog/low-stock-item.ts";
import type { TaxMode } from "../pricing/taxes.ts";
import type { PaymentMethod } from "../settings/payment-methods.ts";

export interface MainReport extends ReportBlocks {
  meta: {
    generatedAt: string;
    currencyCode: string;
    period: ReportPeriod;
    precisionNotes: string[];
    dataQualityWarnings: string[];
  };
  permissions: ReportPermissions;
  definitions: readonly ReportDefinition[];
}

/** A block is null when the caller may not see it. */
export interface ReportBlocks {
  salesSummary: SalesSummary | null;
  paymentsSummary: PaymentsSummary | null;
  profitSummary: ProfitSummary | null;
  productSales: ProductSales | null;
  serviceSales: ServiceSales | null;
  cashSessionSummary: CashSessionSummary | null;
  creditSummary: CreditSummary | null;
  stockSummary: StockSummary | null;
}

export type ReportBlockName = keyof ReportBlocks;

export interface ReportPeriod {
  fromDate: string;
  /** The last day that counts. */
  toDate: string;
  allTime: boolean;
  /** The local midnights before the first day and after the last. */
  fromInclusive: string;
  toExclusive: string;
  timezoneMode: "local";
  mode: "calendar" | "cashSession";
  cashSessionId: string | null;
  cashierId: string | null;
  paymentMethod: PaymentMethod | "ALL";
  productId: string | null;
  categoryId: string | null;
  label: string;
}

export interface ReportPermissions {
  canViewSales: boolean;
  canViewPayments: boolean;
  canViewProfit: boolean;
  canViewCredit: boolean;
  canViewStock: boolean;
  canViewTaxes: boolean;
  canViewPromotions: boolean;
  canViewCashSessions: boolean;
  canExport: boolean;
  hiddenBlocks: ReportBlockName[];
}

export interface ReportDefinition {
  key: string;
  label: string;
  definition: string;
}

export interface SalesSummary {
  grossSalesBeforeDiscountsCents: number;
  manualDiscountsCents: number;
  promotionDiscountsCents: number;
  promotionReturnedCents: number;
  netPromotionDiscountsCents: number;
  netSalesBeforeTaxCents: number;
  grossSalesAfterTaxCents: number;
  refundsCents: number;
  netSalesAfterReturnsCents: number;
  taxGrossCollectedCents: number;
  taxReturnedCents: number;
  taxNetCollectedCents: number;
  completedSalesCount: number;
  cancelledSalesCount: number;
  /** Sales of the period that have come back in part or whole, at any time. */
  returnedSalesCount: number;
  salesByCashier: CashierSalesLine[];
  taxLines: TaxReportLine[];
}

export interface CashierSalesLine {
  cashierId: string;
  cashierName: string;
  totalCents: number;
  count: number;
}

export interface TaxReportLine {
  taxName: string;
  taxCode: string;
  rateBps: number;
  taxMode: TaxMode | null;
  grossTaxableAmountCents: number;
  returnedTaxableAmountCents: number;
  netTaxableAmountCents: number;
  grossTaxAmountCents: number;
  returnedTaxAmountCents: number;
  netTaxAmountCents: number;
}

export interface PaymentsSummary {
  /** Without customer credit and loyalty points, and before refunds. */
  totalCollectedCents: number;
  byMethod: PaymentMethodLine[];
  refundPaymentsByMethod: PaymentMethodLine[];
  creditSalesCents: number;
  loyaltyUsedCents: number;
  creditSettlementsCents: number;
}

export interface PaymentMethodLine {
  method: string;
  /** In French, whatever the display language. */
  label: string;
  amountCents: number;
  count: number;
}

/** Holds either the exact figures or the estimated ones, as its status says. */
export interface ProfitSummary {
  status: "EXACT" | "ESTIMATED";
  grossProfitCents: number | null;
  estimatedGrossProfitCents: number | null;
  costOfGoodsSoldCents: number | null;
  estimatedCostOfGoodsSoldCents: number | null;
  cogsCoveragePercent: number;
  missingCostLineCount: number;
  /** Sold and returned lines together. */
  totalCostLineCount: number;
  snapshotCostLineCount: number;
  warning: string | null;
}

export interface ItemSalesFigures {
  quantityGross: number;
  quantityReturned: number;
  quantityNet: number;
  grossAmountCents: number;
  refundedAmountCents: number;
  netAmountCents: number;
}

export interface ItemSalesLine extends ItemSalesFigures {
  productId: string;
  variantId: string | null;
  productName: string;
  sku: string | null;
  barcode: string | null;
}

export interface ProductSales {
  topProducts: ItemSalesLine[];
  /** Units sold, before returns. */
  itemCount: number;
}

export interface ServiceSales extends ItemSalesFigures {
  services: ItemSalesLine[];
  salesCount: number;
  taxNetCollectedCents: number;
}

export interface CashSessionSummary {
  sessionsCount: number;
  openedSessionsCount: number;
  closedSessionsCount: number;
  /** What the drawer of the last session should hold. */
  expectedCashCents: number;
  /** At the closing of the last session. Null, like the variance, while one of the sessions is open. */
  countedCashCents: number | null;
  /** The differences at the openings of the period, and at the closings of its sessions. */
  varianceCents: number | null;
  /** How much of the variance was found at openings, and so is none between the cash expected and the cash counted. */
  openingVarianceCents: number;
  cashSalesCents: number;
  cashRefundsCents: number;
  cashInCents: number;
  cashOutCents: number;
  cashOperationsNetCents: number;
  warning: string | null;
}

export interface CreditSummary {
  periodCreditSalesCents: number;
  periodCreditSettlementsCents: number;
  /** What the active customers owe now, whatever the period. */
  currentUnpaidCreditBalanceCents: number;
  movementCount: number;
}

/** The stock as it is now, whatever the period. */
export interface StockSummary {
  lowStockCount: number;
  lowStockItems: LowStockItem[];
}
