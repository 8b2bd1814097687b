import type { PermissionKey } from "../access/permission-catalog.ts";
import { hasResolvedPermission } from "../access/permissions.ts";
import { AppError } from "../app-error.ts";
import type { PaymentMethod } from "../settings/payment-methods.ts";
import type { NormalizedPayments } from "./payments.ts";

/** Cash needs no permission beyond the one to sell. */
export function ensureSalePaymentPermissions(
  { permissions, isRootSuperAdmin }: { permissions: readonly string[]; isRootSuperAdmin: boolean },
  { payments, creditAmountCents, loyaltyAmountCents }: NormalizedPayments,
): void {
  const may = (key: PermissionKey) => hasResolvedPermission(permissions, key, isRootSuperAdmin);
  if (payments.some(({ method }) => method === "MOBILE_MONEY") && !may("payments.mobile_money")) {
    throw new AppError("PAYMENT_MOBILE_MONEY_FORBIDDEN", "Permission insuffisante pour accepter le Mobile Money.");
  }
  if (creditAmountCents > 0 && !may("payments.credit") && !may("sales.sell_on_credit")) {
    throw new AppError("PAYMENT_CREDIT_FORBIDDEN", "Permission insuffisante pour vendre à crédit client.");
  }
  if (loyaltyAmountCents > 0 && !may("payments.loyalty")) {
    throw new AppError("PAYMENT_LOYALTY_FORBIDDEN", "Permission insuffisante pour utiliser la fidélité client.");
  }
}

const auditActions: Readonly<Record<string, string>> = {
  CASH: "payments.cash.recorded",
  CARD: "payments.card.recorded",
  MOBILE_MONEY: "payments.mobile_money.recorded",
  BANK_TRANSFER: "payments.bank_transfer.recorded",
  CUSTOMER_CREDIT: "payments.credit.recorded",
  LOYALTY_POINTS: "payments.loyalty.recorded",
} satisfies Record<PaymentMethod, string>;

export const paymentAuditAction = (method: string): string => auditActions[method] ?? "payments.other.recorded";
