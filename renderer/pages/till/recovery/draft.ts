// From the ticket on the screen to the draft that the service keeps, and back.
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import { type CartRecoveryDraft, centsSchema, receivedCents } from "../../../../shared/sales/cart-recovery-draft.ts";
import { typedMethodOf } from "../payment/methods.ts";
import type { RecoveryCandidate } from "../store/records.ts";
import type { TillState } from "../store/state.ts";
import { type Discount, discountNumber } from "../ticket/discount.ts";
import { flattenProducts, sellableKey, sellableOf } from "../ticket/sellable.ts";
import { createClientRequestId, noteMaxLength, type Ticket, type TicketLine } from "../ticket/ticket.ts";
import { globalDiscountCents, totalsOf } from "../ticket/totals.ts";

export function buildRecoveryDraft(state: TillState, payments = state.ticket.payments): CartRecoveryDraft {
  const { lines, customerId, discount, promotionCode } = state.ticket;
  const note = state.ticket.note.trim() || null;
  const { totalCents, taxCents } = totalsOf(state);
  return {
    items: lines.map(({ sellable, quantity, discountCents }) => ({
      productId: sellable.product.id,
      variantId: sellable.variant?.id ?? null,
      quantity,
      discountCents,
      observedUnitPriceCents: sellable.priceCents,
    })),
    customerId,
    globalDiscount: { mode: discount.mode, value: discountValue(discount), amountCents: globalDiscountCents(state) },
    promotionCode,
    note,
    payments: payments.map((payment) => ({ ...payment, note })),
    selectedPaymentMethod: typedMethodOf(state.entry),
    observedTotalCents: totalCents,
    observedTaxTotalCents: taxCents,
  };
}

/** A draft takes a plain decimal, and refuses texts such as "5%" or "2 000". */
const discountValue = (discount: Discount): string =>
  decimalFromCents(Math.min(discountNumber(discount), centsSchema.maxValue ?? 0));

/** The saved ticket at today's prices and under a new key; null when one of its products can't be sold any more. */
export function ticketFromRecovery({ record: { draft }, products }: RecoveryCandidate): Ticket | null {
  // A product may have been given variants since. Its line comes back all the same, to be replaced by one of them.
  const found = [...products.map((product) => sellableOf(product, null)), ...flattenProducts(products)];
  const sellables = new Map(found.map((sellable) => [sellable.key, sellable]));
  const lines: TicketLine[] = [];
  for (const { productId, variantId, quantity, discountCents } of draft.items) {
    const sellable = sellables.get(sellableKey(productId, variantId));
    if (!sellable) return null;
    lines.push({ sellable, quantity, discountCents });
  }
  return {
    lines,
    customerId: draft.customerId ?? null,
    discount: { mode: draft.globalDiscount.mode, text: draft.globalDiscount.value },
    promotionCode: draft.promotionCode || null,
    note: (draft.note ?? "").slice(0, noteMaxLength),
    // An earlier version saved a payment without its amount while the price was still awaited. It is taken again.
    payments: draft.payments.filter((payment) => receivedCents(payment) > 0),
    clientRequestId: createClientRequestId(),
  };
}
