import type { CartRecoveryPayment } from "../../../../shared/sales/cart-recovery-draft.ts";
import { type Discount, type DiscountMode, discountNumber } from "./discount.ts";
import type { Sellable } from "./sellable.ts";

export interface TicketLine {
  /** As it was when the line was created. */
  sellable: Sellable;
  quantity: number;
  discountCents: number;
}

export type TicketPayment = CartRecoveryPayment;

export interface Ticket {
  /** One line per sellable, in the order of their first addition. */
  lines: readonly TicketLine[];
  customerId: string | null;
  discount: Discount;
  promotionCode: string | null;
  note: string;
  payments: readonly TicketPayment[];
  /** The service records one sale per key, however often the ticket is submitted. */
  clientRequestId: string;
}

/** The sale keeps the note on its payments, which hold no more. */
export const noteMaxLength = 300;

export const createClientRequestId = (): string => crypto.randomUUID();

export const emptyTicket = (discountMode: DiscountMode): Ticket => ({
  lines: [],
  customerId: null,
  discount: { mode: discountMode, text: "" },
  promotionCode: null,
  note: "",
  payments: [],
  clientRequestId: createClientRequestId(),
});

/** Whether it holds anything of a customer, be it only a payment that was taken before the last line was removed. */
export const isBegun = ({ lines, payments, customerId, discount, promotionCode, note }: Ticket): boolean =>
  lines.length > 0 ||
  payments.length > 0 ||
  customerId !== null ||
  discountNumber(discount) > 0 ||
  promotionCode !== null ||
  note.trim() !== "";

export const findLine = (lines: readonly TicketLine[], key: string): TicketLine | undefined =>
  lines.find((line) => line.sellable.key === key);

export const withLineChanged = (lines: readonly TicketLine[], key: string, change: Partial<TicketLine>): TicketLine[] =>
  lines.map((line) => (line.sellable.key === key ? { ...line, ...change } : line));

export const grossCents = (line: TicketLine): number => line.quantity * line.sellable.priceCents;

/** The stored discount stays when the quantity drops, so it may exceed the line. It counts at most the line's amount. */
export const lineDiscountCents = (line: TicketLine): number => Math.min(line.discountCents, grossCents(line));

export const countUnits = (lines: readonly { quantity: number }[]): number =>
  lines.reduce((count, line) => count + line.quantity, 0);

/** A line as quotes and code checks take it. */
export const pricingItem = ({ sellable, quantity, discountCents }: TicketLine) => ({
  productId: sellable.product.id,
  variantId: sellable.variant?.id ?? null,
  quantity,
  unitPriceCents: sellable.priceCents,
  discountCents,
});
