/*
 * Turns the payments that a till sends for one sale into the records the sale keeps, and sums up
 * payments already recorded. The methods of the whole list are checked first; then the requests
 * are settled one by one against what is still left of the total, so their order matters. Cash may
 * exceed the rest and gives change, while the other methods must fit within it. A result comes
 * back only when the payments cover the total, and its sums are taken from the settled records,
 * not from the requests.
 */
import { z } from "zod";
import { AppError } from "../app-error.ts";
import { sumCents, sumOf } from "../pricing/amounts.ts";
import {
  isMobileMoneyAccountConfigured,
  isValidMobileMoneyCustomerPhone,
  type MobileMoneyConfig,
  normalizeMobileMoneyCustomerPhone,
} from "../settings/mobile-money-config.ts";
import type { PaymentMethod } from "../settings/payment-methods.ts";
import { loyaltyAmountCentsToPoints } from "./loyalty.ts";

/**
 * A method outside this list is refused even when the settings enable it.
 */
export const supportedV1PaymentMethods: readonly PaymentMethod[] = [
  "CASH",
  "MOBILE_MONEY",
  "CUSTOMER_CREDIT",
  "LOYALTY_POINTS",
];

/** Methods that change a customer's account and therefore need a customer. */
export const isAccountPaymentMethod = (method: string): boolean =>
  method === "CUSTOMER_CREDIT" || method === "LOYALTY_POINTS";

/** What the payments or refunds of one method come to; without a method, those of all. */
export const paidCents = (
  payments: readonly { method: string; amountCents: number }[],
  method?: PaymentMethod,
): number => sumOf(method ? payments.filter((payment) => payment.method === method) : payments, "amountCents");

/**
 * With 4000 on credit and 7000 in cash for a total of 10000, amountPaidCents is 10000 and the
 * change 1000. Then collectedCents gives 6000 and handedOverCents 7000.
 */
interface PaidSale {
  amountPaidCents: number;
  payments: readonly { method: string; amountCents: number }[];
}

/** The part of a sale that the customer owes. It is paid only when the customer settles the account. */
export const creditCents = ({ payments }: Pick<PaidSale, "payments">): number => paidCents(payments, "CUSTOMER_CREDIT");

/** What the till really took; the recorded amount covers the credit too. */
export const collectedCents = (sale: PaidSale): number => sale.amountPaidCents - creditCents(sale);

/** What the customer handed over, before the change came back. */
export const handedOverCents = (sale: PaidSale & { changeAmountCents: number }): number =>
  collectedCents(sale) + sale.changeAmountCents;

/** A payment as the till sends it. */
export interface SalePaymentRequest {
  method: PaymentMethod;
  /**
   * For cash this is only a fallback, used when receivedAmountCents is missing.
   */
  amountCents: number;
  /**
   * Read for cash only. It may exceed the rest of the total.
   */
  receivedAmountCents?: number | null | undefined;
  /** Ignored: the change is computed here. */
  changeAmountCents?: number | null | undefined;
  /**
   * Replaced by the provider's name when the method is mobile money.
   */
  reference?: string | null | undefined;
  mobileMoneyProviderId?: string | null | undefined;
  customerPhone?: string | null | undefined;
  note?: string | null | undefined;
}

/** A payment as the sale records it. */
export interface NormalizedPayment {
  method: PaymentMethod;
  /** The part of the sale that this payment settles. */
  amountCents: number;
  /** The cash handed over; null for other methods. */
  receivedAmountCents: number | null;
  /**
   * Null also for cash that leaves no change, so sums have to read null as zero.
   */
  changeAmountCents: number | null;
  reference: string | null;
  mobileMoneyProviderId: string | null;
  customerPhone: string | null;
  note: string | null;
}

export interface NormalizedPayments {
  payments: NormalizedPayment[];
  /**
   * Equals the sale's total, since a list that leaves a rest is refused. Credit and loyalty are
   * included.
   */
  totalAppliedCents: number;
  totalChangeCents: number;
  /**
   * Counted before the change is given back; less totalChangeCents it is the cash that stays in
   * the till.
   */
  totalCashReceivedCents: number;
  creditAmountCents: number;
  loyaltyAmountCents: number;
  loyaltyPointsSpent: number;
}

