// What a return would be worth and what stands in its way. A return is created exactly as its preview shows it.
import { z } from "zod";
import { sumCents, sumOf } from "../../../shared/pricing/amounts.ts";
import {
  alreadyReturnedIssue,
  cashDayRequiredIssue,
  type ManagerApprovalReason,
  quantityExceededIssue,
  returnIssues,
} from "../../../shared/returns/return-issues.ts";
import { paidCents } from "../../../shared/sales/payments.ts";
import { requireAuth } from "../../access/session/session.ts";
import { now } from "../../runtime/clock.ts";
import { idSchema, optionalText, quantitySchema } from "../../runtime/schemas.ts";
import { requireCashDay } from "../sessions/open-session.ts";
import { calculateLineReturnAmounts, type LineReturnAmounts } from "./proration.ts";
import {
  managerApprovalReasons,
  type ProposedRefund,
  proposeRefunds,
  type Refund,
  refundIssues,
  refundSchema,
  refusalOf,
} from "./refunds.ts";
import {
  loadReturnableSale,
  mapSaleForReturn,
  mapSaleItemForReturn,
  type ReturnableLine,
  type ReturnableSale,
  type SaleForReturn,
  type SaleItemForReturn,
} from "./returnable-sale.ts";

const requestedItemSchema = z.object({
  saleItemId: idSchema,
  quantity: quantitySchema,
  restock: z.boolean(),
  reason: optionalText(300),
});
type RequestedItem = z.output<typeof requestedItemSchema>;

/**
 * An empty list of items or a missing reason passes the schema, so that it can come back as an
 * issue of the preview instead of a rejected request. A reason of spaces is trimmed to an empty
 * text, which the final preview treats as missing.
 */
export const previewSchema = z.object({
  saleId: idSchema,
  reason: z.string().trim().max(300).optional(),
  note: optionalText(500),
  items: z.array(requestedItemSchema),
  refunds: z.array(refundSchema),
});
export type ReturnPreviewInput = z.input<typeof previewSchema>;

/** A line of the sale, requested or not, with this return's share of its amounts. */
export interface ReturnPreviewItem extends SaleItemForReturn, LineReturnAmounts {
  /**
   * The sum of the entries for this line. It may exceed `quantityReturnable`, which then shows up
   * as an issue and is not capped.
   */
  quantityToReturn: number;
  /** Never for a service. */
  restock: boolean;
  reason: string | null;
}

export interface ReturnPreview {
  sale: SaleForReturn;
  items: ReturnPreviewItem[];
  /** Without those of 0. */
  refunds: Refund[];
  /** How the customer would get the whole total back without a manager, as far as that is possible. */
  proposedRefunds: ProposedRefund[];
  subtotalCents: number;
  discountAmountCents: number;
  promotionReturnedCents: number;
  taxAmountCents: number;
  totalAmountCents: number;
  /**
   * What the entered refunds come to, while `totalAmountCents` is what the goods are worth. The
   * two can differ while refunds are still being entered.
   */
  refundAmountCents: number;
  restockedItemsCount: number;
  nonRestockedItemsCount: number;
  issues: string[];
  /**
   * Depends on `issues` alone: a return that needs a manager's approval can still have true here.
   */
  canSubmit: boolean;
  managerApprovalRequired: boolean;
  managerApprovalReasons: ManagerApprovalReason[];
}

/**
 * Runs with `isFinal` false, so a form that is still being filled in gets its amounts without
 * being told that reason and refunds are missing.
 */
export function getReturnPreview(token: string, input: ReturnPreviewInput): ReturnPreview {
  const { storeId } = requireAuth(token, "returns.create");
  const request = previewSchema.parse(input);
  return buildReturnPreview(loadReturnableSale(storeId, request.saleId), request, { isFinal: false });
}

