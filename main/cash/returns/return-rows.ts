// The rows of a new return, written from its final preview inside the transaction of the creation.
import type { Row } from "../../../schema/tables.ts";
import { cashDayRequiredIssue } from "../../../shared/returns/return-issues.ts";
import type { ReturnType } from "../../../shared/returns/return-permissions.ts";
import { returnReferenceV2 } from "../../catalog/references.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import { now } from "../../runtime/clock.ts";
import { lastNumberBeforeRestore, referenceCodes } from "../../sales/checkout/sale-reference.ts";
import { requireCashDay } from "../sessions/open-session.ts";
import type { ReturnPreview, ReturnPreviewItem } from "./return-preview.ts";
import { buildReturnTaxLines } from "./return-taxes.ts";
import type { ReturnableSale } from "./returnable-sale.ts";

export interface WrittenReturn extends Row<"SaleReturn"> {
  items: Row<"ReturnItem">[];
  refunds: Row<"RefundPayment">[];
}

type ReturnHead = Pick<Row<"SaleReturn">, "idempotencyKey" | "type" | "reason" | "note" | "userId">;

/** TOTAL when nothing of the sale is left afterwards, be it for a last single unit. */
export const returnType = ({ items }: ReturnPreview): ReturnType =>
  items.every((item) => item.quantityToReturn >= item.quantityReturnable) ? "TOTAL" : "PARTIAL";

export function insertReturn(sale: ReturnableSale, preview: ReturnPreview, head: ReturnHead): WrittenReturn {
  const db = getDatabaseClient();
  const cashSession = requireCashDay(sale.storeId, cashDayRequiredIssue);
  const [onlyRefund, another] = preview.refunds;
  const saleReturn = db.insert("SaleReturn", {
    ...head,
    saleId: sale.id,
    customerId: sale.customerId,
    cashSessionId: cashSession.id,
    reference: nextReturnReference(sale.storeId, cashSession.register.code, now()),
    refundMethod: onlyRefund && !another ? onlyRefund.method : "MIXED",
    refundAmountCents: preview.refundAmountCents,
    subtotalCents: preview.subtotalCents,
    discountAmountCents: preview.discountAmountCents,
    taxAmountCents: preview.taxAmountCents,
    totalAmountCents: preview.totalAmountCents,
  });
  const returnId = saleReturn.id;
  for (const taxLine of buildReturnTaxLines(sale, preview)) db.insert("ReturnTaxLine", { ...taxLine, returnId });
  return {
    ...saleReturn,
    items: preview.items.filter((item) => item.quantityToReturn > 0).map((item) => insertItem(returnId, item)),
    refunds: preview.refunds.map(({ method, amountCents, reference, note }) =>
      db.insert("RefundPayment", { returnId, method, amountCents, reference: reference || null, note: note || null }),
    ),
  };
}

const insertItem = (returnId: string, item: ReturnPreviewItem): Row<"ReturnItem"> =>
  getDatabaseClient().insert("ReturnItem", {
    returnId,
    saleItemId: item.saleItemId,
    productId: item.productId,
    variantId: item.variantId,
    quantity: item.quantityToReturn,
    unitPriceCents: item.unitPriceCents,
    subtotalCents: item.lineSubtotalCents,
    discountCents: item.lineDiscountCents,
    taxAmountCents: item.lineTaxCents,
    refundAmountCents: item.lineTotalCents,
    restockable: item.restock,
    reason: item.reason,
  });

/** Follows the highest number of the day, not the latest return: the clock may have been set back. */
function nextReturnReference(storeId: string, registerCode: string, at: Date): string {
  const codes = referenceCodes(storeId, registerCode);
  const numbered = (sequence: number) => returnReferenceV2({ ...codes, sequence }, at);
  // The letter is that of a training number.
  const digitsOf = (reference: string) => reference.slice(numbered(1).length - 6).replace("F", "");
  const highest = getDatabaseClient()
    .many("SaleReturn", { reference: is({ gte: numbered(1), lte: numbered(999_999) }) })
    // A return from another till whose reference was taken here carries a suffix, and is no number of ours.
    .reduce((most, { reference }) => Math.max(most, Number(digitsOf(reference)) || 0), lastNumberBeforeRestore(at));
  return numbered(highest + 1);
}
