/*
 * Uses up a promotion code for a sale in three steps: raise its count, store the redemption, write
 * the audit entry. A code that has changed since it was priced stops it at the first step.
 */
import type { Row } from "../../../schema/tables.ts";
import type { PromotionCodeContext } from "../../../shared/pricing/promotion.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";

/** Counts one use of the code, but only while it is still as the pricing read it. */
export function redeemPromotionCode(sale: Row<"Sale">, code: PromotionCodeContext, gainCents: number): void {
  const db = getDatabaseClient();
  const { id: saleId, storeId, userId, customerId } = sale;
  const { id, promotionId, batchId, codeMasked, status, redeemedCount, maxRedemptions } = code;
  // Count and status are part of the filter, so a code that another sale has used meanwhile
  // matches no row. With one use allowed, a count of 0 becomes 1 and the status REDEEMED.
  const changed = db.update(
    "PromotionCode",
    { id, redeemedCount, status },
    { redeemedCount: redeemedCount + 1, status: redeemedCount + 1 >= maxRedemptions ? "REDEEMED" : status },
  );
  if (changed === 0) throw new AppError("PROMOTION_CODE_REDEEMED", "Code promo déjà utilisé.");
  const redemption = { saleId, batchId, promotionId, discountAmountCents: gainCents };
  db.insert("PromotionCodeRedemption", { ...redemption, promotionCodeId: id, customerId, cashierUserId: userId });
  writeAuditLog({
    storeId,
    userId,
    action: "promotionCodes.redeemed",
    entityType: "PromotionCode",
    entityId: id,
    metadata: { ...redemption, codeMasked },
  });
}
