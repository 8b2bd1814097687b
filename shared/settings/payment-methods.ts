/**
 * Lists the payment method codes once, so that the type and the runtime check can't drift apart.
 */
export const paymentMethodCodes = [
  "CASH",
  "CARD",
  "MOBILE_MONEY",
  "BANK_TRANSFER",
  "LOYALTY_POINTS",
  "CUSTOMER_CREDIT",
] as const;
export type PaymentMethod = (typeof paymentMethodCodes)[number];

export function isPaymentMethod(value: unknown): value is PaymentMethod {
  return paymentMethodCodes.some((code) => code === value);
}