/** Only the final preview, that of a creation, asks for the reason and for refunds. */
export function buildReturnPreview(
  stored: ReturnableSale,
  request: z.output<typeof previewSchema>,
  { isFinal }: { isFinal: boolean },
): ReturnPreview {
  const sale = mapSaleForReturn(stored);
  // Goes through the lines of the sale, not through the request, so lines that nobody asked for
  // are in the result as well.
  const items = stored.items.map((line) => previewLine(line, request.items));
  const refunds = request.refunds.filter(({ amountCents }) => amountCents > 0);
  const total = (valueOfItem: (item: ReturnPreviewItem) => number) => sumCents(items.map(valueOfItem));
  // Worked out ahead of the result because the refund checks and the proposed refunds both need
  // it.
  const totalCents = total((item) => item.lineTotalCents);
  // Gathers the obstacles instead of stopping at the first. `requireCashDay` is wrapped in a
  // callback so that its refusal becomes one entry among the others. Conditions that do not apply
  // leave `false` or another value that is no text, and the filter removes these.
  const issues = [
    refusalOf(() => requireCashDay(stored.storeId, cashDayRequiredIssue)),
    sale.returnableAmountCents <= 0 && alreadyReturnedIssue,
    ...itemIssues(items, request.items),
    isFinal && !request.reason && returnIssues.reasonRequired,
    ...refundIssues(refunds, { totalCents, customer: stored.customer, requireRefunds: isFinal }),
  ].filter((issue) => typeof issue === "string");
  // Kept apart from the issues, since an approval can settle these reasons. They are judged at the
  // current time.
  const reasons = managerApprovalReasons(stored, refunds, now());
  return {
    sale,
    items,
    refunds,
    proposedRefunds: proposeRefunds(stored, totalCents),
    subtotalCents: total((item) => item.lineSubtotalCents),
    discountAmountCents: total((item) => item.lineDiscountCents),
    promotionReturnedCents: total((item) => item.linePromotionCents),
    taxAmountCents: total((item) => item.lineTaxCents),
    totalAmountCents: totalCents,
    refundAmountCents: paidCents(refunds),
    restockedItemsCount: total((item) => (item.restock ? item.quantityToReturn : 0)),
    nonRestockedItemsCount: total((item) => (item.restock ? 0 : item.quantityToReturn)),
    issues: [...new Set(issues)],
    canSubmit: issues.length === 0,
    managerApprovalRequired: reasons.length > 0,
    managerApprovalReasons: reasons,
  };
}

/** Several entries for one line add up; the last one decides on the restock, the last one with a reason gives it. */
function previewLine(line: ReturnableLine, requested: readonly RequestedItem[]): ReturnPreviewItem {
  // Entries of 1 (restock, reason "torn") and then 2 (no restock, no reason) give a quantity of 3,
  // no restock and the reason "torn". Without entries the quantity is 0 and the restock defaults
  // to true, except for a service.
  const entries = requested.filter(({ saleItemId }) => saleItemId === line.id);
  const quantityToReturn = sumOf(entries, "quantity");
  return {
    ...mapSaleItemForReturn(line),
    quantityToReturn,
    restock: line.product.kind !== "SERVICE" && (entries.at(-1)?.restock ?? true),
    reason: entries.findLast(({ reason }) => reason)?.reason ?? null,
    ...calculateLineReturnAmounts(line, quantityToReturn),
  };
}

/**
 * An empty request yields its one issue and skips the other checks. Quantities are compared after
 * adding up the entries of a line, so two entries of 2 exceed a line with 3 returnable, though
 * neither does so alone.
 */
function itemIssues(items: readonly ReturnPreviewItem[], requested: readonly RequestedItem[]): string[] {
  if (requested.length === 0) return [returnIssues.noItem];
  const exceeded = items.filter((item) => item.quantityToReturn > item.quantityReturnable);
  // An id that is not on the sale matches no line in `previewLine` and would vanish without a
  // trace, so it is looked for in the request itself. Several unknown ids give a single issue.
  const sold = new Set(items.map(({ saleItemId }) => saleItemId));
  return [
    ...exceeded.map(({ productName }) => quantityExceededIssue(productName)),
    ...(requested.every(({ saleItemId }) => sold.has(saleItemId)) ? [] : [returnIssues.unknownItem]),
  ];
}