export interface SalePaymentOptions {
  totalCents: number;
  customerId: string | null;
  enabledPaymentMethods: readonly string[];
  /** Required when a payment is by mobile money. */
  mobileMoneyConfig?: MobileMoneyConfig | null | undefined;
}

/**
 * Validates the till's payments against the sale's total and returns them as they are recorded. Throws at the first
 * fault.
 */
export function normalizeSalePayments(
  requests: readonly SalePaymentRequest[],
  options: SalePaymentOptions,
): NormalizedPayments {
  // A negative or fractional total throws Zod's own error here, not an AppError.
  let leftCents = z.int().nonnegative().parse(options.totalCents);
  assertAcceptedMethods(requests, options.enabledPaymentMethods);
  // Each request sees what the earlier ones left. For a total of 5000, mobile money of 3000 leaves
  // 2000, and 2500 in cash then settles 2000 with 500 change. In the reverse order the cash
  // settles 2500, and the 3000 is refused because only 2500 is left.
  const payments = requests.map((request) => {
    const payment = settle(request, leftCents, options);
    leftCents -= payment.amountCents;
    return payment;
  });
  // The rest does not fall below zero: countCash caps its amount, and settle refuses other amounts
  // above the rest.
  if (leftCents > 0) {
    throw new AppError("PAYMENT_NOT_COVERED", "Le total doit être entièrement couvert avant validation.");
  }
  // The points are computed once from the sum of all loyalty payments, not added up payment by
  // payment.
  const loyaltyAmountCents = paidCents(payments, "LOYALTY_POINTS");
  return {
    payments,
    totalAppliedCents: paidCents(payments),
    totalChangeCents: sumCents(payments.map((payment) => payment.changeAmountCents ?? 0)),
    totalCashReceivedCents: sumCents(payments.map((payment) => payment.receivedAmountCents ?? 0)),
    creditAmountCents: paidCents(payments, "CUSTOMER_CREDIT"),
    loyaltyAmountCents,
    loyaltyPointsSpent: loyaltyAmountCentsToPoints(loyaltyAmountCents),
  };
}

function assertAcceptedMethods(requests: readonly SalePaymentRequest[], enabled: readonly string[]): void {
  if (requests.length === 0) {
    throw new AppError("PAYMENT_REQUIRED", "Ajoutez au moins un paiement pour finaliser la vente.");
  }
  // Checked before the settings, so an unsupported method is reported as unavailable, not as
  // disabled.
  if (!requests.every(({ method }) => supportedV1PaymentMethods.includes(method))) {
    throw new AppError("PAYMENT_METHOD_UNAVAILABLE", "Cette méthode de paiement sera disponible prochainement.");
  }
  const disabled = requests.find(({ method }) => !enabled.includes(method));
  if (disabled) {
    throw new AppError(
      "PAYMENT_METHOD_DISABLED",
      `La méthode de paiement ${disabled.method} est désactivée dans les paramètres.`,
    );
  }
}

/**
 * The order of the checks decides which fault is reported: mobile money details first, then the
 * customer, then the amounts.
 */
