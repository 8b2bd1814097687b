import { z } from "zod";
import { paymentMethodCodes } from "../../../shared/settings/payment-methods.ts";
import { idempotencyRequestHash } from "../../runtime/request-hash.ts";
import { idSchema, moneySchema, optionalText, quantitySchema } from "../../runtime/schemas.ts";

const saleItemSchema = z.object({
  productId: idSchema,
  variantId: z.string().nullish(),
  quantity: quantitySchema,
  /** Absent: the price of the catalog. */
  unitPriceCents: moneySchema.optional(),
  discountCents: moneySchema.optional(),
});

const salePaymentSchema = z.object({
  method: z.enum(paymentMethodCodes),
  amountCents: moneySchema,
  receivedAmountCents: moneySchema.nullish(),
  changeAmountCents: moneySchema.nullish(),
  reference: optionalText(120),
  mobileMoneyProviderId: optionalText(120),
  customerPhone: z.string().max(80).nullish(),
  note: optionalText(300),
});

// No defaults and no transforms here: a sale that was frozen for recovery must keep its hash when it is parsed again.
export const saleInputSchema = z.object({
  clientRequestId: z.string().trim().min(1).max(120),
  customerId: z.string().nullish(),
  globalDiscountCents: moneySchema.optional(),
  promotionCode: optionalText(120),
  items: z.array(saleItemSchema).min(1),
  payments: z.array(salePaymentSchema).min(1),
});
export type SaleInput = z.output<typeof saleInputSchema>;
export type RequestedItem = SaleInput["items"][number];

/** Of the content alone: the key says which sale is meant, the hash whether it is still the same. */
export const saleRequestHash = ({ clientRequestId: _, ...content }: SaleInput): string =>
  idempotencyRequestHash(content);
