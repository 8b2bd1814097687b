// The ticket as the till saves it, and the sale that the till submits for it.
// These schemas add no default and turn nothing into null: checksums and request hashes tell absent from null.
import { z } from "zod";
import { isMobileMoneyProviderId, isMobileMoneyProviderName } from "../settings/mobile-money-config.ts";
import { paymentMethodCodes } from "../settings/payment-methods.ts";

export const CART_RECOVERY_MAX_ITEMS = 200;
export const CART_RECOVERY_MAX_PAYMENTS = 20;
export const maxLineQuantity = 1_000_000;

// The file format counts lengths in UTF-16 code units, as a text field does; `max` would count characters.
const fits = (maxLength: number) => (value: string) => value.length <= maxLength;
const text = (maxLength: number) => z.string().trim().refine(fits(maxLength));
export const safeIdentifierSchema = text(120).regex(/^[A-Za-z0-9:_-]+$/);
export const centsSchema = z.int().min(0).max(1e12);
const quantitySchema = z.int().min(1).max(maxLineQuantity);

const paymentSchema = z.discriminatedUnion("method", [
  z.strictObject({
    method: z.enum(["CASH", "LOYALTY_POINTS", "CUSTOMER_CREDIT"]),
    amountCents: centsSchema,
    receivedAmountCents: centsSchema.nullish(),
    changeAmountCents: centsSchema.nullish(),
    note: text(300).nullish(),
  }),
  z
    .strictObject({
      method: z.literal("MOBILE_MONEY"),
      amountCents: centsSchema,
      reference: text(120).min(1),
      mobileMoneyProviderId: safeIdentifierSchema.refine(isMobileMoneyProviderId).nullish(),
      customerPhone: z.string().refine(fits(80)).nullish(),
      note: text(300).nullish(),
    })
    // Older tickets name their provider only in the reference.
    .refine((payment) => Boolean(payment.mobileMoneyProviderId) || isMobileMoneyProviderName(payment.reference), {
      path: ["reference"],
      message: "Unknown legacy Mobile Money provider.",
    }),
]);
export type CartRecoveryPayment = z.output<typeof paymentSchema>;

/** What the customer handed over, the change included. */
export const receivedCents = (payment: CartRecoveryPayment): number =>
  (payment.method === "CASH" ? payment.receivedAmountCents : null) ?? payment.amountCents;

const draftLineSchema = z.strictObject({
  productId: safeIdentifierSchema,
  variantId: safeIdentifierSchema.nullish(),
  quantity: quantitySchema,
  discountCents: centsSchema,
  observedUnitPriceCents: centsSchema,
});
export type CartRecoveryDraftLine = z.output<typeof draftLineSchema>;

export const cartRecoveryDraftInputSchema = z.strictObject({
  items: z.array(draftLineSchema).max(CART_RECOVERY_MAX_ITEMS),
  customerId: safeIdentifierSchema.nullish(),
  globalDiscount: z.strictObject({
    mode: z.enum(["AMOUNT", "PERCENT"]),
    value: text(32).regex(/^\d+(?:[.,]\d{0,2})?$/),
    amountCents: centsSchema,
  }),
  promotionCode: text(120).nullish(),
  note: text(1000).nullish(),
  payments: z.array(paymentSchema).max(CART_RECOVERY_MAX_PAYMENTS),
  selectedPaymentMethod: z.enum(paymentMethodCodes).nullish(),
  observedTotalCents: centsSchema.nullish(),
  observedTaxTotalCents: centsSchema.nullish(),
});
/** The members named "observed" hold what the till showed. The sale is refused when it comes to another total. */
export type CartRecoveryDraft = z.output<typeof cartRecoveryDraftInputSchema>;

const saleItemSchema = z.strictObject({
  productId: safeIdentifierSchema,
  variantId: safeIdentifierSchema.nullish(),
  quantity: quantitySchema,
  unitPriceCents: centsSchema.optional(),
  discountCents: centsSchema.optional(),
});

export const recoveredSaleInputSchema = z.strictObject({
  clientRequestId: text(120).min(1),
  customerId: safeIdentifierSchema.nullish(),
  globalDiscountCents: centsSchema.optional(),
  promotionCode: text(120).nullish(),
  items: z.array(saleItemSchema).min(1).max(CART_RECOVERY_MAX_ITEMS),
  payments: z.array(paymentSchema).min(1).max(CART_RECOVERY_MAX_PAYMENTS),
});
export type RecoveredSaleInput = z.output<typeof recoveredSaleInputSchema>;

/** The only sale that the service accepts for a saved draft. `clientRequestId` must be a UUID. */
export const saleInputFromDraft = (draft: CartRecoveryDraft, clientRequestId: string): RecoveredSaleInput => ({
  clientRequestId,
  customerId: draft.customerId ?? null,
  globalDiscountCents: draft.globalDiscount.amountCents,
  promotionCode: draft.promotionCode ?? null,
  items: draft.items.map((line) => ({
    productId: line.productId,
    variantId: line.variantId ?? null,
    quantity: line.quantity,
    unitPriceCents: line.observedUnitPriceCents,
    discountCents: line.discountCents,
  })),
  payments: draft.payments,
});
