import { Banknote, Building2, CreditCard, Receipt, Smartphone, Star } from "lucide-react";
import type { PaymentMethod } from "../../shared/settings/payment-methods.ts";
import { type StoredKey, storedKey, type TextGroup, type Translate } from "../../shared/translations/index.ts";
import type { Icon } from "./kit/icon.ts";
import type { Tone } from "./kit/messages/badge.tsx";

// How every stored state reads and which colour it has, the same on all pages.

interface StatusWords {
  texts: TextGroup;
  /** The keys of these texts are the states in lower case. */
  isLowerCase?: boolean;
  tones: Readonly<Record<string, Tone>>;
}

const statuses = {
  sale: {
    texts: "sales.saleStatus",
    tones: {
      PAID: "success",
      PARTIAL: "warning",
      UNPAID: "warning",
      PARTIALLY_REFUNDED: "warning",
      REFUNDED: "danger",
      CANCELLED: "danger",
    },
  },
  /** How much of a sale has come back. */
  saleReturn: { texts: "sales.returnStatus", tones: { PARTIAL: "warning", TOTAL: "danger" } },
  returnDocument: { texts: "returns.status", tones: { COMPLETED: "success", CANCELLED: "danger" } },
  purchase: {
    texts: "purchases.status",
    tones: { PARTIALLY_RECEIVED: "warning", RECEIVED: "success", CANCELLED: "danger" },
  },
  stock: {
    texts: "products.stockStatus",
    tones: { IN_STOCK: "success", LOW_STOCK: "warning", OUT_OF_STOCK: "danger" },
  },
  cashSession: { texts: "common.status", isLowerCase: true, tones: { OPEN: "success" } },
  promotion: {
    texts: "promotions.status",
    tones: { ACTIVE: "success", PAUSED: "warning", WITHOUT_ITEMS: "warning", ARCHIVED: "danger", EXPIRED: "danger" },
  },
  cloudConnection: {
    texts: "apiCloud.statusPanel",
    tones: { READY: "success", NOT_CONFIGURED: "warning", ERROR: "danger" },
  },
  /** An event in the outbox or the inbox. */
  syncEvent: {
    texts: "apiCloud.syncStatus",
    tones: {
      PENDING: "warning",
      SYNCING: "warning",
      SUPERSEDED: "warning",
      SYNCED: "success",
      APPLIED: "success",
      FAILED: "danger",
      CONFLICT: "danger",
      QUARANTINED: "danger",
      BLOCKED_PROTOCOL: "danger",
    },
  },
  syncLog: { texts: "apiCloud.syncLevel", tones: { WARNING: "warning", ERROR: "danger" } },
  activationCode: {
    texts: "stores.activationStatus",
    tones: { ACTIVE: "success", EXPIRED: "warning", REVOKED: "danger" },
  },
  /** What the codes of one device record come to. */
  activationRecord: { texts: "users.activationRecords.states", tones: { USED: "success", AVAILABLE: "warning" } },
  installation: { texts: "users.cloudDevices.statuses", tones: { ACTIVE: "success", REVOKED: "danger" } },
} as const satisfies Readonly<Record<string, StatusWords>>;

export type StatusKind = keyof typeof statuses;

export function statusKey(kind: StatusKind, status: string): StoredKey {
  const { texts, isLowerCase }: StatusWords = statuses[kind];
  return storedKey(texts, isLowerCase ? status.toLowerCase() : status);
}

export function statusTone(kind: StatusKind, status: string): Tone {
  const { tones }: StatusWords = statuses[kind];
  return tones[status] ?? "neutral";
}

/** A sale that is settled with credit at the till counts as paid there, but the customer still has to pay it. */
export const shownSaleStatus = (status: string, paymentMethods: readonly string[]): string =>
  status === "PAID" && paymentMethods.includes("CUSTOMER_CREDIT") ? "UNPAID" : status;

/** In the order in which filters and refunds offer them. */
export const offeredPaymentMethods = [
  "CASH",
  "CARD",
  "MOBILE_MONEY",
  "BANK_TRANSFER",
  "CUSTOMER_CREDIT",
  "LOYALTY_POINTS",
] as const satisfies readonly PaymentMethod[];

export const paymentMethodIcons: Readonly<Record<PaymentMethod, Icon>> = {
  CASH: Banknote,
  CARD: CreditCard,
  MOBILE_MONEY: Smartphone,
  BANK_TRANSFER: Building2,
  CUSTOMER_CREDIT: Receipt,
  LOYALTY_POINTS: Star,
};

export function paymentMethodLabel(method: string, t: Translate): string {
  return t(storedKey("sales.paymentMethods", method));
}

export function paymentMethodsLabel(methods: readonly string[], t: Translate): string {
  return methods.map((method) => paymentMethodLabel(method, t)).join(" + ") || "-";
}
