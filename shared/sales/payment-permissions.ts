/*
 * Decides whether a user may take the payments of a sale, and names the audit action for each
 * method. `missingForPayment` holds the rule for one method; `ensureSalePaymentPermissions`
 * applies it to payments that are already normalized and throws at the first one forbidden.
 */
import type { PermissionKey } from "../access/permission-catalog.ts";
import { hasResolvedPermission } from "../access/permissions.ts";
import { AppError } from "../app-error.ts";
import type { PaymentMethod } from "../settings/payment-methods.ts";
import type { NormalizedPayments } from "./payments.ts";

/** One of them is enough. The other methods need no permission beyond the one to sell. */
const methodPermissions: Readonly<Partial<Record<PaymentMethod, readonly PermissionKey[]>>> = {
  MOBILE_MONEY: ["payments.mobile_money"],
  CUSTOMER_CREDIT: ["payments.credit", "sales.sell_on_credit"],
  LOYALTY_POINTS: ["payments.loyalty"],
};

/** Empty if the method may be taken. */
export function missingForPayment(
  can: (key: PermissionKey) => boolean,
  method: PaymentMethod,
): readonly PermissionKey[] {
  const keys = methodPermissions[method] ?? [];
  // A method without an entry gives an empty list both ways and so is allowed. When both credit
  // permissions are lacking, only the first, `payments.credit`, is named, since having it would be
  // enough.
  return keys.some(can) ? [] : keys.slice(0, 1);
}

/**
 * Expects the output of the normalization, as it relies on its credit and loyalty totals. With
 * several forbidden methods, the error is that of mobile money first, then credit, then loyalty.
 */
export function ensureSalePaymentPermissions(
  { permissions, isRootSuperAdmin }: { permissions: readonly string[]; isRootSuperAdmin: boolean },
  { payments, creditAmountCents, loyaltyAmountCents }: NormalizedPayments,
): void {
  const can = (key: PermissionKey) => hasResolvedPermission(permissions, key, isRootSuperAdmin);
  const isForbidden = (method: PaymentMethod) => missingForPayment(can, method).length > 0;
  if (payments.some(({ method }) => method === "MOBILE_MONEY") && isForbidden("MOBILE_MONEY")) {
    throw new AppError("PAYMENT_MOBILE_MONEY_FORBIDDEN", "Permission insuffisante pour accepter le Mobile Money.");
  }
  // Credit and loyalty are judged by their totals, so a total of zero asks for no permission.
  if (creditAmountCents > 0 && isForbidden("CUSTOMER_CREDIT")) {
    throw new AppError("PAYMENT_CREDIT_FORBIDDEN", "Permission insuffisante pour vendre à crédit client.");
  }
  if (loyaltyAmountCents > 0 && isForbidden("LOYALTY_POINTS")) {
    throw new AppError("PAYMENT_LOYALTY_FORBIDDEN", "Permission insuffisante pour utiliser la fidélité client.");
  }
}

/**
 * `satisfies` makes a payment method without an action a type error, while the wider declared type
 * lets any string be looked up.
 */
const auditActions: Readonly<Record<string, string>> = {
  CASH: "payments.cash.recorded",
  CARD: "payments.card.recorded",
  MOBILE_MONEY: "payments.mobile_money.recorded",
  BANK_TRANSFER: "payments.bank_transfer.recorded",
  CUSTOMER_CREDIT: "payments.credit.recorded",
  LOYALTY_POINTS: "payments.loyalty.recorded",
} satisfies Record<PaymentMethod, string>;

export const paymentAuditAction = (method: string): string => auditActions[method] ?? "payments.other.recorded";
