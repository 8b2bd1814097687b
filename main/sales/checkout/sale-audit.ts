// What the audit log keeps of a sale.
import type { Row } from "../../../schema/tables.ts";
import type { PromotionPricing } from "../../../shared/pricing/promotion.ts";
import { paymentAuditAction } from "../../../shared/sales/payment-permissions.ts";
import { type AuditEntry, writeAuditLog } from "../../access/audit/audit.ts";
import {
  IDEMPOTENCY_REQUEST_HASH_METADATA_KEY,
  loadIdempotencyRequestHash,
} from "../../access/audit/stored-request-hash.ts";
import { hasPriceOverride, type SaleLine } from "./sale-lines.ts";
import type { WrittenSale } from "./sale-rows.ts";

/**
 * Turns a written sale into audit entries, and reads back the request hash that one of them
 * carries. That makes the log part of the replay check: the hash stored with the finalized entry
 * is what a resent request is compared with. Lines and payments add entries of their own, and all
 * of them pass through one helper that fills in store, user and the sale as the default entity.
 */
type Sale = Row<"Sale">;

/**
 * Shared by the writer and the reader of the hash. Changing it would hide the hashes of sales
 * already recorded.
 */
const finalized = "sales.finalized";

/** The hash of the request that made the sale; null for a sale that has none, such as one from another till. */
export const loadSaleRequestHash = ({ id, storeId }: Sale): string | null =>
  loadIdempotencyRequestHash({ storeId, action: finalized, entityType: "Sale", entityId: id });

/**
 * Expects the rows as stored, since the entries refer to their ids. Only the finalized entry
 * carries the hash.
 */
export function auditSale({ sale, lines, payments }: WrittenSale, requestHash: string): void {
  const { reference, totalCents, status, amountPaidCents, amountRemainingCents } = sale;
  const { clientRequestId, customerId, cashSessionId } = sale;
  audit(sale, "sales.created", { after: { reference, totalCents, status, amountPaidCents, amountRemainingCents } });
  audit(sale, finalized, {
    after: { reference, totalCents, status, paymentCount: payments.length },
    metadata: { clientRequestId, [IDEMPOTENCY_REQUEST_HASH_METADATA_KEY]: requestHash, customerId, cashSessionId },
  });
  for (const { line } of lines) auditManualPrices(sale, line);
  for (const payment of payments) auditPayment(sale, payment);
  const methods = payments.map(({ method }) => method);
  // Counts distinct methods, so two MOBILE_MONEY payments are not mixed. The entry itself lists
  // the method of every payment, repeats included.
  if (new Set(methods).size > 1) audit(sale, "payments.mixed.recorded", { metadata: { methods, totalCents } });
}

export function auditPromotions(sale: Sale, { appliedPromotions }: PromotionPricing): void {
  if (appliedPromotions.length === 0) return;
  const { promotionTotalCents } = sale;
  audit(sale, "promotions.appliedToSale", { metadata: { promotionTotalCents, appliedPromotions } });
}

/**
 * The two entries are independent: a line with both a changed price and a manual discount writes
 * both.
 */
function auditManualPrices(sale: Sale, line: SaleLine): void {
  const { lineKey, productId, variantId, officialUnitPriceCents, unitPriceCents, grossSubtotalCents } = line;
  const write = (action: string, amounts: object) =>
    audit(sale, action, { metadata: { productId, variantId, ...amounts, lineKey, saleReference: sale.reference } });
  if (hasPriceOverride(line)) write("sales.price_override_applied", { officialUnitPriceCents, unitPriceCents });
  if (line.manualDiscountCents > 0) {
    write("sales.line_discount_applied", { discountCents: line.manualDiscountCents, grossSubtotalCents });
  }
}

function auditPayment(sale: Sale, payment: Row<"Payment">): void {
  const { id: paymentId, method, amountCents, receivedAmountCents, changeAmountCents } = payment;
  const paid = { saleId: sale.id, saleReference: sale.reference, paymentId, method, amount: amountCents, amountCents };
  // False for other methods, and spreading false adds no fields. Of the customer's phone only its
  // presence is noted, not the number.
  const mobileMoney = method === "MOBILE_MONEY" && {
    provider: payment.reference,
    mobileMoneyProviderId: payment.mobileMoneyProviderId,
    hasCustomerPhone: Boolean(payment.customerPhone),
  };
  audit(sale, paymentAuditAction(method), {
    entityType: "Payment",
    entityId: paymentId,
    after: { ...paid, receivedAmountCents, changeAmountCents, ...mobileMoney },
    metadata: { ...paid, customerId: payment.customerId, cashSessionId: sale.cashSessionId },
  });
}

/**
 * The entry is spread last, so a caller can replace the default entity, as auditPayment does to
 * point at the payment instead of the sale.
 */
function audit({ id, storeId, userId }: Sale, action: string, entry: Partial<AuditEntry>): void {
  writeAuditLog({ storeId, userId, action, entityType: "Sale", entityId: id, ...entry });
}
