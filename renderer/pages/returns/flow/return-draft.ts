// What the cashier has chosen and typed for a return. The service prices and checks it.
import { clamp, decimalFromCents, sumCents } from "../../../../shared/pricing/amounts.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";
import type { ReturnPreview, SaleForReturn } from "../records.ts";

export type SaleLine = SaleForReturn["items"][number];

interface ItemDraft {
  /** Null while the field holds no possible number. */
  quantity: number | null;
  restock: boolean;
  reason: string;
}

export interface RefundRow {
  id: string;
  method: PaymentMethod;
  amount: string;
  reference: string;
  note: string;
}

export interface ReturnDraft {
  /** By the id of the sale's line. A line without an entry is not returned. */
  items: Readonly<Record<string, ItemDraft>>;
  refunds: readonly RefundRow[];
  /** The single refund takes the return's total, until the cashier decides how to pay. */
  followsTotal: boolean;
  reason: string;
  note: string;
}

const newRefundRow = (): RefundRow => ({
  id: crypto.randomUUID(),
  method: "CASH",
  amount: "0.00",
  reference: "",
  note: "",
});

export const newDraft = (): ReturnDraft => ({
  items: {},
  refunds: [newRefundRow()],
  followsTotal: true,
  reason: "",
  note: "",
});

const itemOf = (draft: ReturnDraft, line: SaleLine): ItemDraft =>
  draft.items[line.saleItemId] ?? { quantity: 0, restock: true, reason: "" };

/** A line that goes back to 0 forgets its restock choice and its reason. */
export function withItem(draft: ReturnDraft, line: SaleLine, change: Partial<ItemDraft>): ReturnDraft {
  const { [line.saleItemId]: _, ...others } = draft.items;
  const { quantity, restock, reason } = { ...itemOf(draft, line), ...change };
  const item = {
    quantity: quantity && clamp(quantity, 0, line.quantityReturnable),
    restock: restock && line.kind !== "SERVICE",
    reason,
  };
  return { ...draft, items: item.quantity === 0 ? others : { ...others, [line.saleItemId]: item } };
}

export const withMore = (draft: ReturnDraft, line: SaleLine, step: number): ReturnDraft =>
  withItem(draft, line, { quantity: (itemOf(draft, line).quantity ?? 0) + step });

/** The line that takes one more for a scanned code, or the reason why none does. */
export function scannedLine(
  draft: ReturnDraft,
  sale: SaleForReturn,
  text: string,
): SaleLine | "productNotOnInvoice" | "unclearQuantity" | "maxQuantity" {
  const code = text.trim().toUpperCase();
  const line = sale.items.find(({ barcode, sku }) => [barcode, sku].some((own) => own?.toUpperCase() === code));
  if (!line) return "productNotOnInvoice";
  const { quantity } = itemOf(draft, line);
  if (quantity === null) return "unclearQuantity";
  return quantity < line.quantityReturnable ? line : "maxQuantity";
}

export function withRefund(draft: ReturnDraft, id: string, change: Partial<RefundRow>): ReturnDraft {
  const refunds = draft.refunds.map((row) => (row.id === id ? { ...row, ...change } : row));
  return { ...draft, refunds, followsTotal: draft.followsTotal && !("method" in change || "amount" in change) };
}

export const withNewRefund = (draft: ReturnDraft): ReturnDraft => ({
  ...draft,
  refunds: [...draft.refunds, newRefundRow()],
  followsTotal: false,
});

export function withoutRefund(draft: ReturnDraft, id: string): ReturnDraft {
  const refunds = draft.refunds.filter((row) => row.id !== id);
  return { ...draft, refunds: refunds.length > 0 ? refunds : draft.refunds, followsTotal: false };
}

/** The first refund takes the whole total; the others keep their amounts. */
export const withExactAmount = (draft: ReturnDraft, totalCents: number): ReturnDraft =>
  withRefund(draft, draft.refunds[0]?.id ?? "", { amount: decimalFromCents(totalCents) });

/** Gives the same draft when there is nothing to write, since every other one asks for a new preview. */
export function withFollowedTotal(draft: ReturnDraft, totalCents: number): ReturnDraft {
  const isBehind = draft.followsTotal && draft.refunds[0]?.amount !== decimalFromCents(totalCents);
  return isBehind ? { ...withExactAmount(draft, totalCents), followsTotal: true } : draft;
}

/** What is wrong with the amount of a refund. */
export function refundFault({ amount }: RefundRow, t: Translate): string | undefined {
  const field = t("returns.refund.amount");
  const invalid = t("validation.invalidMoney", { field });
  return readAmount(amount, { empty: 0, tooLow: t("validation.nonNegative", { field }), invalid }).fault;
}

/** Zero while it can't be read. */
const refundCents = ({ amount }: RefundRow): number => readAmount(amount).value ?? 0;

export const hasUnclearQuantity = ({ items }: ReturnDraft): boolean =>
  Object.values(items).some(({ quantity }) => quantity === null);

export function previewRequest(saleId: string, { items, refunds, reason, note }: ReturnDraft) {
  return {
    saleId,
    reason,
    note: note || null,
    items: Object.entries(items).flatMap(([saleItemId, { quantity, restock, reason }]) =>
      quantity === null ? [] : [{ saleItemId, quantity, restock, reason: reason || null }],
    ),
    refunds: refunds.map((row) => ({
      method: row.method,
      amountCents: refundCents(row),
      reference: row.reference || null,
      note: row.note || null,
    })),
  };
}

export function creationRequest(saleId: string, draft: ReturnDraft) {
  const request = previewRequest(saleId, draft);
  return { ...request, refunds: request.refunds.filter(({ amountCents }) => amountCents > 0) };
}

/** What the last step repeats before the return is saved. */
export function returnSummary({ refunds }: ReturnDraft, preview: ReturnPreview | null) {
  const items = preview?.items ?? [];
  const isTotal =
    items.length > 0 &&
    items.every((item) => item.quantityAlreadyReturned + item.quantityToReturn >= item.quantitySold);
  return {
    type: isTotal ? "TOTAL" : "PARTIAL",
    itemsCount: items.reduce((sum, { quantityToReturn }) => sum + quantityToReturn, 0),
    refundedCents: sumCents(refunds.map(refundCents)),
    methods: [...new Set(refunds.filter((row) => refundCents(row) > 0).map(({ method }) => method))],
  } as const;
}
