// Everything that the till knows. Text that is only being typed stays in the component that shows its field.

import type { CartRecoveryRecordView } from "../../../../shared/sales/cart-recovery.ts";
import type { RuntimeSettings } from "../../../../shared/settings/settings.ts";
import type { Can } from "../../../shell/contexts/auth.tsx";
import type { CategoryRow, ProductDetail } from "../../catalog/records.ts";
import type { CustomerRecord } from "../../customers/records.ts";
import type { Entry } from "../payment/methods.ts";
import type { Discount } from "../ticket/discount.ts";
import { emptyTicket, type Ticket } from "../ticket/ticket.ts";
import type { CartPricing, CashSession, CustomerSummary, RecoveryCandidate } from "./records.ts";

/** What the page takes from the shell and keeps current. */
export interface Surroundings {
  settings: RuntimeSettings;
  can: Can;
  isLocked: boolean;
}

export type QuickAction = "discounts" | "note" | "client" | "return" | "suspend";

/** What follows a suspension that has succeeded. */
export type AfterSuspension = "return" | "list" | null;

/** At most one dialog is open, and the scanner is blocked while it is. */
export type Dialog =
  | { kind: "catalog"; categoryId?: string | undefined }
  | { kind: "services" | "quickCustomer" | "returnGuard" | "suspendedList" | "clear" }
  | { kind: "line"; key: string }
  | { kind: "removePayment"; index: number }
  | { kind: "suspension"; next: AfterSuspension }
  | { kind: "recovery"; inspected?: RecoveryCandidate };

/** Only a ready till saves its ticket and takes payments. A pending candidate waits for the cashier's decision. */
type Recovery = { status: "asking" | "ready" | "failed" } | { status: "pending"; candidate: RecoveryCandidate };

export interface TillState extends Surroundings {
  cashSession: CashSession | null;
  /** False until the first load has answered, so that an open cash day is never offered for opening. */
  isCashDayKnown: boolean;
  /** Whether the first load has ended, with or without an answer. */
  hasLoaded: boolean;
  products: readonly ProductDetail[];
  categories: readonly CategoryRow[];
  catalogQuery: string;

  ticket: Ticket;
  selectedKey: string | null;
  /** The sellable that has just been added; its row and its tile flash. */
  addedKey: string | null;
  /**
   * The last quote, also when the ticket has changed since. `pricingKey` names the ticket that it was made for, and
   * `pricing` is null when the service has refused to price it.
   */
  quote: { pricing: CartPricing | null; pricingKey: string } | null;
  servicePriceStale: boolean;
  /** What is known about the ticket's customer so far. */
  customer: { record: CustomerRecord; summary?: CustomerSummary } | null;
  /** As they stand in their fields. They count once they are on the ticket. */
  discountInput: Discount;
  promotionCodeInput: string;
  promotionFeedback: { code: string; tone: "good" | "bad"; message: string } | null;

  quickAction: QuickAction | null;
  entry: Entry | null;
  dialog: Dialog | null;
  busy: "payment" | "newTotal" | "checkout" | "recovery" | null;
  /** A look-up counts only while this number is the one that was read when its code was submitted. */
  scanEpoch: number;
  /** The discounts that a payment has named as not applied, or all that Pay has. The next press of Pay sells without them. */
  namedUnconfirmed: string | null;
  /** Codes and customers that the service is still looking up. */
  lookUps: number;
  error: string | null;
  /** Codes and names of what was scanned and is not on the ticket. They stay in sight whatever is scanned after them. */
  notAdded: readonly string[];
  /** The failure of an action of the open dialog, which covers the error line. */
  dialogError: string | null;

  recovery: Recovery;
  /** The ticket's record as the service returned it last. */
  record: CartRecoveryRecordView | null;
  saveError: string | null;
  /** From the last listing: whether damaged recovery data was set aside, and the support reference for it. */
  quarantine: { quarantined: boolean; correlationId: string | null };
  suspended: readonly RecoveryCandidate[];
  isSuspendedListLoading: boolean;
  /** The time at which suspended tickets are checked for expiry. */
  suspensionNow: number;

  lastSale: { id: string; reference: string } | null;
  isPrinting: boolean;
  isPreviewing: boolean;
  receiptError: string | null;
}

export const initialState = (surroundings: Surroundings): TillState => ({
  ...surroundings,
  cashSession: null,
  isCashDayKnown: false,
  hasLoaded: false,
  products: [],
  categories: [],
  catalogQuery: "",
  ticket: emptyTicket("AMOUNT"),
  selectedKey: null,
  addedKey: null,
  quote: null,
  servicePriceStale: false,
  customer: null,
  discountInput: { mode: "AMOUNT", text: "" },
  promotionCodeInput: "",
  promotionFeedback: null,
  quickAction: null,
  entry: null,
  dialog: null,
  busy: null,
  scanEpoch: 0,
  namedUnconfirmed: null,
  lookUps: 0,
  error: null,
  notAdded: [],
  dialogError: null,
  recovery: { status: "asking" },
  record: null,
  saveError: null,
  quarantine: { quarantined: false, correlationId: null },
  suspended: [],
  isSuspendedListLoading: false,
  suspensionNow: Date.now(),
  lastSale: null,
  isPrinting: false,
  isPreviewing: false,
  receiptError: null,
});

/** Nothing may be started: the session is locked, a checkout or a recovery action runs, or a payment awaits its price. */
export const isOccupied = (state: TillState): boolean => state.isLocked || state.busy !== null;

/** The ticket on the screen can't change: it is being recorded or replaced, or the lock covers it. */
export const isTicketFixed = ({ isLocked, busy }: TillState): boolean =>
  isLocked || busy === "checkout" || busy === "recovery";

/** What is scanned still counts while a payment awaits its price, a new total is read, or the product cards are open. */
export const isScannerBlocked = (state: TillState): boolean =>
  isTicketFixed(state) || (state.dialog !== null && state.dialog.kind !== "catalog");

/** The saved ticket may still take the place of the one on the screen. */
export const isStarting = ({ hasLoaded, recovery, can }: TillState): boolean =>
  !hasLoaded || (recovery.status === "asking" && can("sales.create"));

export const isReady = (state: TillState): boolean => state.recovery.status === "ready";

export const activeRecovery = ({ recovery }: TillState): RecoveryCandidate | null =>
  recovery.status === "pending" ? recovery.candidate : null;
