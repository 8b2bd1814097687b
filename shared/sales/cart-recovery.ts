// What the service tells the till about a saved ticket.
import { addDays, dayOf, startOfDay } from "../days.ts";
import type { CartRecoveryDraft } from "./cart-recovery-draft.ts";
import type { SaleDetail } from "./sale-detail.ts";

/**
 * DRAFT is the ticket being built, SUSPENDED one that is put aside. In SUBMITTING the sale is frozen and may or may not
 * be committed; in COMPLETED it is committed and waits for the cashier's acknowledgement. QUARANTINED is only ever read.
 */
export const recoveryStates = ["DRAFT", "SUSPENDED", "SUBMITTING", "COMPLETED", "QUARANTINED"] as const;
export type CartRecoveryState = (typeof recoveryStates)[number];

export interface CartRecoveryRecordView {
  schemaVersion: 1;
  draftId: string;
  /** Every change names the revision that its caller saw last. */
  revision: number;
  state: CartRecoveryState;
  storeId: string;
  registerId: string;
  cashSessionId: string;
  userId: string;
  createdAt: string;
  updatedAt: string;
  /** The end of the suspension; null in every other state. */
  expiresAt: string | null;
  draft: CartRecoveryDraft;
  clientRequestId: string | null;
  requestFingerprint: string | null;
  saleId: string | null;
  saleReference: string | null;
}

export interface SubmittedSaleResult {
  recovery: CartRecoveryRecordView;
  sale: SaleDetail;
}

export type CartRecoveryConflictCode =
  | "PRODUCT_DELETED"
  | "PRODUCT_INACTIVE"
  | "VARIANT_DELETED"
  | "VARIANT_INACTIVE"
  | "PRICE_CHANGED"
  | "STOCK_INSUFFICIENT"
  | "CASH_SESSION_CLOSED"
  | "PAYMENT_METHOD_UNAVAILABLE"
  | "PAYMENT_METHOD_DISABLED"
  | "CUSTOMER_DELETED"
  | "CUSTOMER_INACTIVE"
  | "CUSTOMER_CREDIT_INSUFFICIENT"
  | "CUSTOMER_LOYALTY_INSUFFICIENT"
  | "PROMOTION_INVALID"
  | "TAX_CHANGED";

/** One difference between a saved ticket and the shop of today. */
export interface CartRecoveryConflict {
  code: CartRecoveryConflictCode;
  severity: "BLOCKING" | "WARNING";
  /** Absent when the conflict concerns the whole ticket. */
  productId?: string;
  variantId?: string | null;
  previousValueCents?: number;
  currentValueCents?: number;
  availableQuantity?: number;
}

export const minSuspensionMinutes = 60;
export const maxSuspensionMinutes = 30 * 24 * 60;

/** The start of the next calendar day, where a suspension "until the end of the day" ends. */
export const nextLocalMidnight = (moment: Date): Date => startOfDay(addDays(dayOf(moment), 1));