function settle(request: SalePaymentRequest, leftCents: number, options: SalePaymentOptions): NormalizedPayment {
  // The spread has to come last, so that the provider's name overrides the reference that was
  // sent. For other methods it spreads false, which adds nothing.
  const payment: NormalizedPayment = {
    method: request.method,
    amountCents: request.amountCents,
    receivedAmountCents: null,
    changeAmountCents: null,
    reference: request.reference ?? null,
    mobileMoneyProviderId: null,
    customerPhone: null,
    note: request.note ?? null,
    ...(request.method === "MOBILE_MONEY" && mobileMoneyDetails(request, options.mobileMoneyConfig)),
  };
  if (isAccountPaymentMethod(request.method) && !options.customerId) throw customerRequired(request.method);
  // Without this check, cash sent after the total is covered would be recorded as settling 0, with
  // all of it as change.
  if (leftCents <= 0) throw new AppError("PAYMENT_OVER_TOTAL", "Le total de la vente est déjà couvert.");
  // Cash leaves before the amount checks below, because more than the rest is allowed for it.
  if (request.method === "CASH") return { ...payment, ...countCash(request, leftCents) };

  if (request.amountCents <= 0) {
    throw new AppError("PAYMENT_AMOUNT_INVALID", "Le montant du paiement doit être supérieur à zéro.");
  }
  if (request.amountCents > leftCents) throw overpayment(request.method);
  // The result is dropped, so the call matters only for an error it may throw on this single
  // amount.
  if (request.method === "LOYALTY_POINTS") loyaltyAmountCentsToPoints(request.amountCents);
  return payment;
}

function mobileMoneyDetails(request: SalePaymentRequest, config: MobileMoneyConfig | null | undefined) {
  // Without a config no provider is found, which ends in the same error as an unknown or disabled
  // one.
  const provider = config?.providers.find(({ id }) => id === request.mobileMoneyProviderId);
  if (!provider?.enabled) {
    throw new AppError("MOBILE_MONEY_PROVIDER_INVALID", "Sélectionnez un opérateur Mobile Money actif.");
  }
  if (!isMobileMoneyAccountConfigured(config?.accounts[provider.id])) {
    throw new AppError(
      "MOBILE_MONEY_MERCHANT_PHONE_REQUIRED",
      "Renseignez le téléphone marchand de cet opérateur dans les paramètres.",
    );
  }
  if (!isValidMobileMoneyCustomerPhone(request.customerPhone)) {
    throw new AppError("MOBILE_MONEY_CUSTOMER_PHONE_REQUIRED", "Renseignez un numéro de téléphone acheteur valide.");
  }
  return {
    reference: provider.name,
    mobileMoneyProviderId: provider.id,
    customerPhone: normalizeMobileMoneyCustomerPhone(request.customerPhone),
  };
}

const customerRequired = (method: PaymentMethod): AppError =>
  method === "CUSTOMER_CREDIT"
    ? new AppError("CUSTOMER_REQUIRED_FOR_CREDIT", "Sélectionnez un client pour utiliser le crédit.")
    : new AppError("CUSTOMER_REQUIRED_FOR_LOYALTY", "Sélectionnez un client pour utiliser la fidélité.");

/**
 * With 2000 left, 5000 received settles 2000 and gives 3000 change. With 1500 received, all of it
 * is settled, the change is null and 500 remains for the next payment.
 */
function countCash(request: SalePaymentRequest, leftCents: number) {
  // Only a missing value falls back to the amount; an explicit 0 is kept and refused below.
  const receivedAmountCents = request.receivedAmountCents ?? request.amountCents;
  if (receivedAmountCents <= 0) {
    throw new AppError("CASH_AMOUNT_INVALID", "Le cash reçu doit être supérieur à zéro.");
  }
  const changeCents = receivedAmountCents - leftCents;
  return {
    amountCents: Math.min(receivedAmountCents, leftCents),
    receivedAmountCents,
    changeAmountCents: changeCents > 0 ? changeCents : null,
  };
}

/**
 * Cash does not get here, since settle returns it earlier; the last error is the one for mobile
 * money.
 */
function overpayment(method: PaymentMethod): AppError {
  if (method === "CUSTOMER_CREDIT") {
    return new AppError("CUSTOMER_CREDIT_OVERPAYMENT", "Le crédit ne peut pas dépasser le reste à payer.");
  }
  if (method === "LOYALTY_POINTS") {
    return new AppError("LOYALTY_POINTS_OVERPAYMENT", "La fidélité ne peut pas dépasser le reste à payer.");
  }
  return new AppError("PAYMENT_OVER_TOTAL", "Le paiement ne peut pas dépasser le reste à payer.");
}
