import { type PaymentMethod, paymentMethodCodes } from "../../../../shared/settings/payment-methods.ts";
import type { RuntimeSettings } from "../../../../shared/settings/settings.ts";
import type { EnteredAmount } from "./amount-text.ts";

/** The methods whose amount is typed into the entry panel. The service accepts mobile money too; it has its own panel. */
export type TypedMethod = "CASH" | "LOYALTY_POINTS" | "CUSTOMER_CREDIT";

/** The payment panel that is open in the place of the method buttons. */
export type Entry =
  | { kind: "amount"; method: TypedMethod; amount: EnteredAmount }
  | { kind: "soon"; method: "CARD" | "BANK_TRANSFER" }
  | MobileMoneyEntry;

export interface MobileMoneyEntry {
  kind: "mobileMoney";
  providerId: string | null;
  amount: EnteredAmount;
  phone: string;
}

export function entryFor(method: PaymentMethod): Entry {
  switch (method) {
    case "CASH":
    case "LOYALTY_POINTS":
    case "CUSTOMER_CREDIT":
      return { kind: "amount", method, amount: "" };
    case "CARD":
    case "BANK_TRANSFER":
      return { kind: "soon", method };
    case "MOBILE_MONEY":
      return { kind: "mobileMoney", providerId: null, amount: "", phone: "" };
  }
}

export const entryMethod = (entry: Entry): PaymentMethod =>
  entry.kind === "mobileMoney" ? "MOBILE_MONEY" : entry.method;

/** The method that is saved with the ticket, so that its panel is open again after a recovery. */
export const typedMethodOf = (entry: Entry | null): TypedMethod | null =>
  entry?.kind === "amount" ? entry.method : null;

export const displayedPaymentMethods = ({ enabledPaymentMethods }: RuntimeSettings): readonly PaymentMethod[] =>
  enabledPaymentMethods.length > 0 ? [...new Set(enabledPaymentMethods)] : paymentMethodCodes;

const fallbackQuickAmountsCents = [1000, 2000, 5000];

export function quickAmountsCents({ paymentQuickAmountsCents }: RuntimeSettings): number[] {
  const amounts = paymentQuickAmountsCents.length > 0 ? paymentQuickAmountsCents : fallbackQuickAmountsCents;
  return amounts.filter((cents) => Number.isSafeInteger(cents) && cents > 0);
}
