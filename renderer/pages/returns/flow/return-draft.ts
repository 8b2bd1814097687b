// What the cashier has chosen and typed for a return. The service prices and checks it.
import { findByCode } from "../../../../shared/catalog/codes.ts";
import { clamp, decimalFromCents, sumCents } from "../../../../shared/pricing/amounts.ts";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { isSameValue } from "../../../shell/same-value.ts";
import { readAmount } from "../../../shell/typed-numbers.ts";
import { codesOf } from "../../catalog/products/product-of-code.ts";
import type { ReturnPreview, SaleForReturn } from "../records.ts";

export type SaleLine = SaleForReturn["items"][number];

export interface ItemDraft {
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
  /** By the id of the sale's line. A line at 0 or without an entry is not returned. */
  items: Readonly<Record<string, ItemDraft>>;
  refunds: readonly RefundRow[];
  /** What the first refunds were filled with. Null once the cashier has decided otherwise. */
  proposal: ReturnPreview["proposedRefunds"] | null;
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
  proposal: [],
  reason: "",
  note: "",
});

/** A line that begins anew has forgotten its restock choice and its reason. */
export const newItem: ItemDraft = { quantity: 0, restock: true, reason: "" };
const itemOf = (draft: ReturnDraft, line: SaleLine): ItemDraft => draft.items[line.saleItemId] ?? newItem;

/** A line keeps its choices at 0, which may only be the first digit of a code, or an emptied field. */
export function withItem(draft: ReturnDraft, line: SaleLine, change: Partial<ItemDraft>): ReturnDraft {
  const { quantity, restock, reason } = { ...itemOf(draft, line), ...change };
  const item = {
    quantity: quantity && clamp(quantity, 0, line.quantityReturnable),
    restock: restock && line.kind !== "SERVICE",
    reason,
  };
  return { ...draft, items: { ...draft.items, [line.saleItemId]: item } };
}

export function withMore(draft: ReturnDraft, line: SaleLine, step: number): ReturnDraft {
  const item = itemOf(draft, line);
  return withItem(draft, line, { ...(item.quantity === 0 ? newItem : item), quantity: (item.quantity ?? 0) + step });
}

type ScanRefusal =
  "errors.PRODUCT_SCAN_AMBIGUOUS" | `returns.messages.${"productNotOnInvoice" | "unclearQuantity" | "maxQuantity"}`;

/** The first line with this code that takes one more, or the reason why none does. Variants may share a code. */
export function scannedLine(draft: ReturnDraft, sale: SaleForReturn, text: string): SaleLine | ScanRefusal {
  const { found: lines, isUnclear } = findByCode(sale.items, text, codesOf);
  if (lines.length === 0) return "returns.messages.productNotOnInvoice";
  if (isUnclear) return "errors.PRODUCT_SCAN_AMBIGUOUS";
  const quantityOf = (line: SaleLine) => itemOf(draft, line).quantity;
  const withRoom = lines.find((line) => (quantityOf(line) ?? line.quantityReturnable) < line.quantityReturnable);
  if (withRoom) return withRoom;
  const hasUnclear = lines.some((line) => quantityOf(line) === null);
  return hasUnclear ? "returns.messages.unclearQuantity" : "returns.messages.maxQuantity";
}

/** The refunds that were filled in, and those that the cashier has added. */
function splitRefunds({ refunds, proposal }: ReturnDraft) {
  const filledCount = Math.max(1, proposal?.length ?? 0);
  return [refunds.slice(0, filledCount), refunds.slice(filledCount)] as const;
}
const isAdded = (draft: ReturnDraft, id: string) => splitRefunds(draft)[1].some((row) => row.id === id);

export function withRefund(draft: ReturnDraft, id: string, change: Partial<RefundRow>): ReturnDraft {
  const refunds = draft.refunds.map((row) => (row.id === id ? { ...row, ...change } : row));
  return { ...draft, refunds, proposal: "method" in change && !isAdded(draft, id) ? null : draft.proposal };
}

export const withNewRefund = (draft: ReturnDraft): ReturnDraft => ({
  ...draft,
  refunds: [...draft.refunds, newRefundRow()],
});

export function withoutRefund(draft: ReturnDraft, id: string): ReturnDraft {
  const refunds = draft.refunds.filter((row) => row.id !== id);
  const proposal = isAdded(draft, id) ? draft.proposal : null;
  return { ...draft, refunds: refunds.length > 0 ? refunds : draft.refunds, proposal };
}

/** The first refund takes what the others leave of the total. */
export function withExactAmount(draft: ReturnDraft, totalCents: number): ReturnDraft {
  const [first, ...others] = draft.refunds;
  const leftCents = Math.max(0, totalCents - sumCents(others.map(refundCents)));
  return withRefund(draft, first?.id ?? "", { amount: decimalFromCents(leftCents) });
}

/** Whether the amounts still are those that were filled in. A code that was scanned into one has been taken out again. */
export const followsProposal = ({ refunds, proposal }: ReturnDraft): boolean =>
  proposal !== null &&
  refunds.every(({ amount }, index) => amount === decimalFromCents(proposal[index]?.amountCents ?? 0));

/** Gives the same draft when there is nothing to write, since every other one asks for a new preview. */
export function withProposedRefunds(draft: ReturnDraft, proposal: ReturnPreview["proposedRefunds"]): ReturnDraft {
  if (draft.proposal === null || isSameValue(draft.proposal, proposal)) return draft;
  if (!followsProposal(draft)) return { ...draft, proposal: null };
  const [filled, added] = splitRefunds(draft);
  const [first = newRefundRow()] = filled;
  const rows = proposal.map(({ method, amountCents }) => ({
    ...(filled.find((row) => row.method === method) ?? newRefundRow()),
    method,
    amount: decimalFromCents(amountCents),
  }));
  const refunds = rows.length > 0 ? rows : [{ ...first, amount: decimalFromCents(0) }];
  return { ...draft, refunds: [...refunds, ...added], proposal };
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
      quantity ? [{ saleItemId, quantity, restock, reason: reason || null }] : [],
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
